#pragma once
#include <functional>
#include <string>

/// Runs `work` in a process of its own, so that a crash in it ends nothing else, and fetches its result.
/// false: it crashed, or took too much time or memory.
bool RunApart(const std::function<std::string()>& work, std::string& result);
