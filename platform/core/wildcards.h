// Wildcard patterns for names and texts: * any text, ? one character, # a digit, @ a letter, [abc] one of a set, [~abc]
// none of it, ~ at the start negates the pattern, a comma separates alternatives, a backquote escapes the next
// character.
#pragma once
#include <functional>

#include "core/result.h"
#include "core/text.h"

OdString patternFor(std::wstring_view text);  // escapes wildcards, so that only this text matches
// For comma-separated names that the user types. Wildcards in a name are escaped if an object of exactly this name
// exists, such as "P#1".
OdString patternForNames(const OdString& typed, const std::function<bool(const OdString&)>& isThere);
bool kvutWcMatchEx(std::wstring_view text, std::wstring_view pattern, bool ignoreCase = true);
inline HostStatus kvutWcMatch(std::wstring_view text, std::wstring_view pattern) {
  return kvutWcMatchEx(text, pattern) ? RTNORM : RTERROR;
}
