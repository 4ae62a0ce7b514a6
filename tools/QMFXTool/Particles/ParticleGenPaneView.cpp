/*
 * Edits the particle group of one entry at a time, and everything on show follows from the entry
 * and the tree's selection. OnEditParticle takes the entry, BuildTree fills the tree, and
 * OnSelChanged turns the selected item into m_Selected, from which texture, rows and arrow are
 * shown. Edits go the other way, from a row's control through its CFXPropertyItem into the
 * emitter. A change that adds, removes or resizes emitters has to run inside ChangeEmitters, which
 * takes down what plays the group. m_bModified holds until a save or restore succeeds. Saving
 * along with other files comes in two messages, OnWriteParticle and then OnParticleSaved.
 */
#include "ParticleGenPaneView.h"
#include "EngineReport.h"
#include "FXToolManager.h"
#include "FilesElsewhere.h"
#include "PaneLink.h"
#include "ParticlePropertyCtrl.h"
#include "ParticleTableCtrls.h"
#include "ToolFXParticleElement.h"
#include "messages.h"
#include "resource.h"
#include "savefiles.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twparticle.h"
#include <algorithm>

namespace {

// These ids have to match the controls of the dialog template: OnSize moves most of them through
// the pointer that GetDlgItem returns, without a check for null.
enum : UINT
{
    IDC_CHANGE = 4,
    IDC_TEXTURE_PATH = 1002,
    IDC_NEXT_MIP = 1008,
    IDC_NEXT_SLICE = 1009,
    IDC_TEXTURE_BOX = 1010,
    IDC_TEXTURE_PICTURE = 1011,
    IDC_TEXTURE_INFO = 1012,
    IDC_NEXT_FACE = 1013,
    IDC_PARAMETER_BOX = 1025,
    IDC_SAVE = 1027,
    IDC_RESTORE = 1028,
    IDC_PREVIOUS_MIP = 1029,
    IDC_PREVIOUS_SLICE = 1030,
    IDC_PREVIOUS_FACE = 1031,
    IDC_AUTO_SAVE = 1039,
};

// Each row ties a pair of buttons to the part of the texture they step through. The message map,
// EnableControls and OnStep run over the whole table, but OnSize counts to 3 by itself, so another
// row needs that loop changed too.
constexpr struct
{
    UINT nPrevious, nNext;
    CTexturePreview::Part nPart;
} ARROWS[] = {{IDC_PREVIOUS_MIP, IDC_NEXT_MIP, CTexturePreview::MIP_LEVEL},
              {IDC_PREVIOUS_SLICE, IDC_NEXT_SLICE, CTexturePreview::SLICE},
              {IDC_PREVIOUS_FACE, IDC_NEXT_FACE, CTexturePreview::FACE}};

enum IMAGE   // each followed by the one of its selected state
{
    IMAGE_ROOT = 0,
    IMAGE_EMITTER = 2,
    IMAGE_GROUP = 4
};

/// Items keep their emitter and parameter group, each counted from 1.
LPARAM PackItem(int nEmitter, int nGroup) { return (nEmitter + 1) << 8 | (nGroup + 1); }

CString GetEmitterName(int nEmitter)
{
    char szName[32];
    snprintf(szName, sizeof(szName), "Object %02d", nEmitter);
    return szName;
}

// Puts the same value at time 0 and time 1, so the table starts out constant over its whole span.
void AddKeys(CTwFXTable& table, int nType, float fValue)
{
    for (const float fTime : {0.0f, 1.0f})
        table.AddKey(std::make_unique<CTwFXTableValue>(nType, fTime, fValue, fValue, fValue));
}

}

const MsgMap& CParticleGenPaneView::Map()
{
    using View = CParticleGenPaneView;
    // Built once, on the first call. The lambda is there because the six arrow buttons get their
    // rows from ARROWS in a loop; all of them lead to OnStep, which tells them apart by id.
    static const MsgMap map = [] {
        std::vector<MsgRow> rows = {
            Wm<WM_SIZE, &View::OnSize>(),
            Wm<WM_DESTROY, &View::OnDestroy>(),
            Wm<WM_CONTEXTMENU, &View::OnContextMenu>(),
            Message<&View::OnEditParticle>(WM_FX_EDIT_PARTICLE),
            Message<&View::OnAskToSave>(WM_FX_ASK_TO_SAVE),
            Message<&View::OnWriteParticle>(WM_FX_WRITE_PARTICLE),
            Message<&View::OnParticleSaved>(WM_FX_PARTICLE_SAVED),
            Message<&View::OnDeviceReset>(WM_FX_DEVICE_RESET),
            Message<&View::OnRowChanged>(WM_FX_PARAM_ROW_CHANGED),
            Message<&View::OnVectorEdited>(WM_FX_VECTOR_EDITED),
            Message<&View::OnMarkModified>(WM_FX_MARK_MODIFIED),
            Message<&View::OnShowAllEmitters>(WM_FX_SHOW_ALL_EMITTERS),
            Message<&View::OnTreeCheck>(WM_FX_TREE_CHECK),
            Notify<&View::OnSelChanged>(IDC_TREE, TVN_SELCHANGED),
            Command<&View::OnAddObject>(ID_ADD),
            Command<&View::OnRemoveObject>(ID_REMOVE),
            Command<&View::OnCopy>(ID_COPY_EMITTER),
            Command<&View::OnPaste>(ID_PASTE_EMITTER),
            Command<&View::OnShowAlpha>(ID_SHOW_ALPHA),
            Command<&View::OnReloadTexture>(ID_RELOAD_TEXTURE),
            ::Control<&View::OnChangeTexture>(IDC_CHANGE, BN_CLICKED),
            ::Control<&View::OnSave>(IDC_SAVE, BN_CLICKED),
            ::Control<&View::OnRestore>(IDC_RESTORE, BN_CLICKED),
            ::Control<&View::OnAutoSave>(IDC_AUTO_SAVE, BN_CLICKED),
        };
        for (const auto& arrow : ARROWS)
            for (const UINT nButton : {arrow.nPrevious, arrow.nNext})
                rows.push_back(::Control<&View::OnStep>(nButton, BN_CLICKED));
        return MsgMap(CFormView::Map, rows);
    }();
    return map;
}

