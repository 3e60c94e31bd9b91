// Parses the options that a prompt shows in brackets: "[All/Center/Window]". Only the last brackets before the default
// value count, since names in the text may contain brackets too.
#pragma once
#include <string_view>
#include <vector>

#include "editor/keywords.h"

std::vector<std::wstring_view> shownOptions(std::wstring_view prompt);  // returns views into `prompt`
// Converts a translated option to its keyword: "实体" at "[?/实体(S)]" becomes "S", if S is a keyword of the prompt.
// Other answers are returned unchanged.
OdString withLettersOfOption(const OdString& answer, std::wstring_view prompt, const KeywordList& words);
