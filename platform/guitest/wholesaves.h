#pragma once

#include "guitest.h"

/// Saves a document again and again, with each disk operation failing in turn and with the program ending there: each time its
/// files are all old or all new, the user has read a message when they are old, and can save afterwards.
/// files: names in the program's folder, with '/'. change: gives all of them a content that they never had. szSaved: part of the
/// message that tells a success, if there is one.
void ExpectWholeSaves(GuiProgram& program, const std::vector<std::string>& files, const std::function<void()>& change,
                      const std::function<void()>& save, const char* szSaved = nullptr);

/// Closes the program and expects each file as the start folder has it, and beside them no new ones but compiled forms of texts.
void ExpectNothingWritten(GuiProgram& program, const char* szStartFolder);
