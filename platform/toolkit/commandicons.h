#pragma once
#include "mfc.h"
#include <QIcon>
#include <QString>

/// Picture that a tool bar resource gives to a command; null when none does.
QIcon GetCommandIcon(UINT nID);
QString GetCommandTip(UINT nID);
CString GetCommandStatus(UINT nID);
/// The command's text in the menu bar, without mnemonic and key.
CString GetCommandCaption(const CMenu& menu, UINT nID);
