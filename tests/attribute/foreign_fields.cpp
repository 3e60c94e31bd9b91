/*
 * Stores fields in texts and a table cell, updates them for a given moment and checks what is
 * shown. A stored field is a row of parts: a part without code is plain text, one with code
 * carries the value it last showed, and references to objects are indexes into a list beside it.
 * The shown text is set before the parts are stored, and the object is closed again before the
 * update opens it. Many tests ask when an old value must survive: unknown codes, damage, limits,
 * typed text or the wrong moment.
 */
#include <gtest/gtest.h>

#include "core/user_break.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/summary_info.h"
#include "database/unrecorded.h"
#include "entities/text.h"
#include "tables/field_objects.h"
#include "tables/table.h"
#include "tables/text_fields.h"

TEST(TextFields, OfOtherProgramsKeepWhatTheyShow) {
  // These codes ask for things that are not known here, so the stored 7 has to stand and must not
  // become a placeholder.
  for (const wchar_t* number : {L"%<\\AcSm.16.2 Sheet.Number>%", L"%<\\AcDiesel $(if,1,$(getvar,sheetnumber),)>%",
                                L"%<\\AcDiesel $(getenv,sheet)>%"}) {
    OdDbDatabase drawing;
    const auto id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                        ->appendOdDbEntity(std::make_unique<OdDbText>())
                        ->objectId();
    if (const auto text = open<OdDbText>(id, OdDb::kForWrite)) {
      text->setTextString(L"Sheet 7");
      storeField(*text, L"TEXT", {{{}, L"Sheet "}, {number, L"7"}}, {});
    }
    updateTextFields(drawing, kWhenOpened);
    EXPECT_EQ(open<OdDbText>(id)->textString(), L"Sheet 7");
    EXPECT_TRUE(open<OdDbText>(id)->hasFields());

    // What stands beside it changes, also when somebody has typed another text.
    if (const auto text = open<OdDbText>(id, OdDb::kForWrite)) {
      text->setTextString(L"Sheet 7, Walls");
      // Four parts now: the title can be worked out and the number cannot. As the drawing has no
      // title yet, that part turns into dashes while the 7 stays.
      storeField(*text, L"TEXT", {{{}, L"Sheet "}, {number, L"7"}, {{}, L", "}, {L"%<\\AcVar Title>%", L"Walls"}}, {});
    }
    updateTextFields(drawing, kWhenOpened);
    EXPECT_EQ(open<OdDbText>(id)->textString(), L"Sheet 7, ----");
    if (const auto text = open<OdDbText>(id, OdDb::kForWrite)) {
      // While this object lives, a new text counts as typed by the user. Fields whose shown value
      // is still found in it are kept, so "Sheet" can become "Page" without losing the number or
      // the title.
      const TypedText typing(*text);
      text->setTextString(L"Page 7, ----");
    }
    OdDbDatabaseSummaryInfo info;
    info.title = L"Doors";
    oddbPutSummaryInfo(info, &drawing);
    updateTextFields(drawing, kWhenOpened);
    EXPECT_EQ(open<OdDbText>(id)->textString(), L"Page 7, Doors");
  }
}

// Damage leaves fields whose parts are gone or say nothing.
TEST(TextFields, KeepTheirTextWhereAPartIsMissing) {
  OdDbDatabase drawing;
  const auto id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                      ->appendOdDbEntity(std::make_unique<OdDbText>())
                      ->objectId();
  if (const auto text = open<OdDbText>(id, OdDb::kForWrite)) {
    text->setTextString(L"Area 7");
    // The second part has the marks of a field but nothing between them; its stored 7 is what
    // remains to be shown.
    storeField(*text, L"TEXT", {{{}, L"Area "}, {L"%<>%", L"7"}}, {});
  }
  updateTextFields(drawing, kWhenOpened);
  EXPECT_EQ(open<OdDbText>(id)->textString(), L"Area 7");
}

