/*
 * Runs a text editor in the drawing itself. A loop in run() waits for input while handlers for
 * keys and mouse change edited_; after an edit, changed() lays the text out again, builds a
 * temporary entity to display and scrolls to the caret. The same matrix toWorld_ takes layout
 * coordinates to the enlarged and shifted text for both painting and hit testing. To end the
 * editing, a handler first sets state_ and then calls wake(), so that run() finds the new state.
 * Keys typed between two table cells are stored and replayed by the next editor.
 */
#include "text_editor.h"

#include <cfloat>
#include <cmath>

#include "core/scoped_value.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/output.h"
#include "editor/prompt.h"
#include "editor/prompt_menu.h"
#include "editor/screen_picture.h"
#include "editor/text_editing.h"
#include "editor/views.h"
#include "host_commands.h"
#include "packages/comma_text.h"
#include "tables/field_evaluation.h"
#include "tables/text_fields.h"
#include "windows/choice_box.h"
#include "windows/clipboard.h"
#include "windows/device_context.h"
#include "windows/main_window.h"
#include "windows/menu.h"
#include "windows/message_loop.h"
#include "windows/pictures.h"
#include "windows/screen.h"

static constexpr Text askText{0, L"\nEnter text. Click outside to finish, press Esc to cancel: "};
static constexpr Text askKeep{0, L"Keep the changes to the text?"};
static constexpr int edge = 8;  // margin around the text in pixels
// Points to the editor on the stack of edit(), so it must not be used after that call.
static TextEditor* editor = nullptr;

// A key pressed while the editor moves from one table cell to the next.
struct KeptKey {
  MSG message;
  // Read when the key is stored, because the user may have released Shift, Ctrl or Alt by the time
  // it is replayed.
  std::array<short, 3> held{GetKeyState(VK_SHIFT), GetKeyState(VK_CONTROL), GetKeyState(VK_MENU)};
};
// No value means that keys aren't being collected; an empty vector means that collecting has begun
// but nothing has been typed yet.
static std::optional<std::vector<KeptKey>> keptKeys;
static const KeptKey* taken = nullptr;  // the kept key that is being processed

// While a kept key is replayed, its stored state counts instead of the keyboard. Keys other than
// Shift and Ctrl are looked up as Alt. GetKeyState sets the highest bit of a pressed key, which
// makes the short negative.
static bool isHeld(int key) {
  if (!taken) return GetKeyState(key) < 0;
  return taken->held[key == VK_SHIFT ? 0 : key == VK_CONTROL ? 1 : 2] < 0;
}

// Once a click has ended the editor, further input isn't meant for the text.
TextEditor* TextEditor::current() { return editor && editor->state_ == kWrites ? editor : nullptr; }

// Returns false if the user discards the changes or the contents can't be set. An unchanged text
// counts as success and isn't written.
bool TextEditor::edit(OdDbMText& text) {
  TextEditor writing(text);
  const ScopedValue now(editor, &writing);
  if (!writing.run()) return false;
  return !writing.edited_.isChanged() || text.setContents(writing.edited_.contents()) == eOk;
}

// The text shown while editing. The old text of a cell can't be hidden by itself, so it is covered.
class TextEditor::Shown final : public OdDbMText {
 public:
  Shown(const OdDbMText& text, const OdGePoint3dArray& covered) : OdDbMText(text), covered_(covered) {}

 private:
  // The mask is drawn before the letters, otherwise it would cover them too.
  bool subWorldDraw(OdGiWorldDraw* draw) const override {
    if (!covered_.empty()) {
      OdGiArea mask;
      mask.inBackgroundColor = true;
      mask.loops.push_back(covered_);
      draw->geometry().area(mask);
    }
    return OdDbMText::subWorldDraw(draw);
  }
  // Stays in world coordinates at the old place: transformBy() moves and enlarges the letters, but
  // the mask must remain over the text it hides.
  const OdGePoint3dArray covered_;
};
TextEditor::~TextEditor() = default;

// Codes that can't be evaluated here are shown as they are.
static OdString valueOfField(const OdString& code) {
  const FieldText field = FieldText::fromNumbers(code, curDatabase());
  const FieldResult result = evaluateField(field, nullptr, curDatabase());
  return result.isKnown ? result.text : escapeFormatCodes(code);
}

// The editor works on a clone, so width and defaults can be changed for display without touching
// the text itself.
TextEditor::TextEditor(OdDbMText& text)
    : text_(text),
      model_(cloneOf(text)),
      edited_(text.textHeight(), text.contents(), valueOfField),
      bar_([this](TextBar::Part part) { setLook(part); }) {}