CParticleGenPaneView::CParticleGenPaneView() : CFormView(IDD_PARTICLE_GENERATOR) {}
CParticleGenPaneView::~CParticleGenPaneView() = default;

void CParticleGenPaneView::OnInitialUpdate()
{
    CFormView::OnInitialUpdate();
    // m_pParameters doubles as the mark that the controls are set up. A second call must not
    // subclass them again or create another parameter control.
    if (m_pParameters)
        return;
    Manager().SetGenerator(this);
    m_Tree.SubclassDlgItem(IDC_TREE, this);
    m_Tree.EnableMultiSelect();
    CImageList images;
    images.Create(IDB_GENERATOR);
    m_Tree.SetImageList(images);
    m_Tree.UseCheckImages();
    m_Picture.SubclassDlgItem(IDC_TEXTURE_PICTURE, this);
    m_pParameters = new CParticlePropertyCtrl;
    m_pParameters->Create({0, 0, 0, 0}, this, IDC_PARAMETER_CTRL);
    RECT client;
    GetClientRect(&client);
    // OnSize ignores every message that comes before m_pParameters is set, so the first layout has
    // to be asked for here.
    OnSize(SIZE_RESTORED, client.right, client.bottom);
    // Without an entry this builds the empty state: a lone root item and disabled controls.
    OnEditParticle(0, 0);
}

void CParticleGenPaneView::OnDestroy()
{
    m_Texture.ReleaseSurface();
    // Only a manager that still exists is told that the generator is gone; the window may outlive
    // it.
    if (CFXToolManager::HasInstance())
        Manager().SetGenerator(nullptr);
    CFormView::OnDestroy();
}

/// The tree and the parameters take what the texture and the buttons leave. In a low window the texture stands beside the tree.
void CParticleGenPaneView::OnSize(UINT nType, int cx, int cy)
{
    constexpr int nLeastWidth = 480, nLeastHeight = 290, nGap = 6, nLeftWidth = 206, nLow = 440;
    constexpr int nPictureSize = CTexturePreview::SIZE_IN_PIXELS, nBoxTop = 18, nInfoHeight = 46, nButton = 23;
    CFormView::OnSize(nType, cx, cy);
    // WM_SIZE can come before OnInitialUpdate has made the controls that are placed below.
    if (!m_pParameters)
        return;
    SetScrollSizes(MM_TEXT, {nLeastWidth, nLeastHeight});
    // Child windows are placed relative to the visible corner, so place takes the scroll position
    // off every coordinate. Without that a resize in a scrolled view would shift the controls.
    const POINT scroll = GetScrollPosition();
    const int nWidth = std::max(cx, nLeastWidth), nHeight = std::max(cy, nLeastHeight);
    const bool bBeside = nHeight < nLow;
    // The tree's width when it stands beside the texture: a view 740 wide gives 140, one of 480
    // gives the least, 130, and from 750 on it stays at 150.
    const int nTreeWidth = std::clamp(nWidth - 600, 130, 150);
    const auto place = [&](UINT nID, int x, int y, int w, int h) { GetDlgItem(int(nID))->MoveWindow(x - scroll.x, y - scroll.y, w, h); };

    constexpr int nBoxHeight = nBoxTop + nPictureSize + nInfoHeight + nButton + 2 * nGap;
    // Beside the tree, the texture box starts at the top gap. Otherwise it is measured up from the
    // bottom edge, and the tree gets the height that is left above it.
    const int nBox = bBeside ? nGap : nHeight - nBoxHeight - nGap, nBoxLeft = bBeside ? nTreeWidth + 2 * nGap : nGap;
    place(IDC_TREE, nGap, nGap, bBeside ? nTreeWidth : nLeftWidth, (bBeside ? nHeight : nBox) - 2 * nGap);
    place(IDC_TEXTURE_BOX, nBoxLeft, nBox, nLeftWidth, nBoxHeight);
    const int nInner = nBoxLeft + 6, nPicture = nBox + nBoxTop;
    place(IDC_TEXTURE_PICTURE, nInner, nPicture, nPictureSize, nPictureSize);
    for (int i = 0; i < 3; ++i) {
        // One row for each pair in ARROWS, 30 pixels apart. The buttons are 19 wide and start at 4
        // and 23 to the right of the picture, so that they touch.
        place(ARROWS[i].nPrevious, nInner + nPictureSize + 4, nPicture + i * 30, 19, 22);
        place(ARROWS[i].nNext, nInner + nPictureSize + 23, nPicture + i * 30, 19, 22);
    }
    place(IDC_TEXTURE_INFO, nInner, nPicture + nPictureSize + 2, nLeftWidth - 12, nInfoHeight);
    const int nPath = nPicture + nPictureSize + nInfoHeight + nGap;
    // The path is 206 - 76 = 130 wide and the button starts at 134, which leaves 4 pixels between
    // them.
    place(IDC_TEXTURE_PATH, nInner, nPath, nLeftWidth - 76, 22);
    place(IDC_CHANGE, nInner + nLeftWidth - 72, nPath, 60, nButton);

    const int x = nBoxLeft + nLeftWidth + nGap, nParameters = nHeight - nButton - 3 * nGap;
    place(IDC_PARAMETER_BOX, x, nGap, nWidth - x - nGap, nParameters);
    place(IDC_PARAMETER_CTRL, x + 6, nGap + nBoxTop, nWidth - x - nGap - 12, nParameters - nBoxTop - 6);
    // In a low window this goes under the texture box, whose column has the room; otherwise it
    // stands under the parameters.
    place(IDC_AUTO_SAVE, bBeside ? nBoxLeft : x, nHeight - nButton - nGap, 90, nButton);
    place(IDC_SAVE, nWidth - 2 * (70 + nGap), nHeight - nButton - nGap, 70, nButton);
    place(IDC_RESTORE, nWidth - 70 - nGap, nHeight - nButton - nGap, 70, nButton);
}