// Each repeats the next one, and the last one repeats itself or tells a number.
TEST(TextFields, ShowAtOnceWhatTheyRepeat) {
  // In the chain the last text shows 9 and the sum 2, so the texts become 92, 992 and 9992 from
  // the last to the first. In the ring the last one repeats itself and gets ####, and the first
  // shows that after a single 9.
  for (const bool isRing : {false, true}) {
    OdDbDatabase drawing;
    OdDbObjectIdArray ids;
    for (int i = 0; i < 3; ++i)
      ids.append(open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                     ->appendOdDbEntity(std::make_unique<OdDbText>())
                     ->objectId());
    for (int i = 0; i < 3; ++i) {
      const auto text = open<OdDbText>(ids[i], OdDb::kForWrite);
      // The old value is out of date on purpose: a text that repeated it before the next one was
      // updated would show 991.
      text->setTextString(L"91");
      const bool isLast = i == 2 && !isRing;
      storeField(*text, L"TEXT",
                 {{{}, L"9"},
                  {isLast ? L"%<\\AcDiesel $(+,1,1)>%" : L"%<\\AcObjProp Object(%<\\_ObjIdx 0>%).TextString>%", L"1"}},
                 {ids[std::min(i + 1, 2)]});
    }
    updateTextFields(drawing, kWhenOpened);
    EXPECT_EQ(open<OdDbText>(ids[0])->textString(), isRing ? L"9####" : L"9992");
  }
}

// A file of a megabyte would fill gigabytes, or be worked out for hours.
TEST(TextFields, KeepTheirTextWhereTheyShowOrReadTooMuch) {
  OdDbDatabase drawing;
  const auto add = [&](std::unique_ptr<OdDbEntity> entity) {
    return open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
        ->appendOdDbEntity(std::move(entity))
        ->objectId();
  };
  // Each of the 20000 sums reads 999 cells, nearly twenty million reads for one field.
  OdString sum = L"%<\\AcVar Title>% %<\\AcExpr (A1";
  for (int i = 0; i < 20000; ++i) sum += L"+Sum(A1:A999)";
  auto made = std::make_unique<OdDbTable>();
  made->setGrid(std::vector<double>(999, 1), {9, 9});
  made->makeBlock(drawing);
  made->setValue(0, 0, OdValue(1.0));
  const OdDbObjectId table = add(std::move(made));
  // The short formula gives the cell its first value, "---- 1". The long code is then put into the
  // stored contents, and the update has to leave that text instead of working it out.
  open<OdDbTable>(table, OdDb::kForWrite)->setField(0, 1, {L"%<\\AcVar Title>% %<\\AcExpr (A1)>%", {}});
  TableContent content = open<OdDbTable>(table)->contents(0, 1).front();
  content.field.code = sum + L")>%";
  open<OdDbTable>(table, OdDb::kForWrite)->setContents(0, 1, {content});
  updateTextFields(drawing, kWhenOpened);
  EXPECT_EQ(open<OdDbTable>(table)->textString(0, 1), L"---- 1");

  const OdDbObjectId repeated = add(std::make_unique<OdDbText>());
  open<OdDbText>(repeated, OdDb::kForWrite)->setTextString(OdString(30000, L'x'));
  std::vector<OdDbObjectId> texts;
  // 400 repeats of 30000 characters would make twelve million. The first texts still get theirs,
  // but before the last one the limit is reached and its 7 stays.
  for (int i = 0; i < 400; ++i) {
    texts.push_back(add(std::make_unique<OdDbText>()));
    const auto text = open<OdDbText>(texts.back(), OdDb::kForWrite);
    text->setTextString(L"7");
    storeField(*text, L"TEXT", {{L"%<\\AcObjProp Object(%<\\_ObjIdx 0>%).TextString>%", L"7"}}, {repeated});
  }
  updateTextFields(drawing, kWhenOpened);
  EXPECT_EQ(open<OdDbText>(texts.front())->textString().size(), 30000u);
  EXPECT_EQ(open<OdDbText>(texts.back())->textString(), L"7");
}

