/*
 * Exercises the prompts for points, distances, angles, numbers, words and text, with all answers
 * queued beforehand or supplied by a source while a prompt waits. Each call takes what it needs
 * from the queue and leaves the rest for the next, so several prompts often share one typed line.
 * The status tells a value from Enter, a keyword or a cancelled prompt. Later tests look at the
 * text shown, since echo and repeated questions are part of what a prompt does.
 */
#include "command_line.h"
#include "core/scoped_value.h"
#include "editor/active_viewport.h"
#include "editor/command_run.h"
#include "editor/coordinates.h"
#include "editor/current_ucs.h"
#include "editor/prompt.h"

using Prompts = CommandLine;

constexpr double pi = OdaPI;

TEST_F(Prompts, TakeTypedPoints) {
  session().lastPoint = {10, 20, 0};
  const OdGePoint3d base(1, 2, 3);
  // "@" counts from the base point if there is one and from the last point otherwise: "@3,4" gives
  // (4,6,3) from (1,2,3), but (13,24,0) from (10,20,0). "2<0<90" points straight up, and 1'6" is
  // 18 inches.
  struct {
    const wchar_t* typed;
    const OdGePoint3d* base;
    OdGePoint3d point;
  } const cases[] = {
      {L"3,4", nullptr, {3, 4, 0}},    {L"3,4,5", nullptr, {3, 4, 5}},  {L"@3,4", nullptr, {13, 24, 0}},
      {L"@", nullptr, {10, 20, 0}},    {L"@3,4", &base, {4, 6, 3}},     {L"@5<90", &base, {1, 7, 3}},
      {L"5<90,2", nullptr, {0, 5, 2}}, {L"2<0<90", nullptr, {0, 0, 2}}, {L"1'6\",1/2", nullptr, {18, 0.5, 0}},
      {L"*7,8", nullptr, {7, 8, 0}},
  };
  for (const auto& c : cases) {
    OdGePoint3d point;
    // Each answer becomes the new last point, so it is set back for every case.
    session().lastPoint = {10, 20, 0};
    type(OdString(c.typed) + L"\n");
    EXPECT_EQ(kvedGetPoint(c.base, L"", point), RTNORM) << utf8(c.typed);
    EXPECT_TRUE(point.isEqualTo(c.point, OdGeTol(1e-9))) << utf8(c.typed) << ": " << point.x << "," << point.y;
    EXPECT_TRUE(session().lastPoint == point);
  }
}

TEST_F(Prompts, ShowLongOutputInTheTextWindow) {
  static int opened;
  opened = 0;
  const ScopedValue<void (*)(bool)> window(showTextWindow, [](bool on) { opened += on; });
  // The expected number is a running total: 20 lines open the window once, and the 2 lines after
  // them don't open it again.
  for (const auto& [lines, expected] : {std::pair(5, 0), {5, 0}, {20, 1}, {2, 1}}) {
    for (int i = 0; i < lines; ++i) kvutPrintf(L"\nWalls");
    showPrompt(L"\nNext: ");
    EXPECT_EQ(opened, expected) << lines;
  }
}

