// The options that a question shows in its brackets: "[All/Center/Window]".
#pragma once
#include <string_view>
#include <vector>

#include "core/text.h"

std::vector<std::wstring_view> shownOptions(std::wstring_view prompt);  // parts of the prompt itself
// "S" for "实体" at "[?/实体(S)]", where the question takes any text; other answers stay.
OdString withLettersOfOption(const OdString& answer, std::wstring_view prompt);
