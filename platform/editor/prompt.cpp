#include "editor/prompt.h"

#include "core/translation.h"
#include "core/variables.h"
#include "editor/command_run.h"
#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/point_tracking.h"
#include "editor/text_editing.h"
#include "windows/message_loop.h"

namespace {

void setHeldKeys(int keys) {
  setKeyState(VK_SHIFT, keys & kShiftKey);
  setKeyState(VK_CONTROL, keys & kCtrlKey);
  setKeyState(VK_MENU, keys & kAltKey);
}

Answer cancelled(EditorSession& session, bool byUser) {
  session.cancelRequested = false;
  session.endedByUser = byUser;
  Answer escape;
  escape.kind = Answer::kEscape;
  return escape;
}

const EditorSession* waiting = nullptr;  // session that waits for the user
size_t commandsWaiting = 0;

// Processes messages and idle work of palettes. Returns true if there is new input or the prompt was cancelled.
bool processMessages(EditorSession& session) {
  const size_t received = session.input.received();
  bool settled = false;
  auto changed = [&] { return session.input.received() != received || session.cancelRequested; };
  pumpMessages([&] { return settled || changed(); }, [&] { return settled = true; });
  return changed();
}

// Checks for Esc between pasted lines, since the keyboard isn't read while there are any.
bool cancelPaste(EditorSession& session) {
  if (!session.input.hasPasted() || !isEscTyped()) return false;
  session.input.dropPasted();
  userBreak = 0;
  kvedPrompt(Text{0, L"\nThe rest of the pasted text was ignored."});
  return true;
}

Answer waitForAnswer(EditorSession& session, AnswerEnd end) {
  const ScopedValue<const EditorSession*> asks(waiting, &session);
  const ScopedValue<size_t> commands(commandsWaiting, session.running.size());
  bool asksUser = false;
  for (;;) {
    if (session.cancelRequested) return cancelled(session, false);
    if (cancelPaste(session)) return cancelled(session, true);
    InputQueue& queue = asksUser ? session.input : session.currentInput();
    if (auto answer = queue.take(end)) {
      const bool fromUser = &queue == &session.input;
      answer->fromUser = fromUser;
      if (!fromUser) answer->echoed = true;
      if (!answer->isPoint()) echoAnswer(*answer);  // for clicks the final point is printed later, after snap and ortho
      if (fromUser || answer->text != L"\\") return *answer;
      asksUser = true;  // the program lets the user answer this prompt
      continue;
    }
    if (&queue != &session.input) {
      // The program provided too few answers.
      if (!session.programs.back()->staysOpen) return cancelled(session, false);
      asksUser = true;
      continue;
    }
    if (processMessages(session) || queue.askSource()) continue;
    if (auto rest = queue.take(end, true)) {
      echoAnswer(*rest);
      rest->fromUser = true;
      return *rest;
    }
    session.inputEnded = true;
    userBreak = 0;  // end of input: cancel the prompt, but don't abort the work that the command does afterwards
    return cancelled(session, false);
  }
}

// Handles a click on a tool, or closing the program, while the user is typing: text for the drawing is accepted as with
// Enter, all other text is discarded. The click also ends the next prompt. (After the user's own Esc the input field is
// empty already.)
void finishPartialInput(EditorSession& session, Answer& answer) {
  const bool isByMacro = answer.fromUser && session.input.isInMacro();
  const bool isByClosing = session.inputEnded && inputText;  // the window is being closed
  if (answer.kind != Answer::kEscape || !session.isBusy() || !(isByMacro || isByClosing)) return;
  const OdString typed = inputText ? inputText() : OdString();
  if (setInputText) setInputText({});
  const auto asked = session.asksForDrawing;
  if (asked == EditorSession::kNoText || (asked == EditorSession::kText && typed.empty())) return;
  if (isByMacro) session.input.answerNext(answer);
  answer.kind = Answer::kText;
  answer.text = typed;
  answer.isLiteral = true;
  echoAnswer(answer);
}

}  // namespace

void showWaitingPrompt() {
  if (waiting == &session() && session().running.size() == commandsWaiting) showPrompt(shownPrompt());
}

void discardPartialInput(const Answer& answer) {
  if (answer.isPoint() && answer.fromUser && session().isBusy() && setInputText) setInputText({});
}

void moveCursorTo(EditorSession& session, const OdGePoint3d& point, const std::optional<OdGePoint3d>& rawCursor) {
  session.cursor = point;
  session.rawCursor.reset();
  if (rawCursor) session.rawCursor.emplace() = *rawCursor;
  KvEdInputPoint where{kvdbUcs2Wcs(point), true};
  KvEdInputPointMonitorResult result;
  session.monitors.notify([&](KvEdInputPointMonitor& monitor) { monitor.monitorInputPoint(where, result); });
}

