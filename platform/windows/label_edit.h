// The edit that opens over the label of a list or tree item.
#pragma once
#include <functional>

#include "windows/window.h"

class LabelEdit {
 public:
  // done(text) runs once at the end, with null when the user gave up. It also ends when the focus goes elsewhere.
  void begin(Window* list, const CRect& place, std::wstring_view text, std::function<void(const wchar_t*)> done,
             bool hasLines = false);
  void finish(bool accept);
  void endByKey(bool isEnter);
  // A click on a selected label edits it, unless a second one follows: the list passes all messages on, and begins where
  // this answers true.
  void beginSoon(const Window& list);
  bool isDue(const Window& list, UINT message, WPARAM w);
  bool endedByEnter() const { return endedByEnter_; }  // asked in done: the user is still there
  bool isEditing() const { return IsWindow(edit_); }
  HWND window() const { return edit_; }

 private:
  HWND edit_ = nullptr;
  bool endedByEnter_ = false, isWaiting_ = false;
  std::function<void(const wchar_t*)> done_;
};
