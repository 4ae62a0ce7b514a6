#pragma once
#include "core.h"
#include "filesave.h"
#include <functional>

/// Saves what the user named, together with the files that belong to it. write writes each of them through FileSave or what is
/// built on it (SaveTextFile, TwSaveStream); it may answer false or throw to give up. All files then take their places at once.
/// Before files are replaced whose content this program does not know, the user is asked (see NoteFile).
/// false: no file has changed, and the user has read which one could not be written and why.
bool SaveFiles(const CString& strPath, const std::function<bool()>& write, const char* szFailed = "The file cannot be saved.");

/// Before a document is opened: completes what a program that ended in the middle of a save left behind.
void FinishSavesFor(const CString& strPath);
