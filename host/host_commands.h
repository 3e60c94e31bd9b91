// The commands that belong to the program, not to a module.
#pragma once
#include <functional>

#include "core/text.h"

void addHostCommands();  // all of them, and the short names
void addHostCommand(const OdString& name, std::function<void()> run, unsigned flags = 0);

void addFileCommands();
void addUndoCommands();
void addViewCommands();
void addVariableCommands();
void addAuditCommand();
void addClipboardCommands();
void addExportCommand();
void addHelpCommand();
void addOopsCommand();
void addTableTools();
void addTextCommands();
void addDefaultScalesCommand();

bool quitRequested();
// Asks about unsaved work while a command still runs, for the QUIT that follows it. False: the user stays, and the
// command goes on. A text that he is writing counts as a change.
bool askBeforeQuit(bool isTextBegun);
void forgetAnswersBeforeQuit();  // once something else is asked
