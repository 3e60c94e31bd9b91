// Patterns for names and texts: * any run, ? one character, # a digit, @ a letter, [abc] one of a set, [~abc] none of
// it, ~ at the start: not, a comma between alternatives, a backquote before a character that stands for itself.
#pragma once
#include <functional>

#include "core/result.h"
#include "core/text.h"

OdString patternFor(std::wstring_view text);  // that fits this text alone
// For names typed between commas. One that there is means this thing only, though it is called P#1.
OdString patternForNames(const OdString& typed, const std::function<bool(const OdString&)>& isThere);
bool kvutWcMatchEx(std::wstring_view text, std::wstring_view pattern, bool ignoreCase = true);
inline HostStatus kvutWcMatch(std::wstring_view text, std::wstring_view pattern) {
  return kvutWcMatchEx(text, pattern) ? RTNORM : RTERROR;
}