LRESULT CParticleGenPaneView::OnDeviceReset(WPARAM, LPARAM)
{
    // The surface belongs to the picture's window and is made anew for the device. The texture is
    // drawn afterwards in either case.
    if (!m_Texture.CreateSurface(m_Picture.m_hWnd))
        ShowMessage("텍스쳐 미리보기를 할 수 없습니다.");
    DrawTexture();
    return 0;
}

// The group

CTwParticleGroup* CParticleGenPaneView::GetGroup() const { return m_pEntry ? m_pEntry->GetGroup() : nullptr; }
// With nothing selected the index is -1. Callers rely on the group to answer null for it and take
// that as "no emitter".
CTwParticleEmitter* CParticleGenPaneView::GetEmitter() const { return GetGroup() ? GetGroup()->GetEmitter(m_Selected.nEmitter) : nullptr; }

/// IDCANCEL: the changes stay, unsaved.
int CParticleGenPaneView::SettleChanges()
{
    // Nothing to settle counts as yes, so callers go on without a question.
    if (!GetGroup() || !m_bModified)
        return IDYES;
    const int nAnswer = m_bAutoSave ? IDYES : ShowMessage("파티클이 변경되었습니다. 저장할레요?", "어케할레", MB_YESNOCANCEL);
    // A save that fails becomes IDCANCEL, which keeps the caller from leaving the group and losing
    // the changes. IDNO only reports the decision; undoing the changes is left to the caller.
    return nAnswer == IDYES && !SaveGroup() ? IDCANCEL : nAnswer;
}

LRESULT CParticleGenPaneView::OnEditParticle(WPARAM pEntry, LPARAM bGiveUp)
{
    // The message carries a CToolFXElement pointer as a plain number, so m_pEntry is cast to that
    // base before the comparison; the two addresses need not be equal otherwise. The list sends
    // the same entry again after it was modified there, and then unsaved changes are neither asked
    // about nor forgotten.
    const bool bSame = m_pEntry && pEntry == reinterpret_cast<WPARAM>(static_cast<CToolFXElement*>(m_pEntry));   // with another name
    const int nAnswer = bGiveUp || bSame ? IDYES : SettleChanges();
    // A nonzero answer refuses the change of entry. The particle list then puts its selection
    // back.
    if (nAnswer == IDCANCEL)
        return 1;
    // The group stays with its entry when this view turns to another one, so changes the user
    // gives up have to be undone by reading the file again.
    if (nAnswer == IDNO)
        ReadGroup();
    // Null for no entry as well as for one that is not a particle entry, such as a mesh. Either
    // way the generator shows its empty state.
    m_pEntry = dynamic_cast<CToolFXParticleElement*>(reinterpret_cast<CToolFXElement*>(pEntry));
    SetModified(bSame && m_bModified);
    // The index of the copied emitter means nothing in another group.
    m_nCopied = -1;
    BuildTree();
    return 0;
}

/// Before all that is open goes.
LRESULT CParticleGenPaneView::OnAskToSave(WPARAM, LPARAM) { return SettleChanges() == IDCANCEL; }