// Runs the editor. If it ends for any other reason, such as closing the window, the text is kept.
bool TextEditor::run() {
  const OdDbObjectId id = text_.objectId();
  // The enlarged copy takes the place of the entity, which is shown again at the end of run().
  // Text outside the database has a null id and can't be hidden this way.
  if (id) kvedRedraw(id, kHideEntity);
  giveDefaults();
  // A bar stands in for an empty text, so that the layout has a letter to measure.
  layOut(edited_.isEmpty() ? OdString(L"|") : edited_.layoutContents());
  if (text_.backgroundFillOn() && !id) {
    // Cover the whole line, since formatted numbers are longer than while editing.
    const double around = model_->textHeight() / 4, low = -layout_.height - around;
    // Attachments 1 to 9 run row by row, so the remainder is 0 for left, 1 for centre and 2 for
    // right. With 10 units free and attachment 5, before is 10 * 1 / 2 = 5, and the mask extends 5
    // units to either side of the letters, plus the margin.
    const double free = std::max(text_.width() - layout_.width, 0.0),
                 before = free * ((model_->attachment() - 1) % 3) / 2;
    const double left = -before - around, right = layout_.width + free - before + around;
    for (OdGePoint2d corner :
         {OdGePoint2d(left, around), OdGePoint2d(right, around), OdGePoint2d(right, low), OdGePoint2d(left, low)})
      oldPlace_.push_back(stands_ * OdGePoint3d(corner));
  }
  // Placeholder for the measured value of a dimension.
  const bool showsOthers = text_.contents().find(L"<>") != OdString::npos;
  // With a placeholder the layout differs from the number that was on the screen, so the click
  // can't be matched to a letter.
  if (!editedCell && !edited_.isEmpty() && !showsOthers) startAtMouse();
  // Must precede takeKept(), since the replayed keys need shown_, which is first created here.
  changed();
  takeKept();
  EditorSession& session = ::session();
  // A function rather than a pointer, because changed() replaces shown_ with a new entity.
  const ScopedValue preview(session.preview, std::function<const OdDbEntity*()>([this] { return shown_.get(); }));
  const PromptMenu menu([this](CPoint onScreen) { offerChanges(onScreen); });
  bool isKept = true, isFirst = true;
  // A kept key may already have ended the editing, in which case the loop isn't entered.
  while (state_ != kAccepts) {
    kvedPrompt(askText);
    const ScopedValue text(session.asksForDrawing, EditorSession::kOptionalText);
    const Answer answer = nextAnswer(session, AnswerEnd::kLine);
    if (state_ == kWantsToGiveUp) {
      // Reset before asking, so that the editor is active again if the user goes on. The answer
      // Keep sets kAccepts inside givesUp(), which then returns false: the loop ends with isKept
      // still true.
      state_ = kWrites;
      if (!givesUp()) continue;
      isKept = false;
      break;
    }
    // An answer other than text also ends the editing and keeps the changes.
    if (state_ == kAccepts || !answer.isText()) break;
    // Answers come without their line end, so it is put before the second and later ones: "ab" and
    // "cd" become two lines, with no empty line at the end.
    type((isFirst ? OdString() : OdString(L"\n")) + answer.text);  // typed by a macro
    isFirst = false;
  }
  if (id) kvedRedraw(id, kRedrawEntity);
  drawingView()->Invalidate();
  return isKept;
}

namespace {
// Another Esc changes nothing: the user goes on editing.
class KeepBox final : public QuestionBox {
 public:
  enum { kGoOn = 10 };
  KeepBox() {
    instruction_ = askKeep;
    icon_ = kQuestionIcon;
    buttons_ = {{IDYES, L"Keep", {}}, {IDNO, L"Discard", {}}, {kGoOn, L"Continue editing", {}}};
  }

 private:
  void chosen(int id) override { EndDialog(id); }
  void OnCancel() override { EndDialog(kGoOn); }
};
}  // namespace

// True means that the text is to be left as it was. False covers both going on and keeping; state_
// tells run() which of the two it is.
bool TextEditor::givesUp() {
  if (!edited_.isChanged()) return true;
  const ChangesAnswer answer = askAboutChanges();
  if (answer == ChangesAnswer::kKeep) {
    state_ = kAccepts;
    if (editedCell) editedCell->next = kStayAtText;
  }
  return answer == ChangesAnswer::kDiscard;
}

// Results other than the two compared here, such as a dialog that couldn't be opened, count as
// Keep, so that no typed text is lost.
TextEditor::ChangesAnswer TextEditor::askAboutChanges() {
  const auto answer = KeepBox().DoModal();
  return answer == IDNO             ? ChangesAnswer::kDiscard
         : answer == KeepBox::kGoOn ? ChangesAnswer::kGoOn
                                    : ChangesAnswer::kKeep;
}

// Text for a dialog isn't in a drawing yet and may lack height and direction.
void TextEditor::giveDefaults() {
  // A positive height is taken as a sign that direction and normal are set as well.
  if (model_->textHeight() > 0) return;
  model_->setDatabaseDefaults(curDatabase());
  model_->setNormal(ucsNormalVector());
  model_->setDirection(ucsXDir());
}

// Ends the wait for input in run(). Set state_ first, because the loop looks at it right
// afterwards.
void TextEditor::wake() { session().input.enter(); }

// ---- Position and scale

void TextEditor::layOut(const OdString& contents) {
  layout_ = model_->layoutWhileEdited(contents, stands_);
  places_ = edited_.placesIn(layout_);
}

