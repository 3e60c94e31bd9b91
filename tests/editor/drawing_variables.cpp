/*
 * Reads and writes system variables in an open drawing, to see that values survive, stay with
 * their drawing and are announced. The tests use the free functions, which work on the current
 * drawing, so opening or closing a second one changes what they read.
 */
#include "command_line.h"
#include "database/header_variables.h"

using DrawingVariables = CommandLine;

// References take the names of objects that other libraries add to a new drawing.
static bool isReference(const SystemVariable& variable) {
  // A variable that isn't in the header table has no index, and then counts as no reference.
  const int i = findHeaderVariable(variable.name);
  return i >= 0 && headerVariables()[size_t(i)].isReference();
}

TEST_F(DrawingVariables, AllTakeTheirOwnValue) {
  for (const SystemVariable& variable : systemVariables()) {
    OdResBuf value;
    ASSERT_TRUE(getVariable(variable, value)) << utf8(variable.name);
    EXPECT_EQ(value.type, variable.type) << utf8(variable.name);
    const bool settable = !variable.readOnly && !isReference(variable);
    // Writes back the value just read, which leaves the drawing as it was and still goes through
    // the checks for setting.
    EXPECT_TRUE(!settable || setVariable(variable, value)) << utf8(variable.name);
  }
}

TEST_F(DrawingVariables, OldFormsFollowTheNewOnes) {
  // Each value is read back at once, so two old values that fell together in storage would show
  // here.
  for (int old = 1; old <= 8; ++old) {
    EXPECT_EQ(lmutads::setVar(L"DIMUNIT", old), RTNORM);
    EXPECT_EQ(shortVariable(L"DIMUNIT"), old);
  }
  for (int old = 0; old <= 5; ++old) {
    EXPECT_EQ(lmutads::setVar(L"DIMFIT", old), RTNORM);
    EXPECT_EQ(shortVariable(L"DIMFIT"), old);
  }
}

TEST_F(DrawingVariables, BelongToTheirDrawing) {
  EXPECT_EQ(lmutads::setVar(L"ELEVATION", 5), RTNORM);
  EXPECT_EQ(lmutads::setVar(L"GRIDMODE", 1), RTNORM);
  // Opening makes the new drawing current, so the reads below must give its own defaults. Closing
  // it brings the first one back with 5 and 1.
  KvApDocument* other = kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Drawing2");
  EXPECT_EQ(realVariable(L"ELEVATION"), 0);
  EXPECT_EQ(shortVariable(L"GRIDMODE"), 0);
  kvDocManagerPtr()->close(other);
  EXPECT_EQ(kvDocManagerPtr()->curDocument(), document);
  EXPECT_EQ(realVariable(L"ELEVATION"), 5);
  EXPECT_EQ(shortVariable(L"GRIDMODE"), 1);
}

TEST_F(DrawingVariables, ChangesAreToldOnceWhateverTheWay) {
  struct Watcher : OdEditorReactor {
    void sysVarWillChange(const OdString& name) override { told += name + L" "; }
    void sysVarChanged(const OdString& name, bool) override { told += name + L"! "; }
    OdString told;
  } watcher;
  odedEditor()->addReactor(&watcher);
  // A short for a real variable, under a name in mixed case: it is converted, and reported in
  // capitals.
  kvedSetVar(L"Elevation", {RTSHORT, 5});
  // Set on the database itself, past the functions for variables, and still announced.
  curDatabase()->setLtscale(3);
  lmutads::setVar(L"PICKBOX", 4);
  lmutads::setVar(L"PICKBOX", 3);
  // The watcher is a local object, so it has to be taken off before it goes out of scope.
  odedEditor()->removeReactor(&watcher);
  EXPECT_EQ(watcher.told, L"ELEVATION ELEVATION! LTSCALE LTSCALE! PICKBOX PICKBOX! PICKBOX PICKBOX! ");
}