/// Takes the group as its file has it.
bool CParticleGenPaneView::ReadGroup()
{
    const CString strPath = m_pEntry->GetGroupPath();
    CTwFileStream stream(strPath.c_str());
    bool bRead = stream.IsValid();
    // A file that cannot be opened leaves the group untouched. One that opens but does not load
    // gives false as well, through bRead, which the lambda sets.
    if (bRead)
        ChangeEmitters([&](CTwParticleGroup& group) {
            const auto folder = CTwFolder::OfFile(strPath);   // its textures lie beside it
            bRead = group.Load(&stream) != 0;
        });
    if (bRead)
        NoteFile(strPath.c_str());
    else
        ShowMessage("파일 읽기 실패!!\n" + strPath);
    return bRead;
}

// The order matters. The elements' instances go first, then the entry's own, and the kernel
// carries out what is pending before the group changes. Afterwards the particles are counted anew
// and the instances come back in reverse, the entry's before the elements'. There has to be a
// group, which callers make sure of. Whatever the change needs to hand back, such as a new
// emitter's index, it writes to a variable of the caller.
void CParticleGenPaneView::ChangeEmitters(const std::function<void(CTwParticleGroup&)>& change)
{
    Manager().ForEachElementDelete();
    m_pEntry->DeleteInstance();
    Kernel().ProcessPostCommands();   // their particles are counted by the group as it was
    change(*GetGroup());
    GetGroup()->CountParticles();
    m_pEntry->RecreateInstance();
    Manager().ForEachElementRecreate();
}

void CParticleGenPaneView::SetModified(bool bModified)
{
    m_bModified = bModified;
    const CString strName = m_pEntry ? m_pEntry->m_strName : CString("Particle Group");
    // The asterisk before the name marks unsaved changes. OnEditParticle calls this before
    // BuildTree, when at first there is no root yet.
    if (const HTREEITEM hRoot = m_Tree.GetRootItem())
        m_Tree.SetItemText(hRoot, ((bModified ? "* " : "") + strName).c_str());
    EnableControls();
}

LRESULT CParticleGenPaneView::OnMarkModified(WPARAM bPrepare, LPARAM)
{
    if (!GetGroup())
        return 0;
    if (bPrepare && GetEmitter())
        GetEmitter()->Prepare();
    // Rewriting the title and the buttons is needed only for the first of a run of edits.
    if (!m_bModified)
        SetModified(true);
    return 0;
}

/// Particles that somebody else has saved meanwhile do not keep back what is saved with them: they are asked about afterwards.
LRESULT CParticleGenPaneView::OnWriteParticle(WPARAM, LPARAM)
{
    if (m_pEntry)
        m_pEntry->TakeCopy(Manager().GetProjectFolder());
    // Remembered until OnParticleSaved, which then saves this group by itself.
    m_bSaveApart = GetGroup() && m_bModified && IsFileUnseen(m_pEntry->GetGroupPath().c_str());
    // 1 only if the write was tried and failed. A group that is set apart counts as no failure, so
    // the rest can be saved. m_bModified stays set until OnParticleSaved, so a save that breaks
    // off in between leaves the group marked as changed.
    return !m_bSaveApart && !WriteGroup();
}

LRESULT CParticleGenPaneView::OnParticleSaved(WPARAM, LPARAM)
{
    // A group set apart has not been written yet and goes the whole way through SaveGroup.
    // Otherwise the file is written already and only the bookkeeping is left.
    if (m_bSaveApart)
        SaveGroup();
    else
        OnGroupSaved();
    return 0;
}

bool CParticleGenPaneView::WriteGroup()
{
    const auto write = [this](CTwDataStream& stream) { GetGroup()->Save(&stream); };
    // No group, or one without changes, counts as written and leaves the file alone.
    return !GetGroup() || !m_bModified || TwSaveStream(m_pEntry->GetGroupPath().c_str(), write);
}

void CParticleGenPaneView::OnGroupSaved()
{
    if (!GetGroup() || !m_bModified)
        return;
    SetModified(false);
    // A set, so that a texture shared by several emitters is in it once.
    std::set<CString> textures;
    for (int i = 0; i < GetGroup()->GetEmitterCount(); ++i)
        textures.insert(GetTexturePath(i));
    TellOfFilesElsewhere(m_pEntry->GetGroupPath(), textures);
}

bool CParticleGenPaneView::SaveGroup()
{
    if (m_pEntry)
        m_pEntry->TakeCopy(Manager().GetProjectFolder());
    // WriteGroup is handed over as the step that does the writing. On false m_bModified stays set,
    // and SettleChanges turns that into a cancel.
    if (!GetGroup() || !SaveFiles(m_pEntry->GetGroupPath(), [this] { return WriteGroup(); }))
        return false;
    OnGroupSaved();
    return true;
}

void CParticleGenPaneView::OnRestore()
{
    if (!GetGroup() || !ReadGroup())
        return;
    SetModified(false);
    // BuildTree ends with nothing selected and overwrites m_Selected, so the selection is kept
    // here. If the file has fewer emitters, Select finds no item and the selection stays empty.
    const Selection shown = m_Selected;
    BuildTree();
    Select(shown);
}

void CParticleGenPaneView::OnAutoSave()
{
    m_bAutoSave = ::GetButtonCheck(::GetDlgItem(m_hWnd, IDC_AUTO_SAVE)) != 0;
    EnableControls();
}