// To be called after each change of contents or formats. The order matters: the scale depends on
// the layout, the matrices on the scale, and the caret can be followed only when shown_ exists.
void TextEditor::changed() {
  // The codes before the bar give it the format chosen for the next letter, so that the caret has
  // the right height in an empty text.
  const OdString contents = edited_.isEmpty() ? OdString(edited_.codesAtCaret() + L"|") : edited_.layoutContents();
  layOut(contents);
  const double scale = scaleToRead();
  if (editedCell) {  // enlarged letters stay within their cell
    // At scale 2 a cell text 40 wide is wrapped at 20, and enlarging brings it back to 40. The
    // lines break differently then, hence the second layout.
    model_->setWidth(text_.width() / scale);
    layOut(contents);
  }
  const OdGeMatrix3d larger = OdGeMatrix3d::scaling(scale, model_->location());
  // The shift is calculated anew only when the scale changes; otherwise moved_ keeps what
  // followCaret() has scrolled.
  if (std::exchange(scale_, scale) != scale) {  // enlarge around the caret
    const OdGePoint3d caret = stands_ * OdGePoint3d(places_[size_t(edited_.caret())].base);
    // Makes the caret a fixed point. In one dimension, with the location at 0, scale 2 and the
    // caret at 5, enlarging leads to 10 and the shift of -5 brings it back to 5.
    moved_ = caret - larger * caret;
  }
  const OdGeMatrix3d toSight = OdGeMatrix3d::translation(moved_) * larger;
  toWorld_ = toSight * stands_;
  shown_ = std::make_unique<Shown>(*model_, oldPlace_);
  // The bar for an empty text serves measuring and isn't displayed.
  shown_->setContents(edited_.isEmpty() ? OdString() : contents);
  shown_->transformBy(toSight);
  // Cover the objects behind the text, so that it is readable.
  if (!shown_->backgroundFillOn()) {
    shown_->setBackgroundFill(true);
    shown_->setUseBackgroundColor(true);
  }
  if (editedCell) shown_->setBackgroundScaleFactor(1);  // but not the rows below
  caretMoved();
}

// followCaret() comes first because it may shift the text, and the bar is placed beside the final
// position.
void TextEditor::caretMoved() {
  followCaret();
  showLook();
  bar_.placeBeside(lettersOnScreen());
  drawingView()->Invalidate();
}

// Factor by which small text is enlarged while it is edited, limited so that readable lines fit into the window.
double TextEditor::scaleToRead() const {
  constexpr double least = 9;  // minimum height of letters in pixels
  const double readable = editedCell ? least : 14;
  double tallest = 0;  // format codes may override the height everywhere
  for (const EditedText::Place& place : places_) tallest = std::max(tallest, place.height);
  if (tallest <= 0) tallest = model_->textHeight();
  // Points upwards in the plane of the text, so that turned or tilted text is measured by its real
  // height on the screen.
  const OdGeVector3d up = model_->normal().crossProduct(model_->direction()) * tallest;
  const OdGePoint3d foot = model_->location();
  const double height = lmtfWorld2Screen(foot).distanceTo(lmtfWorld2Screen(foot + up));
  // A height near zero, as in text seen from its edge, would lead to a huge factor.
  if (height <= 0.01 || height >= readable) return 1;
  const double width = text_.width() / tallest * height, room = currentTile().Width() - 2 * edge;
  const double fitting = width > 0 ? std::max(room / width, least / height) : DBL_MAX;
  return std::max(std::min(readable / height, fitting), 1.0);
}

CRect TextEditor::lettersOnScreen() const {
  const auto box = cornersOf(0, 0, layout_.width, -layout_.height);
  CRect around{box[0].x, box[0].y, box[0].x, box[0].y};
  for (CPoint p : box) {
    around.left = std::min(around.left, p.x);
    around.right = std::max(around.right, p.x);
    around.top = std::min(around.top, p.y);
    around.bottom = std::max(around.bottom, p.y);
  }
  return around;
}

void TextEditor::followCaret() {
  const EditedText::Place& at = places_[size_t(edited_.caret())];
  // The span goes beyond the letter, from half a height below the base line to one and a half
  // above it, to leave some space around the caret.
  const CPoint foot = pixelOf(at.base - OdGeVector2d(0, at.height / 2)),
               head = pixelOf(at.base + OdGeVector2d(0, at.height * 3 / 2));
  const CRect all = lettersOnScreen(), room = bar_.roomBeside(all, currentTile());
  // Scrolls the whole text into view if possible.
  const auto offset = [&](int from, int to, int first, int last, int low, int high) {
    low += edge;
    high -= edge;
    const int needed = from < low ? low - from : to > high ? high - to : 0;
    if ((!needed && scale_ == 1) || last - first > high - low) return needed;
    return first < low ? low - first : last > high ? high - last : 0;
  };
  const auto [left, right] = std::minmax(foot.x, head.x);
  const auto [top, bottom] = std::minmax(foot.y, head.y);
  const int across = offset(left, right, all.left, all.right, room.left, room.right);
  const int down = offset(top, bottom, all.top, all.bottom, room.top, room.bottom);
  if (!across && !down) return;
  // The difference of two converted points turns a shift in pixels into a vector in the drawing.
  const OdGeVector3d by = lmtfScreen2World({double(across), double(down)}) - lmtfScreen2World({0, 0});
  const OdGeMatrix3d move = OdGeMatrix3d::translation(by);
  // All three must be shifted alike: moved_ for the next changed(), toWorld_ for caret and clicks,
  // and shown_ for the visible letters.
  moved_ += by;
  toWorld_ = move * toWorld_;
  shown_->transformBy(move);
}

