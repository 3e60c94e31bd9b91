/*
 * Runs commands from queued input, as a user at the keyboard would: a test registers small
 * commands, queues typed, pasted or macro text, lets runAll read it, and then looks at the layers
 * that exist, the text shown and the log of notifications. Layers are the trace that a command
 * leaves, so undo is checked by taking steps back and seeing which layers remain. Input is mostly
 * queued before the run, because a prompt that finds none is cancelled. The tests at the end work
 * on the input queues directly and take answers out one by one.
 */
#include "command_line.h"
#include "core/cancellation.h"
#include "core/scoped_value.h"
#include "core/user_break.h"
#include "database/block_record.h"
#include "database/reactors.h"
#include "database/styles/layer_filters.h"
#include "database/styles/layer_record.h"
#include "database/symbol_tables.h"
#include "editor/lisp.h"
#include "editor/refusal.h"
#include "editor/selection.h"
#include "entities/line.h"
#include "entities/spatial_index.h"

namespace {

// Writes the notifications into one string, so that order and nesting can be compared at once: "<"
// stands before a name that starts, and ">", "?" or "!" behind one that ended, was cancelled or
// failed. A command run inside another reads <ASK<LOOKLOOK>ASK>.
struct Log : OdEditorReactor {
  Log() { odedEditor()->addReactor(this); }
  ~Log() override { odedEditor()->removeReactor(this); }
  void commandWillStart(const OdString& name) override { text += L"<" + name; }
  void commandEnded(const OdString& name) override { text += name + L">"; }
  void commandCancelled(const OdString& name) override { text += name + L"?"; }
  void commandFailed(const OdString& name) override { text += name + L"!"; }
  OdString text;
};

void addLayer(const OdString& name) {
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(name);
  curDatabase()->getLayerTable(OdDb::kForWrite)->add(std::move(layer));
}
bool hasLayer(const wchar_t* name) { return curDatabase()->getLayerTable()->has(name); }

// Asks for names until Enter and makes a layer of each.
void makeLayers() {
  // The loop stops at the empty answer and also at any status but RTNORM, so Esc leaves the layers
  // made up to then to whoever ended the command.
  OdString name;
  while (kvedGetString(false, L"\nLayer: ", name) == RTNORM && !name.empty()) addLayer(name);
}

}  // namespace

// The log is a member, so it is attached after the base has opened the drawing and detached before
// the base closes it. Nothing of opening or closing gets into the text.
class Commands : public CommandLine {
 protected:
  Commands() { command(L"MAKELAYERS", 0, makeLayers); }
  Log log;
};

TEST_F(Commands, AreOneUndoStepEach) {
  // A blank ends the command's name and a layer's name alike. The first newline ends "b", the
  // second is the empty answer that leaves the loop. The lower-case name starts the same command
  // and is logged in capitals.
  type(L"MAKELAYERS a b\n\nmakelayers c\n\n");
  runAll();
  EXPECT_TRUE(hasLayer(L"a") && hasLayer(L"b") && hasLayer(L"c"));
  // The result is the number of steps really taken back: the first call removes c, and asking for
  // five more finds just the one that made a and b.
  EXPECT_EQ(curDatabase()->undoSteps(1), 1);
  EXPECT_TRUE(hasLayer(L"b") && !hasLayer(L"c"));
  EXPECT_EQ(curDatabase()->undoSteps(5), 1);
  EXPECT_FALSE(hasLayer(L"a"));
  EXPECT_EQ(log.text, L"<MAKELAYERSMAKELAYERS><MAKELAYERSMAKELAYERS>");
}

TEST_F(Commands, EnterRepeatsTheLastOne) {
  // The first two newlines end "a" and the loop. The third arrives where a command is expected and
  // starts MAKELAYERS again, which then takes b.
  type(L"MAKELAYERS a\n\n\nb\n\n");
  runAll();
  EXPECT_TRUE(hasLayer(L"a") && hasLayer(L"b"));
}