// Title blocks tell when the drawing was saved: who has gone some steps back can still return.
TEST(TextFields, LeaveUndoneStepsAlone) {
  OdDbDatabase drawing;
  // Wraps the work in a named undo step, as a command would.
  const auto inStep = [&](const wchar_t* name, const auto& work) {
    drawing.beginStep(name);
    work();
    drawing.endStep();
  };
  const auto add = [&] {
    return open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
        ->appendOdDbEntity(std::make_unique<OdDbText>())
        ->objectId();
  };
  const OdDbObjectId dated = add();
  setTextField(*open<OdDbText>(dated, OdDb::kForWrite), {L"%<\\AcVar Title>%", {}});
  const auto save = [&](const wchar_t* title) {
    {
      // The title changes outside of the undo record, so the field's update is the one change that
      // the save itself makes in a step.
      const Unrecorded changing(&drawing);
      OdDbDatabaseSummaryInfo info;
      info.title = title;
      oddbPutSummaryInfo(info, &drawing);
    }
    inStep(L"QSAVE", [&] { updateTextFields(drawing, kWhenSaved); });
    EXPECT_EQ(open<OdDbText>(dated)->textString(), title);
  };
  inStep(L"MOVE", [&] { open<OdDbText>(dated, OdDb::kForWrite)->setPosition({1, 0, 0}); });
  inStep(L"TEXT", add);
  // Takes back TEXT. The save that follows writes a new title into the field, and TEXT must still
  // be there to redo.
  drawing.undoSteps(1);
  save(L"A");
  EXPECT_EQ(drawing.redoName(), L"TEXT");
  // Going back further undoes the move, so x is 0 again. After another save both steps can be
  // redone and x returns to 1.
  drawing.undoSteps(2);
  EXPECT_EQ(open<OdDbText>(dated)->position().x, 0);
  save(L"B");
  EXPECT_EQ(drawing.redoSteps(2), 2);
  EXPECT_EQ(open<OdDbText>(dated)->position().x, 1);
  save(L"C");
}

// Adds a text to model space, with a field if parts are given. The values in the parts have to add
// up to the shown text. The moments say at which updates the field may change; the text is closed
// on return, so callers can open it at once.
static OdDbObjectId addText(OdDbDatabase& drawing, const OdString& shown, const std::vector<FieldPart>& parts = {},
                            const std::vector<OdDbObjectId>& objects = {}, int moments = kAnyMoment) {
  const OdDbObjectId id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                              ->appendOdDbEntity(std::make_unique<OdDbText>())
                              ->objectId();
  const auto text = open<OdDbText>(id, OdDb::kForWrite);
  text->setTextString(shown);
  if (!parts.empty()) storeField(*text, L"TEXT", parts, objects, moments);
  return id;
}

// A price that was taken out stands in no saved file.
TEST(TextFields, RepeatNothingUnseen) {
  OdDbDatabase drawing;
  const OdString repeats = L"%<\\AcObjProp Object(%<\\_ObjIdx 0>%).TextString>%";
  const OdDbObjectId price = addText(drawing, L"4711");
  // This field is meant to change on opening, not on saving. The repeated price no longer stands
  // in its source, so it is renewed at the save all the same, while the title keeps "May" and does
  // not turn into dashes.
  const OdDbObjectId hidden = addText(
      drawing, L"4711 May", {{repeats, L"4711"}, {{}, L" "}, {L"%<\\AcVar Title>%", L"May"}}, {price}, kWhenOpened);
  open<OdDbText>(price, OdDb::kForWrite)->setTextString(L"on request");
  updateTextFields(drawing, kWhenSaved);
  EXPECT_EQ(open<OdDbText>(hidden)->textString(), L"on request May");
}

// It would show itself beside what is typed, later: 47110.
TEST(TextFields, GoFromTypedTextsWhereTheyShowNothing) {
  OdDbDatabase drawing;
  // Shows 0 once LTSCALE is above 1 and nothing before that.
  const OdString code = L"%<\\AcDiesel $(if,$(>,$(getvar,ltscale),1),0,)>%";
  const OdDbObjectId id = addText(drawing, L"EUR", {{{}, L"EUR"}, {code, L""}});
  {
    const auto text = open<OdDbText>(id, OdDb::kForWrite);
    // The empty value has no place of its own in the typed text, so the field has to go. Otherwise
    // LTSCALE 2 would bring its 0 back at the next save.
    const TypedText typing(*text);
    text->setTextString(L"EUR 4711");
  }
  drawing.setHeaderVar(L"LTSCALE", {RTREAL, 2.0});
  updateTextFields(drawing, kWhenSaved);
  EXPECT_EQ(open<OdDbText>(id)->textString(), L"EUR 4711");
}

