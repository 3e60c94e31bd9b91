/*
 * Runs four small commands through the command manager to check what it does around them: putting
 * variables back, nesting, grouping undo, going back to marks and watching points. The fixture
 * opens a document, registers the commands and catches the command line's text. Input is queued in
 * the document first, and then commands run until the queue is empty, so questions inside a
 * command take their answers from the same queue. The commands leave their traces in variables of
 * the namespace or check their results themselves.
 */
#include "app/command.h"

#include <gtest/gtest.h>

#include "app/command_manager.h"
#include "app/command_services.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/input_queue.h"
#include "editor/output.h"
#include "entities/line.h"

namespace {

OdString said;
std::vector<OdString> innermost;  // commands as they see themselves

void addLine() { appendEntityToCurrentSpace(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 1, 0))); }

struct Inner final : RxCommand {
  // Notes its own name while it runs inside the outer command, then draws one line.
  int execute() override {
    innermost.push_back(RxCmdManager::currentCommand()->internalName());
    addLine();
    return RTNORM;
  }
};

// Changes a variable twice, draws, runs another command and asks; fails when the answer is 13.
struct Outer final : RxCommand {
  int execute() override {
    for (int value : {1, 2}) {
      // The variable is saved again when it is already 1. The first saved value has to win,
      // otherwise 1 would come back at the end and not the value from before the command.
      saveSysVar(L"OSMODE");
      lmutads::setVar(L"OSMODE", value);
    }
    addLine();
    kvedCommand(L"INNER");
    // Once INNER has returned, the current command must be OUTER again.
    innermost.push_back(RxCmdManager::currentCommand()->internalName());
    int answer = 0;
    // Without input the answer stays 0 and the status is handed on. 13 leaves by an exception, so
    // restoring is tried on that way out too.
    const HostStatus status = kvedGetInt(L"", answer);
    if (answer == 13) throw OdError(eInvalidInput);
    return status;
  }
};

// Sets a mark before each of two lines. The first step back leaves one line, the second none, and
// the third finds no mark and has to say so on the command line.
struct Marks final : RxCommand {
  int execute() override {
    beginUndoGroup();
    for (int i = 0; i < 2; ++i) {
      undoMark();
      addLine();
    }
    undoBack();
    const int afterOne = count();
    undoBack();
    EXPECT_EQ(afterOne, 1);
    EXPECT_EQ(count(), 0);
    said.clear();
    undoBack();
    EXPECT_FALSE(said.empty());  // everything is undone
    endUndoGroup();
    return RTNORM;
  }
  static int count() { return open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId())->entityCount(); }
};

// The first click is seen by the monitor. The second comes after its removal, so the last seen
// point must still be 4,5.
struct Watches final : RxCommand {
  int execute() override {
    OdGePoint3d asked, seen;
    addInputPointMonitor();
    EXPECT_FALSE(lastMonitoredPoint(seen));
    kvedGetPoint(nullptr, L"", asked);
    EXPECT_TRUE(lastMonitoredPoint(seen) && seen == OdGePoint3d(4, 5, 0));
    removeInputPointMonitor();
    kvedGetPoint(nullptr, L"", asked);
    EXPECT_TRUE(lastMonitoredPoint(seen) && seen == OdGePoint3d(4, 5, 0)) << "no longer observed";
    return RTNORM;
  }
};

class Command : public testing::Test {
 protected:
  Command() {
    showCommandLine([](const OdString& text) { said += text; });
    kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test");
    manager_.registerCommand(&make<Inner, RxCommand>, L"TEST", L"INNER", L"INNER", 0);
    manager_.registerCommand(&make<Outer, RxCommand>, L"TEST", L"OUTER", L"OUTER", 0);
    manager_.registerCommand(&make<Marks, RxCommand>, L"TEST", L"MARKS", L"MARKS", 0);
    manager_.registerCommand(&make<Watches, RxCommand>, L"TEST", L"WATCHES", L"WATCHES", 0);
  }
  void type(const wchar_t* text) {
    InputQueue& input = kvDocManagerPtr()->curDocument()->input();
    input.type(text);
    while (!input.empty()) runNextCommand();
  }
  RxCmdManager manager_;
};

}  // namespace

TEST_F(Command, RestoresVariablesHoweverItEnds) {
  // 33 is neither of the values that OUTER sets, so a variable left as it was changed would show.
  lmutads::setVar(L"OSMODE", 33);
  for (const wchar_t* input :
       {L"OUTER 5 ", L"OUTER 13 ", L"OUTER "}) {  // done, failed, cancelled for want of an answer
    type(input);
    EXPECT_EQ(shortVariable(L"OSMODE"), 33) << utf8(input);
    EXPECT_EQ(RxCmdManager::currentCommand(), nullptr);
  }
}

TEST_F(Command, NestsAndIsOneStepOfUndo) {
  type(L"OUTER 5 ");
  EXPECT_EQ(innermost, (std::vector<OdString>{L"INNER", L"OUTER"}));
  EXPECT_EQ(Marks::count(), 2);
  // Both lines go with one step, because the nested command belongs to the undo step of the outer
  // one.
  EXPECT_EQ(curDatabase()->undoSteps(1), 1);
  EXPECT_EQ(Marks::count(), 0);
}

TEST_F(Command, StepsBackToItsMarks) { type(L"MARKS "); }

TEST_F(Command, KnowsWhereTheCursorWas) {
  EXPECT_EQ(manager_.registeredCount(), 4);
  InputQueue& input = kvDocManagerPtr()->curDocument()->input();
  input.type(L"WATCHES ");
  // The clicks wait behind the command's name, and its two questions take them in this order.
  input.click({4, 5, 0});
  input.click({6, 7, 0});
  while (!input.empty()) runNextCommand();
}

TEST(CommandName, OfItsUndoGroup) {
  // Blanks around the name and a CMD at its end go, in either case of letters, and the rest
  // becomes upper case: " JoinCmd " gives JOIN. A name that is just CMD stays, as nothing would be
  // left of it.
  struct {
    const wchar_t *internalName, *undoName;
  } cases[] = {{L"PLINECMD", L"PLINE"}, {L" JoinCmd ", L"JOIN"}, {L"CMD", L"CMD"}, {L"XCMD", L"X"}, {L"Ray", L"RAY"}};
  for (auto& c : cases) EXPECT_EQ(undoNameOf(c.internalName), c.undoName);
}