TEST_F(Prompts, RefuseWrongAnswersAndAskAgain) {
  struct {
    int bits;
    const wchar_t *typed, *message;
    double value;
  } const cases[] = {
      {0, L"abc 5\n", L"distance is required", 5},
      {kNoZero, L"0 5\n", L"cannot be zero", 5},
      {kNoNegative, L"-1 5\n", L"cannot be negative", 5},
      {kNoZero | kNoNegative, L"-1 0 5\n", L"must be positive", 5},
      {kNoEnter, L"\n\n5\n", L"", 5},
      {0, L"5..2 1/2\n", L"distance is required", 0.5},
  };
  for (const auto& c : cases) {
    // Emptied so that the message and the second question found below belong to this case.
    shown.clear();
    double value = -99;
    // The bits hold for one prompt, so they are given again in every round.
    kvedInitGet(c.bits);
    type(c.typed);
    EXPECT_EQ(kvedGetDist(nullptr, L"\nLength: ", value), RTNORM) << utf8(c.typed);
    EXPECT_EQ(value, c.value);
    EXPECT_TRUE(wasShown(c.message)) << utf8(shown);
    // The first "Length" starts before position 3, so one found from there on is the repeated
    // question.
    EXPECT_NE(shown.find(L"Length", 3), shown.npos) << "asked once only";
  }
  int count = 0;
  // 2.5 is no whole number and 70000 is too large; both are passed over until the 12.
  type(L"2.5 70000 12\n");
  EXPECT_EQ(kvedGetInt(L"\nCount: ", count), RTNORM);
  EXPECT_EQ(count, 12);
  // 2 and 9 lie just outside the range from 3 to 8.
  type(L"2 9 3\n");
  EXPECT_EQ(kvedGetIntInRange(L"\nSides: ", 3, 8, count), RTNORM);
  EXPECT_EQ(count, 3);
  OdString word;
  kvedInitGet(0, L"Yes No _Yes No");
  type(L"maybe n\n");
  EXPECT_EQ(kvedGetKword(L"\nSure? ", word), RTNORM);
  EXPECT_EQ(word, L"No");
}

TEST_F(Prompts, TellHowTheyEnded) {
  double value = 7;
  OdString word;
  type(L"\n");
  EXPECT_EQ(kvedGetDist(nullptr, L"", value), RTNONE);
  EXPECT_EQ(value, 7) << "Enter keeps the preset";
  kvedInitGet(0, L"Diameter _Diameter");
  type(L"d\n");
  EXPECT_EQ(kvedGetDist(nullptr, L"", value), RTKWORD);
  // The status only says that a keyword was given; the word itself is fetched by this call.
  EXPECT_EQ(kvedGetInput(word), RTNORM);
  EXPECT_EQ(word, L"Diameter");
  // The list was used up by the prompt before, so "d" is refused here and it is Esc that ends the
  // question.
  type(L"d\n");  // keywords are for one prompt
  document->input().escape();
  EXPECT_EQ(kvedGetDist(nullptr, L"", value), RTCAN);
  EXPECT_TRUE(kvedManuallyInput());
  kvedInitGet(kAnyText);
  type(L"=2*3\n");
  EXPECT_EQ(kvedGetDist(nullptr, L"", value), RTKWORD);
  EXPECT_EQ(kvedGetInput(word), RTNORM);
  EXPECT_EQ(word, L"=2*3");
  EXPECT_EQ(kvedGetDist(nullptr, L"", value), RTCAN) << "nobody answers any more";
  // Both prompts ended with RTCAN; this tells a user's Esc, which gave true above, from input that
  // has run out.
  EXPECT_FALSE(kvedManuallyInput());
  EXPECT_EQ(kvedGetInput(word), RTERROR);
}

TEST_F(Prompts, TextsEndWhereTheyShould) {
  OdString text;
  // With true a line is read whole, blanks included. With false "east" ends at the blank and
  // leaves "wall", of which a limit of two characters lets "wa" through. The rest of that word is
  // gone, and the next prompt gets the empty line.
  type(L"north wall\neast wall\n\n");
  EXPECT_EQ(kvedGetString(true, L"", text), RTNORM);
  EXPECT_EQ(text, L"north wall");
  EXPECT_EQ(kvedGetString(false, L"", text), RTNORM);
  EXPECT_EQ(text, L"east");
  EXPECT_EQ(kvedGetStringB(false, L"", text, 2), RTTOOLONG);
  EXPECT_EQ(text, L"wa");
  EXPECT_EQ(kvedGetString(true, L"", text), RTNORM);
  EXPECT_EQ(text, L"");
}