void CParticleGenPaneView::EnableControls()
{
    const bool bTexture = GetEmitter() != nullptr;
    const auto enable = [this](UINT nID, bool bEnable) { ::EnableWindow(::GetDlgItem(m_hWnd, nID), bEnable); };
    // With auto save on, SettleChanges saves without asking, and both buttons are off.
    for (const UINT nID : {IDC_SAVE, IDC_RESTORE})
        enable(nID, m_bModified && !m_bAutoSave);
    enable(IDC_TREE, GetGroup() != nullptr);
    for (const UINT nID : {IDC_CHANGE, IDC_TEXTURE_PATH, IDC_TEXTURE_INFO})
        enable(nID, bTexture);
    // An arrow is of use only if the texture has more than one mip level, slice or face.
    for (const auto& arrow : ARROWS)
        for (const UINT nID : {arrow.nPrevious, arrow.nNext})
            enable(nID, bTexture && m_Texture.GetCount(arrow.nPart) > 1);
}

// Tree

void CParticleGenPaneView::BuildTree(std::vector<bool> shown)
{
    // Keeps OnSelChanged quiet while items go and come, when the tree and m_Shown do not match the
    // group. It is called once at the end instead.
    m_bFilling = true;
    m_Tree.DeleteAllItems();
    const CTwParticleGroup* pGroup = GetGroup();
    m_Tree.InsertItem(pGroup ? m_pEntry->m_strName.c_str() : "Particle Group", IMAGE_ROOT, IMAGE_ROOT + 1);
    m_Shown = std::move(shown);
    // Emitters the list does not cover are ticked: an empty list and three emitters give three
    // ticks. This has to be done before InsertEmitter, which reads the tick from m_Shown.
    m_Shown.resize(pGroup ? size_t(pGroup->GetEmitterCount()) : 0, true);
    for (int i = 0; i < int(m_Shown.size()); ++i)
        InsertEmitter(i);
    m_Tree.Expand(m_Tree.GetRootItem(), TVE_EXPAND);
    m_bFilling = false;
    // The flag does not change here; the call puts the asterisk on the new root.
    SetModified(m_bModified);
    OnSelChanged(nullptr, nullptr);
}

// m_Shown must already have an element for this emitter. Below it comes one item for each
// parameter group, with the group's index in its data.
HTREEITEM CParticleGenPaneView::InsertEmitter(int nEmitter)
{
    const HTREEITEM hEmitter = m_Tree.InsertItem(GetEmitterName(nEmitter).c_str(), IMAGE_EMITTER, IMAGE_EMITTER + 1, m_Tree.GetRootItem(),
                                                 TVI_LAST, PackItem(nEmitter, -1));
    m_Tree.SetCheck(hEmitter, m_Shown[nEmitter]);
    for (int i = 0; i < PARTICLE_GROUP_COUNT; ++i)
        m_Tree.InsertItem(GetParticleParameters()[i].szName, IMAGE_GROUP, IMAGE_GROUP + 1, hEmitter, TVI_LAST, PackItem(nEmitter, i));
    return hEmitter;
}

CParticleGenPaneView::Selection CParticleGenPaneView::GetSelection(HTREEITEM hItem) const
{
    // Undoes PackItem: emitter 2 without a group is stored as 0x300 and comes back as 2 and -1. No
    // item counts as 0, which gives -1 for both. The group has to fit into the low byte.
    const int nData = hItem ? int(m_Tree.GetItemData(hItem)) : 0;
    return {(nData >> 8) - 1, (nData & 0xFF) - 1};
}

void CParticleGenPaneView::Select(Selection item)
{
    // A null parent gives null, so if the emitter is not found, the search for its group finds
    // nothing either.
    const auto findChild = [this](HTREEITEM hParent, LPARAM nData) {
        HTREEITEM hItem = hParent ? m_Tree.GetChildItem(hParent) : nullptr;
        while (hItem && m_Tree.GetItemData(hItem) != nData)
            hItem = m_Tree.GetNextSiblingItem(hItem);
        return hItem;
    };
    HTREEITEM hItem = findChild(m_Tree.GetRootItem(), PackItem(item.nEmitter, -1));
    if (item.nGroup != -1)
        hItem = findChild(hItem, PackItem(item.nEmitter, item.nGroup));
    if (!hItem)
        return;
    m_Tree.EnsureVisible(hItem);
    m_Tree.SelectOnly(hItem);
}

void CParticleGenPaneView::OnSelChanged(NMHDR*, LRESULT*)
{
    if (m_bFilling)
        return;
    // Several selected items count as none. The order of the three calls below matters: ShowVector
    // hands out the address of a vector in m_Items, which ShowRows has just filled anew.
    m_Selected = GetSelection(m_Tree.GetOnlySelected());
    ShowTexture();
    ShowRows();
    ShowVector();
}