void TextEditor::follow() {
  // Rebuilds the text if its readable scale has changed by more than one percent, for example from
  // 2 to 2.1. At 2.01 it is enough to place the bar again.
  if (std::abs(scaleToRead() / scale_ - 1) > 0.01) return changed();
  bar_.placeBeside(lettersOnScreen());
}

// Puts the caret where the user clicked to open the text.
void TextEditor::startAtMouse() {
  // The click hit the text in its original size, so the enlargement must not be applied yet.
  // changed() sets the final matrix afterwards.
  toWorld_ = stands_;
  const OdGePoint2d at = lmtfWorld2Screen(kvdbUcs2Wcs(session().cursor));
  const CPoint mouse = currentTile().TopLeft() + CPoint{int(std::lround(at.x)), int(std::lround(at.y))};
  if (isOn(mouse)) edited_.moveCaret(letterAt(mouse), false);
}

void TextEditor::putIntoDrawing() {
  const OdString contents = edited_.contents();
  if (text_.objectId()) {
    text_.setContents(contents);
    return takeTypedField(text_);
  }
  auto text = cloneOf(*model_);  // text of a cell or dimension is stored as a separate text beside it
  text->setContents(contents);
  lmutads::postToDb(std::move(text));
}

// At least one letter height, so that an empty text still has a frame and can be clicked.
double TextEditor::boxWidth() const { return std::max({model_->width(), layout_.width, model_->textHeight()}); }
// Layout coordinates begin at the letters, so a wider box may start at a negative position. With
// letters 40 wide, a box of 100 and centred text, it is (40 - 100) * 1 / 2 = -30, and the box
// reaches from -30 to 70.
double TextEditor::boxLeft() const { return (layout_.width - boxWidth()) * ((model_->attachment() - 1) % 3) / 2; }

CPoint TextEditor::pixelOf(const OdGePoint2d& place) const {
  const OdGePoint2d pixel = lmtfWorld2Screen(toWorld_ * OdGePoint3d(place));
  return currentTile().TopLeft() + CPoint{int(std::lround(pixel.x)), int(std::lround(pixel.y))};
}

std::array<CPoint, 4> TextEditor::cornersOf(double left, double top, double right, double bottom) const {
  return {pixelOf({left, top}), pixelOf({right, top}), pixelOf({right, bottom}), pixelOf({left, bottom})};
}

// Converts a pixel to a point in the plane of the text.
OdGePoint2d TextEditor::placeOf(CPoint pixel) const {
  const CPoint inTile = pixel - currentTile().TopLeft();
  const OdGePoint3d onScreen = lmtfScreen2World({double(inTile.x), double(inTile.y)});
  const OdGeMatrix3d toLayout = toWorld_.inverse();
  const OdGePoint3d point = toLayout * onScreen;
  const OdGeVector3d sight = toLayout * directionToViewer(onScreen);
  // Follows the line of sight to the plane z = 0 of the layout. With point.z = 6 and sight.z = 2,
  // three times the vector is subtracted. If the plane is seen from its edge there is no usable
  // intersection, and the point is kept.
  const OdGePoint3d met = std::abs(sight.z) < 1e-6 ? point : point - sight * (point.z / sight.z);
  return met.convert2d();
}

bool TextEditor::isOn(CPoint pixel) const {
  const OdGePoint2d at = placeOf(pixel);
  // In units of the layout, unlike the constant of the same name, which is in pixels.
  const double edge = model_->textHeight() / 2;
  return at.x >= boxLeft() - edge && at.x <= boxLeft() + boxWidth() + edge && at.y <= edge &&
         at.y >= -layout_.height - edge;
}

// Returns an index into places_, that is a position of the caret. A line reaches from a third of
// the letter height below its base to four thirds above it. Distance outside that band counts a
// thousandfold, so the line is chosen before the position within it.
int TextEditor::letterAt(CPoint pixel) const {
  const OdGePoint2d at = placeOf(pixel);
  int best = 0;
  double nearest = DBL_MAX;
  for (int i = 0; i < int(places_.size()); ++i) {
    const EditedText::Place& place = places_[size_t(i)];
    const double below = std::max(place.base.y - place.height / 3 - at.y, 0.0);
    const double above = std::max(at.y - place.base.y - place.height * 4 / 3, 0.0);
    const double distance = (below + above) * 1000 + std::abs(at.x - place.base.x);
    if (distance < nearest) {
      nearest = distance;
      best = i;
    }
  }
  return best;
}

// ---- The mouse

void TextEditor::press(CPoint pixel, bool isDouble) {
  if (!isOn(pixel)) {
    // Outside the cell, the click also chooses the text to edit next.
    if (editedCell) editedCell->next = kToTextAtCursor;
    state_ = kAccepts;
    return wake();
  }
  constexpr DWORD soon = 500;  // maximum interval in milliseconds for a triple click
  column_.reset();
  const int at = letterAt(pixel);
  // Windows reports the third click as a single one, so it is recognized by its short interval
  // after the double click.
  const bool isThird = !isDouble && GetTickCount() - doubleClicked_ < soon;
  if (isDouble) doubleClicked_ = GetTickCount();
  if (isDouble)
    edited_.selectWord(at);
  else if (isThird)
    edited_.selectParagraph(at);
  else {
    // Lets drag() select at once after a single click, since it waits for a second after the
    // stored time.
    doubleClicked_ = 0;
    edited_.moveCaret(at, isHeld(VK_SHIFT));
  }
  showLook();
  drawingView()->Invalidate();
}

