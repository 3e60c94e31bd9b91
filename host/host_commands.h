// The commands that belong to the program, not to a module.
#pragma once
#include <functional>

#include "core/text.h"

class KvApDocument;

void addHostCommands();  // all of them, and the short names
void addHostCommand(const OdString& name, std::function<void()> run, unsigned flags = 0);

void addFileCommands();
void addUndoCommands();
void addViewCommands();
void addVariableCommands();
void addAuditCommand();
void addClipboardCommands();
bool refusesOtherThings();  // says why a picture or a web page that was copied last isn't pasted
void addExportCommand();
void addHelpCommand();
void addOopsCommand();
void addTableTools();
void addTextCommands();
void addDefaultScalesCommand();

bool isUnavailable(const OdString& command);         // in capitals: known, but it only says that there is none here
bool quitRequested();
bool lacksDrawing();       // the last OPEN, NEW or SAVEAS has failed: what a script says next means another one
OdString saveMeanwhile();  // while a command waits; what is to be told, or empty when there is something to ask
// Asks about unsaved work while a command still runs, for the QUIT that follows it. False: the user stays, and the
// command goes on. What he has begun counts as a change; the remark tells what may become of it.
bool askBeforeQuit(bool hasBegun, const OdString& remark);
void forgetAnswersBeforeQuit();  // once something else is asked