/// The preview shows the selected direction as an arrow.
void CParticleGenPaneView::ShowVector()
{
    const bool bVector = GetEmitter() && (m_Selected.nGroup == PARTICLE_SPEED || m_Selected.nGroup == PARTICLE_GRAVITY);
    // The preview gets the address of the vector itself and turns it in place. ShowRows destroys
    // the items, so this has to follow it each time, with the new address or 0 to take the old one
    // back.
    SendToPane(ID_PANE_PARTICLE_PREVIEW, WM_FX_PREVIEW_VECTOR, bVector ? reinterpret_cast<WPARAM>(m_Items[0]->m_Vector) : 0);
}

LRESULT CParticleGenPaneView::OnTreeCheck(WPARAM hItem, LPARAM bOn)
{
    const Selection item = GetSelection(reinterpret_cast<HTREEITEM>(hItem));
    // Only an emitter's own tick counts; those of the root and of parameter groups are passed
    // over.
    if (item.nEmitter >= 0 && item.nEmitter < int(m_Shown.size()) && item.nGroup == -1)
        m_Shown[item.nEmitter] = bOn != 0;
    return 0;
}

/// The preview shows those that are ticked, the effect all.
LRESULT CParticleGenPaneView::OnShowAllEmitters(WPARAM bAll, LPARAM)
{
    // The state is set in the group's own emitters, so it holds for whatever plays them until the
    // next such message.
    for (int i = 0; GetGroup() && i < GetGroup()->GetEmitterCount(); ++i)
        GetGroup()->GetEmitter(i)->SetEnabled(bAll || m_Shown[i]);
    return 0;
}

// Parameters

void CParticleGenPaneView::ShowRows()
{
    // Filling the controls must not come back through OnRowChanged as an edit by the user.
    m_bFilling = true;
    // The rows go while the items they were made from still exist.
    m_pParameters->RemoveAllRows();
    m_Items.clear();
    // A selected emitter without a parameter group has no rows, so the list stays empty.
    if (CTwParticleEmitter* pEmitter = m_Selected.nGroup == -1 ? nullptr : GetEmitter()) {
        PARTICLE_EMITTER_DATA data;
        pEmitter->GetParam(&data);
        for (const FXItemRow& row : GetParticleParameters()[m_Selected.nGroup].items) {
            m_Items.push_back(std::make_unique<CFXPropertyItem>(row));
            // The row's number is its index in m_Items, and OnRowChanged and TakeRow count on
            // that.
            const int nRow = int(m_Items.size()) - 1;
            ReadParticleParameter(data, m_Selected.nGroup, nRow, *m_Items.back());
            m_pParameters->AddRow(*m_Items.back());
            m_pParameters->ShowItem(nRow, *m_Items.back());
        }
        // The controls are bound to the emitter's own tables, not to a copy: 0 is colour, 1 alpha,
        // 2 scale. That is why OnRemoveObject drops the selection before the emitter goes.
        if (m_pParameters->GetColorTable())
            m_pParameters->GetColorTable()->Bind(pEmitter->GetTable(0));
        if (m_pParameters->GetGraph() && m_Selected.nGroup == PARTICLE_ALPHA)
            m_pParameters->GetGraph()->Bind(pEmitter->GetTable(1), CTableGraphCtrl::KIND_ALPHA);
        if (m_pParameters->GetGraph() && m_Selected.nGroup == PARTICLE_SCALE)
            m_pParameters->GetGraph()->Bind(pEmitter->GetTable(2), CTableGraphCtrl::KIND_SCALE);
    }
    m_bFilling = false;
}

LRESULT CParticleGenPaneView::OnRowChanged(WPARAM nChanged, LPARAM)
{
    const int nRow = int(nChanged);
    if (m_bFilling || !GetEmitter() || nRow >= int(m_Items.size()))
        return 0;
    // From the control into the item, then with TakeRow from the item into the emitter.
    m_pParameters->ReadItem(nRow, *m_Items[nRow]);
    TakeRow(nRow);
    if (m_Items[nRow]->m_nKind == FXITEM_VECTOR)
        ShowVector();
    return 0;
}

void CParticleGenPaneView::TakeRow(int nRow)
{
    PARTICLE_EMITTER_DATA data;
    GetEmitter()->GetParam(&data);
    const int nCount = data.nParticleCount;
    WriteParticleParameter(data, m_Selected.nGroup, nRow, *m_Items[nRow]);
    const auto change = [&](CTwParticleGroup& group) { group.GetEmitter(m_Selected.nEmitter)->SetParam(&data); };
    // SetParam takes the whole structure, of which one row has changed. If the particle count is
    // the same, as after a new speed, it is set in place and playback goes on. Going from 50 to 80
    // particles needs ChangeEmitters, which makes the instances anew and counts the particles
    // itself.
    if (data.nParticleCount == nCount) {
        change(*GetGroup());
        GetGroup()->CountParticles();
    } else {
        ChangeEmitters(change);
    }
    if (!m_bModified)
        SetModified(true);
    SendToPane(ID_PANE_PARTICLE_PREVIEW, WM_FX_PARTICLE_CHANGED);
}

