#pragma once

/// A character typed into the debug console. The backquote opens and closes it, the tabulator completes commands.
void ConsoleChar(int nCharacter);

void ExecuteConsoleCommand(const char* szLine);

// The debug settings as "DebugSet%d.set" in the start folder. What cannot be read changes nothing.
void SaveDebugSet(int n);
void LoadDebugSet(int n);
