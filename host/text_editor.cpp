#include "text_editor.h"

#include <cfloat>
#include <cmath>

#include "core/held.h"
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
#include "windows/clipboard.h"
#include "windows/device_context.h"
#include "windows/main_window.h"
#include "windows/menu.h"
#include "windows/message_box.h"
#include "windows/message_loop.h"

static constexpr Text askText{9720006, L"\nWrite the text. A click beside it ends it, Esc gives up: "};
static constexpr Text askKeep{9720007, L"Keep the changes of the text?"};
static TextEditor* editor = nullptr;
TextEditor* TextEditor::current() { return editor; }

bool TextEditor::edit(OdDbMText& text) {
  TextEditor writing(text);
  const Held now(editor, &writing);
  if (!writing.run()) return false;
  return !writing.edited_.isChanged() || text.setContents(writing.edited_.contents()) == eOk;
}

TextEditor::TextEditor(OdDbMText& text)
    : text_(text),
      model_(cloneOf(text)),
      edited_(text.textHeight(), text.contents()),
      bar_([this](TextBar::Part part) { setLook(part); }) {}

// Whatever else ends the question, as closing the window does, keeps what was written.
bool TextEditor::run() {
  const OdDbObjectId id = text_.objectId();
  if (id) kvedRedraw(id, kHideEntity);
  if (!id) bringIntoSight();
  changed();
  EditorSession& session = ::session();
  const Held preview(session.preview, std::function<const OdDbEntity*()>([this] { return shown_.get(); }));
  const PromptMenu menu([this](CPoint onScreen) { offerChanges(onScreen); });
  bool isKept = true, isFirst = true;
  while (state_ != kAccepts) {
    kvedPrompt(askText);
    const Answer answer = nextAnswer(session, AnswerEnd::kLine);
    if (state_ == kWantsToGiveUp) {
      state_ = kWrites;
      if (!givesUp()) continue;
      isKept = false;
      break;
    }
    if (state_ == kAccepts || !answer.isText()) break;
    type((isFirst ? OdString() : OdString(L"\n")) + answer.text);  // from a macro
    isFirst = false;
  }
  if (id) kvedRedraw(id, kRedrawEntity);
  drawingView()->Invalidate();
  return isKept;
}

bool TextEditor::givesUp() {
  if (!edited_.isChanged()) return true;
  const int answer = KvUiMessageBox(nullptr, askKeep, MB_YESNOCANCEL | MB_ICONQUESTION, {L"Keep", L"Discard"});
  if (answer == IDYES) state_ = kAccepts;
  return answer == IDNO;
}

// A text that belongs to no object yet, as dialogs have, may stand anywhere.
void TextEditor::bringIntoSight() {
  if (model_->textHeight() <= 0) {
    model_->setDatabaseDefaults(curDatabase());
    model_->setNormal(ucsNormalVector()), model_->setDirection(ucsXDir());
  }
  const CRect room = currentTile();
  const CPoint middle = room.CenterPoint() - room.TopLeft();
  const OdGePoint2d at = lmtfWorld2Screen(model_->location());
  if (at.x >= 0 && at.y >= 0 && at.x < room.Width() && at.y < room.Height()) return;
  const OdGePoint3d there = lmtfScreen2World({double(middle.x), double(middle.y)});
  model_->transformBy(OdGeMatrix3d::translation(there - model_->location()));
}

void TextEditor::wake() { session().input.enter(); }

// ---- Where it stands

void TextEditor::changed() {
  const OdString contents = edited_.isEmpty() ? OdString(edited_.codesAtCaret() + L"|") : edited_.layoutContents();
  layout_ = model_->layoutWhileEdited(contents, toWorld_);
  places_ = edited_.placesIn(layout_);
  shown_ = cloneOf(*model_);
  shown_->setContents(edited_.isEmpty() ? OdString() : contents);
  scale_ = scaleToRead();
  if (scale_ > 1) {
    const OdGeMatrix3d larger = OdGeMatrix3d::scaling(scale_, model_->location());
    shown_->transformBy(larger);
    toWorld_ = larger * toWorld_;
  }
  showLook();
  follow();
  drawingView()->Invalidate();
}