// Ignores small movements after a double or triple click, so that the selected word or paragraph stays selected.
void TextEditor::drag(CPoint pixel) {
  if (GetTickCount() - doubleClicked_ < 1000) return;
  edited_.moveCaret(letterAt(pixel), true);
  caretMoved();
}

void TextEditor::offerChanges(CPoint onScreen) {
  enum { kCut = 1, kCopy, kPaste, kAll, kEnd };
  CMenu menu;
  menu.AppendMenu(kCut, L"Cu&t");
  menu.AppendMenu(kCopy, L"&Copy");
  menu.AppendMenu(kPaste, L"&Paste");
  menu.AppendMenu(kAll, L"Select &all");
  menu.AppendSeparator();
  menu.AppendMenu(kEnd, L"&Finish editing");
  const bool selects = edited_.selectionStart() != edited_.selectionEnd();
  menu.EnableMenuItem(kCut, selects);
  menu.EnableMenuItem(kCopy, selects);
  const int chosen = menu.TrackPopupMenu(onScreen, drawingView());
  // In the order of the enumeration, which starts at 1 because the menu returns 0 if nothing is
  // chosen. Paste is 3 and leads to keys[2], the V.
  constexpr int keys[] = {'X', 'C', 'V', 'A', VK_RETURN};
  if (chosen) {
    takeShortcut(keys[chosen - 1]);
    drawingView()->Invalidate();
  }
}

// ---- The keys

void TextEditor::type(std::wstring_view text) {
  edited_.type(text);
  changed();
}

// The copied letters with their formats. Valid only while the clipboard contains the same text.
static struct {
  OdString text;
  EditedText::Letters letters;
} copied;

void TextEditor::cut(bool removes) {
  if (edited_.selectionStart() == edited_.selectionEnd()) return;
  copied = {edited_.selectedText(), edited_.selected()};
  setClipboardText(copied.text);
  if (removes) {
    // A length of 0 removes just the selection.
    edited_.erase(0);
    changed();
  }
}

// Spreadsheets add a line end to copied cells, and put cells with several lines in quotes.
static OdString withoutMarksOfCells(OdString text) {
  if (!text.ends_with(L'\n')) return text;
  text.pop_back();
  const bool isQuoted = text.size() > 2 && text.starts_with(L'"') && text.ends_with(L'"');
  OdString inner = isQuoted ? OdString(text.substr(1, text.size() - 2)) : OdString();
  // Doubled quotes are set aside as a control character. A quote that is left over then shows that
  // the text isn't a single quoted cell.
  inner.replace(L"\"\"", L"\x1");
  if (inner.find(L'\n') == inner.npos || inner.find(L'"') != inner.npos) return text;
  inner.replace(L"\x1", L"\"");
  return inner;
}

std::vector<std::vector<OdString>> copiedCells() {
  CommaText cells;
  cells.separator = L'\t';
  cells.take(pastedText());
  // A member isn't moved automatically when returned, so this avoids a copy of the cells.
  return std::move(cells.rows);
}

// Pastes several cells into the cells of the table: cells side by side, or cells below each other if they replace the
// whole text.
bool TextEditor::pasteCells() {
  const OdString text = pastedText();
  const bool replacesAll = edited_.selectionEnd() - edited_.selectionStart() == edited_.count();
  // A tab is a clear sign of several cells. Line ends alone may belong to an ordinary text, so
  // they count only if the whole text is replaced.
  if (!editedCell || (text.find(L'\t') == text.npos && !(replacesAll && text.ends_with(L'\n')))) return false;
  auto cells = copiedCells();
  // A single cell is left to paste(), which inserts it at the caret.
  if (cells.size() < 2 && cells[0].size() < 2) return false;
  editedCell->pasted = std::move(cells);
  editedCell->next = kIntoTexts;
  state_ = kAccepts;
  wake();
  return true;
}

void TextEditor::paste() {
  column_.reset();
  OdString text = clipboardText();
  if (text.empty()) {
    if (refusesForeignClipboard()) kvutPrintf(askText);
    return;
  }
  if (pasteCells()) return;
  // The same text as last copied here is inserted with its formats. Text from elsewhere is typed
  // and takes on the format at the caret.
  if (text == copied.text) {
    edited_.insert(copied.letters);
    return changed();
  }
  type(withoutMarksOfCells(pastedText()));
}

