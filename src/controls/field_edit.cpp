#include "controls/field_edit.h"

#include "controls/field_dialog.h"
#include "core/scoped_value.h"
#include "core/translation.h"
#include "editor/document.h"
#include "entities/mtext.h"
#include "entities/text.h"
#include "tables/field_evaluation.h"
#include "tables/text_fields.h"
#include "windows/clipboard.h"
#include "windows/edit_window.h"
#include "windows/menu.h"
#include "windows/message_loop.h"

static constexpr Text undoText{242760, L"Undo"}, cutText{242761, L"Cut"}, copyText{242762, L"Copy"};
static constexpr Text pasteText{242763, L"Paste"}, deleteText{242764, L"Delete"}, editText{242765, L"Edit Field"};
static constexpr Text updateText{242766, L"Update Field"}, convertText{242767, L"Convert Field To Text"};
static constexpr Text insertText{242768, L"Insert Field..."}, selectAllText{242769, L"Select All"};

void CKvAttributeEdit::PreSubclassWindow() {
  ModifyStyle(0, ES_WORDS);
  shown_ = GetWindowText();
  reflect(EN_CHANGE, [this] {
    if (!isShowing_) textChanged();
    return isShowing_;  // the dialog is notified once, when the text is complete
  });
}

void CKvAttributeEdit::setText(const OdString& text, const FieldText& field) {
  State state{text, {}};
  if (!field.isEmpty()) {
    state.text.clear();
    for (const FieldPart& part : evaluateField(field, nullptr, curDatabase()).parts) {
      if (!part.code.empty()) {
        state.pieces.push_back(
            {state.text.getLength(), part.text.getLength(), {part.code, field.objects, {part}, field.moments}});
      }
      state.text += part.text;
    }
  }
  undo_.clear();
  run_ = kNone;
  show(state, 0);
}

void CKvAttributeEdit::loadText(const OdDbEntity& text) {
  const auto* lines = castTo<OdDbMText>(&text);
  const auto* line = castTo<OdDbText>(&text);
  setText(lines ? lines->text() : line ? line->textString() : OdString(), textField(text));
}

FieldText CKvAttributeEdit::fieldText() const {
  if (pieces_.empty()) return {};
  OdString code;
  FieldText shown;
  int at = 0;
  for (const Piece& piece : pieces_) {
    shown.last.insert(shown.last.end(), piece.field.last.begin(), piece.field.last.end());
    shown.moments &= piece.field.moments;
    code += shown_.mid(at, piece.start - at) + piece.field.withNumbers();
    at = piece.end();
  }
  FieldText field = FieldText::fromNumbers(code + shown_.mid(at), curDatabase());
  field.takeResultsFrom(shown);
  return field;
}

void CKvAttributeEdit::show(const State& state, int caret) {
  shown_ = state.text;
  pieces_ = state.pieces;
  ScopedValue showing(isShowing_, true);
  SetWindowText(shown_);
  showing.end();
  SetSel(caret, caret);
}

// Sends EN_CHANGE, as after a key press.
void CKvAttributeEdit::notifyDialog() const {
  GetParent()->SendMessage(WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(), EN_CHANGE), LPARAM(m_hWnd));
}

// Typing --------------------------------------------------------------------------------------------------------------

void CKvAttributeEdit::remember(Run run) {
  if (run == kNone || run != run_) undo_.push_back({shown_, pieces_});
  run_ = run;
}

void CKvAttributeEdit::undo() {
  run_ = kNone;
  if (undo_.empty()) return;
  const State before = std::move(undo_.back());
  undo_.pop_back();
  int from, to;
  GetSel(from, to);
  show(before, std::min(from, before.text.getLength()));
  notifyDialog();
}

// The control's text has changed: updates the field positions and deletes fields that were modified.
void CKvAttributeEdit::textChanged() {
  const OdString now = GetWindowText(), before = shown_;
  if (now == before) return;
  int from, caret;
  GetSel(from, caret);
  int behind = std::min(now.getLength() - caret, before.getLength()), same = 0;
  while (behind > 0 && now.substr(now.size() - size_t(behind)) != before.substr(before.size() - size_t(behind)))
    --behind;
  const int most = std::min(now.getLength(), before.getLength()) - behind;
  while (same < most && now[size_t(same)] == before[size_t(same)]) ++same;
  int start = same, end = before.getLength() - behind;
  const OdString typed = now.mid(same, now.getLength() - behind - same);
  remember(typed.empty() ? kDeleting : kTyping);
  // Delete fields with an empty display text: later they would show a value in the middle of the typed text.
  std::erase_if(pieces_, [](const Piece& piece) { return !piece.length && !piece.field.last.empty(); });

  for (const Piece& piece : pieces_) {
    const bool isWithin = start >= piece.start && end <= piece.end();
    if (start == end && start > piece.start && start < piece.end()) {
      start = end = piece.end();
    } else if (start < end && isWithin) {
      start = piece.start;
      end = piece.end();
    } else if (start > piece.start && start < piece.end()) {
      start = piece.start;
    } else if (end > piece.start && end < piece.end()) {
      end = piece.start;
    }
  }
  replace(start, end, typed, {});
}

// Replaces a range by plain text, or by a field with this display text.
void CKvAttributeEdit::replace(int start, int end, const OdString& text, const FieldText& field) {
  State next{shown_.left(start) + text + shown_.mid(end), {}};
  for (Piece piece : pieces_) {
    if (piece.end() > start && piece.start < end) continue;
    if (piece.start >= end) piece.start += text.getLength() - (end - start);
    next.pieces.push_back(piece);
  }
  if (!field.isEmpty()) {
    const auto at = std::ranges::find_if(next.pieces, [&](const Piece& piece) { return piece.start >= start; });
    next.pieces.insert(at, {start, text.getLength(), field});
  }
  if (next.text == GetWindowText()) {
    shown_ = next.text;
    pieces_ = next.pieces;
  } else {
    show(next, start + text.getLength());
  }
}