TEST_F(Commands, EndAsTheyWereLeft) {
  command(L"BREAKS", 0, [] { throw OdError(eOutOfRange); });
  // Esc at the first question, with nothing made yet, is logged as cancelled. In the second run it
  // comes after layer a, and the command counts as ended.
  type(L"MAKELAYERS ");
  document->input().escape();
  type(L"MAKELAYERS a ");
  document->input().escape();
  // After the unknown name the rest of its line is dropped: MAKELAYERS stands there too, yet the
  // log has no further start.
  type(L"BREAKS\nNOSUCH MAKELAYERS\n");
  runAll();
  EXPECT_TRUE(hasLayer(L"a")) << "Esc keeps what was made before it";
  EXPECT_EQ(log.text, L"<MAKELAYERSMAKELAYERS?<MAKELAYERSMAKELAYERS><BREAKSBREAKS!");
  EXPECT_TRUE(wasShown(L"BREAKS failed"));
  EXPECT_TRUE(wasShown(L"Unknown command \"NOSUCH\""));
}

TEST_F(Commands, LeaveNothingWhereMemoryRunsOut) {
  // Static, so that the lambdas below can use it without capturing anything.
  static const auto change = [](const wchar_t* name) {
    addLayer(name);
    throw std::bad_alloc();
  };
  command(L"HUGE", 0, [] { change(L"half"); });
  command(L"PALETTE", 0, [] {
    addLayer(L"own");
    // The temporary operation lives until the end of the full expression, so the exception passes
    // through it and takes "half" back. EXPECT_THROW stops the exception there; PALETTE itself
    // ends normally and keeps "own".
    EXPECT_THROW((ModelessOperation(L"step"), change(L"half")), std::bad_alloc);
  });
  type(L"MAKELAYERS a\n\nHUGE\nPALETTE\n");
  runAll();
  EXPECT_TRUE(wasShown(L"HUGE failed: there is not enough memory"));
  EXPECT_TRUE(hasLayer(L"a") && hasLayer(L"own") && !hasLayer(L"half"));
}

TEST_F(Commands, LeaveNothingWhereEscEndsLongWork) {
  const OdDbObjectId space = curDatabase()->getModelSpaceId();
  // The lines reach from (0,0) to (1,1) and from (5,0) to (6,1), which gives the extents (0,0,0)
  // to (6,1,0) expected at the end.
  for (double x : {0, 5})
    open<OdDbBlockTableRecord>(space, OdDb::kForWrite)
        ->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(x, 0, 0), OdGePoint3d(x + 1, 1, 0)));
  // The layer comes first, to show that a cancelled command is rolled back. The break is set only
  // after one look has found none, so it has to be noticed inside measure, which must leave by an
  // exception; if it returns, the failure below is reached.
  static const auto slow = [](void (*measure)()) {
    addLayer(L"half");
    allowCancelling(true);  // as when the window hasn't answered for some seconds
    EXPECT_FALSE(isCancelledByUser());
    userBreak = 1;
    measure();
    ADD_FAILURE() << "all was measured first";
  };
  command(L"BOXES", 0, [] { slow([] { extentsOf(curDatabase()->getModelSpaceId()); }); });
  command(L"CROSSINGS", 0, [] {
    slow([] {
      const OdDbLine one({0, 0, 0}, {1, 1, 0}), other({0, 1, 0}, {1, 0, 0});
      OdGePoint3dArray points;
      one.intersectWith(&other, OdDb::kOnBothOperands, points);
    });
  });
  command(L"FILTERED", 0, [] { slow([] { OdLyLayerFilter().filter(curDatabase()->getLayerZeroId()); }); });
  // Called when the queue has run dry. The break that ended the last command must no longer count
  // here, or measuring between commands would be cancelled too. Returning false says that no input
  // was added.
  session().input.setSource([] {  // what is measured while the next command is waited for
    EXPECT_FALSE(isCancelledByUser());
    return false;
  });
  for (const wchar_t* name : {L"BOXES", L"CROSSINGS", L"FILTERED"}) {
    type(OdString(name) + L"\n");
    runAll();
    // Each command turns cancelling on and leaves by an exception, so it is turned off here before
    // the next round.
    allowCancelling(false);
    EXPECT_TRUE(wasShown((OdString(name) + L" failed: it was cancelled").c_str()));
  }
  EXPECT_FALSE(hasLayer(L"half"));
  // Measured again after the cancelled attempt: a result left half done by BOXES would show as
  // extents that lack one of the lines.
  EXPECT_EQ(extentsOf(space).minPoint, OdGePoint3d(0, 0, 0));
  EXPECT_EQ(extentsOf(space).maxPoint, OdGePoint3d(6, 1, 0));
}