// Returns whether the key was used; otherwise take() goes on with it. The context menu calls this
// too, without Ctrl being held.
bool TextEditor::takeShortcut(int key) {
  switch (key) {
    case 'A':
      edited_.select(0, edited_.count());
      caretMoved();
      return true;
    case 'C':
    case 'X':
      cut(key == 'X');
      return true;
    case 'V':
      paste();
      return true;
    case 'Z':
    case 'Y':
      // Ctrl+Z undoes, while Ctrl+Y and Ctrl+Shift+Z redo.
      if (key == 'Z' && !isHeld(VK_SHIFT) ? edited_.undo() : edited_.redo()) changed();
      return true;
    case VK_BACK:
    case VK_DELETE:
      // The sign gives the direction: with the caret at 10 and the word starting at 6, the length
      // is -4, which erases backwards.
      edited_.erase(edited_.wordFrom(edited_.caret(), key == VK_BACK ? -1 : 1) - edited_.caret());
      changed();
      return true;
    case VK_INSERT:
      cut(false);
      return true;
    case 'B':
    case 'I':
    case 'U':
      // Goes through the bar, because setLook() reads the wanted look from there.
      bar_.choose(key == 'B' ? TextBar::kBold : key == 'I' ? TextBar::kItalic : TextBar::kUnderlined);
      return true;
    case VK_RETURN:
      state_ = kAccepts;
      wake();
      return true;
    default:
      return false;
  }
}

// Lines to move by Page Up and Page Down. In a window 600 pixels high with lines of 30 pixels it
// is 20 - 2 = 18, so some lines stay in view. The inner limit prevents a division by zero for tiny
// or vertical text.
int TextEditor::linesInSight() const {
  const EditedText::Place& at = places_[size_t(edited_.caret())];
  constexpr double lineDistance = 5.0 / 3;
  const CPoint foot = pixelOf(at.base), head = pixelOf(at.base + OdGeVector2d(0, at.height * lineDistance));
  return std::max(currentTile().Height() / std::max(std::abs(head.y - foot.y), 1) - 2, 1);
}

void TextEditor::moveByLine(int step, bool selects) {
  const EditedText::Place& from = places_[size_t(edited_.caret())];
  // Kept over successive vertical moves, so that the caret returns to its column after passing a
  // shorter line.
  if (!column_) column_ = from.base.x;
  const size_t line = size_t(std::clamp(int(from.line) + step, -1, int(layout_.lines.size())));
  int best = step < 0 ? 0 : edited_.count();
  double nearest = DBL_MAX;
  for (int i = 0; i < int(places_.size()); ++i) {
    const double distance = std::abs(places_[size_t(i)].base.x - *column_);
    if (places_[size_t(i)].line == line && distance < nearest) {
      nearest = distance;
      best = i;
    }
  }
  edited_.moveCaret(best, selects);
}

void TextEditor::move(int key, bool selects) {
  const int caret = edited_.caret();
  const bool isCtrl = isHeld(VK_CONTROL);
  if (key == VK_UP || key == VK_DOWN) return moveByLine(key == VK_UP ? -1 : 1, selects);
  if (key == VK_PRIOR || key == VK_NEXT) return moveByLine(key == VK_PRIOR ? -linesInSight() : linesInSight(), selects);
  column_.reset();
  // Home and End use lines of the layout, so they stop where a long paragraph is wrapped.
  const size_t line = places_[size_t(caret)].line;
  int to = caret;
  if (key == VK_LEFT || key == VK_RIGHT) {
    const int step = key == VK_LEFT ? -1 : 1;
    // An arrow without Shift first leaves the selection at its near end instead of moving a letter
    // further.
    const bool leaves = !selects && edited_.selectionStart() != edited_.selectionEnd();
    to = leaves   ? (step < 0 ? edited_.selectionStart() : edited_.selectionEnd())
         : isCtrl ? edited_.wordFrom(caret, step)
                  : caret + step;
  } else if (isCtrl) {
    to = key == VK_HOME ? 0 : edited_.count();
  } else if (key == VK_HOME) {
    while (to > 0 && places_[size_t(to) - 1].line == line) --to;
  } else {
    while (to < edited_.count() && places_[size_t(to) + 1].line == line) ++to;
  }
  edited_.moveCaret(to, selects);
}

// Returns true if the key was stored; the caller must not process it then.
bool TextEditor::queueForNextText(const MSG& key) {
  // When no command or macro is running any more, there is no next editor to wait for, and the
  // keys must go their usual way again.
  if (keptKeys && !session().isBusy() && !session().input.hasMacro()) keptKeys.reset();
  // A replayed key is copied with its original Shift, Ctrl and Alt, which a new KeptKey would read
  // from the keyboard.
  if (keptKeys) keptKeys->push_back(taken ? *taken : KeptKey{key});
  return keptKeys.has_value();
}

void TextEditor::beginWith(const MSG& key) { keptKeys = {KeptKey{key}}; }

void TextEditor::takeKept() {
  // Emptied before the replay, because a replayed Tab starts a new collection in goTo(). The local
  // vector also keeps taken valid meanwhile.
  const auto keys = std::exchange(keptKeys, {});
  if (!keys || !editedCell) return;
  edited_.select(0, edited_.count());  // typing replaces the text, as in spreadsheets
  for (const KeptKey& key : *keys) {
    const ScopedValue now(taken, &key);
    // For the keys 5, Tab and 7, the 5 is typed, Tab ends this editor, and the 7 is passed on for
    // the next cell.
    if (state_ == kWrites)
      take(key.message);
    else
      queueForNextText(key.message);
  }
}

