#include "module_reload.h"

#include <cstdio>
#include <fstream>

#include "core/path.h"
#include "core/rxobject.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input_queue.h"
#include "host/drawings.h"
#include "host/loaded_module.h"

static bool isMapped(const std::string& file) {
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) {
    if (line.ends_with(file)) return true;
  }
  return false;
}

static bool drawAndUndo() {
  InputQueue& input = kvDocManagerPtr()->curDocument()->input();
  input.type(L"LINE 0,0 1,1\n\nU\n");
  while (!input.empty()) runNextCommand();
  return true;
}

bool moduleLeavesNothingBehind() {
  newDrawing();
  const size_t commands = odedRegCmds()->commands().size();
  for (int i = 0; i < 10; ++i) {
    const LoadedModule module(programFolder() + "/tolvex.vmx");
    if (odedRegCmds()->commands().size() == commands) return printf("  No command was registered.\n"), false;
    drawAndUndo();
  }
  if (odedRegCmds()->commands().size() != commands) return printf("  Commands stayed behind.\n"), false;
  if (isMapped("/tolvex.vmx")) return printf("  The module is still in memory.\n"), false;
  return drawAndUndo();  // a reactor that stayed behind would be called now
}
