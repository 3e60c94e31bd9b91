// Parser for the selection modes of kvedSSGet: "_:$:L:C:P", "I", ":S-W-C", "_+.:S+L+G".
#pragma once
#include "core/text.h"

enum class SelectBy {
  kPrompt,
  kPickfirst,
  kPrevious,
  kLast,
  kAll,
  kWholeDrawing,
  kWindow,
  kCrossing,
  kFence,
  kWindowPolygon,
  kCrossingPolygon
};

struct SelectionMode {
  explicit SelectionMode(std::wstring_view text);

  SelectBy by = SelectBy::kPrompt;
  bool has(wchar_t option) const { return options.find(option) != options.npos; }
  // Whether the user can choose this method at the prompt: W C F WP CP B A L P G M R.
  bool offers(std::wstring_view method) const;
  // Whether clicking an empty place starts a selection window.
  bool opensWindow() const;

  OdString options;  // see kvedSSGet; X: every window is a crossing selection
  std::vector<OdString> excluded, only;
};
