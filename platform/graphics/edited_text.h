// The model of a multiline text editor: formatted letters, caret, selection and undo, independent of keyboard and
// window. A field ("%<…>%") and a stacked fraction ("\S3/4;") count as one letter, even if typed by the user.
#pragma once
#include <functional>

#include "graphics/text_layout.h"

// Start and end of each field. Fields may be nested: "%<\AcObjProp Object(%<\_ObjId 5>%).Area>%" is a single one.
// Ignores fields without an end.
std::vector<std::pair<size_t, size_t>> fieldsIn(std::wstring_view text);

class EditedText {
 public:
  using Letters = std::vector<EditedLetter>;
  // With format codes; if not given, fields show their code.
  using ValueOfField = std::function<OdString(const OdString& code)>;
  EditedText(double height, const OdString& contents, ValueOfField valueOfField = {});
  OdString contents() const { return isChanged() ? written(nullptr, false) : original_; }
  bool isChanged() const { return !done_.empty(); }
  bool isEmpty() const { return letters_.empty(); }

  int count() const { return int(letters_.size()); }
  int caret() const { return caret_; }  // index of the letter after the caret
  int selectionStart() const { return std::min(anchor_, caret_); }
  int selectionEnd() const { return std::max(anchor_, caret_); }
  void select(int from, int to) {
    anchor_ = limited(from);
    caret_ = limited(to);
    typing_.reset();
    doing_ = kNothing;
  }
  void moveCaret(int to, bool selecting) { select(selecting ? anchor_ : to, to); }
  void selectWord(int at);
  int wordFrom(int at, int step) const;  // start of the next word (step 1) or of this or the previous one (-1)
  void selectParagraph(int at);
  OdString selectedText() const;
  Letters selected() const { return {letters_.begin() + selectionStart(), letters_.begin() + selectionEnd()}; }

  void type(std::wstring_view text);  // replaces the selection; line breaks start new paragraphs
  void insert(Letters letters);       // replaces the selection by formatted letters
  // Deletes the selection; if there is none, `step` letters after the caret, or before it if negative.
  void erase(int step);
  // Turns the selected "3/4", or the one before the caret, into a fraction, and back.
  void stack();
  bool undo();  // undoes one typed word or one other change
  bool redo();

  // Formats the selected letters, or the text typed next. `kind` is the letter of the format code, 'H' for "\H5;". The
  // new code may depend on the existing ones.
  using CodeFor = std::function<OdString(const OdString& codes)>;
  void changeCode(wchar_t kind, const CodeFor& codeFor);
  void setCode(wchar_t kind, const OdString& code) {
    changeCode(kind, [&](const OdString&) { return code; });
  }
  OdString codesAtCaret() const;

  // Position of each letter in a layout of layoutContents(), in reading order, plus one for the end of the text.
  struct Place {
    OdGePoint2d base;  // left end of the letter on its baseline
    double height = 0;
    size_t line = 0;
  };
  OdString layoutContents() const { return written(nullptr, true); }
  std::vector<Place> placesIn(const TextLayout& layout) const;

 private:
  struct Step {
    int at;
    Letters letters;  // letters to insert
    int count;        // number of letters that they replace
    int anchor, caret;
    bool isFirst;  // first step of a group that is undone together
  };
  int limited(int at) const { return std::clamp(at, 0, count()); }
  EditedLetter::Codes codesFor(int at) const;  // format for text typed at this position
  Step exchange(Step step);                    // applies a step and returns its inverse
  void replace(int from, int to, Letters by, bool goesOn = false);
  struct Joined {
    int from, to;
    EditedLetter whole;
  };
  void join(const std::vector<Joined>& all);  // must be in text order
  EditedLetter fieldOf(const OdString& code, const EditedLetter::Codes& codes) const;
  void joinSigns();
  void joinFraction(int end);
  OdString written(std::vector<size_t>* begins, bool isLayout) const;

  const OdString original_;
  const ValueOfField valueOfField_;
  Letters letters_;
  EditedLetter::Codes last_;                   // format of deleted letters, for text typed next
  std::optional<EditedLetter::Codes> typing_;  // format chosen for text typed next
  int anchor_ = 0, caret_ = 0;
  enum { kNothing, kTypes, kErases } doing_ = kNothing;  // groups consecutive letters into one undo step
  std::vector<Step> undone_, done_;
};
