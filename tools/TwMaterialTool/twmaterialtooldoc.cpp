/*
 * Routes the document's commands to the main frame. Map ties each command ID to a handler, and
 * each handler is a single call through CMainFrame::Get(), so the main frame must exist before a
 * command arrives. A new command needs both a handler and an entry in Map.
 */
#include "twmaterialtooldoc.h"
#include "mainfrm.h"
#include "resource.h"

const MsgMap& CTwMaterialToolDoc::Map()
{
    static const MsgMap map{CDocument::Map,
                            {Command<&CTwMaterialToolDoc::OnFileNew>(ID_FILE_NEW), Command<&CTwMaterialToolDoc::OnNewFx>(ID_NEW_FX),
                             Command<&CTwMaterialToolDoc::OnFileOpen>(ID_FILE_OPEN), Command<&CTwMaterialToolDoc::OnFileSave>(ID_FILE_SAVE),
                             Command<&CTwMaterialToolDoc::OnFileSaveAs>(ID_FILE_SAVE_AS),
                             Command<&CTwMaterialToolDoc::OnOpenSkyBox>(ID_OPEN_SKYBOX)}};
    return map;
}

// The answer decides whether the document may be closed: false keeps it open.
bool CTwMaterialToolDoc::SaveModified() { return CMainFrame::Get()->SaveChanges(); }
void CTwMaterialToolDoc::OnFileNew() { CMainFrame::Get()->OnNewSkin(); }
void CTwMaterialToolDoc::OnNewFx() { CMainFrame::Get()->OnNewFx(); }
void CTwMaterialToolDoc::OnFileOpen() { CMainFrame::Get()->OnFileOpen(); }
void CTwMaterialToolDoc::OnFileSave() { CMainFrame::Get()->OnFileSave(); }
void CTwMaterialToolDoc::OnFileSaveAs() { CMainFrame::Get()->OnFileSaveAs(); }
void CTwMaterialToolDoc::OnOpenSkyBox() { CMainFrame::Get()->OnOpenSkyBox(); }
