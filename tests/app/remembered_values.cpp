/*
 * Checks what is remembered between commands: named values in a store, the end of what was drawn
 * last, and typed answers. The store is one instance for the program, yet a name registered per
 * document has its own value in each drawing, so the first test switches between two documents.
 * The other tests set or type something first and then ask for it through the prompt functions.
 */
#include "../editor/command_line.h"
#include "app/variable_store.h"
#include "prompts/last_point.h"
#include "prompts/prompts.h"

using RememberedValues = CommandLine;
using Store = KvGlobalVarManager;

TEST_F(RememberedValues, BelongToTheProgramOrToADrawing) {
  Store& store = Store::instance();
  // A name must be registered before it takes a value. Registering it again is answered
  // differently for the same scope and for another one.
  EXPECT_EQ(store.setReal(L"radius", 1), Store::kUnknownName);
  EXPECT_EQ(store.registerVar(Store::kPerDocument, L"radius"), Store::kOk);
  EXPECT_EQ(store.registerVar(Store::kPerDocument, L"radius"), Store::kRegisteredBefore);
  EXPECT_EQ(store.registerVar(Store::kPerProcess, L"radius"), Store::kRegisteredOtherwise);
  store.registerVar(Store::kPerProcess, L"count");
  // 7 was never stored: reads that fail have to leave the caller's variable as it is, which is
  // checked in the second drawing.
  double radius = 7;
  int count = 0;
  EXPECT_EQ(store.getReal(L"radius", radius), Store::kNoValue);
  store.setReal(L"radius", 2.5);
  store.setShort(L"count", -2);
  // A real number is not converted to a short one; the store reports the other type.
  EXPECT_EQ(store.getShort(L"radius", count), Store::kOtherType);

  // The opened drawing becomes the current one. It has no radius yet, but it sees the count, which
  // was stored as a short and can be read as an int.
  KvApDocument* other = kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Drawing2");
  EXPECT_EQ(store.getReal(L"radius", radius), Store::kNoValue);
  EXPECT_EQ(radius, 7);
  EXPECT_EQ(store.getInt(L"count", count), Store::kOk);
  EXPECT_EQ(count, -2);
  kvDocManagerPtr()->close(other);
  kvDocManagerPtr()->activate(document);
  EXPECT_EQ(store.getReal(L"radius", radius), Store::kOk);
  EXPECT_EQ(radius, 2.5);
  EXPECT_EQ(store.unregisterVar(L"radius"), Store::kOk);
  EXPECT_EQ(store.getReal(L"radius", radius), Store::kUnknownName);
  // Needs more than 32 bits, so a value cut short on the way would not match.
  const int64_t large = int64_t(1) << 40;
  int64_t whole = 0;
  store.setLong(L"count", large);
  EXPECT_EQ(store.getLong(L"count", whole), Store::kOk);
  EXPECT_EQ(whole, large);
  OdGePoint3d point;
  // The same name now takes a value of another type, and a point in the plane is read back with z
  // 0.
  store.setPoint2d(L"count", {3, 4});
  EXPECT_EQ(store.getPoint(L"count", point), Store::kOk);
  EXPECT_TRUE(point == OdGePoint3d(3, 4, 0));
  store.unregisterVar(L"count");
}

TEST_F(RememberedValues, LastEndOfADrawing) {
  OdGePoint3d end;
  OdGeVector3d direction;
  LastDrawn type = LastDrawn::kLine;
  EXPECT_EQ(getLastEntityPoint(end, direction, type), RTNONE);
  setLastEntityPoint({1, 2, 0}, {0, -1, 0}, LastDrawn::kArc, true);
  // The direction 0,-1 has the angle -90 degrees, not 270.
  EXPECT_NEAR(realVariable(L"LASTANGLE"), -OdaPI2, 1e-12);
  // Asking for the last end also sets LASTPOINT, so 9,9,9 gives way to 1,2,0.
  lmutads::setVar(L"LASTPOINT", OdGePoint3d(9, 9, 9));
  EXPECT_EQ(getLastEntityPoint(end, direction, type), RTNORM);
  EXPECT_TRUE(end == OdGePoint3d(1, 2, 0) && direction == OdGeVector3d(0, -1, 0) && type == LastDrawn::kArc);
  const OdGePoint3d last = pointVariable(L"LASTPOINT");
  EXPECT_TRUE(last == end);
}

TEST_F(RememberedValues, QuestionsKnowWhatWasTyped) {
  bool yes = false;
  // "maybe" is no answer, so the first question reads on to "y". The empty line takes the default
  // of the second question, and the third finds no input: it is cancelled and leaves the variable
  // false although its default is true.
  type(L"maybe\ny\n\n");
  EXPECT_EQ(askYesNo(L"\nReally? ", false, yes), RTNORM);
  EXPECT_TRUE(yes);
  EXPECT_EQ(askYesNo(L"\nReally? ", false, yes), RTNORM);
  EXPECT_FALSE(yes);
  EXPECT_EQ(askYesNo(L"\nReally? ", true, yes), RTCAN);
  EXPECT_FALSE(yes);

  const TemporaryVariable base(L"ANGBASE", 1.0);
  double angle = 0, sign = 1;
  // A negative angle gives a quarter turn and the sign -1; -450 is one full turn more than -90 and
  // gives the same. A positive one leaves the passed 5 and the sign.
  for (double turned : {-90, -450, 90}) {
    type(formatText(L"%g\n", turned));
    kvedGetAngle(nullptr, L"", angle);
    sign = 1;
    const double got = acquireJigAngleString(5, &sign);
    EXPECT_NEAR(got, turned > 0 ? 5 : OdaPI2, 1e-12);
    EXPECT_EQ(sign, turned > 0 ? 1 : -1);
  }
  // 30 degrees come back as a sixth of pi, so ANGBASE is not added to a raw angle.
  type(L"30\n");
  EXPECT_EQ(getRawAngle(nullptr, L"", angle), RTNORM);
  EXPECT_NEAR(angle, OdaPI / 6, 1e-12);
}