TEST_F(Prompts, MeasureBetweenPoints) {
  const OdGePoint3d base(1, 1, 0);
  double value = 0;
  // From the base (1,1) to (1,4) is 3. Without a base, 0,0 is the first point and the next one is
  // asked for: 3,4 gives 5.
  type(L"1,4 0,0 \n3,4\n");  // Enter is no second point
  EXPECT_EQ(kvedGetDist(&base, L"", value), RTNORM);
  EXPECT_NEAR(value, 3, 1e-12);
  EXPECT_EQ(kvedGetDist(nullptr, L"", value), RTNORM);
  EXPECT_NEAR(value, 5, 1e-12);

  TemporaryVariable north(L"ANGBASE", pi / 2);
  // With the base direction at 90 degrees, the line from 0,0 to -1,0, at 180 degrees, measures 90.
  type(L"30 0,0 -1,0\n");
  EXPECT_EQ(kvedGetAngle(nullptr, L"", value), RTNORM);
  EXPECT_NEAR(value, pi / 6, 1e-12);  // as typed, from the base direction
  EXPECT_EQ(kvedGetAngle(nullptr, L"", value), RTNORM);
  EXPECT_NEAR(value, pi / 2, 1e-12);
  // kvedGetOrient adds the base direction, 30 + 90 = 120 degrees. The raw angle isn't reduced to
  // one turn: -720 degrees stay -4 pi.
  type(L"30 -720\n");
  EXPECT_EQ(kvedGetOrient(nullptr, L"", value), RTNORM);
  EXPECT_NEAR(value, pi / 6 + pi / 2, 1e-12);
  EXPECT_EQ(kvedGetRawAngle(nullptr, L"", value), RTNORM);
  EXPECT_NEAR(value, -4 * pi, 1e-12);
}

TEST_F(Prompts, ClicksFollowTheAxes) {
  TemporaryVariable ortho(L"ORTHOMODE", 1);
  const OdGePoint3d base(1, 1, 0);
  OdGePoint3d point;
  struct : KvEdInputPointMonitor {
    OdGePoint3d last;
    int monitorInputPoint(const KvEdInputPoint& input, KvEdInputPointMonitorResult&) override {
      last = input.computedPoint;
      return 0;
    }
  } monitor;
  document->addInputPointMonitor(&monitor);
  // From (1,1) the click is 8 away in X and 2 in Y, so it falls onto the horizontal through the
  // base.
  document->input().click({9, 3, 0});
  EXPECT_EQ(kvedGetPoint(&base, L"", point), RTNORM);
  EXPECT_TRUE(point == OdGePoint3d(9, 1, 0));
  // The monitor is told the point after the axes have been applied, the same one the prompt
  // returns.
  EXPECT_TRUE(monitor.last == point);
  document->removeInputPointMonitor(&monitor);
  type(L"9,3\n");  // what is typed is meant so
  EXPECT_EQ(kvedGetPoint(&base, L"", point), RTNORM);
  EXPECT_TRUE(point == OdGePoint3d(9, 3, 0));
  // Here Y leads, 7 against 2, so the distance of 5 goes straight up to (1,6).
  document->input().move({3, 8, 0});
  type(L"5\n");  // a distance goes toward the cursor
  EXPECT_EQ(kvedGetPoint(&base, L"", point), RTNORM);
  EXPECT_TRUE(point == OdGePoint3d(1, 6, 0));
  lmutads::setVar(L"ORTHOMODE", 0);
  // The cursor stands on the base and gives no direction, so the second point, slightly above it,
  // does.
  document->input().move(base, OdGePoint3d(1, 1.1, 0));  // or the hand, while the cursor is snapped to the base
  type(L"5\n");
  EXPECT_EQ(kvedGetPoint(&base, L"", point), RTNORM);
  EXPECT_TRUE(point == OdGePoint3d(1, 6, 0));
}

TEST_F(Prompts, RawInputGivesEveryKeyAndMove) {
  OdGePoint3d point;
  type(L"3,4\na\n");
  // Takes 3,4 and leaves "a" and Enter as keys. The raw input then begins with the cursor at that
  // point, followed by the codes 97 and 13.
  kvedGetPoint(nullptr, L"", point);
  document->input().move({5, 6, 0});
  document->input().click({7, 8, 0});
  OdString events;
  int event;
  OdResBuf value;
  while (kvedGrRead(kReportMoves, event, value) == RTNORM) {
    events += event == kRawKey ? formatText(L"%d ", value.integer())
                               : formatText(L"%d:%g,%g ", event, value.point().x, value.point().y);
  }
  EXPECT_EQ(events, L"5:3,4 97 13 5:5,6 3:7,8 ");
}