// Small letters show larger until the text is done.
double TextEditor::scaleToRead() const {
  constexpr double readable = 14;  // pixels
  const OdGeVector3d up = model_->normal().crossProduct(model_->direction()) * model_->textHeight();
  const OdGePoint3d foot = model_->location();
  const double height = lmtfWorld2Screen(foot).distanceTo(lmtfWorld2Screen(foot + up));
  return height > 0.01 && height < readable ? readable / height : 1;
}

void TextEditor::follow() {
  if (const double now = scaleToRead(); std::abs(now / scale_ - 1) > 0.01) return changed();
  const auto box = cornersOf(boxLeft(), 0, boxLeft() + boxWidth(), -layout_.height);
  CRect around{box[0].x, box[0].y, box[0].x, box[0].y};
  for (CPoint p : box) {
    around.left = std::min(around.left, p.x), around.right = std::max(around.right, p.x);
    around.top = std::min(around.top, p.y), around.bottom = std::max(around.bottom, p.y);
  }
  bar_.placeAbove(around);
}

double TextEditor::boxWidth() const { return std::max({model_->width(), layout_.width, model_->textHeight()}); }
double TextEditor::boxLeft() const { return (layout_.width - boxWidth()) * ((model_->attachment() - 1) % 3) / 2; }

CPoint TextEditor::pixelOf(const OdGePoint2d& place) const {
  const OdGePoint2d pixel = lmtfWorld2Screen(toWorld_ * OdGePoint3d(place));
  return currentTile().TopLeft() + CPoint{int(std::lround(pixel.x)), int(std::lround(pixel.y))};
}

std::array<CPoint, 4> TextEditor::cornersOf(double left, double top, double right, double bottom) const {
  return {pixelOf({left, top}), pixelOf({right, top}), pixelOf({right, bottom}), pixelOf({left, bottom})};
}

// What shows there lies in the plane of the text.
OdGePoint2d TextEditor::placeOf(CPoint pixel) const {
  const CPoint inTile = pixel - currentTile().TopLeft();
  const OdGePoint3d onScreen = lmtfScreen2World({double(inTile.x), double(inTile.y)});
  const OdGeMatrix3d toLayout = toWorld_.inverse();
  const OdGePoint3d point = toLayout * onScreen;
  const OdGeVector3d sight = toLayout * sightOf(onScreen);
  const OdGePoint3d met = std::abs(sight.z) < 1e-6 ? point : point - sight * (point.z / sight.z);
  return met.convert2d();
}

bool TextEditor::isOn(CPoint pixel) const {
  const OdGePoint2d at = placeOf(pixel);
  const double edge = model_->textHeight() / 2;
  return at.x >= boxLeft() - edge && at.x <= boxLeft() + boxWidth() + edge && at.y <= edge &&
         at.y >= -layout_.height - edge;
}

int TextEditor::letterAt(CPoint pixel) const {
  const OdGePoint2d at = placeOf(pixel);
  int best = 0;
  double nearest = DBL_MAX;
  for (int i = 0; i < int(places_.size()); ++i) {
    const EditedText::Place& place = places_[size_t(i)];
    const double below = std::max(place.base.y - place.height / 3 - at.y, 0.0);
    const double above = std::max(at.y - place.base.y - place.height * 4 / 3, 0.0);
    const double distance = (below + above) * 1000 + std::abs(at.x - place.base.x);
    if (distance < nearest) nearest = distance, best = i;
  }
  return best;
}

// ---- The mouse

void TextEditor::press(CPoint pixel, bool isDouble) {
  if (!isOn(pixel)) return state_ = kAccepts, wake();
  column_.reset();
  const int at = letterAt(pixel);
  if (isDouble)
    edited_.selectWord(at);
  else
    edited_.moveCaret(at, GetKeyState(VK_SHIFT) < 0);
  showLook();
  drawingView()->Invalidate();
}

void TextEditor::drag(CPoint pixel) {
  edited_.moveCaret(letterAt(pixel), true);
  showLook();
  drawingView()->Invalidate();
}

