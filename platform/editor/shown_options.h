// The options that a question shows in its brackets: "[All/Center/Window]".
#pragma once
#include <string_view>
#include <vector>

std::vector<std::wstring_view> shownOptions(std::wstring_view prompt);  // parts of the prompt itself