/// The preview has turned the arrow of a direction, which is the first row's vector.
LRESULT CParticleGenPaneView::OnVectorEdited(WPARAM, LPARAM)
{
    if (m_Items.empty() || !GetEmitter())
        return 0;
    // The opposite way to OnRowChanged: the item already holds the new vector, since the preview
    // writes to it through the address from ShowVector, and the control has to catch up.
    m_pParameters->ShowItem(0, *m_Items[0]);
    TakeRow(0);
    return 0;
}

// Emitters

void CParticleGenPaneView::OnAddObject()
{
    if (!GetGroup())
        return;
    int nEmitter = -1;
    ChangeEmitters([&](CTwParticleGroup& group) {
        const PARTICLE_EMITTER_DATA data = GetNewEmitterData();
        nEmitter = group.AddEmitter(&data);
        CTwParticleEmitter& emitter = *group.GetEmitter(nEmitter);
        // Tables in the order colour, alpha, scale. The new emitter keeps full colour and alpha,
        // 1, and a scale of 40 from time 0 to 1.
        AddKeys(*emitter.GetTable(0), FX_VALUE_COLOR, 1);
        AddKeys(*emitter.GetTable(1), FX_VALUE_ALPHA, 1);
        AddKeys(*emitter.GetTable(2), FX_VALUE_SCALE, 40);
    });
    // The tick has to be there before InsertEmitter reads it. Ticks are found by the emitter's
    // index, so this counts on the new one being the last.
    m_Shown.push_back(true);
    InsertEmitter(nEmitter);
    Select({nEmitter});
    SetModified(true);
    SendToPane(ID_PANE_PARTICLE_PREVIEW, WM_FX_PARTICLE_CHANGED);
}

void CParticleGenPaneView::OnRemoveObject()
{
    const Selection item = GetSelection(m_Tree.GetOnlySelected());
    // Only an emitter itself can be removed, not the root or one of its parameter groups.
    if (!GetGroup() || item.nEmitter == -1 || item.nGroup != -1)
        return;
    m_Tree.ClearSelection();   // no row shows its tables any more
    ChangeEmitters([&](CTwParticleGroup& group) { group.RemoveEmitter(item.nEmitter); });
    // The emitters behind the removed one move up, so a remembered index could mean another
    // emitter. The tree is built anew for the same reason: names and item data hold the index.
    m_nCopied = -1;
    // Set directly, as BuildTree shows the state on the new root.
    m_bModified = true;
    std::vector<bool> shown = m_Shown;
    // The others keep their ticks: on, off, on without the middle one gives on, on.
    shown.erase(shown.begin() + item.nEmitter);
    BuildTree(std::move(shown));
    SendToPane(ID_PANE_PARTICLE_PREVIEW, WM_FX_PARTICLE_CHANGED);
}

// Only the index is kept, so pasting takes the emitter as it is then, with edits made since the
// copy.
void CParticleGenPaneView::OnCopy() { m_nCopied = GetSelection(m_Tree.GetOnlySelected()).nEmitter; }

void CParticleGenPaneView::OnPaste()
{
    // With nothing copied the index is -1, for which null is expected.
    if (!GetGroup() || !GetGroup()->GetEmitter(m_nCopied))
        return;
    int nEmitter = -1;
    ChangeEmitters([&](CTwParticleGroup& group) {
        nEmitter = group.CloneEmitter(m_nCopied);
        for (int i = 0; i < 3; ++i)
            group.GetEmitter(nEmitter)->GetTable(i)->CopyFrom(*group.GetEmitter(m_nCopied)->GetTable(i));
    });
    m_Shown.push_back(true);
    InsertEmitter(nEmitter);
    Select({nEmitter});
    SetModified(true);
    SendToPane(ID_PANE_PARTICLE_PREVIEW, WM_FX_PARTICLE_CHANGED);
}

