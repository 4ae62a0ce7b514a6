#pragma once
#include "toolkit.h"

/// The scripts are no document's content: they live in CAIToolData, which Save writes.
class CQMAIToolDoc : public CDocument
{
public:
    MESSAGE_MAP;

private:
    void OnFileSave();
};