TEST_F(Commands, OnlyTheOneThatEscHasEndedSaysSo) {
  // The break is already set when the command refuses, so the general message about cancelling
  // takes the place of its own text.
  command(L"LONGWORK", 0, [] {
    userBreak = 1;
    refuse(L"\nToo difficult.");
  });
  // Runs right after a cancelled command, and from an expression. The earlier break must be gone
  // by then, or this refusal would be reported as a cancellation as well.
  command(L"NOPROMPT", 0, [] {
    EXPECT_FALSE(kvedUsrBrk());
    refuse(L"\nNothing there.");
  });
  type(L"LONGWORK\n(command \"NOPROMPT\")\n");
  runAll();
  EXPECT_TRUE(wasShown(L"Cancelled before it was finished."));
  EXPECT_FALSE(wasShown(L"Too difficult."));
  EXPECT_TRUE(wasShown(L"Nothing there."));
}

TEST_F(Commands, EscEndsAPasteAndTheCommandThatItReached) {
  static int asked = 0;
  // The counter is static because the hook is a plain function that can't capture; it is set back
  // here since it would otherwise keep its count when the test is repeated.
  asked = 0;
  const ScopedValue looks(
      escTypedInWindow, +[] { return ++asked == 6; });  // pressed once, before the sixth answer
  // The name, a, the empty answer, the name again and b are five answers, so Esc falls into the
  // second command. The rest of the paste, d included, goes with it.
  document->input().paste(L"MAKELAYERS a\n\nMAKELAYERS b\nc\nd\n\n", false);
  runAll();
  EXPECT_TRUE(hasLayer(L"a") && hasLayer(L"b") && !hasLayer(L"d"));
  type(L"MAKELAYERS e\n\n");
  runAll();
  EXPECT_TRUE(hasLayer(L"e")) << "what follows runs as ever";
}

TEST_F(Commands, APastedListEndsAtItsFirstErrorAndIsOneUndoStep) {
  // NOSUCH stops the list, so c is never made. The two commands before it share one undo step: a
  // single step back removes both a and b.
  document->input().paste(L"MAKELAYERS a\n\nMAKELAYERS b\n\nNOSUCH\nMAKELAYERS c\n\n", false);
  runAll();
  EXPECT_TRUE(hasLayer(L"a") && hasLayer(L"b") && !hasLayer(L"c"));
  curDatabase()->undoSteps(1);
  EXPECT_FALSE(hasLayer(L"a") || hasLayer(L"b"));
}

TEST_F(Commands, DroppedFilesDontDependOnEachOther) {
  // Each round queues a command and its file as a pair. The first pair fails at its unknown
  // command; if that emptied the queue as an error in a pasted list does, the second pair would
  // never run.
  for (const wchar_t* command : {L"NOSUCH\n", L"MAKELAYERS\n"}) {
    document->input().paste(command, false);
    document->input().answer(L"a");
  }
  // Answers the question after "a" with nothing, which ends MAKELAYERS.
  type(L"\n");
  runAll();
  EXPECT_TRUE(hasLayer(L"a"));
}

TEST_F(Commands, WhatIsPastedIntoAQuestionIsOnlyAnAnswer) {
  int points = 0;
  command(L"LOOK", kTransparentCommand, [] { ADD_FAILURE(); });
  command(L"POINTS", 0, [&] {
    OdGePoint3d point;
    while (kvedGetPoint(nullptr, L"\nPoint: ", point) == RTNORM) ++points;
  });
  // The same paste is tried on a prompt reached by a typed command and on one reached from an
  // expression.
  for (const wchar_t* start : {L"POINTS\n", L"(command \"POINTS\")\n"}) {
    type(start);
    // Of these lines, 0,0 and 1,1 count as points. The expression, 'LOOK and !a are refused as
    // answers without being run, the empty line ends POINTS, and the commands behind it are
    // dropped with the rest of the paste. What is typed afterwards still runs.
    document->input().paste(
        L"0,0\n(command \"MAKELAYERS\" \"a\" \"\")\n'LOOK\n!a\n1,1\n\nMAKELAYERS b\n\n(command \"LOOK\")\n", true);
    type(L"MAKELAYERS after\n\n");
    runAll();
    EXPECT_TRUE(hasLayer(L"after") && !hasLayer(L"a") && !hasLayer(L"b"));
    // Reads the count and clears it for the second round.
    EXPECT_EQ(std::exchange(points, 0), 2);
    EXPECT_TRUE(wasShown(L"evaluated only when typed"));
    // Removes the layer "after", so that the second round has to make it anew.
    curDatabase()->undoSteps(1);
  }
}

