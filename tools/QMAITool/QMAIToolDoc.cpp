/*
 * Routes the Save command to CAIToolData, which writes all changed scripts.
 */
#include "QMAIToolDoc.h"
#include "AIToolData.h"

const MsgMap& CQMAIToolDoc::Map()
{
    static const MsgMap map{CDocument::Map, {Command<&CQMAIToolDoc::OnFileSave>(ID_FILE_SAVE)}};
    return map;
}

void CQMAIToolDoc::OnFileSave() { CAIToolData::GetInstance()->SaveModified(); }
