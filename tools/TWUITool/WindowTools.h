#pragma once
#include "TwUiWindow.h"

/// The name of a window's class; "" when the class table lacks it.
const char* GetClassName(const TwUiWindow& window);
/// The picture of a type of windows in trees.
int GetTypeIcon(int nType);
/// The header that the game's code includes names the windows: tells the user why a name cannot stand there.
bool CheckWindowName(const std::string& name);
/// Gives the rows of a list their share of its new size.
void FitRows(TwUiWindow& window);
/// Shows the texts of all windows as the table has them now.
void UpdateTexts();