TEST_F(Commands, ExpressionsPastedBehindTheCornerOfAWindowAreNone) {
  command(L"PICK", 0, [] {
    SelectionSet found;
    kvedSSGet(L"", found);
  });
  type(L"PICK\n");
  // The drawing is empty, so 5,5 picks nothing and becomes the first corner of a window. The
  // expression then stands where the other corner is asked for, and must not be evaluated there.
  document->input().paste(L"5,5\n(command \"MAKELAYERS\" \"a\" \"\")\n", true);
  runAll();
  EXPECT_FALSE(hasLayer(L"a"));
}

TEST_F(Commands, RunInsidePrompts) {
  int active = 0;
  command(L"LOOK", kTransparentCommand, [&] { active = shortVariable(L"CMDACTIVE"); });
  command(L"ASK", 0, [] {
    double length = 0;
    kvedInitGet(kNoEnter, L"Half _Half");
    EXPECT_EQ(kvedGetDist(nullptr, L"\nLength: ", length), RTKWORD);
  });
  // MAKELAYERS has no kTransparentCommand flag, so it is refused and the question stays open. LOOK
  // runs inside it, and "half" then answers as a keyword. The refused command leaves no entry in
  // the log.
  type(L"ASK 'MAKELAYERS 'LOOK half\n");
  runAll();
  EXPECT_EQ(active, 3);
  EXPECT_TRUE(wasShown(L"MAKELAYERS cannot run inside another command."));
  EXPECT_EQ(log.text, L"<ASK<LOOKLOOK>ASK>");
}

TEST_F(Commands, AreRefusedWhereTheyDontBelong) {
  // The function must not even be entered: the check comes before the call, and a new drawing
  // shows the model tab.
  command(L"SHEETONLY", kNoTiledModelSpace, [] { ADD_FAILURE(); });
  type(L"SHEETONLY\n");
  runAll();
  EXPECT_TRUE(wasShown(L"SHEETONLY cannot be used in the model tab."));
}

TEST_F(Commands, RunOtherCommands) {
  bool program = false;
  command(L"INNER", 0, [&] {
    program = lmutads::isCalledLispOrArx();
    OdGePoint3d point;
    EXPECT_EQ(kvedGetPoint(nullptr, L"\nPoint: ", point), RTNORM);
    EXPECT_TRUE(point == OdGePoint3d(1, 2, 3));
    double tooMuch;
    // The caller passed just one argument. The missing answer cancels this prompt; it must not be
    // taken from the user's line, where the 7 is meant for OUTER.
    EXPECT_EQ(kvedGetDist(nullptr, L"\nLength: ", tooMuch), RTCAN) << "there is no such answer";
  });
  command(L"OUTER", 0, [&] {
    EXPECT_FALSE(lmutads::isCalledLispOrArx());
    kvedCommand(L"_.INNER", OdGePoint3d(1, 2, 3));
    // Each argument is one whole answer, so "two words" keeps its blank where typed text would be
    // split. The empty one ends the loop.
    kvedCommand(L"MAKELAYERS", L"two words", L"x", L"");
    double own = 0;
    EXPECT_EQ(kvedGetDist(nullptr, L"\nOwn: ", own), RTNORM);
    EXPECT_EQ(own, 7);
  });
  type(L"OUTER 7\n");
  runAll();
  EXPECT_TRUE(program);
  EXPECT_TRUE(hasLayer(L"two words") && hasLayer(L"x"));
  EXPECT_EQ(curDatabase()->undoSteps(9), 1) << "inner commands belong to the outer one";
}

