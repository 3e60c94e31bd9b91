// A text of several lines while it is written: its letters with their formats, a caret and what is selected. It knows
// neither keys nor windows.
#pragma once
#include "graphics/text_layout.h"

class EditedText {
 public:
  EditedText(double height, const OdString& contents);
  OdString contents() const;  // as it was while nothing has changed
  bool isChanged() const { return isChanged_; }
  bool isEmpty() const { return letters_.empty(); }

  int count() const { return int(letters_.size()); }
  int caret() const { return caret_; }  // the letter behind it
  int selectionStart() const { return std::min(anchor_, caret_); }
  int selectionEnd() const { return std::max(anchor_, caret_); }
  void select(int from, int to) { anchor_ = limited(from), caret_ = limited(to), typing_.reset(); }
  void moveCaret(int to, bool selecting) { select(selecting ? anchor_ : to, to); }
  void selectWord(int at);
  int wordFrom(int at, int step) const;  // where the next one begins, or this one and those before it
  int endOfParagraph(int at) const;
  OdString selectedText() const;

  void type(std::wstring_view text);  // in place of what is selected; line ends begin new paragraphs
  void erase(int step);               // what is selected, else the letter before (-1) or behind the caret (1)
  bool undo();
  bool redo();

  // How letters look: those that are selected, or what is typed next. A code of "\H5;" is of the kind 'H'.
  void setCode(wchar_t kind, const OdString& code);
  OdString codesAtCaret() const;

  // Its places in a layout of layoutContents(), in reading order; one more than letters: where it ends.
  struct Place {
    OdGePoint2d base;  // left end of the letter, on the line that it stands on
    double height = 0;
    size_t line = 0;
  };
  OdString layoutContents() const { return written(nullptr); }
  std::vector<Place> placesIn(const TextLayout& layout) const;

 private:
  using Letters = std::vector<EditedLetter>;
  struct Step {
    Letters letters;
    int anchor, caret;
  };
  int limited(int at) const { return std::clamp(at, 0, count()); }
  EditedLetter::Codes codesFor(int at) const;  // of what is typed there
  void change();                               // comes before each
  void joinSigns();
  bool restore(std::vector<Step>& from, std::vector<Step>& to);
  OdString written(std::vector<size_t>* begins) const;

  const OdString original_;
  Letters letters_;
  EditedLetter::Codes last_;                   // of letters that are gone, for the next ones
  std::optional<EditedLetter::Codes> typing_;  // chosen for what is typed next
  int anchor_ = 0, caret_ = 0;
  bool isChanged_ = false;
  std::vector<Step> undone_, done_;
};