void CKvAttributeEdit::OnKeyDown(int key) {
  CEdit::OnKeyDown(key);
  if (key != VK_LEFT && key != VK_RIGHT) return;
  int from, to;
  GetSel(from, to);
  const bool selects = GetKeyState(VK_SHIFT) < 0;
  for (const Piece& piece : pieces_) {
    const auto isInside = [&](int at) { return at > piece.start && at < piece.end(); };
    if (!selects && isInside(from)) from = to = key == VK_LEFT ? piece.start : piece.end();
    if (selects && isInside(from)) from = piece.start;
    if (selects && isInside(to)) to = piece.end();
  }
  SetSel(from, to);
}

BOOL CKvAttributeEdit::PreTranslateMessage(MSG* message) {
  const int key = message->message == WM_KEYDOWN && GetKeyState(VK_CONTROL) < 0 ? int(message->wParam) : 0;
  if ((key != 'Z' && key != 'D') || message->hwnd != m_hWnd || GetStyle() & ES_READONLY)
    return CEdit::PreTranslateMessage(message);
  if (key == 'Z')
    undo();
  else
    Clear();
  return TRUE;
}

// Fields --------------------------------------------------------------------------------------------------------------

CKvAttributeEdit::Piece* CKvAttributeEdit::fieldAtSelection() {
  int from, to;
  GetSel(from, to);
  const auto found = std::ranges::find_if(
      pieces_, [&](const Piece& piece) { return from >= piece.start && from < piece.end() && to <= piece.end(); });
  return found == pieces_.end() ? nullptr : &*found;
}

static OdString shownBy(const FieldText& field) { return evaluateField(field, nullptr, curDatabase()).text; }

void CKvAttributeEdit::insertField() {
  FieldText field;
  int from, to;
  GetSel(from, to);
  if (!askField(GetParent(), field)) return;
  remember(kNone);
  for (const Piece& piece : pieces_) {
    if (from > piece.start && from < piece.end()) {
      from = piece.end();
      to = std::max(to, from);
    }
  }
  replace(from, to, shownBy(field), field);
  notifyDialog();
}

void CKvAttributeEdit::editField() {
  const Piece* piece = fieldAtSelection();
  if (!piece) return;
  FieldText field = piece->field;
  const int start = piece->start, end = piece->end();
  if (!askField(GetParent(), field)) return;
  remember(kNone);
  replace(start, end, shownBy(field), field);
  notifyDialog();
}

void CKvAttributeEdit::updateField() {
  const Piece* piece = fieldAtSelection();
  if (!piece) return;
  FieldText field = piece->field;
  field.last.clear();
  field.last = evaluateField(field, nullptr, curDatabase()).parts;
  replace(piece->start, piece->end(), shownBy(field), field);
  notifyDialog();
}

void CKvAttributeEdit::convertFieldToText() {
  const Piece* piece = fieldAtSelection();
  if (!piece) return;
  remember(kNone);
  pieces_.erase(pieces_.begin() + (piece - pieces_.data()));
  notifyDialog();
}

void CKvAttributeEdit::OnLButtonDblClk(UINT flags, CPoint at) {
  if (GetStyle() & ES_READONLY || !fieldAtSelection()) return CEdit::OnLButtonDblClk(flags, at);
  editField();
}

void CKvAttributeEdit::OnRButtonUp(UINT, CPoint at) {
  if (GetStyle() & ES_READONLY) return;
  SetFocus();
  int from, to;
  GetSel(from, to);
  enum { kUndo = 1, kCopy, kCut, kDelete, kPaste, kEdit, kUpdate, kConvert, kInsert, kSelectAll };
  CMenu menu;
  menu.AppendMenu(kUndo, undoText);
  menu.EnableMenuItem(kUndo, !undo_.empty());
  menu.AppendSeparator();
  menu.AppendMenu(kCopy, copyText);
  menu.AppendMenu(kCut, cutText);
  menu.AppendMenu(kDelete, deleteText);
  for (int command : {kCopy, kCut, kDelete}) menu.EnableMenuItem(command, from != to);
  menu.AppendMenu(kPaste, pasteText);
  menu.EnableMenuItem(kPaste, !clipboardText().empty());
  menu.AppendSeparator();
  if (fieldAtSelection()) {
    menu.AppendMenu(kEdit, editText);
    menu.AppendMenu(kUpdate, updateText);
    menu.AppendMenu(kConvert, convertText);
  } else {
    menu.AppendMenu(kInsert, insertText);
  }
  menu.AppendSeparator();
  menu.AppendMenu(kSelectAll, selectAllText);
  menu.EnableMenuItem(kSelectAll, !shown_.empty() && to - from < shown_.getLength());
  ClientToScreen(at);
  switch (menu.TrackPopupMenu(at, this)) {
    case kUndo:
      return undo();
    case kCopy:
      return Copy();
    case kCut:
      return Cut();
    case kDelete:
      return Clear();
    case kPaste:
      return Paste();
    case kEdit:
      return editField();
    case kUpdate:
      return updateField();
    case kConvert:
      return convertFieldToText();
    case kInsert:
      return insertField();
    case kSelectAll:
      return SetSel(0, -1);
  }
}