TEST_F(Commands, OfAMacroAreOneStep) {
  type(L"MAKELAYERS before \n");
  runAll();
  // Each semicolon acts as Enter, so ";a;;" gives the name and then the empty answer.
  kvedMenuMacro(L"^C^CMAKELAYERS;a;;MAKELAYERS;b;;");
  runAll();
  type(L"MAKELAYERS after \n");
  runAll();
  // One step takes back "after", the second the whole macro with a and b. "before" was made by a
  // command of its own and stays.
  curDatabase()->undoSteps(2);
  EXPECT_TRUE(hasLayer(L"before"));
  EXPECT_FALSE(hasLayer(L"a") || hasLayer(L"b"));
}

TEST_F(Commands, AMacroThatWaitsGivesWayToTheNext) {
  document->input().setSource([&] {
    // Clears itself first, so the second macro is started just once, while the first one waits.
    document->input().setSource({});
    kvedMenuMacro(L"^C^CMAKELAYERS;m;;");
    return true;
  });
  // The backslash makes the macro pause for the user. The ^C^C of the next macro ends that pause
  // and drops what was still to come, so "late" is never made.
  kvedMenuMacro(L"^C^CMAKELAYERS;\\;MAKELAYERS;late;;");
  runAll();
  EXPECT_TRUE(hasLayer(L"m"));
  EXPECT_FALSE(hasLayer(L"late"));
}

TEST_F(Commands, ARefusedAnswerBreaksOffTheProgram) {
  // The 3 is odd, so kvedTerminalLsp throws away the program's remaining answer. Without it the 4
  // would be taken next and end the loop; so it is the typed 8 that does.
  command(L"PICKY", 0, [] {
    int count = 0;
    while (kvedGetInt(L"\nEven number: ", count) == RTNORM && count % 2) kvedTerminalLsp();
    EXPECT_EQ(count, 8) << "the user answers now";
  });
  type(L"(command \"PICKY\" 3 4)\n8\n");
  runAll();
  EXPECT_EQ(log.text, L"<PICKYPICKY>");
}

TEST_F(Commands, MacrosGoBeforeTheRestOfTheScript) {
  // The macro is started while "n" still waits in the queue, and goes before it. It ends after m
  // without the empty answer, so the same run of MAKELAYERS goes on to take n and the final Enter.
  command(L"BUTTON", 0, [] { kvedMenuMacro(L"^C^C_MAKELAYERS m;"); });
  type(L"BUTTON\nn\n\n");
  runAll();
  EXPECT_TRUE(hasLayer(L"m") && hasLayer(L"n"));
}

TEST_F(Commands, ExpressionsGiveAnswers) {
  static OdResBufList arguments;
  // The hook gets the number given to kvedDefun, here 4, and returns 4 * 1.5 = 6. The arguments
  // are kept in a static list because the lambda captures nothing.
  callLispFunction = [](int code) {
    arguments = kvedGetArgs();
    kvedRetReal(code * 1.5);
  };
  EXPECT_TRUE(kvedDefun(L"C:TRY", 4));
  double value = 0;
  // Two answers for two prompts: the value of the setq expression, and then the variable that it
  // has set.
  type(L"(setq len (c:try \"a b\" '(1 2.5) nil)) !len\n");
  EXPECT_EQ(kvedGetDist(nullptr, L"", value), RTNORM);
  EXPECT_EQ(value, 6);
  EXPECT_EQ(kvedGetDist(nullptr, L"", value), RTNORM);
  EXPECT_EQ(value, 6);
  ASSERT_EQ(arguments.size(), 3u);
  EXPECT_EQ(arguments[0].text(), L"a b");
  // A list of two numbers arrives as a single point value, not as list marks with numbers between
  // them.
  EXPECT_EQ(arguments[1].type, RTPOINT);
  EXPECT_EQ(arguments[2].type, RTNIL);

  OdResBufList result;
  for (const wchar_t* broken : {L"(", L"(nosuch 1)", L"(list \"a", L")"}) {
    EXPECT_FALSE(evaluateLisp(broken, result)) << utf8(broken);
  }
  // Nesting this deep has to be given up as an error, before the recursion of a reader could
  // exhaust the stack.
  EXPECT_FALSE(evaluateLisp(OdString(200000, L'('), result)) << "and the program goes on";
  EXPECT_TRUE(evaluateLisp(L"(list 1 \"a\" (list 1 2 3) 'b) ; done", result));
  EXPECT_EQ(lispText(result), L"(1 \"a\" (1 2 3) \"B\")");
  // The hook is global and would otherwise outlive the test.
  callLispFunction = [](int) {};
}

