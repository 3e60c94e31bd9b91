#pragma once
#include <set>
#include <vector>

#include "core/shown_path.h"
#include "core/text.h"

// In one line: the first ten, and how many more there are.
OdString shortList(const std::vector<OdString>& names);
OdString wholeList(const std::set<OdString>& names);  // where one that others have named would hide behind "and 3 more"

// Says which these are, unless there are none. The text names the others first.
template <class Names, class... Others>
void tellNames(std::wstring_view text, const Names& names, const Others&... others) {
  if (!names.empty()) kvutPrintf(text, others..., shortList({names.begin(), names.end()}));
}
