#pragma once
#include "mfc.h"
#include <QByteArray>

// Where the bars and panes of a window lie, in the program's settings.

void StoreArrangement(const char* szSection, const char* szEntry, const QByteArray& state);
/// Empty: none is stored, or it is damaged and would end the program when a window took it.
QByteArray ReadArrangement(const char* szSection, const char* szEntry);
