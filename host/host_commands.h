// Commands that are implemented by the program itself and not by a module.
#pragma once
#include <functional>

#include "core/text.h"

class KvApDocument;

void addHostCommands();  // registers all of them, and the command aliases
void addHostCommand(const OdString& name, std::function<void()> run, unsigned flags = 0);

void addFileCommands();
void addUndoCommands();
void addViewCommands();
void addVariableCommands();
void addAuditCommand();
void addClipboardCommands();
bool refusesForeignClipboard();  // reports that the clipboard contains an image or web page, which can't be pasted
void addExportCommand();
void addHelpCommand();
void addOopsCommand();
void addTableTools();
void addTextCommands();
void addDefaultScalesCommand();

// For a known command that isn't available here; name in upper case.
bool isUnavailable(const OdString& command);
bool quitRequested();
// The last OPEN, NEW or SAVEAS has failed, so the next commands of a script must not change the current drawing.
bool hasFileCommandFailed();
OdString saveDuringCommand();  // while a command runs; returns the message, or an empty text if a prompt is necessary
// Prompts for unsaved changes while a command still runs, before QUIT ends it. Returns false if the user wants to
// continue with the command. `hasBegun`: the running command counts as an unsaved change; `remark` says what may become
// of it.
bool askBeforeQuit(bool hasBegun, const OdString& remark);
void forgetAnswersBeforeQuit();  // call it when another prompt starts