void TextEditor::offerChanges(CPoint onScreen) {
  enum { kCut = 1, kCopy, kPaste, kAll, kEnd };
  CMenu menu;
  menu.AppendMenu(kCut, L"Cu&t"), menu.AppendMenu(kCopy, L"&Copy"), menu.AppendMenu(kPaste, L"&Paste");
  menu.AppendMenu(kAll, L"Select &all");
  menu.AppendSeparator();
  menu.AppendMenu(kEnd, L"&End the text");
  const bool selects = edited_.selectionStart() != edited_.selectionEnd();
  menu.EnableMenuItem(kCut, selects), menu.EnableMenuItem(kCopy, selects);
  const int chosen = menu.TrackPopupMenu(onScreen, drawingView());
  constexpr int keys[] = {'X', 'C', 'V', 'A', VK_RETURN};
  if (chosen) takeShortcut(keys[chosen - 1]), drawingView()->Invalidate();
}

// ---- The keys

void TextEditor::type(std::wstring_view text) {
  edited_.type(text);
  changed();
}

void TextEditor::cut(bool removes) {
  if (edited_.selectionStart() == edited_.selectionEnd()) return;
  setClipboardText(edited_.selectedText());
  if (removes) edited_.erase(0), changed();
}

bool TextEditor::takeShortcut(int key) {
  switch (key) {
    case 'A':
      edited_.select(0, edited_.count());
      return showLook(), true;
    case 'C':
    case 'X':
      return cut(key == 'X'), true;
    case 'V':
      return type(clipboardText()), true;
    case 'Z':
    case 'Y':
      if (key == 'Z' ? edited_.undo() : edited_.redo()) changed();
      return true;
    case 'B':
    case 'I':
    case 'U':
      return bar_.choose(key == 'B' ? TextBar::kBold : key == 'I' ? TextBar::kItalic : TextBar::kUnderlined), true;
    case VK_RETURN:
      return state_ = kAccepts, wake(), true;
    default:
      return false;
  }
}

void TextEditor::moveByLine(int step, bool selects) {
  const EditedText::Place& from = places_[size_t(edited_.caret())];
  if (!column_) column_ = from.base.x;
  const size_t line = from.line + size_t(step);
  int best = step < 0 ? 0 : edited_.count();
  double nearest = DBL_MAX;
  for (int i = 0; i < int(places_.size()); ++i) {
    const double distance = std::abs(places_[size_t(i)].base.x - *column_);
    if (places_[size_t(i)].line == line && distance < nearest) nearest = distance, best = i;
  }
  edited_.moveCaret(best, selects);
}

