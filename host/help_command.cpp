// HELP tells what can be typed.
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/input_queue.h"
#include "host_commands.h"
#include "options.h"

static void help() {
  kvDocManagerPtr()->curDocument()->input().dropLine();  // HELP LINE does not draw lines
  kvutPrintf(L"\n%s\nCommands:", fromUtf8(typingHelp));
  std::set<OdString, LessNoCase> names;
  for (const auto& command : odedRegCmds()->commands()) names.insert(command->localName.upper());
  constexpr int columns = 5;
  int column = 0;
  for (const OdString& name : names) kvutPrintf(column++ % columns ? L" %-19s" : L"\n  %-19s", name);
}

void addHelpCommand() {
  addHostCommand(L"HELP", help, kTransparentCommand);
  addHostCommand(L"?", help, kTransparentCommand);
}
