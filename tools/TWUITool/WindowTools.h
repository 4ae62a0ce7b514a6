#pragma once
#include "TwUiWindow.h"

/// The name of a window's class; "" when the class table lacks it.
const char* GetClassName(const TwUiWindow& window);
/// The picture of a type of windows in trees.
int GetTypeIcon(int nType);
/// The game's code includes headers with the names of the tables: tells the user why a name cannot stand in one.
bool CheckHeaderName(const std::string& name, const char* szHeader);
/// Gives the rows of a list their share of its new size.
void FitRows(TwUiWindow& window);
/// Shows the texts of all windows as the table has them now.
void UpdateTexts();
