#pragma once

/// The words of unit AI scripts.
inline constexpr const char* AI_SCRIPT_WORDS[] = {"AI_ELEMENT",
                                                  "AI_ELEMENT_END",
                                                  "AI_ELEMENT_PROCESS_TYPE",
                                                  "AI_ELEMENT_PARENT",
                                                  "AI_END",
                                                  "AI_CON",
                                                  "AI_CON_END",
                                                  "AI_ACTION",
                                                  "AI_ACTION_END",
                                                  "AI_ACTION_ELSE",
                                                  "AI_ACTION_ELSE_END",
                                                  "AI_FUNC",
                                                  "AI_FUNC_END",
                                                  "AI_SEARCH",
                                                  "AI_SEARCH_END",
                                                  "AI_SEARCH_TICK",
                                                  "AI_GLOBAL_VARIABLE",
                                                  "AI_GLOBAL_VARIABLE_END",
                                                  "TRUE",
                                                  "FALSE",
                                                  "include_ai",
                                                  "AI_DESCRIPTION",
                                                  "AI_DESCRIPTION_END",
                                                  "AI_PARAMETER_DESCRIPTION",
                                                  "AI_PARAMETER_DESCRIPTION_END"};

/// The words that only functions have.
inline constexpr const char* AI_FUNCTION_WORDS[] = {"AI_FUNCTION_PARAMETER", "AI_FUNCTION_PARAMETER_END"};
