// The options that a question shows in its brackets: "[All/Center/Window]". Only the last ones before its default
// count: a name that it tells may hold brackets, too.
#pragma once
#include <string_view>
#include <vector>

#include "editor/keywords.h"

std::vector<std::wstring_view> shownOptions(std::wstring_view prompt);  // parts of the prompt itself
// "S" for "实体" at "[?/实体(S)]", where the question takes any text and S is one of its keywords; other answers stay.
OdString withLettersOfOption(const OdString& answer, std::wstring_view prompt, const KeywordList& words);
