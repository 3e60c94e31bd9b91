// What prompts need of the command stack and of expressions.
#pragma once
#include "editor/command_stack.h"
#include "editor/session.h"

// An answer like 'ZOOM starts that command inside the prompt. True when the prompt is to be asked again.
bool runInsidePrompt(EditorSession& session, const Answer& answer);
// An answer in brackets, or !name, becomes its value. False when there is none: the prompt is asked again. For a name
// or another text it may only compute: files of others may be called like a command.
bool evaluateAnswer(Answer& answer, bool isForText = false);
bool givesText(const OdString& answer);  // "(strcat …)" or !name, but not "(old) walls"
// As runCommand, for (command …). One that stays open goes on with the answers of the next such call, or of the user.
HostStatus runCommandOfExpression(const std::vector<CommandAnswer>& answers, bool staysOpen);
void echoAnswer(Answer& answer);  // once
// Off in a window, where each click shows in the drawing: a question that comes again goes on standing there.
void echoClicks(bool on);
// The text of a prompt; silent while a program runs with CMDECHO 0.
void showPrompt(const OdString& text);
const OdString& shownPrompt();  // the last one
void showPromptAgain();         // where something was said below it
// What is said while `act` runs; it isn't shown.
OdString saidDuring(const std::function<void()>& act);
// For who asks to put into words of his own; said above the next question if he doesn't.
void remarkUnlessOthersDo(const OdString& text);
// Why an answer can't be used, if there is more to say, above the prompt that comes again.
void showRefusal(const OdString& reason, const OdString& prompt);
