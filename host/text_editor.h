// In-place editor for multiline text, with a caret, a selection and a small toolbar for formats. A click outside the
// text ends it.
#pragma once
#include "editor/text_editing.h"
#include "entities/mtext.h"
#include "graphics/edited_text.h"
#include "text_bar.h"

class CDC;
struct MSG;

std::vector<std::vector<OdString>> copiedCells();  // rows of cells from the clipboard, in the format of spreadsheets

class TextEditor {
 public:
  // Returns false if the user discarded their changes.
  static bool edit(OdDbMText& text);
  static TextEditor* current();  // the active editor, or null
  enum class ChangesAnswer { kKeep, kDiscard, kGoOn };
  static ChangesAnswer askAboutChanges();  // prompt for unsaved changes after Esc

  // For the child process that writes a backup copy: includes the text that is being edited.
  static bool hasUnsavedText() { return current() && current()->edited_.isChanged(); }
  void putIntoDrawing();
  OdString text() const { return edited_.contents(); }

  void take(const MSG& key);
  // Keeps keys while the editor moves to the next cell; false if no other text follows.
  static bool queueForNextText(const MSG& key);
  // The cell that is edited next begins with this key.
  static void beginWith(const MSG& key);
  void paste();
  bool isOn(CPoint pixel) const;  // whether the pixel is on the text
  void press(CPoint pixel, bool isDouble);
  void drag(CPoint pixel);
  void follow();  // moves the toolbar after the view has changed
  void paint(Pixels& screen, CDC& dc) const;

 private:
  explicit TextEditor(OdDbMText& text);
  ~TextEditor();
  bool run();
  void takeKept();
  void goTo(NextText next);
  void giveDefaults();
  void layOut(const OdString& contents);
  void startAtMouse();
  double scaleToRead() const;
  void followCaret();  // scrolls the text to keep the caret visible
  void caretMoved();
  void type(std::wstring_view text);
  void move(int key, bool selects);
  void moveByLine(int step, bool selects);
  bool takeShortcut(int key);
  int linesInSight() const;
  void cut(bool removes);
  bool pasteCells();  // false if the clipboard contains a single cell
  void changed();     // updates the layout
  void wake();        // wakes the message loop
  bool givesUp();
  void offerChanges(CPoint onScreen);
  void setLook(TextBar::Part part);
  void showLook();
  OdGiTextStyle styleOf(const OdString& codes, std::optional<OdCmEntityColor>* color = nullptr) const;
  OdString fontCode(const OdString& codes, TextBar::Part part) const;
  OdGePoint2d placeOf(CPoint pixel) const;  // in layout coordinates
  CPoint pixelOf(const OdGePoint2d& place) const;
  int letterAt(CPoint pixel) const;
  // From layout coordinates.
  std::array<CPoint, 4> cornersOf(double left, double top, double right, double bottom) const;
  CRect lettersOnScreen() const;
  double boxWidth() const;
  double boxLeft() const;

  OdDbMText& text_;
  const std::unique_ptr<OdDbMText> model_;  // provides position and default format
  class Shown;                              // the text as displayed while editing
  std::unique_ptr<Shown> shown_;
  OdGePoint3dArray oldPlace_;  // area of the old text, which has to be covered
  EditedText edited_;
  OdGeMatrix3d stands_, toWorld_;  // from the layout to the text's place in the world, and to where it is displayed
  OdGeVector3d moved_;
  TextLayout layout_;
  std::vector<EditedText::Place> places_;
  TextBar bar_;
  double scale_ = 0;  // 0: unknown yet
  DWORD doubleClicked_ = 0;
  std::optional<double> column_;  // column that Up and Down try to keep
  enum { kWrites, kAccepts, kWantsToGiveUp } state_ = kWrites;
};