void CParticleGenPaneView::OnContextMenu(CWnd* pWnd, POINT point)
{
    CMenu menu;
    menu.LoadMenu(IDR_CONTEXT);
    // The point is in screen coordinates, and TrackPopupMenu needs it that way, so a copy is
    // converted to test whether it lies in the picture.
    POINT inPicture = point;
    m_Picture.ScreenToClient(&inPicture);
    const bool bTexture = inPicture.x >= 0 && inPicture.y >= 0 && inPicture.x < CTexturePreview::SIZE_IN_PIXELS &&
                          inPicture.y < CTexturePreview::SIZE_IN_PIXELS;
    if (!bTexture && pWnd != &m_Tree)
        return;
    // Before the commands are enabled, so that they go by the row under the pointer.
    if (!bTexture)
        SelectRowAt(m_Tree, point);
    CMenu* pPopup = menu.FindPopup(bTexture ? "Texture View Type" : "Particle Generator Tree Context");
    const auto enable = [pPopup](UINT nID, bool bEnable) { pPopup->EnableMenuItem(nID, bEnable ? MF_ENABLED : MF_GRAYED); };
    if (bTexture) {
        pPopup->CheckMenuItem(ID_SHOW_ALPHA, m_bShowAlpha ? MF_CHECKED : MF_UNCHECKED);
        enable(ID_RELOAD_TEXTURE, GetEmitter());
    } else {
        const HTREEITEM hItem = m_Tree.GetOnlySelected();
        const Selection item = GetSelection(hItem);
        const bool bEmitter = item.nEmitter != -1 && item.nGroup == -1;
        // Emitters are added to the root, the others work on an emitter. Pasting needs no certain
        // row, just an emitter copied earlier.
        enable(ID_ADD, GetGroup() && hItem && hItem == m_Tree.GetRootItem());
        enable(ID_REMOVE, bEmitter);
        enable(ID_COPY_EMITTER, bEmitter);
        enable(ID_PASTE_EMITTER, m_nCopied != -1);
    }
    pPopup->TrackPopupMenu(TPM_LEFTALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}

// Texture

CString CParticleGenPaneView::GetTexturePath(int nEmitter) const
{
    const CString strTexture = GetGroup()->GetEmitterTexture(nEmitter), strGroup = m_pEntry->GetGroupPath();
    // TwGetFileName returns a pointer into the string it is given; if that is the start, the name
    // has no folder. Such a texture lies beside the group's file: "smoke.dds" for a group in "fx\"
    // becomes "fx\smoke.dds", while "tex\smoke.dds" and an empty name stay as they are.
    const bool bHere = strTexture.empty() || TwGetFileName(strTexture.c_str()) != strTexture.c_str();
    return bHere ? strTexture : strGroup.substr(0, TwGetFileName(strGroup.c_str()) - strGroup.c_str()) + strTexture;
}

void CParticleGenPaneView::ShowTexture()
{
    const CString strPath = GetEmitter() ? GetTexturePath(m_Selected.nEmitter) : CString();
    if (strPath.empty())
        m_Texture.Clear();
    else
        m_Texture.Load(strPath.c_str());
    SetDlgItemText(IDC_TEXTURE_PATH, strPath.c_str());
    SetEditSel(::GetDlgItem(m_hWnd, IDC_TEXTURE_PATH), int(strPath.size()), int(strPath.size()));   // the file's name, at the end, shows
    SetDlgItemText(IDC_TEXTURE_INFO, m_Texture.GetInfo().c_str());
    // After loading, since the arrows depend on the counts of the new texture.
    EnableControls();
    DrawTexture();
}

void CParticleGenPaneView::OnStep(UINT nButton)
{
    for (const auto& arrow : ARROWS)
        if (nButton == arrow.nPrevious || nButton == arrow.nNext)
            m_Texture.Step(arrow.nPart, nButton == arrow.nNext ? 1 : -1);
    SetDlgItemText(IDC_TEXTURE_INFO, m_Texture.GetInfo().c_str());
    DrawTexture();
}

void CParticleGenPaneView::OnShowAlpha()
{
    // Changes just the view, not the group, so nothing is marked as modified.
    m_bShowAlpha = !m_bShowAlpha;
    DrawTexture();
}

void CParticleGenPaneView::OnReloadTexture()
{
    if (!GetEmitter())
        return;
    // Index -1 means that the emitter has no texture loaded which could be read again, so it is
    // given its path once more. The group does not count as modified by this.
    if (GetEmitter()->GetTexture() != -1)
        Kernel().ReloadTexture(GetEmitter()->GetTexture());
    else
        GetGroup()->SetEmitterTexture(m_Selected.nEmitter, GetTexturePath(m_Selected.nEmitter).c_str());
    ShowTexture();
}

void CParticleGenPaneView::OnChangeTexture()
{
    if (!GetEmitter())
        return;
    CFileDialog dialog(true, "dds", nullptr, OFN_FILEMUSTEXIST | OFN_HIDEREADONLY, "DDS File (*.dds)|*.dds|All Files (*.*)|*.*||", this);
    dialog.m_strTitle = "Open DDS Texture File";
    const CString strGroup = m_pEntry->GetGroupPath();   // beside which it has to lie
    dialog.m_strInitialDir = strGroup.substr(0, TwGetFileName(strGroup.c_str()) - strGroup.c_str());
    if (dialog.DoModal() != IDOK)
        return;
    constexpr size_t nLongest = 259;   // of a name in the particles' file
    // The limit is for the name without its folder, and strlen counts bytes, not characters.
    if (strlen(TwGetFileName(dialog.GetPathName().c_str())) > nLongest) {
        ShowMessage(dialog.GetPathName() + "\nParticles cannot hold so long a name. Give the file a shorter one.");
        return;
    }
    const CString strOld = GetTexturePath(m_Selected.nEmitter);
    Kernel().TakeOtherFiles();
    GetGroup()->SetEmitterTexture(m_Selected.nEmitter, dialog.GetPathName().c_str());
    // A report that is not empty turns the change down: the emitter gets its old path back and the
    // group is not marked as modified.
    if (const CString strOthers = ReportOtherFiles(); !strOthers.empty()) {
        GetGroup()->SetEmitterTexture(m_Selected.nEmitter, strOld.c_str());
        ShowMessage(strOthers);
        return;
    }
    SetModified(true);
    ShowTexture();
    // No mip level means that the preview could not read the file. The emitter keeps the new path
    // all the same.
    if (m_Texture.GetCount(CTexturePreview::MIP_LEVEL) == 0)
        ShowMessage("파일 읽기에 실패하였습니다.\n" + dialog.GetPathName());
}