Answer nextAnswer(EditorSession& session, AnswerEnd end, bool moves) {
  for (;;) {
    session.endedByUser = true;
    session.inputEnded = false;
    Answer answer = waitForAnswer(session, end);
    finishPartialInput(session, answer);
    if (answer.isPasted) setHeldKeys(0);
    if (answer.kind == Answer::kKeys) {
      setHeldKeys(answer.keys);
      continue;
    }
    if (answer.kind == Answer::kRest) {
      mouseRestedAt(session, answer.point);
      continue;
    }
    session.isPointing = answer.fromUser && (answer.kind == Answer::kMove || answer.isPoint());
    if (answer.kind == Answer::kMove || answer.isPoint()) moveCursorTo(session, answer.point, answer.rawCursor);
    // Esc was pressed while the program processed the mouse move.
    if (answer.kind == Answer::kMove && userBreak) {
      userBreak = 0;
      return cancelled(session, true);
    }
    session.shiftHeld = GetKeyState(VK_SHIFT) < 0;
    if (answer.kind == Answer::kMove && !moves) continue;
    session.wasLeftOpen = answer.isEnter() || answer.kind == Answer::kEscape;
    const bool isSaid = answer.isText() || answer.isPoint() || answer.kind == Answer::kSet;
    if (isSaid && answer.fromUser && !session.running.empty()) session.running.back().isBegun = true;
    return answer;
  }
}

Prompt::Prompt(const OdString& text, AnswerEnd end, bool plainText)
    : session_(::session()),
      text_(text),
      end_(end),
      plainText_(plainText),
      isForDrawing_(session_.asksForDrawing != EditorSession::kNoText),
      bits_(std::exchange(session_.bits, 0)),
      keywords_(std::exchange(session_.keywords, {})),
      words_(session_.words, plainText ? nullptr : &keywords_) {
  if (!plainText && !has(kAnyText)) text_ = keywords_.withShownDefault(text_);
  if (!session_.input.hasPasted()) userBreak = 0;  // Esc also has to end a paste
  session_.cursorReported = false;
  session_.word.reset();
  session_.typed.clear();
  session_.snapOverride = 0;
}

bool Prompt::end(HostStatus status, std::optional<OdString> word) {
  session_.asksForDrawing = EditorSession::kNoText;
  status_ = session_.status = status;
  session_.word = std::move(word);
  session_.typed = answer_.text;
  return false;
}

bool Prompt::ask() {
  for (;;) {
    showPrompt(once_ ? *std::exchange(once_, {}) : text_);
    answer_ = nextAnswer(session_, end_);
    if (answer_.kind == Answer::kEscape) return end(RTCAN);
    if (answer_.isEnter()) {
      if (bits_ & kNoEnter) continue;
      return end(RTNONE);
    }
    if (!answer_.isText()) return true;
    if (plainText_) {
      if (answer_.isLiteral) return true;
      const bool isExpression = !isForDrawing_ && answer_.fromUser && givesText(answer_.text);
      if (!(isExpression || shortVariable(L"TEXTEVAL")) || evaluateAnswer(answer_, true)) return true;
      continue;
    }
    if (runInsidePrompt(session_, answer_) || !evaluateAnswer(answer_)) {
      showRefusal({}, text_);
      continue;
    }
    if (!answer_.isText()) return true;
    keyword_ = keywords_.match(answer_.text, text_);
    if (keyword_ >= 0) return end(RTKWORD, keywords_.globalWord(keyword_));
    return true;
  }
}

void Prompt::continueWith(const OdString& text) {
  text_ = text;
  bits_ |= kNoEnter;
}

HostStatus Prompt::accept() {
  end(RTNORM, answer_.isText() ? std::optional(answer_.text) : std::nullopt);
  return RTNORM;
}

bool Prompt::refuse(const OdString& reason) {
  if (bits_ & kAnyText && answer_.isText()) return end(RTKWORD, answer_.text);
  showRefusal(reason, text_);
  return true;
}

const wchar_t* reasonAgainst(double value, bool noZero, bool noNegative) {
  if (!(noZero && value == 0) && !(noNegative && value < 0)) return nullptr;
  return noZero && noNegative ? Text{0, L"\nThe value must be positive."}
         : noZero             ? Text{0, L"\nThe value cannot be zero."}
                              : Text{0, L"\nThe value cannot be negative."};
}

bool Prompt::allows(double value) {
  const wchar_t* reason = reasonAgainst(value, bits_ & kNoZero, bits_ & kNoNegative);
  if (reason) showRefusal(reason, text_);
  return !reason;
}
