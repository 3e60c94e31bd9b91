// The edit that opens over the label of a list or tree item.
#pragma once
#include <functional>

#include "windows/window.h"

class LabelEdit {
 public:
  // done(text) runs once at the end, with null when the user gave up.
  void begin(Window* list, const CRect& place, std::wstring_view text, std::function<void(const wchar_t*)> done);
  void finish(bool accept);
  bool isEditing() const { return IsWindow(edit_); }
  HWND window() const { return edit_; }

 private:
  HWND edit_ = nullptr;
  std::function<void(const wchar_t*)> done_;
};
