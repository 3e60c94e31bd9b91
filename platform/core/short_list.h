#pragma once
#include <set>
#include <vector>

#include "core/displayed_path.h"
#include "core/text.h"

// Lists the first ten names in one line, and how many more there are.
OdString shortList(const std::vector<OdString>& names);
// Lists all names. Use it where none may be hidden behind "and 3 more": names from other people's files, or names that
// can't be looked up later.
template <class Names>
OdString wholeList(const Names& names) {
  OdString list;
  for (const OdString& name : names) list += (list.empty() ? L"" : L", ") + name;
  return list;
}

// Prints a message with the names, or nothing if there are none. In the text, the placeholders of `others` come first.
template <class Names, class... Others>
void printNames(std::wstring_view text, const Names& names, const Others&... others) {
  if (!names.empty()) kvutPrintf(text, others..., shortList({names.begin(), names.end()}));
}
