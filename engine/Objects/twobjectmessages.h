#pragma once

// Messages to scene objects, through CTwKernel::SendObjectMessage. s = sub-mesh. The result is 1 unless one is given; an
// unknown number returns 0. Numbers with a fraction travel as float*.

enum OBJMSG_ID
{
    OBJMSG_REBUILD_VERTEX_DECLARATIONS = 10,
    OBJMSG_SET_SHADOW_TYPE = 11,          // 0 none, 1 map, 2 volume
    OBJMSG_SET_BOX_CULL = 12,             // on
    OBJMSG_GET_SKIN_INDEX = 40,           // -> skin slot
    OBJMSG_GET_MATRIX_BUFFER = 50,        // -> D3DXMATRIX*
    OBJMSG_SET_ALPHA_BLEND = 51,          // on
    OBJMSG_SET_ALPHA = 52,                // alpha
    OBJMSG_MARK_ALPHA_RESET = 53,         // opaque again after the next alpha pass
    OBJMSG_SET_SUBMESH_ALPHA_MODE = 60,   // s, on, 0 point sprites or 1 alpha reference 255
    OBJMSG_GET_SUBMESH_COUNT = 100,       // -> count
    OBJMSG_GET_LOD_COUNT = 101,           // -> count
    OBJMSG_LOD_DOWN = 102,
    OBJMSG_LOD_UP = 103,
    OBJMSG_GET_UV_ANIMATION = 104,              // s -> state, -1 off
    OBJMSG_SET_UV_ANIMATION_TIME = 105,         // s, phase from 0 to 1
    OBJMSG_GET_BOOKING_DUMMY_COUNT = 106,       // -> count
    OBJMSG_GET_BOOKING_DUMMY = 107,             // index -> D3DXVECTOR3* or null
    OBJMSG_GET_COLLISION_DUMMY_COUNT = 108,     // -> count
    OBJMSG_GET_COLLISION_DUMMY = 109,           // index -> D3DXVECTOR3* or null
    OBJMSG_SET_SUBMESH_SHOW = 110,              // s, on
    OBJMSG_SHOW_BOX = 111,                      // on, colour (0: white)
    OBJMSG_SHOW_GRID = 112,                     // on
    OBJMSG_SET_SUBMESH_MATERIAL = 113,          // s, material slot -> sampler count
    OBJMSG_GET_SUBMESH_NAME = 114,              // s -> text
    OBJMSG_GET_SUBMESH_BONE_COUNT = 115,        // s -> count
    OBJMSG_GET_SUBMESH_BONE_NAME = 116,         // s, n -> text
    OBJMSG_GET_SUBMESH_TECHNIQUE = 117,         // s -> technique
    OBJMSG_GET_SUBMESH_PRIMITIVE_COUNT = 118,   // s -> count
    OBJMSG_GET_SUBMESH_PRIMITIVE_TYPE = 119,    // s -> D3DPRIMITIVETYPE
    OBJMSG_GET_SUBMESH_MATERIAL = 120,          // s -> material slot
    OBJMSG_GET_SUBMESH_MATERIAL_FILE = 121,     // s -> file name
    OBJMSG_GET_CUSTOM_PARAMETERS = 122,         // s, std::vector<CUSTOM_PARAMETER_INFO>* -> count
    OBJMSG_GET_MESH = 123,                      // -> CTwMesh*
    OBJMSG_GET_PRIMITIVE_TOTAL = 124,           // -> count
    OBJMSG_SET_SAMPLER_TEXTURE = 140,           // s, sampler, texture slot
    OBJMSG_GET_SAMPLER_COUNT = 141,             // s -> count
    OBJMSG_GET_SAMPLER_TEXTURE = 142,           // s, sampler -> texture slot
    OBJMSG_GET_SAMPLER_TEXTURE_NAME = 143,      // s, sampler -> file name
    OBJMSG_GET_SAMPLER_NAME = 144,              // s, sampler -> the effect's name for it
    OBJMSG_GET_SAMPLER_KIND = 145,              // s, sampler -> 0 plain, 1 cube, 2 volume
    OBJMSG_GET_MESH_BOX = 150,                  // -> AABB*, may be written
    OBJMSG_COMPUTE_MESH_BOX = 151,
    OBJMSG_SAVE_MESH = 153,                 // file -> whether it was written
    OBJMSG_SET_RENDER_CALLBACK = 161,       // TwObjectRenderCallback, data
    OBJMSG_APPLY_CAMERA = 162,              // cameras: puts view and projection on the device
    OBJMSG_FIND_EDITABLE_PARAMETER = 200,   // s, code from 33 to 48 -> index or -1
    OBJMSG_SET_EDITABLE_PARAMETER = 201,    // s, index, float[4]
    OBJMSG_GET_EDITABLE_PARAMETER = 202,    // s, index, float[4]
    OBJMSG_GET_LINK_DUMMY_COUNT = 300,      // -> count
    OBJMSG_GET_LINK_DUMMY = 301,            // index -> D3DXMATRIX* or null
    OBJMSG_LINK_OBJECT = 511,               // link dummy (animated: bone), child
    OBJMSG_UNLINK_OBJECT = 512,             // child, velocity or null -> the child's D3DXMATRIX*
    OBJMSG_SET_RESERVED_FLAG = 534,
    OBJMSG_SET_CLIPPING_TYPE = 537,            // 0 to 2: fades at that clipping distance of the camera, -1 never
    OBJMSG_SET_LOD_FOLLOWS_MESH = 538,         // on
    OBJMSG_SET_SUBMESH_ALPHA_BLEND = 600,      // s, on
    OBJMSG_SET_SUBMESH_ALPHA = 601,            // s, alpha
    OBJMSG_GET_SUBMESH_ALPHA_BLEND = 602,      // s -> on
    OBJMSG_GET_SUBMESH_ALPHA = 603,            // s, alpha
    OBJMSG_SET_SUBMESH_TWO_SIDED = 604,        // s, on
    OBJMSG_GET_SUBMESH_TWO_SIDED = 605,        // s -> on
    OBJMSG_SET_SUBMESH_TWO_PASS_ALPHA = 606,   // s, on
    OBJMSG_GET_SUBMESH_TWO_PASS_ALPHA = 607,   // s -> on
    OBJMSG_SET_SUBMESH_BLEND_OP = 608,         // s, D3DBLENDOP
    OBJMSG_SET_SUBMESH_SRC_BLEND = 609,        // s, D3DBLEND
    OBJMSG_SET_SUBMESH_DEST_BLEND = 610,       // s, D3DBLEND
    OBJMSG_SET_SUBMESH_DEPTH_TEST = 611,       // s, on
};

