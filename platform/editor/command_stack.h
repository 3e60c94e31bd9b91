// The registered commands, and running them.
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
  kTransparentCommand = 0x1,  // may start while another command waits for input
  kUsesPickSet = 0x2,
  kRedrawCommand = 0x4,  // the pick-first set stays selected
  kNoMultiple = 0x10,
  kNoTiledModelSpace = 0x20,
  kNoPaperSpace = 0x40,
  kNoNewStack = 0x10000,
  kReadOnlyCommand = 0x80000,
  kNotInHistory = 0x800000,   // Enter does not repeat it
  kNoUndoMarker = 0x1000000,  // joins the undo step before it
  kNotInBlockEditor = 0x2000000,
  kNotInsideOthers = 0x20000000,   // another drawing comes to the front, or steps are taken back
  kOutsideUndoSteps = 0x40000000,  // U, UNDO, REDO: they take steps back and are none
};

struct OdEdCommand {
  OdString group, globalName, localName;
  uint32_t flags = 0;
  std::function<void()> function;
};

class OdEdCommandStack {
 public:
  // eInvalidInput when the group has the name already.
  OdResult addCommand(const OdString& group, const OdString& globalName, const OdString& localName, uint32_t flags,
                      std::function<void()> function);
  OdResult removeCmd(const OdString& group, const OdString& globalName);
  OdResult removeGroup(const OdString& group);
  // By local name, or by global name (after an underscore only that). Leading . _ ' are skipped; aliases count last.
  const OdEdCommand* lookup(const OdString& name) const;
  void setAliases(std::map<OdString, OdString, LessNoCase> aliases) { aliases_ = std::move(aliases); }
  const std::vector<std::unique_ptr<OdEdCommand>>& commands() const { return commands_; }

 private:
  void index() const;

  std::vector<std::unique_ptr<OdEdCommand>> commands_;
  std::unordered_set<std::wstring> names_;  // with their groups
  mutable std::unordered_map<std::wstring, OdEdCommand*> byLocal_, byGlobal_;
  mutable bool isIndexed_ = false;
  std::map<OdString, OdString, LessNoCase> aliases_;
};
OdEdCommandStack* odedRegCmds();
inline const OdEdCommand* kvedCmdLookup(const OdString& name) { return odedRegCmds()->lookup(name); }

// Running commands ------------------------------------------------------------------------------------------------

// One answer given to a command. An empty text is Enter.
struct CommandAnswer {
  struct Pick {  // as kvedEntSel gives it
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
// Runs a command to its end with these answers: kvedCommand(L"_.MOVE", set, L"", from, to). One that still waits when
// they are used up is cancelled. Without any answer: cancels the command that waits.
HostStatus runCommand(const std::vector<CommandAnswer>& answers);
template <class... A>
HostStatus kvedCommand(const A&... answers) {
  return runCommand({CommandAnswer(answers)...});
}
// Types into the command line, read after the current event: ";" and line ends are Enter, "^C" is Esc.
void kvedMenuMacro(const OdString& macro);
void joinStepsOfMacros(bool join);  // true, as at the start: one U takes back all commands of a macro

// One turn of the command prompt in the current document: reads a name and runs it; Enter repeats the last command.
// False when there is no more input.
bool runNextCommand();

enum class CommandEnd { kEnded, kCancelled, kFailed, kRefused };
CommandEnd runCommand(const OdEdCommand& command);

// The last question got Enter or Esc in place of an answer.
bool wasLeftOpen();

namespace lmutads {
// The running command was started by another one or by an expression, not by the user.
bool isCalledLispOrArx();
}
// The next command may use its dialog although it was called so: set with true; reading takes the request away.
bool kvedInitDialog(bool request = false);
// A command that has a dialog shows it: the user started it, or it was requested. Asked once, as that takes the
// request.
bool isDialogWanted();
void kvedPostCommandPrompt();

// The objects that ERASE removed last, for OOPS.
void lmdbSetCommandEraseEntity(const OdDbObjectIdArray& ids);
const OdDbObjectIdArray& lastErasedEntities();

// Changes made outside a command, by palettes: one undo step and one pair of notifications.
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