// Ends the editing and goes on with an adjacent text.
void TextEditor::goTo(NextText next) {
  editedCell->next = next;
  state_ = kAccepts;
  keptKeys.emplace();
  wake();
}

// The text that an arrow key leads to when it can't move the caret any further.
static NextText textBeside(int key) {
  return key == VK_UP      ? kToTextAbove
         : key == VK_DOWN  ? kToTextBelow
         : key == VK_LEFT  ? kToTextAtLeft
         : key == VK_RIGHT ? kToTextAtRight
                           : kNoNextText;
}

void TextEditor::take(const MSG& message) {
  const int key = int(message.wParam);
  const bool isCtrl = isHeld(VK_CONTROL), isShift = isHeld(VK_SHIFT);
  // Shortcuts come first. Other keys with Ctrl, such as the arrows, go on to the cases below.
  if (isCtrl && takeShortcut(key)) return drawingView()->Invalidate();
  if (isShift && key == VK_INSERT) return paste();
  if (isShift && key == VK_DELETE) return cut(true);
  const bool isMove = key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT;
  if (!isMove) column_.reset();
  switch (key) {
    case VK_ESCAPE:
      // The question about changes is asked in run(), after the handler has returned.
      state_ = kWantsToGiveUp;
      return wake();
    case VK_TAB:
      return editedCell ? goTo(isShift ? kToPreviousText : kToNextText) : type(L"\t");
    case VK_RETURN:
      // Enter goes to the cell below, so a line break within a cell needs Alt+Enter.
      return editedCell && !isHeld(VK_MENU) ? goTo(kToTextBelow) : type(L"\n");
    case VK_BACK:
    case VK_DELETE:
      edited_.erase(key == VK_BACK ? -1 : 1);
      return changed();
    case VK_UP:
    case VK_DOWN:
    case VK_PRIOR:
    case VK_NEXT:
    case VK_LEFT:
    case VK_RIGHT:
    case VK_HOME:
    case VK_END: {
      const int caret = edited_.caret();
      const NextText next = textBeside(key);
      move(key, isShift);
      // An arrow leaves the cell only if the caret couldn't move. With Shift it stays, since the
      // user is selecting.
      return next && editedCell && !isShift && edited_.caret() == caret ? goTo(next) : caretMoved();
    }
    default: {
      // The letter is expected in lParam, where Windows itself puts repeat count and flags, so the
      // caller has to prepare the message.
      const wchar_t letter = wchar_t(message.lParam);
      if (letter >= L' ' && !isCtrl) type({&letter, 1});
    }
  }
}

// ---- Formats of letters

OdGiTextStyle TextEditor::styleOf(const OdString& codes, std::optional<OdCmEntityColor>* color) const {
  OdGeMatrix3d unused;
  const TextLayout letter = model_->layoutWhileEdited(codes + L"x", unused);
  if (color) *color = letter.runs.at(0).color;
  return *letter.runs.at(0).style;
}

void TextEditor::showLook() {
  std::optional<OdCmEntityColor> color;
  const OdGiTextStyle style = styleOf(edited_.codesAtCaret(), &color);
  bar_.show({style.bold, style.italic, style.isUnderlined, OdCmColor(color.value_or(model_->color().entityColor())),
             style.textSize});
}

// Stroke fonts have no bold or italic letters: these use an outline font, and plain letters use the stroke font again.
OdString TextEditor::fontCode(const OdString& codes, TextBar::Part part) const {
  constexpr wchar_t outlines[] = L"Arial";
  const OdGiTextStyle now = styleOf(codes), own = styleOf({});
  // Only the property just chosen comes from the bar. The other is read from the letters, so
  // making a mixed selection bold leaves its italic parts italic.
  const bool isBold = part == TextBar::kBold ? bar_.look().isBold : now.bold;
  const bool isItalic = part == TextBar::kItalic ? bar_.look().isItalic : now.italic;
  // An empty typeface marks a stroke font. Bold turns it into the outline font; when bold is
  // switched off, that font with the same pitch and family counts as the own one again, and no
  // code is needed.
  const bool isOwnFont = now.typeface == own.typeface ||
                         (own.typeface.empty() && now.typeface == outlines && now.pitchAndFamily == own.pitchAndFamily);
  if (isOwnFont && isBold == own.bold && isItalic == own.italic) return {};
  return formatText(L"\\f%s|b%d|i%d|c%d|p%d;", now.typeface.empty() ? OdString(outlines) : now.typeface, int(isBold),
                    int(isItalic), now.charset, now.pitchAndFamily);
}

static OdString colorCode(const OdCmColor& color) {
  const OdCmEntityColor value = color.entityColor();
  // Red is in the lowest byte: red 1, green 2 and blue 3 give 1 + 512 + 196608 = 197121.
  if (value.isByColor()) return formatText(L"\\c%d;", value.red() | value.green() << 8 | value.blue() << 16);
  return formatText(L"\\C%d;", value.isByLayer() ? 256 : value.isByBlock() ? 0 : int(value.colorIndex()));
}