// A title block keeps the day on which it was dated.
TEST(TextFields, ChangeOnlyWhenTheyAreMeantTo) {
  OdDbDatabase drawing;
  const auto add = [&](const OdString& code, int moments) {
    const auto id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                        ->appendOdDbEntity(std::make_unique<OdDbText>())
                        ->objectId();
    const auto text = open<OdDbText>(id, OdDb::kForWrite);
    text->setTextString(L"21/04/2020");
    // The day lies in the past, so a date that was renewed differs from it.
    storeField(*text, L"TEXT", {{L"%<\\AcVar " + code + L" \\f \"dd/MM/yyyy\">%", L"21/04/2020"}}, {}, moments);
    return id;
  };
  // The third may change at any moment, but its code asks for the day of plotting, which a save
  // does not alter.
  const OdDbObjectId onDemand = add(L"Date", kOnDemand), whenSaved = add(L"Date", kWhenSaved),
                     whenPlotted = add(L"PlotDate", kAnyMoment);
  updateTextFields(drawing, kWhenOpened);
  EXPECT_EQ(open<OdDbText>(whenSaved)->textString(), L"21/04/2020");
  // With a break pending the update leaves the old day. The variable is reset before the next
  // call, which then renews the date.
  userBreak = 1;  // Esc
  updateTextFields(drawing, kWhenSaved);
  userBreak = 0;
  EXPECT_EQ(open<OdDbText>(whenSaved)->textString(), L"21/04/2020");
  updateTextFields(drawing, kWhenSaved);
  EXPECT_EQ(open<OdDbText>(onDemand)->textString(), L"21/04/2020");
  EXPECT_NE(open<OdDbText>(whenSaved)->textString(), L"21/04/2020");

  // What is typed beside a date says nothing about the day.
  for (OdDbObjectId id : {onDemand, whenPlotted}) {
    if (const auto text = open<OdDbText>(id, OdDb::kForWrite)) {
      const TypedText typing(*text);
      // The date is still found behind the new words, so the field stays; it must not be worked
      // out anew just because its text was edited.
      text->setTextString(L"Day: 21/04/2020");
    }
    updateTextFields(drawing, kWhenSaved);
    EXPECT_EQ(open<OdDbText>(id)->textString(), L"Day: 21/04/2020");
    EXPECT_TRUE(open<OdDbText>(id)->hasFields());
  }
  if (const auto text = open<OdDbText>(whenPlotted, OdDb::kForWrite)) {
    const TypedText typing(*text);
    // A code typed into the text becomes a field. It shows the day known from before, as nothing
    // has been plotted since.
    text->setTextString(L"Page of %<\\AcVar PlotDate \\f \"dd/MM/yyyy\">%");
  }
  EXPECT_EQ(open<OdDbText>(whenPlotted)->textString(), L"Page of 21/04/2020");
  // Plotting renews the plot date, but not the field that waits to be updated on demand.
  updateTextFields(drawing, kWhenPlotted);
  EXPECT_EQ(open<OdDbText>(onDemand)->textString(), L"Day: 21/04/2020");
  EXPECT_NE(open<OdDbText>(whenPlotted)->textString(), L"Page of 21/04/2020");
}

TEST(TextFields, NameEachObjectOnce) {
  OdDbDatabase drawing;
  const auto text = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                        ->appendOdDbEntity(std::make_unique<OdDbText>());
  const OdString code = L"%<\\AcObjProp Object(%<\\_ObjIdx 0>%).Height>%";
  // Both parts point to index 0 of the same object. Were it listed twice, the second code would
  // need index 1 and the joined code would not be the same code repeated.
  const OdDbObjectId field = storeField(*text, L"TEXT", {{code, L"1"}, {code, L"1"}}, {text->objectId()});
  EXPECT_EQ(storedField(field, {}).code, code + code);
  EXPECT_EQ(storedField(field, {}).objects, std::vector{text->objectId()});
}