enum ANIMSG_ID
{
    ANIMSG_SET_ANI_CACHE = 497,                // on
    ANIMSG_GET_ANI_SLOT = 499,                 // -> animation slot
    ANIMSG_GET_ANI_LENGTH = 500,               // animation -> frames
    ANIMSG_GET_ROOT_DELTA = 501,               // TwAniBlendInfo*
    ANIMSG_GET_ANI_COUNT = 502,                // -> count
    ANIMSG_PLAY_ANI = 503,                     // animation, frame
    ANIMSG_BLEND_ANI = 504,                    // animation, frame, weight
    ANIMSG_PUSH_CURRENT_ANI = 505,             // TwCurrentAni*
    ANIMSG_PUSH_BLEND_ANI = 506,               // TwBlendAni*
    ANIMSG_GET_BONE_NAMES = 507,               // char[][256], or null to count -> count
    ANIMSG_SET_ROOT_AXIS_MASK = 508,           // 1 x, 2 y, 4 z
    ANIMSG_LINK_OBJECT_TO_BONE_NAME = 510,     // bone name, child
    ANIMSG_UNLINK_BONE = 513,                  // bone
    ANIMSG_LINK_PARTICLE_TO_BONE_NAME = 514,   // bone name, particle, D3DXMATRIX* or null
    ANIMSG_LINK_PARTICLE = 515,                // bone, particle, D3DXMATRIX* or null
    ANIMSG_UNLINK_PARTICLE = 516,              // particle -> D3DXMATRIX*
    ANIMSG_UNLINK_BONE_PARTICLES = 517,        // bone
    ANIMSG_UPDATE_NO_CAMERA = 519,
    ANIMSG_GET_BONE_MATRIX_BY_NAME = 520,        // name -> D3DXMATRIX*
    ANIMSG_FIND_BONE = 521,                      // name -> bone or -1
    ANIMSG_SET_RAGDOLL_LINK_ACTOR = 522,         // bone by which a held ragdoll hangs
    ANIMSG_GET_BONE_REST_MATRIX_BY_NAME = 523,   // name -> D3DXMATRIX*
    ANIMSG_GET_ROOT_ROTATION = 530,              // animation, frame, D3DXMATRIX*
    ANIMSG_GET_ROOT_TRANSFORM = 531,             // animation, frame, D3DXMATRIX*
    ANIMSG_GET_BONE_COUNT = 532,                 // -> count
    ANIMSG_GET_BONE_NAME = 533,                  // bone -> text
    ANIMSG_SET_RESERVED_VALUE = 535,
    ANIMSG_GET_RAGDOLL_STATE = 536,       // position, velocity; either may be null
    ANIMSG_SET_COLLISION_OBJECTS = 552,   // std::vector<CollisionMeshInfo>*
    ANIMSG_ENABLE_RAGDOLL = 555,          // std::vector<SimulInfo>* or null, 0
    ANIMSG_SET_SIMULATION_MODE = 556,     // 1 or 0
    ANIMSG_RELEASE_PHYSICS = 557,
    ANIMSG_ADD_BONE_OVERRIDE = 560,   // bone name, float[3] degrees
    ANIMSG_CLEAR_BONE_OVERRIDES = 562,
};

enum OBJMSG_CLOTH_ID
{
    OBJMSG_CLOTH_ATTACH = 550,    // animated object; links the cloth to it as well
    OBJMSG_CLOTH_SCATTER = 551,   // float[3] velocity
    OBJMSG_CLOTH_RELEASE = 557,
    OBJMSG_CLOTH_FREEZE = 558,
};

enum LIGHTMSG_ID
{
    LIGHTMSG_SET_DIFFUSE = 1020,   // float[4], as all colours
    LIGHTMSG_SET_SPECULAR = 1021,
    LIGHTMSG_SET_AMBIENT = 1022,
    LIGHTMSG_GET_DIFFUSE = 1023,   // -> float[4]
    LIGHTMSG_GET_SPECULAR = 1024,
    LIGHTMSG_GET_AMBIENT = 1025,
    LIGHTMSG_SET_POSITION = 1026,   // x, y, z, range
    LIGHTMSG_GET_POSITION = 1027,
    LIGHTMSG_GET_PARAMETERS = 1028,   // a point light's colour
    LIGHTMSG_SET_RANGE = 1029,        // range
    LIGHTMSG_SET_PARAMETERS = 1030,
};
