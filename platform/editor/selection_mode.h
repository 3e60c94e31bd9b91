// Selection modes as commands write them: "_:$:L:C:P", "I", ":S-W-C", "_+.:S+L+G".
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
  // Whether the user may choose this method at the prompt: W C F WP CP B A L P G M R.
  bool offers(std::wstring_view method) const;
  // A pick that misses opens a window.
  bool opensWindow() const;

  OdString options;  // $ K ? S L U V F E N C P R A; X: every opened window crosses
  std::vector<OdString> excluded, only;
};
