// Prompt: a single question at the command line. It prints the text, reads answers until one is accepted, and stores
// how it ended.
//
//   Prompt prompt(text);
//   while (prompt.ask()) {                      // an answer other than Enter, Esc or a keyword
//     if (/* it is a number */) return prompt.accept(…);
//     if (!prompt.refuse(L"\nThat is no number.")) break;   // returned as free text
//   }
//   return prompt.status();
#pragma once
#include "core/scoped_value.h"
#include "editor/session.h"

class Prompt {
 public:
  // With plainText, answers are never interpreted as keywords or commands.
  explicit Prompt(const OdString& text, AnswerEnd end = AnswerEnd::kBlank, bool plainText = false);

  bool ask();
  const Answer& answer() const { return answer_; }
  const OdString& text() const { return text_; }
  bool has(int bit) const { return bits_ & bit; }
  EditorSession& session() const { return session_; }

  HostStatus accept();
  // Prints the reason and returns true to ask again. With kAnyText, accepts the text as the result and returns false.
  bool refuse(const OdString& reason);
  // Rejects zero and negative numbers depending on the bits of kvedInitGet.
  bool allows(double value);
  HostStatus status() const { return status_; }
  int keyword() const { return keyword_; }  // index in the keyword list, or -1

  // Continues with another prompt text after a partial answer; Enter is then not accepted.
  void continueWith(const OdString& text);
  // Text for the next question only; afterwards the original one is used again.
  void showOnce(const OdString& text) { once_ = text; }

 private:
  bool end(HostStatus status, std::optional<OdString> word = {});

  EditorSession& session_;
  OdString text_;
  std::optional<OdString> once_;
  AnswerEnd end_;
  bool plainText_, isForDrawing_;
  int bits_;
  KeywordList keywords_;
  const ScopedValue<const KeywordList*> words_;
  Answer answer_;
  HostStatus status_ = RTCAN;
  int keyword_ = -1;
};

// Returns an error message, or null if the value is allowed.
const wchar_t* reasonAgainst(double value, bool noZero, bool noNegative);

// Prints the open prompt again after other output. Does nothing while a command is working.
void showWaitingPrompt();

// Discards partly typed text after a click has answered the prompt.
void discardPartialInput(const Answer& answer);

// Moves the cursor (UCS) and notifies the observers.
void moveCursorTo(EditorSession& session, const OdGePoint3d& point, const std::optional<OdGePoint3d>& rawCursor = {});

// Waits for the next answer. Cursor moves and modifier keys are handled internally, unless `moves` is set.
Answer nextAnswer(EditorSession& session, AnswerEnd end, bool moves = false);