void TextEditor::setLook(TextBar::Part part) {
  const TextBar::Look look = bar_.look();
  switch (part) {
    case TextBar::kBold:
    case TextBar::kItalic:
      // Calculated for each set of codes, since the selected letters may have different fonts. The
      // other properties get one code for the whole selection.
      edited_.changeCode(L'F', [&](const OdString& codes) { return fontCode(codes, part); });
      break;
    case TextBar::kUnderlined:
      edited_.setCode(L'L', look.isUnderlined ? OdString(L"\\L") : OdString());
      break;
    case TextBar::kColor:
      edited_.setCode(L'C', colorCode(look.color));
      break;
    // A chosen height of 5 for a text of height 2.5 gives the factor 2.
    case TextBar::kHeight:
      // Relative, so that it scales with the text.
      edited_.setCode(L'H', formatText(L"\\H%.10gx;", look.height / styleOf({}).textSize));
      break;
    case TextBar::kStack:
      edited_.stack();
  }
  changed();
}

// ---- Painting

// Draws a translucent highlight over the selected text.
static void shade(Pixels& screen, const std::array<CPoint, 4>& corners) {
  const COLORREF color = GetSysColor(COLOR_HIGHLIGHT);
  const int scale = int(screen.scale);
  int left = INT_MAX, right = 0, top = INT_MAX, bottom = 0;
  for (CPoint p : corners) {
    left = std::min(left, p.x * scale);
    right = std::max(right, p.x * scale);
    top = std::min(top, p.y * scale);
    bottom = std::max(bottom, p.y * scale);
  }
  // A point is inside if it lies on the same side of all four edges. Both signs are accepted,
  // because mirrored text reverses the order of the corners.
  const auto isInside = [&](int x, int y) {
    int sides = 0;
    for (size_t i = 0; i < 4; ++i) {
      const CPoint a = corners[i], b = corners[(i + 1) % 4];
      const int64_t side = int64_t(b.x - a.x) * (y - a.y * scale) - int64_t(b.y - a.y) * (x - a.x * scale);
      sides += side > 0 ? 1 : side < 0 ? -1 : 0;
      if (side == 0) sides += sides < 0 ? -1 : 1;
    }
    return std::abs(sides) >= 4;
  };
  for (int y = std::max(top, 0); y < std::min(bottom, screen.height); ++y) {
    for (int x = std::max(left, 0); x < std::min(right, screen.width); ++x) {
      if (!isInside(x, y)) continue;
      uint32_t& pixel = screen.at(x, y);
      // COLORREF has blue in the highest byte, the pixels have red there: 0xD77800 becomes
      // 0x0078D7.
      const uint32_t light = (color & 255) << 16 | (color & 0xFF00) | color >> 16;
      // Averages both colors in one step. The mask removes bits that the shift moves into the
      // neighboring channel, and two halves of at most 127 can't overflow.
      pixel = 0xFF000000 | ((pixel >> 1 & 0x7F7F7F) + (light >> 1 & 0x7F7F7F));
    }
  }
}

void TextEditor::paint(Pixels& screen, CDC& dc) const {
  const double tall = model_->textHeight();
  const CPoint foot = pixelOf({0, 0}), head = pixelOf({0, tall});
  constexpr double gap = 4;  // pixels between frame and letters
  // Converts 4 pixels to layout units: for letters 2.5 high that take up 20 pixels, 2.5 * 4 / 20 =
  // 0.5. The lower limit keeps the margin within one letter height for tiny text.
  const double edge = tall * gap / std::max(std::hypot(head.x - foot.x, head.y - foot.y), gap);
  const auto frame = cornersOf(boxLeft() - edge, edge, boxLeft() + boxWidth() + edge, -layout_.height - edge);
  dc.SelectObject(CPen{PS_SOLID, 1, RGB(128, 128, 128)});
  dc.Polyline({frame[0], frame[1], frame[2], frame[3], frame[0]});
  // Shades the selection line by line, since a single rectangle would also cover letters that
  // aren't selected.
  for (int i = edited_.selectionStart(); i < edited_.selectionEnd();) {
    const EditedText::Place& from = places_[size_t(i)];
    int end = i;
    while (end < edited_.selectionEnd() && places_[size_t(end) + 1].line == from.line) ++end;
    const double low = from.base.y - from.height / 3, high = from.base.y + from.height * 4 / 3;
    // At least a fifth of the letter height, so that a selected line break or empty line is
    // visible.
    const double right = std::max(places_[size_t(end)].base.x, from.base.x + from.height / 5);
    shade(screen, cornersOf(from.base.x, high, right, low));
    // At the last place of a line, end stays at i; the extra step goes on to the next line and
    // prevents an endless loop.
    i = std::max(end, i + 1);
  }
  const EditedText::Place& at = places_[size_t(edited_.caret())];
  dc.SelectObject(CPen{PS_SOLID, 2, RGB(0, 150, 255)});
  const CPoint low = pixelOf(at.base + OdGeVector2d(0, -at.height / 4)),
               high = pixelOf(at.base + OdGeVector2d(0, at.height * 5 / 4));
  dc.Polyline({low, high});
  if (::screen())
    ::screen()->caretDrawn(*drawingView()->window(),
                           {high.x, std::min(low.y, high.y), high.x + 1, std::max(low.y, high.y)});
}
