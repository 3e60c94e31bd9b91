/*
 * Loads the command module ten times, works with it, and then looks for anything left of it:
 * offered dialogs, commands, or its mapping in memory. Afterwards the same input runs without the
 * module, which would reach a forgotten reactor, and the drawing is saved.
 */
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
#include "services/module_interfaces.h"

static bool isMapped(const std::string& file) {
  // Linux lists the mapped files here, with the path at the end of a line, so comparing the ending
  // is enough.
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) {
    if (line.ends_with(file)) return true;
  }
  return false;
}

static bool isOffered() { return CLmSystem::instance().find<CLmTextStyle>(L"CLmTextStyle"); }

static void type(const wchar_t* text) {
  // The queue belongs to the document that is current now, and the loop below runs commands until
  // this queue is empty.
  InputQueue& input = kvDocManagerPtr()->curDocument()->input();
  input.type(text);
  while (!input.empty()) runNextCommand();
}

// Makes the module register its reactors, and leaves data of its commands in a drawing.
static void work() {
  newDrawing(true);
  type(L"LINE 0,0 1,1\n\nCIRCLE 5,5 1\nARRAYRECT all\n\n\nMOVE all\n\n1,1 2,2\n(cal \"1+1\")\nU\n");
  KvApDocument* first = kvDocManagerPtr()->curDocument();
  newDrawing(true);
  type(L"RECTANG 0,0 2,2\n(bpoly '(1 1))\nSETVAR CLAYER 0\n");
  kvDocManagerPtr()->close(kvDocManagerPtr()->curDocument());
  kvDocManagerPtr()->activate(first);
}

bool unloadsCompletely() {
  newDrawing();
  // Taken before the first load. The count has to differ while the module is loaded and be the
  // same again at the end.
  const size_t commands = odedRegCmds()->commands().size();
  for (int i = 0; i < 10; ++i) {
    // Lives for one round. The checks after the loop rely on its end unloading the module.
    const LoadedModule module(programFolder() + "/tolvex.vmx");
    if (odedRegCmds()->commands().size() == commands) {
      printf("  No command was registered.\n");
      return false;
    }
    if (!isOffered()) {
      printf("  The text style dialog isn't offered to others.\n");
      return false;
    }
    work();
  }
  if (isOffered()) {
    printf("  What was offered to others stayed behind.\n");
    return false;
  }
  if (odedRegCmds()->commands().size() != commands) {
    printf("  Commands stayed behind.\n");
    return false;
  }
  if (isMapped("/tolvex.vmx")) {
    printf("  The module is still in memory.\n");
    return false;
  }
  // Reactors that are still registered would be called now and crash.
  work();
  type(L"UNDO 99\nMREDO All\n");
  const OdString problem = save(planSaving(kvDocManagerPtr()->curDocument(), temporaryFolder() + L"kept.dxf")).problem;
  if (!problem.empty()) {
    printf("  %s\n", utf8(problem).c_str());
    return false;
  }
  closeDrawings();
  return true;
}