TEST_F(Prompts, ShowsEveryAnswerOnceBehindItsQuestion) {
  OdGePoint3d point;
  echoAnswers(true);
  type(L"0,0 5,5 \n");
  lineWasTyped();  // the first one stands there already, and a new line has begun
  kvedGetPoint(nullptr, L"\nFrom: ", point);
  kvedGetPoint(nullptr, L"\nTo: ", point);
  kvutPrintf(L"Wrong\n");
  kvedGetPoint(nullptr, L"\nAgain: ", point);
  kvutPrintf(L"Done");
  echoAnswers(false);
  // The answer to "From" isn't repeated, 5,5 is shown behind "To", and the Enter of the third
  // prompt leaves nothing behind it.
  EXPECT_EQ(shown, L"From: \nTo: 5,5\nWrong\nAgain: \nDone");
}

TEST_F(Prompts, StandStillWhileTheUserClicks) {
  OdGePoint3d point;
  echoAnswers(true);
  echoClicks(false);
  // Three clicks answer the first three prompts without being shown. The same question isn't
  // written again after a click, so "To" stands once until 4,0 is typed behind it.
  for (double x : {1, 2, 3}) document->input().click({x, 0, 0});
  kvedGetPoint(nullptr, L"\nFrom: ", point);
  kvedGetPoint(nullptr, L"\nTo: ", point);
  kvedGetPoint(nullptr, L"\nTo: ", point);
  type(L"4,0\n");
  kvedGetPoint(nullptr, L"\nTo: ", point);
  type(L"5,0\n");
  kvedGetPoint(nullptr, L"\nTo: ", point);
  echoAnswers(false);
  echoClicks(true);
  EXPECT_EQ(shown, L"\nFrom: \nTo: 4,0\nTo: 5,0");
}

// While nobody answers, the program works on: what it says then covers no question.
TEST_F(Prompts, StandBelowWhatIsSaidMeanwhile) {
  // Called once the prompt finds no input. The program's message comes after the question, which
  // then has to be shown anew below it; the 5 queued afterwards answers it.
  document->input().setSource([&] {
    kvutPrintf(L"\nThis takes a while.");
    showWaitingPrompt();
    type(L"5\n");
    return true;
  });
  double length = 0;
  EXPECT_EQ(kvedGetDist(nullptr, L"\nLength: ", length), RTNORM);
  EXPECT_TRUE(shown.ends_with(L"\nThis takes a while.\nLength: ")) << utf8(shown);
}

// A click has led into a viewport with a coordinate system of its own.
TEST_F(Prompts, GoOnFromTheSamePlaceInAnotherUcs) {
  document->input().setSource([&] {
    withActiveViewport(OdDb::kForWrite, [](auto& viewport) {
      auto view = viewport.view();
      view.ucsOrigin = {30, 40, 0};
      viewport.setView(view);
    });
    // From here on coordinates are read in the new system. The cursor at (30,50) is (60,90) in the
    // world, straight above the base.
    takeUcsOfViewport();
    document->input().move({30, 50, 0});
    type(L"20\n");
    return true;
  });
  const OdGePoint3d base(60, 40, 0);
  OdGePoint3d point;
  // The base must keep its place in the world, (60,40), which the new system calls (30,0). Going
  // 20 up gives (60,60) in the world; with its old numbers read in the new system it would lie at
  // (90,80).
  EXPECT_EQ(kvedGetPoint(&base, L"\nTo: ", point), RTNORM);
  EXPECT_TRUE(kvdbUcs2Wcs(point).isEqualTo({60, 60, 0})) << point.x << "," << point.y;
}
