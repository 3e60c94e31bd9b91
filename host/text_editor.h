// Texts of several lines are written where they stand: with a caret, with what is selected, and with a small bar above
// them for the look of letters. A click beside the text ends it.
#pragma once
#include "entities/mtext.h"
#include "graphics/edited_text.h"
#include "text_bar.h"

class CDC;
struct MSG;

std::vector<std::vector<OdString>> copiedCells();  // rows, as spreadsheets copy them

class TextEditor {
 public:
  // False when the user gave up what he had changed.
  static bool edit(OdDbMText& text);
  static TextEditor* current();  // while one is at work
  enum class WhenLeft { kKeep, kDiscard, kGoOn };
  static WhenLeft askWhenLeft();  // by Esc, with something written

  // In a copy of the program, which writes the drawing: with what has been written so far.
  static bool hasUnsavedText() { return current() && current()->edited_.isChanged(); }
  void putIntoDrawing();
  OdString text() const { return edited_.contents(); }

  void take(const MSG& key);
  static bool keepForNext(const MSG& key);  // between two cells; false: no other text follows
  void paste();
  bool isOn(CPoint pixel) const;  // the text
  void press(CPoint pixel, bool isDouble);
  void drag(CPoint pixel);
  void follow();  // the bar, when the view has changed
  void paint(Pixels& screen, CDC& dc) const;

 private:
  explicit TextEditor(OdDbMText& text);
  ~TextEditor();
  bool run();
  void takeKept();
  void giveDefaults();
  void layOut(const OdString& contents);
  void startAtMouse();
  double scaleToRead() const;
  void followCaret();  // the text moves when the caret would be out of sight
  void caretMoved();
  void type(std::wstring_view text);
  void move(int key, bool selects);
  void moveByLine(int step, bool selects);
  bool takeShortcut(int key);
  int linesInSight() const;
  void cut(bool removes);
  bool pasteCells();  // false: they aren't several
  void changed();     // lays it out anew
  void wake();        // the loop has something to look at
  bool givesUp();
  void offerChanges(CPoint onScreen);
  void setLook(TextBar::Part part);
  void showLook();
  OdGiTextStyle styleOf(const OdString& codes, std::optional<OdCmEntityColor>* color = nullptr) const;
  OdString fontCode(const OdString& codes, TextBar::Part part) const;
  OdGePoint2d placeOf(CPoint pixel) const;  // in the layout
  CPoint pixelOf(const OdGePoint2d& place) const;
  int letterAt(CPoint pixel) const;
  std::array<CPoint, 4> cornersOf(double left, double top, double right, double bottom) const;  // in the layout
  CRect lettersOnScreen() const;
  double boxWidth() const;
  double boxLeft() const;

  OdDbMText& text_;
  const std::unique_ptr<OdDbMText> model_;  // where and how it stands
  class Shown;                              // in the drawing
  std::unique_ptr<Shown> shown_;
  OdGePoint3dArray oldPlace_;  // of what lies below while the text changes
  EditedText edited_;
  OdGeMatrix3d stands_, toWorld_;  // where the layout belongs, and where it shows
  OdGeVector3d moved_;
  TextLayout layout_;
  std::vector<EditedText::Place> places_;
  TextBar bar_;
  double scale_ = 0;  // until it is known
  DWORD doubleClicked_ = 0;
  std::optional<double> column_;  // that Up and Down keep to
  enum { kWrites, kAccepts, kWantsToGiveUp } state_ = kWrites;
};
