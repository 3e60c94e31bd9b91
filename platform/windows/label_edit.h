// In-place editing of the label of a list or tree item.
#pragma once
#include <functional>

#include "windows/window.h"

class LabelEdit {
 public:
  // Opens the edit. done(text) is called once when editing ends, also when the edit loses the focus; text is null if
  // the user cancelled.
  void begin(Window* list, const CRect& place, std::wstring_view text, std::function<void(const wchar_t*)> done,
             bool hasLines = false);
  void finish(bool accept);
  void endByKey(bool isEnter);
  // Delayed start: a click on a selected label edits it, unless it becomes a double click. The list calls beginSoon on
  // the click, then passes all its messages to isDue and starts editing when that returns true.
  void beginSoon(const Window& list);
  bool isDue(const Window& list, UINT message, WPARAM w);
  // Valid during done(): the user pressed Enter, so the focus hasn't moved elsewhere.
  bool endedByEnter() const { return endedByEnter_; }
  bool isEditing() const { return IsWindow(edit_); }
  HWND window() const { return edit_; }

 private:
  HWND edit_ = nullptr;
  bool endedByEnter_ = false, isWaiting_ = false;
  std::function<void(const wchar_t*)> done_;
};
