#pragma once
#include <set>
#include <vector>

#include "core/shown_path.h"
#include "core/text.h"

// In one line: the first ten, and how many more there are.
OdString shortList(const std::vector<OdString>& names);
// Where one that others have named, or that can't be looked up later, would hide behind "and 3 more".
template <class Names>
OdString wholeList(const Names& names) {
  OdString list;
  for (const OdString& name : names) list += (list.empty() ? L"" : L", ") + name;
  return list;
}

// Says which these are, unless there are none. The text names the others first.
template <class Names, class... Others>
void tellNames(std::wstring_view text, const Names& names, const Others&... others) {
  if (!names.empty()) kvutPrintf(text, others..., shortList({names.begin(), names.end()}));
}
template <class Names, class... Others>
void tellAllNames(std::wstring_view text, const Names& names, const Others&... others) {
  if (!names.empty()) kvutPrintf(text, others..., wholeList(names));
}
