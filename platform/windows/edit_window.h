// The window behind every text field: on its own, inside a combo box, or over the label of a list item.
#pragma once
#include <chrono>

#include "windows/window.h"

// The edit holds text, not a number. In other edits the decimal key of the number pad always types a point.
inline constexpr DWORD ES_WORDS = 0x4000;

class EditWindow : public Window {
 public:
  int limit = 30000;
  std::vector<uint8_t> looks;  // TextLook of each character of a rich edit

  LRESULT respond(UINT message, WPARAM w, LPARAM l) override;
  void paint(CDC& dc) override;
  void setFont(const CFont& next) override {
    Window::setFont(next);
    linesWidth_ = -1;
  }
  void setText(std::wstring_view text) override;  // notifies the parent, as typing does
  void setTextSilently(std::wstring_view text);
  OdString state() const override;
  OdString tipAt(CPoint point) const override;

  bool isMultiline() const { return style & ES_MULTILINE; }
  bool holdsWords() const { return style & (ES_MULTILINE | ES_PASSWORD | ES_WORDS); }
  void select(int from, int to);
  int selectionStart() const { return std::min(anchor_, caret_); }
  int selectionEnd() const { return std::max(anchor_, caret_); }
  void replaceSelection(std::wstring_view text, bool undoable);
  bool undo();

  struct Line {
    int start, length;
  };
  const std::vector<Line>& lines() const;
  int heightFor(int width) const;  // height of the whole text at this width
  int textTop() const;
  int lineOf(int character) const;
  int characterAt(CPoint point) const;
  CPoint placeOf(int character) const;

 protected:
  virtual void changed();  // notifies the parent

 private:
  struct Step {
    OdString text;
    int anchor, caret;
  };
  std::chrono::steady_clock::time_point doubleClicked_{};  // a third click also selects everything
  void type(wchar_t c);
  void press(int key);
  void moveCaret(int to, bool selecting);
  void typed(std::wstring_view text);  // replaces the selection and sets the modified flag
  int textWidth(int start, int end) const;
  uint8_t lookAt(int character) const { return size_t(character) < looks.size() ? looks[size_t(character)] : 0; }
  int lineHeight() const { return fontMetrics(font).height; }
  OdString shown(int start, int end) const;

  int anchor_ = 0, caret_ = 0;
  int firstLine_ = 0, scrolled_ = 0;  // scroll position: first visible line, and pixels to the left of the visible part
  bool modified_ = false;
  std::vector<Step> undo_;
  mutable std::vector<Line> lines_;
  mutable int linesWidth_ = -1;
};
