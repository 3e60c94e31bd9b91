// A text of several lines while it is written: its letters with their formats, a caret and what is selected. It knows
// neither keys nor windows. A field, "%<…>%", and a stacked fraction, "\S3/4;", are one letter each, also once somebody
// has typed them.
#pragma once
#include <functional>

#include "graphics/text_layout.h"

// From where to where. Codes hold others: "%<\AcObjProp Object(%<\_ObjId 5>%).Area>%" is one. What has no end is none.
std::vector<std::pair<size_t, size_t>> fieldsIn(std::wstring_view text);

class EditedText {
 public:
  using Letters = std::vector<EditedLetter>;
  using ValueOfField = std::function<OdString(const OdString& code)>;  // with format codes; none: fields show theirs
  EditedText(double height, const OdString& contents, ValueOfField valueOfField = {});
  OdString contents() const { return isChanged() ? written(nullptr, false) : original_; }
  bool isChanged() const { return !done_.empty(); }
  bool isEmpty() const { return letters_.empty(); }

  int count() const { return int(letters_.size()); }
  int caret() const { return caret_; }  // the letter behind it
  int selectionStart() const { return std::min(anchor_, caret_); }
  int selectionEnd() const { return std::max(anchor_, caret_); }
  void select(int from, int to) { anchor_ = limited(from), caret_ = limited(to), typing_.reset(), doing_ = kNothing; }
  void moveCaret(int to, bool selecting) { select(selecting ? anchor_ : to, to); }
  void selectWord(int at);
  int wordFrom(int at, int step) const;  // where the next one begins, or this one and those before it
  void selectParagraph(int at);
  OdString selectedText() const;
  Letters selected() const { return {letters_.begin() + selectionStart(), letters_.begin() + selectionEnd()}; }

  void type(std::wstring_view text);  // in place of what is selected; line ends begin new paragraphs
  void insert(Letters letters);       // the same with their own looks
  void erase(int step);               // what is selected, else so many letters before (-1) or behind the caret (1)
  void stack();                       // "3/4" that is selected or stands before the caret, or a fraction back again
  bool undo();                        // a word that was typed, or one change of another kind
  bool redo();

  // How letters look: those that are selected, or what is typed next. A code of "\H5;" is of the kind 'H'. The new one
  // may depend on those that a letter has.
  using CodeFor = std::function<OdString(const OdString& codes)>;
  void changeCode(wchar_t kind, const CodeFor& codeFor);
  void setCode(wchar_t kind, const OdString& code) {
    changeCode(kind, [&](const OdString&) { return code; });
  }
  OdString codesAtCaret() const;

  // Its places in a layout of layoutContents(), in reading order; one more than letters: where it ends.
  struct Place {
    OdGePoint2d base;  // left end of the letter, on the line that it stands on
    double height = 0;
    size_t line = 0;
  };
  OdString layoutContents() const { return written(nullptr, true); }
  std::vector<Place> placesIn(const TextLayout& layout) const;

 private:
  struct Step {
    int at;
    Letters letters;  // stood there in place of
    int count;        // so many others
    int anchor, caret;
    bool isFirst;  // of what is taken back together
  };
  int limited(int at) const { return std::clamp(at, 0, count()); }
  EditedLetter::Codes codesFor(int at) const;  // of what is typed there
  Step exchange(Step step);                    // answers the way back
  void replace(int from, int to, Letters by, bool goesOn = false);
  struct Joined {
    int from, to;
    EditedLetter whole;
  };
  void join(const std::vector<Joined>& all);  // in their order
  EditedLetter fieldOf(const OdString& code, const EditedLetter::Codes& codes) const;
  void joinSigns();
  void joinFraction(int end);
  OdString written(std::vector<size_t>* begins, bool isLayout) const;

  const OdString original_;
  const ValueOfField valueOfField_;
  Letters letters_;
  EditedLetter::Codes last_;                   // of letters that are gone, for the next ones
  std::optional<EditedLetter::Codes> typing_;  // chosen for what is typed next
  int anchor_ = 0, caret_ = 0;
  enum { kNothing, kTypes, kErases } doing_ = kNothing;  // letter by letter
  std::vector<Step> undone_, done_;
};
