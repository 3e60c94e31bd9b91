// One question at the command line: shows it, takes answers until one is good, and remembers how it ended.
//
//   Prompt prompt(text);
//   while (prompt.ask()) {                      // an answer that is neither Enter, Esc nor a keyword
//     if (/* it is a number */) return prompt.accept(…);
//     if (!prompt.refuse(L"\nThat is no number.")) break;   // may have come back as free text
//   }
//   return prompt.status();
#pragma once
#include "core/held.h"
#include "editor/session.h"

class Prompt {
 public:
  // Plain text is never a keyword or a command.
  explicit Prompt(const OdString& text, AnswerEnd end = AnswerEnd::kBlank, bool plainText = false);

  bool ask();
  const Answer& answer() const { return answer_; }
  const OdString& text() const { return text_; }
  bool has(int bit) const { return bits_ & bit; }
  EditorSession& session() const { return session_; }

  HostStatus accept();
  // Prints why and answers true to ask again. With kAnyText the text is the result instead: false.
  bool refuse(const OdString& reason);
  // Refuses zero and negative numbers as the bits say.
  bool allows(double value);
  HostStatus status() const { return status_; }
  int keyword() const { return keyword_; }  // its place in the list, or -1

  // Half of the answer is there: from now on this is asked, and Enter is none.
  void goOnWith(const OdString& text);
  // Another text for the next question, then the first one again.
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
  const Held<const KeywordList*> words_;
  Answer answer_;
  HostStatus status_ = RTCAN;
  int keyword_ = -1;
};

// Null when the number may be used.
const wchar_t* reasonAgainst(double value, bool noZero, bool noNegative);

// Below a message that came while the user was asked. Nothing happens when a command is at work.
void showWaitingPrompt();

// Once a click has answered, what was typed for the same question goes.
void dropWhatIsTyped(const Answer& answer);

// Moves the cursor and tells who watches it. UCS.
void cursorAt(EditorSession& session, const OdGePoint3d& point, const std::optional<OdGePoint3d>& hand = {});

// The next answer, waiting for it if need be. Moves of the cursor and held keys are dealt with on the way; `moves`
// wants to see them.
Answer nextAnswer(EditorSession& session, AnswerEnd end, bool moves = false);
