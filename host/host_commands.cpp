#include "host_commands.h"

#include "editor/command_stack.h"

void addHostCommand(const OdString& name, std::function<void()> run, unsigned flags) {
  odedRegCmds()->addCommand(L"TARN", name, name, flags, std::move(run));
}

void addHostCommands() {
  addFileCommands();
  addUndoCommands();
  addViewCommands();
  addVariableCommands();
  addAuditCommand();
  addClipboardCommands();
  addExportCommand();
  addHelpCommand();
  addOopsCommand();
  addTableTools();
  addTextCommands();
  addDefaultScalesCommand();
}
