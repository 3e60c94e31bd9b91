// Internal interface between prompts, the command stack and LISP evaluation.
#pragma once
#include "editor/command_stack.h"
#include "editor/session.h"

// Runs a transparent command such as 'ZOOM that was typed at a prompt. Returns true if the prompt must be shown again.
bool runInsidePrompt(EditorSession& session, const Answer& answer);
// Evaluates an answer that is an expression in parentheses or !name, and replaces the answer by the result. Returns
// false if there is none; the prompt is repeated. With isForText the expression may compute but not run commands, since
// names from files can look like expressions.
bool evaluateAnswer(Answer& answer, bool isForText = false);
bool givesText(const OdString& answer);  // true for "(strcat …)" or !name, false for "(old) walls"
// Like runCommand, for (command …) in LISP. If staysOpen, a command that still waits for input continues with the next
// such call or with the user's answers.
HostStatus runCommandOfExpression(const std::vector<CommandAnswer>& answers, bool staysOpen);
void echoAnswer(Answer& answer);  // prints an answer at the command line, unless it was printed already
// Whether clicked points are printed. In a window they aren't: the user sees them in the drawing, and a repeated prompt
// simply stays there.
void echoClicks(bool on);
// Prints a prompt, unless a program runs the command with CMDECHO 0.
void showPrompt(const OdString& text);
const OdString& shownPrompt();  // the last one printed
void showPromptAgain();         // call after printing other output
// Runs `act` and returns its command-line output instead of printing it.
OdString captureOutput(const std::function<void()>& act);
// Sets a message that is printed above the next prompt, unless the command prints something itself before that.
void setFallbackMessage(const OdString& text);
// Prints why an answer was rejected, if there is a reason, and repeats the prompt.
void showRefusal(const OdString& reason, const OdString& prompt);
