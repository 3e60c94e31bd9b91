/*
 * Drives a palette with one edit field, first through a command that draws and then through a
 * script that types. Objects are reported at once, while pending updates wait until messages are
 * pumped with no command running.
 */
#include "services/palette_set.h"

#include <gtest/gtest.h>

#include "app/command_services.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input_queue.h"
#include "entities/line.h"
#include "windows/dialog_script.h"
#include "windows/message_loop.h"

namespace {

struct Counter final : CKvRxPaletteSet {
  int appended = 0, updates = 0;
  CWnd field;
  // The number 7 ties the handler to the field that OnCreate makes with the same id; were they to
  // differ, typed() would not run.
  Counter() { on(EN_CHANGE, 7, &Counter::typed); }
  int OnCreate() override {
    field.Create(L"Edit", L"", WS_CHILD | WS_VISIBLE, {0, 0, 100, 20}, this, 7);
    return 0;
  }
  void typed() { text = field.GetWindowText(); }
  void objectAppended(const OdDbDatabase*, const OdDbObject*) override { ++appended; }
  void processPendingUpdates() override {
    ++updates;
    EXPECT_TRUE(kvDocManagerPtr()->curDocument()->isQuiescent());
  }
  OdString text;
};

}  // namespace

TEST(Palette, FollowsTheDrawingAndUpdatesBetweenCommands) {
  kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test");
  CKvRxPaletteSetManager manager;
  auto& palette =
      *static_cast<Counter*>(manager.Append(std::make_unique<Counter>(), 1, L"COUNTER", Text{0, L"Counter"}));
  palette.ShowPane(true);
  odedRegCmds()->addCommand(L"TEST", L"DRAW", L"DRAW", 0, [] {
    for (int i = 0; i < 3; ++i) {
      appendEntityToCurrentSpace(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)));
      // Pumping here gives the palette a chance to update while DRAW is active, which it must not
      // take.
      pumpWaitingMessages();  // a prompt would do so
    }
  });
  pumpWaitingMessages();
  // Opening and showing may already have caused updates, so the count starts anew before the
  // command.
  palette.updates = 0;
  runCommand(*odedRegCmds()->lookup(L"DRAW"));
  EXPECT_EQ(palette.appended, 3);
  EXPECT_EQ(palette.updates, 0);
  pumpWaitingMessages();
  // Three appended objects lead to one update, not three.
  EXPECT_EQ(palette.updates, 1);
}

TEST(Palette, IsWorkedOnFromTheCommandLine) {
  CKvRxPaletteSetManager manager;
  auto& palette =
      *static_cast<Counter*>(manager.Append(std::make_unique<Counter>(), 1, L"COUNTER", Text{0, L"Counter"}));
  palette.ShowPane(true);
  // The palette is found by a name in lower case, though it was added as COUNTER.
  actOnPalette(manager.find(L"counter")->m_hWnd, L"enter 7 half");
  EXPECT_EQ(palette.text, L"half");
}
