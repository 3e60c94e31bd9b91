// Letters that are typed into a list one soon after the other count together: "obl" leads to Oblique, not to Box.
#pragma once
#include <functional>
#include <optional>

#include "core/text.h"
#include "core/wintypes.h"

class TypedName {
 public:
  // The entry that a further letter leads to, -1 when there is none.
  int add(wchar_t letter, int selected, int count, const std::function<OdString(int)>& textOf);

 private:
  OdString letters_;
  DWORD last_ = 0;  // when one was typed
};

// The entry that an arrow, Home, End or a page key leads to from another one; nothing for other keys.
std::optional<int> entryByKey(int key, int from, int count, int page);