void TextEditor::move(int key, bool selects) {
  const int caret = edited_.caret();
  const bool isCtrl = GetKeyState(VK_CONTROL) < 0;
  if (key == VK_UP || key == VK_DOWN) return moveByLine(key == VK_UP ? -1 : 1, selects);
  column_.reset();
  const size_t line = places_[size_t(caret)].line;
  int to = caret;
  if (key == VK_LEFT || key == VK_RIGHT) {
    const int step = key == VK_LEFT ? -1 : 1;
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

void TextEditor::take(const MSG& message) {
  const int key = int(message.wParam);
  const bool isCtrl = GetKeyState(VK_CONTROL) < 0;
  if (isCtrl && takeShortcut(key)) return drawingView()->Invalidate();
  switch (key) {
    case VK_ESCAPE:
      state_ = kWantsToGiveUp;
      return wake();
    case VK_TAB:
      if (!tabbed) return type(L"\t");
      *tabbed = GetKeyState(VK_SHIFT) < 0 ? -1 : 1, state_ = kAccepts;
      return wake();
    case VK_RETURN:  // in a table it ends the cell
      if (!tabbed || GetKeyState(VK_MENU) < 0) return type(L"\n");
      state_ = kAccepts;
      return wake();
    case VK_BACK:
    case VK_DELETE:
      edited_.erase(key == VK_BACK ? -1 : 1);
      return changed();
    case VK_UP:
    case VK_DOWN:
    case VK_LEFT:
    case VK_RIGHT:
    case VK_HOME:
    case VK_END:
      move(key, GetKeyState(VK_SHIFT) < 0);
      showLook();
      return drawingView()->Invalidate();
    default: {
      const wchar_t letter = wchar_t(message.lParam);
      if (letter >= L' ' && !isCtrl) type({&letter, 1});
    }
  }
}

// ---- How letters look

OdGiTextStyle TextEditor::styleAtCaret(std::optional<OdCmEntityColor>& color) const {
  OdGeMatrix3d unused;
  const TextLayout letter = model_->layoutWhileEdited(edited_.codesAtCaret() + L"x", unused);
  color = letter.runs.at(0).color;
  return letter.runs[0].style;
}

void TextEditor::showLook() {
  std::optional<OdCmEntityColor> color;
  const OdGiTextStyle style = styleAtCaret(color);
  bar_.show({style.bold, style.italic, style.isUnderlined, OdCmColor(color.value_or(model_->color().entityColor())),
             style.textSize});
}

// Strokes are never bold nor slanted: such letters take the usual outlines.
static OdString fontCode(const OdGiTextStyle& now, const TextBar::Look& look) {
  const OdString face = now.typeface.empty() ? OdString(L"Arial") : now.typeface;
  return formatText(L"\\f%s|b%d|i%d|c%d|p%d;", face, int(look.isBold), int(look.isItalic), now.charset,
                    now.pitchAndFamily);
}

static OdString colorCode(const OdCmColor& color) {
  const OdCmEntityColor value = color.entityColor();
  if (value.isByColor()) return formatText(L"\\c%d;", value.red() | value.green() << 8 | value.blue() << 16);
  return formatText(L"\\C%d;", value.isByLayer() ? 256 : value.isByBlock() ? 0 : int(value.colorIndex()));
}

void TextEditor::setLook(TextBar::Part part) {
  const TextBar::Look look = bar_.look();
  std::optional<OdCmEntityColor> color;
  switch (part) {
    case TextBar::kBold:
    case TextBar::kItalic:
      edited_.setCode(L'F', fontCode(styleAtCaret(color), look));
      break;
    case TextBar::kUnderlined:
      edited_.setCode(L'L', look.isUnderlined ? OdString(L"\\L") : OdString());
      break;
    case TextBar::kColor:
      edited_.setCode(L'C', colorCode(look.color));
      break;
    case TextBar::kHeight:
      edited_.setCode(L'H', formatText(L"\\H%.10g;", look.height));
  }
  changed();
}

// ---- Over the drawing

// A light over what is selected, through which the letters show.
static void shade(Pixels& screen, const std::array<CPoint, 4>& corners) {
  const COLORREF color = GetSysColor(COLOR_HIGHLIGHT);
  const int scale = int(screen.scale);
  int left = INT_MAX, right = 0, top = INT_MAX, bottom = 0;
  for (CPoint p : corners) {
    left = std::min(left, p.x * scale), right = std::max(right, p.x * scale);
    top = std::min(top, p.y * scale), bottom = std::max(bottom, p.y * scale);
  }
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
      const uint32_t light = (color & 255) << 16 | (color & 0xFF00) | color >> 16;
      pixel = 0xFF000000 | ((pixel >> 1 & 0x7F7F7F) + (light >> 1 & 0x7F7F7F));
    }
  }
}

void TextEditor::paint(Pixels& screen, CDC& dc) const {
  const auto frame = cornersOf(boxLeft(), 0, boxLeft() + boxWidth(), -layout_.height);
  dc.SelectObject(CPen{PS_SOLID, 1, RGB(128, 128, 128)});
  dc.Polyline({frame[0], frame[1], frame[2], frame[3], frame[0]});
  for (int i = edited_.selectionStart(); i < edited_.selectionEnd();) {
    const EditedText::Place& from = places_[size_t(i)];
    int end = i;
    while (end < edited_.selectionEnd() && places_[size_t(end) + 1].line == from.line) ++end;
    const double low = from.base.y - from.height / 3, high = from.base.y + from.height * 4 / 3;
    const double right = std::max(places_[size_t(end)].base.x, from.base.x + from.height / 5);
    shade(screen, cornersOf(from.base.x, high, right, low));
    i = std::max(end, i + 1);
  }
  const EditedText::Place& at = places_[size_t(edited_.caret())];
  dc.SelectObject(CPen{PS_SOLID, 2, RGB(0, 150, 255)});
  dc.Polyline(
      {pixelOf(at.base + OdGeVector2d(0, -at.height / 4)), pixelOf(at.base + OdGeVector2d(0, at.height * 5 / 4))});
}