TEST_F(Commands, FunctionsThatFailEndOnlyTheirExpression) {
  callLispFunction = [](int code) {
    addLayer(L"made");
    // Code 1 fails with the library's own exception and code 0 with a standard one; both must be
    // caught at the expression.
    if (code) throw OdError(eInvalidInput);
    throw std::runtime_error("no");
  };
  kvedDefun(L"TRY0", 0);
  kvedDefun(L"TRY1", 1);
  type(L"(try0)\n(try1)\nMAKELAYERS after\n\n");
  runAll();
  callLispFunction = [](int) {};
  // One step removes what MAKELAYERS made. The layer "made" stays, so a failing function's changes
  // are kept and aren't part of that step.
  EXPECT_EQ(curDatabase()->undoSteps(1), 1);
  EXPECT_TRUE(hasLayer(L"made") && !hasLayer(L"after"));
}

TEST(InputQueue, TheRestOfAPasteGoesToTheDrawingThatComesForward) {
  auto* documents = kvDocManagerPtr();
  KvApDocument* first = documents->open(std::make_unique<OdDbDatabase>(), L"First");
  // What was pasted and the whole answer behind it move to the second drawing when it opens. The
  // typed "ZOOM " stays with the first, although it was queued last.
  first->input().paste(L"ERASE ALL\n", false);
  first->input().answer(L"b.dxf");
  first->input().type(L"ZOOM ");
  KvApDocument* second = documents->open(std::make_unique<OdDbDatabase>(), L"Second");
  EXPECT_EQ(second->input().take(AnswerEnd::kLine)->text, L"ERASE ALL");
  EXPECT_EQ(second->input().take(AnswerEnd::kLine)->text, L"b.dxf");
  EXPECT_TRUE(second->input().empty());
  EXPECT_EQ(first->input().take(AnswerEnd::kBlank)->text, L"ZOOM");
  documents->close(second);
  documents->close(first);
}

// The numbers in it would answer, one after the other.
TEST(InputQueue, APastedExpressionIsOneAnswer) {
  InputQueue queue;
  // Blanks inside parentheses don't end an answer, and neither does the closing one, as "(a b)c"
  // shows. A newline does even while a parenthesis is open, which gives "(3,4" and "5)".
  queue.paste(L"(/ 90 4.0) (a b)c\n(3,4\n5)\n", true);
  for (const wchar_t* answer : {L"(/ 90 4.0)", L"(a b)c", L"(3,4", L"5)"})
    EXPECT_EQ(queue.take(AnswerEnd::kBlank)->text, answer);
}

// "Door 1,2": what stands behind a name is as little a command as the name was.
TEST(InputQueue, WhatIsLeftOfALineStaysWhatItWas) {
  InputQueue queue;
  // Lets a name end at the first blank, so "Door 1,2" is cut after four characters even where a
  // whole line is asked for.
  const ScopedValue name(
      queue.lengthOfAnswer, +[](std::wstring_view line) { return line.find(L' '); });
  queue.type(L"Door 1,2\n");
  queue.paste(L"Door 3,3 erase\n", true);
  queue.answer(L"/kit/Door e all.dxf");
  // The typed line comes first and its rest, 1,2, is not literal. The rest of the pasted line,
  // 3,3, is.
  for (const bool isLiteral : {false, true}) {
    EXPECT_EQ(queue.take(AnswerEnd::kLine)->text, L"Door");
    EXPECT_EQ(queue.take(AnswerEnd::kBlank)->isLiteral, isLiteral);
  }
  EXPECT_EQ(queue.take(AnswerEnd::kBlank)->text, L"erase");
  // What was queued by answer is handed out whole: the hook would have cut this path at its first
  // blank.
  EXPECT_EQ(queue.take(AnswerEnd::kLine)->text, L"/kit/Door e all.dxf");
}
