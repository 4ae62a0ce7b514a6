#pragma once
#include "NotifyingControls.h"
#include "ParticleParams.h"
#include "TexturePreview.h"
#include "toolkit.h"

class CParticlePropertyCtrl;
class CToolFXParticleElement;
class CTwParticleEmitter;
class CTwParticleGroup;

/// The particle generator: edits the group of the particle entry that is selected in the Particle List. A tree shows its emitters
/// with their parameter groups; the parameters of the selected one stand beside it, its texture below.
class CParticleGenPaneView : public CFormView
{
public:
    MESSAGE_MAP;
    CParticleGenPaneView();
    ~CParticleGenPaneView() override;
    void OnInitialUpdate() override;

private:
    struct Selection
    {
        int nEmitter = -1;
        int nGroup = -1;   // PARTICLE_GROUP; -1: the emitter itself
    };

    void OnSize(UINT nType, int cx, int cy);
    void OnDestroy();
    LRESULT OnEditParticle(WPARAM pEntry, LPARAM bGiveUp);
    LRESULT OnAskToSave(WPARAM, LPARAM);
    LRESULT OnWriteParticle(WPARAM, LPARAM);
    LRESULT OnParticleSaved(WPARAM, LPARAM);
    LRESULT OnDeviceReset(WPARAM, LPARAM);
    LRESULT OnRowChanged(WPARAM nRow, LPARAM);
    LRESULT OnVectorEdited(WPARAM, LPARAM);
    LRESULT OnMarkModified(WPARAM bPrepare, LPARAM);
    LRESULT OnShowAllEmitters(WPARAM bAll, LPARAM);
    LRESULT OnTreeCheck(WPARAM hItem, LPARAM bOn);
    void OnSelChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnContextMenu(CWnd* pWnd, POINT point);
    void OnAddObject();
    void OnRemoveObject();
    void OnCopy();
    void OnPaste();
    void OnShowAlpha();
    void OnReloadTexture();
    void OnChangeTexture();
    void OnStep(UINT nButton);
    void OnSave() { SaveGroup(); }
    void OnRestore();
    void OnAutoSave();

    CTwParticleGroup* GetGroup() const;       // null: there is nothing to edit
    CTwParticleEmitter* GetEmitter() const;   // the selected one; null: none
    Selection GetSelection(HTREEITEM hItem) const;
    void BuildTree(std::vector<bool> shown = {});   // new emitters are ticked
    HTREEITEM InsertEmitter(int nEmitter);
    void Select(Selection item);
    void ShowRows();
    void ShowVector();
    void TakeRow(int nRow);   // into the emitter
    void ShowTexture();
    void DrawTexture() { m_Texture.Draw(m_bShowAlpha); }
    CString GetTexturePath(int nEmitter) const;
    /// What plays the group is made anew around a change of its emitters.
    void ChangeEmitters(const std::function<void(CTwParticleGroup&)>& change);
    void SetModified(bool bModified);
    bool SaveGroup();   // false: the user was told why not
    bool WriteGroup();
    void OnGroupSaved();
    int SettleChanges();
    bool ReadGroup();
    void EnableControls();

    CTreeCtrlEx m_Tree;
    CParticlePropertyCtrl* m_pParameters = nullptr;   // deletes itself
    CStaticNoEraBack m_Picture;
    CTexturePreview m_Texture;
    CToolFXParticleElement* m_pEntry = nullptr;
    std::vector<bool> m_Shown;   // emitters that are ticked
    Selection m_Selected;
    std::vector<std::unique_ptr<CFXPropertyItem>> m_Items;   // of the selected parameter group
    int m_nCopied = -1;                                      // emitter
    bool m_bModified = false;
    bool m_bSaveApart = false;   // from what is being saved
    bool m_bAutoSave = false;
    bool m_bShowAlpha = true;
    bool m_bFilling = false;   // the view fills tree and controls itself
};
