#pragma once
#include "toolkit.h"

/// Holds no data: the main frame carries out its commands on the model.
class CTwMaterialToolDoc : public CDocument
{
public:
    MESSAGE_MAP;

    bool SaveModified() override;
    void SetTitle(const char*) override { CDocument::SetTitle(""); }   // the title bar names the model's file

private:
    void OnFileNew();
    void OnNewFx();
    void OnFileOpen();
    void OnFileSave();
    void OnFileSaveAs();
    void OnOpenSkyBox();
};
