#pragma once

/// Sent between the tool's views. w and l are the first and second parameter; objects and addresses travel as pointers.
enum : unsigned
{
    WM_FX_ICON_KEY = 1025,   // to the dialog of a list entry: a key of the icon letter came up

    // Particle List
    WM_FX_GET_LIST_SELECTION = 2024,   // w CString* receives the name; not 0: not exactly one is selected
    // Frame Control
    WM_FX_LIST_ENTRY_CHANGED = 2025,
    // Workspace
    WM_FX_CREATE_ELEMENT = 2026,   // w list entry -> element
    WM_FX_SELECT_ELEMENT = 2027,   // w element
    // Properties
    WM_FX_SHOW_PAGE = 2028,   // w page or 0; l -1: reads the page that is shown again
    // Frame Control
    WM_FX_ELEMENT_REMOVED = 2029,   // w element
    // Workspace
    WM_FX_REMOVE_ELEMENTS = 2030,   // w list entry, l 0: all made from it; w element, l 1
    // Frame Control
    WM_FX_ELEMENT_SELECTED = 2031,   // w element
    WM_FX_SET_TOTAL_FRAMES = 2032,   // w frames
    WM_FX_SET_START_FRAME = 2033,    // w element, l frame
    WM_FX_SET_END_FRAME = 2034,
    // Table Graph, Table Color, Key Control; w table or 0, l kind
    WM_FX_SET_GRAPH_TABLE = 2035,
    WM_FX_SET_COLOR_TABLE = 2036,
    WM_FX_SET_KEY_TABLE = 2037,   // w -1: the same table again
    // Properties
    WM_FX_SET_PROPERTY_VALUE = 2038,   // w item, l value or its address
    WM_FX_ENABLE_PROPERTY = 2039,      // w item, l on
    // Key Control
    WM_FX_KEY_MOVED = 2040,
    WM_FX_SET_KEY_VALUE = 2041,     // l float[3], or float
    WM_FX_SET_KEY_ELEMENT = 2042,   // w element
    // Frame Control
    WM_FX_SET_CURRENT_FRAME = 2043,   // w frame
    // Key Control
    WM_FX_SET_KEY_FRAMES = 2044,   // w frames
    // Particle List, Workspace, Frame Control
    WM_FX_REBUILD = 2045,   // w 1: the workspace is new and empty
    // Key Control
    WM_FX_KEY_FRAME_MARKER = 2046,   // w frame of the effect
    // Particle generator
    WM_FX_EDIT_PARTICLE = 2047,   // w list entry or 0, l 1: what was not saved is given up -> not 0: it could not be saved, and stays
    // Particle generator, Particle Preview
    WM_FX_DEVICE_RESET = 2048,
    // Particle Preview
    WM_FX_PREVIEW_ENTRY = 2049,   // w list entry or 0
    // Particle generator
    WM_FX_PARAM_ROW_CHANGED = 2050,   // w row
    // Particle Preview
    WM_FX_PREVIEW_VECTOR = 2051,   // w float[3] or 0
    // Particle generator
    WM_FX_VECTOR_EDITED = 2052,
    WM_FX_MARK_MODIFIED = 2053,       // w 1: prepares the emitter first
    WM_FX_SHOW_ALL_EMITTERS = 2054,   // w 1 all, 0 those that are ticked
    // Key Control
    WM_FX_GET_SELECTED_KEY = 2055,   // w int* receives the index; not 0: none
    // Particle Preview
    WM_FX_PARTICLE_CHANGED = 2056,
    // Frame Control
    WM_FX_ELEMENT_NAME_CHANGED = 2057,   // w element
    // Particle generator
    WM_FX_ASK_TO_SAVE = 2058,      // -> not 0: the user goes on editing
    WM_FX_WRITE_PARTICLE = 2059,   // within a save, which tells of errors -> not 0: it failed
    WM_FX_PARTICLE_SAVED = 2060,   // that save has succeeded

    // Of controls to their parent
    WM_FX_PICKER_COLOR = 6024,         // w colour
    WM_FX_TREE_CHECK = 6025,           // w tree item, l on
    WM_FX_SLIDER_VALUE = 6026,         // w control, l value
    WM_FX_BUTTON_CLICKED = 6027,       // w control, l check state
    WM_FX_COMBO_SELCHANGE = 6028,      // w control, l index
    WM_FX_COLOR_KEY_SELECTED = 6124,   // w CColorKey* or 0
};
