// The registry of commands, and functions to run them.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <variant>
#include <vector>

#include "core/resbuf.h"
#include "editor/selection_set.h"

enum CommandFlags : uint32_t {
  kTransparentCommand = 0x1,  // may run while another command waits for input
  kUsesPickSet = 0x2,
  kRedrawCommand = 0x4,  // keeps the selection (pickfirst set)
  kNoMultiple = 0x10,
  kNoTiledModelSpace = 0x20,
  kNoPaperSpace = 0x40,
  kNoNewStack = 0x10000,
  kReadOnlyCommand = 0x80000,
  kNotInHistory = 0x800000,   // Enter doesn't repeat it
  kNoUndoMarker = 0x1000000,  // is part of the previous undo step
  kNotInBlockEditor = 0x2000000,
  kNotInsideOthers = 0x20000000,   // switches to another drawing or undoes steps
  kOutsideUndoSteps = 0x40000000,  // U, UNDO, REDO: not an undo step themselves
};

struct OdEdCommand {
  OdString group, globalName, localName;
  uint32_t flags = 0;
  std::function<void()> function;
};

class OdEdCommandStack {
 public:
  // Returns eInvalidInput if the group already has a command with this name.
  OdResult addCommand(const OdString& group, const OdString& globalName, const OdString& localName, uint32_t flags,
                      std::function<void()> function);
  OdResult removeCmd(const OdString& group, const OdString& globalName);
  OdResult removeGroup(const OdString& group);
  // Finds a command by its local or global name; with a leading underscore, only by global name. Ignores leading . _ '.
  // Aliases have the lowest priority.
  const OdEdCommand* lookup(const OdString& name) const;
  void setAliases(std::map<OdString, OdString, LessNoCase> aliases) { aliases_ = std::move(aliases); }
  const std::vector<std::unique_ptr<OdEdCommand>>& commands() const { return commands_; }

 private:
  void index() const;

  std::vector<std::unique_ptr<OdEdCommand>> commands_;
  std::unordered_set<std::wstring> names_;  // including the group
  mutable std::unordered_map<std::wstring, OdEdCommand*> byLocal_, byGlobal_;
  mutable bool isIndexed_ = false;
  std::map<OdString, OdString, LessNoCase> aliases_;
};
OdEdCommandStack* odedRegCmds();
inline const OdEdCommand* kvedCmdLookup(const OdString& name) { return odedRegCmds()->lookup(name); }

// Running commands ------------------------------------------------------------------------------------------------

// An answer passed to a command. An empty text is Enter.
struct CommandAnswer {
  struct Pick {  // picked object and point, as returned by kvedEntSel
    OdDbObjectId id;
    OdGePoint3d point;
  };
  using Value = std::variant<OdString, double, int, OdGePoint3d, OdDbObjectId, SelectionSet, Pick>;
  Value value;
  CommandAnswer(const wchar_t* text) : value(OdString(text)) {}
  CommandAnswer(const OdString& text) : value(text) {}
  CommandAnswer(double number) : value(number) {}
  CommandAnswer(int number) : value(number) {}
  CommandAnswer(const OdGePoint3d& point) : value(point) {}
  CommandAnswer(OdDbObjectId id) : value(id) {}
  CommandAnswer(const Pick& pick) : value(pick) {}
  CommandAnswer(const SelectionSet& set) : value(set) {}
};
// Runs a command with these answers: kvedCommand(L"_.MOVE", set, L"", from, to). If it needs more input, it is
// cancelled. Without any arguments, cancels the command that is waiting for input.
HostStatus runCommand(const std::vector<CommandAnswer>& answers);
template <class... A>
HostStatus kvedCommand(const A&... answers) {
  return runCommand({CommandAnswer(answers)...});
}
// Queues input for the command line, processed after the current event: ";" and line breaks are Enter, "^C" is Esc.
void kvedMenuMacro(const OdString& macro);
void joinStepsOfMacros(bool join);  // true (default): all commands of a macro are a single undo step

// Runs one cycle of the command prompt in the current document: reads a name and runs the command; Enter repeats the
// last one. Returns false at the end of input.
bool runNextCommand();
extern void (*onInputEnd)();  // called before that

enum class CommandEnd { kEnded, kCancelled, kFailed, kRefused };
CommandEnd runCommand(const OdEdCommand& command);

// Whether the last prompt was ended by Enter or Esc instead of an answer.
bool wasLeftOpen();

namespace lmutads {
// Whether the running command was started by another command or an expression, not by the user.
bool isCalledLispOrArx();
}
// With true: the next command shows its dialog even if a program starts it. With false: returns the request and clears
// it.
bool kvedInitDialog(bool request = false);
// Whether the running command should show its dialog: the user started it, or the dialog was requested. Clears the
// request.
bool takeDialogRequest();
void kvedPostCommandPrompt();

// The objects erased by the last ERASE, for OOPS.
void lmdbSetCommandEraseEntity(const OdDbObjectIdArray& ids);
const OdDbObjectIdArray& lastErasedEntities();

// RAII guard for changes made outside a command, e.g. by palettes: one undo step and one pair of notifications.
class ModelessOperation {
 public:
  explicit ModelessOperation(const OdString& context);
  ~ModelessOperation();
  ModelessOperation(const ModelessOperation&) = delete;

 private:
  const OdString context_;
  const int failures_;
  uint64_t start_ = 0;
};
