// Incremental search in lists: letters typed in quick succession select the first entry that begins with them, e.g.
// "obl" selects Oblique.
#pragma once
#include <functional>
#include <optional>

#include "core/text.h"
#include "core/wintypes.h"

class TypedName {
 public:
  // Adds a letter; returns the index of the matching entry, or -1.
  int add(wchar_t letter, int selected, int count, const std::function<OdString(int)>& textOf);

 private:
  OdString letters_;
  DWORD last_ = 0;  // tick count of the last letter
};

// Entry that an arrow key, Home, End or a page key moves to; nullopt for other keys.
std::optional<int> entryByKey(int key, int from, int count, int page);
