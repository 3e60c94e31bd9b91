/*
 * Builds multileaders with text, changes them and compares the outcome as short sketches such as
 * "40,48" or within a tolerance. A test makes its object through the fixture's helper, which sets
 * contents and lines, attaches the leaders and hands the object to the drawing; from there the
 * test reopens it by id. Two tests send objects through DXF files and read them into a second
 * database, where handles find them again. The others edit one object in place and look at gaps,
 * landings, alignment and text direction.
 */
#include <regex>

#include "annotation/multileader.h"
#include "blocks/block_contents.h"
#include "core/file_bytes.h"
#include "core/path.h"
#include "core/write_file.h"
#include "database/entity_lists.h"
#include "database/filer.h"
#include "geometry/plane.h"
#include "tests/entities/drawing_test.h"

namespace {

class MultiLeaders : public DrawingTest {
 protected:
  // Each inner vector holds the points of one line, the tip first, and each line starts in a
  // leader of its own. attachLeaders then sorts them by where they come from, so three lines given
  // may end as two leaders. Content point and leaders have to be set before it runs, and add comes
  // last because it takes the object over.
  OdDbObjectId addText(const wchar_t* contents, std::vector<std::vector<OdGePoint3d>> lines) {
    auto object = std::make_unique<OdDbMLeader>();
    object->setDatabaseDefaults(&drawing);
    object->setContents(contents);
    object->setContentPoint({50, 50, 0});
    std::vector<OdDbMLeader::Leader> leaders;
    for (const auto& points : lines) leaders.push_back({{}, {1, 0, 0}, {OdDbMLeader::Line{points, {}, {}}}, {}});
    object->setLeaders(leaders);
    object->attachLeaders();
    return add(std::move(object));
  }
  // Explodes the entity and sketches the parts, so two multileaders are compared by what they draw
  // and not by their stored values.
  static std::string picture(const OdDbEntity& entity) {
    OdDbEntityArray parts;
    entity.explode(parts);
    return sketch(parts);
  }
};

}  // namespace

// Files tell a colour of the text beside that of the look.
TEST_F(MultiLeaders, KeepTheColorOfTheTextInFilesUntilItChanges) {
  // Finds a number under group 90 that is directly followed by group 171. The three captures keep
  // what stands before and after, so the number alone can be exchanged.
  const std::regex colorOfText(R"((\s90\s+)(-?\d+)(\s+171\s))");
  const OdString path = makeTemporaryFile(L"dxf");
  // Writes the given database to the shared path, so the file holds the latest export after each
  // call. The file has the colour as a signed number: 0xC0000000 stands there as -1073741824, and
  // the cast brings the bits back. A file without a match gives 0, which equals none of the
  // expected colours.
  const auto colorIn = [&](const OdDbDatabase& from) {
    EXPECT_EQ(const_cast<OdDbDatabase&>(from).dxfOut(path, 16, OdDb::k2018), eOk);
    std::smatch found;
    const std::string file(FileBytes(path).all());
    return std::regex_search(file, found, colorOfText) ? uint32_t(std::stol(found[2])) : 0;
  };
  const OdDbObjectId id = addText(L"one", {{{0, 0, 0}}});
  constexpr uint32_t byLayer = 0xC0000000, red = 0xC3000001, green = 0xC3000003;
  EXPECT_EQ(colorIn(drawing), byLayer);
  // Red goes in as -1023410175, the signed form of 0xC3000001. The group is named with two digits
  // so that a digit behind it cannot be read as part of its number.
  const std::string changed =
      std::regex_replace(std::string(FileBytes(path).all()), colorOfText, "$01" + std::to_string(int32_t(red)) + "$03");
  ASSERT_TRUE(writeFile(path, changed));
  OdDbDatabase back(false);
  ASSERT_EQ(back.dxfIn(path), eOk);
  auto object = open<OdDbMLeader>(back.getOdDbObjectId(id.handle()), OdDb::kForWrite);
  // Moving changes the object but not its colour, so the value from the file has to come out
  // again.
  object->transformBy(OdGeMatrix3d::translation({5, 0, 0}));
  EXPECT_EQ(colorIn(back), red);
  MLeaderLook look = object->look();
  // A new colour in the look takes the place of the one kept from the file: index 3 is written as
  // 0xC3000003.
  look.textColor = OdCmEntityColor::fromIndex(3);
  object->setLook(look);
  EXPECT_EQ(colorIn(back), green);
}

TEST_F(MultiLeaders, ComeBackFromFilesOfEachKind) {
  // The first object has two paragraphs, two lines from the left and one from the right, and its
  // first line has a bend. The second has no text at all, so the files also carry a leader with
  // empty contents.
  std::vector<OdDbObjectId> ids{addText(L"one\\Ptwo", {{{0, 0, 0}, {10, 40, 0}}, {{0, 20, 0}}, {{100, 90, 0}}}),
                                addText(L"", {{{0, 0, 0}}})};
  {
    auto object = open<OdDbMLeader>(ids[0], OdDb::kForWrite);
    MLeaderLook look = object->look();
    look.leftAttachment = MLeaderLook::kUnderlinedBottomLine;
    look.scale = 2;
    look.arrowSize = 1;
    look.lineColor = OdCmEntityColor(10, 20, 30);
    look.textHeight = 3;
    EXPECT_EQ(object->setLook(look), eOk);
    // A negative size has to be refused with an error status, not silently corrected.
    look.arrowSize = -1;
    EXPECT_NE(object->setLook(look), eOk);
  }
  const OdString path = makeTemporaryFile(L"dxf");
  for (OdDb::DwgVersion version : {OdDb::k2000, OdDb::k2007, OdDb::k2018}) {
    ASSERT_EQ(drawing.dxfOut(path, 16, version), eOk);
    // The script judges the file on its own and has to end with 0. Its path is relative, so the
    // test must run from the directory that contains tests.
    EXPECT_EQ(std::system(("tests/database/audit.py " + nativePath(path.c_str())).c_str()), 0) << version;
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    for (OdDbObjectId id : ids) {
      // Ids belong to one database, but handles are kept in the file, so the handle leads from the
      // original to its copy.
      auto before = open<OdDbMLeader>(id), after = open<OdDbMLeader>(back.getOdDbObjectId(id.handle()));
      ASSERT_TRUE(after) << version;
      EXPECT_EQ(picture(*after), picture(*before)) << version;
      EXPECT_EQ(after->look().differences(before->look()) & 0x11000, 0u);  // attachment and height
    }
  }
  removeFile(path);
}

TEST_F(MultiLeaders, GapsStayInTheirSegments) {
  const OdDbObjectId id = addText(L"text", {{{0, 50, 0}, {10, 50, 0}, {20, 60, 0}}});
  std::vector<OdDbMLeader::Leader> leaders = open<OdDbMLeader>(id)->leaders();
  // The line has segment 0 from 0,50 to 10,50 and segment 1 from there to 20,60. Two gaps lie in
  // the first and one on the slope of the second; a gap's first member is the index of its
  // segment.
  leaders[0].lines[0].gaps = {{0, {1, 50, 0}, {2, 50, 0}}, {0, {5, 50, 0}, {6, 50, 0}}, {1, {12, 52, 0}, {14, 54, 0}}};
  open<OdDbMLeader>(id, OdDb::kForWrite)->setLeaders(leaders);
  const auto leader = open<OdDbMLeader>(id, OdDb::kForWrite);
  OdResBufList groups = groupsOf(id.database(), [&](OdDbDxfFiler& filer) { leader->dxfOutFields(filer); });
  // Other programs name a segment once for all of its gaps.
  const auto isGap = [](const OdResBuf& item) { return item.type == 11 && item.point().x == 5; };
  // The second gap starts at x 5, and the group 90 right before it holds its segment. With that
  // group erased the reader must carry segment 0 over from the first gap, and still change to 1 at
  // the next group 90.
  const auto second = std::ranges::find_if(groups, isGap);
  ASSERT_TRUE(second != groups.end());
  ASSERT_EQ((second - 1)->type, 90);
  groups.erase(second - 1);
  readGroups(id.database(), groups, [&](OdDbDxfFiler& filer) { leader->dxfInFields(filer); });
  const auto gaps = leader->leaders()[0].lines[0].gaps;
  ASSERT_EQ(gaps.size(), 3u);
  EXPECT_EQ(gaps[1].segment, 0);
  EXPECT_EQ(gaps[2].segment, 1);
  EXPECT_EQ(sketch(gaps[1].from) + " " + sketch(gaps[2].to), "5,50 14,54");
}

TEST_F(MultiLeaders, LeadersMeetTheTextOnTheSideTheyComeFrom) {
  // The content stands at x 50, so the tips at x 0 come from the left and the one at x 200 from
  // the right.
  const OdDbObjectId id = addText(L"text", {{{0, 50, 0}}, {{0, 20, 0}}, {{200, 50, 0}}});
  auto object = open<OdDbMLeader>(id, OdDb::kForWrite);
  ASSERT_EQ(object->leaders().size(), 2u);  // two lines share the landing on the left
  EXPECT_EQ(object->leaders()[0].lines.size(), 2u);
  EXPECT_EQ(sketch(object->leaders()[0].landing), "40,48");
  // Content and landing move together; the tips stay.
  object->moveGripPointsAt({0}, {150, 0, 0});
  EXPECT_EQ(sketch(object->contentPoint()), "200,50");
  EXPECT_EQ(sketch(object->leaders()[0].lines[0].points[0]), "0,50");
  // Beyond its only tip the text is aligned to the other side and stays in its place.
  const OdDbObjectId other = addText(L"text", {{{0, 50, 0}}});
  auto single = open<OdDbMLeader>(other, OdDb::kForWrite);
  // The width is taken while the text is still left-aligned, to work out where its right edge has
  // to be later.
  const double width = single->contentFrame().width;
  // Now the tip at x 0 lies to the right of the text. The text still begins at -100, but its
  // content point goes to the right edge and the landing 10 beyond: a width of 20 would give -80
  // and -70.
  single->setContentPoint({-100, 50, 0});
  single->attachLeaders();
  EXPECT_EQ(single->look().alignment, MLeaderLook::kRight);
  EXPECT_NEAR(single->contentPoint().x, -100 + width, 1e-9);
  EXPECT_NEAR(single->leaders()[0].landing.x, -100 + width + 10, 1e-9);
}

TEST_F(MultiLeaders, AMirroredTextStaysReadable) {
  const OdDbObjectId id = addText(L"text", {{{0, 0, 0}}});
  auto object = open<OdDbMLeader>(id, OdDb::kForWrite);
  // The mirror turns x into -x, so the content moves to the left of the tip at the origin. The
  // text direction would become -1,0 and has to be turned back to 1,0, while the landing changes
  // to the side of the tip.
  ASSERT_EQ(object->transformBy(OdGeMatrix3d::mirroring(OdGePlane({}, OdGeVector3d::kXAxis))), eOk);
  EXPECT_EQ(sketch(object->text().direction().asPoint()), "1,0");
  EXPECT_GT(object->leaders()[0].landing.x, object->contentFrame().topLeft.x);
  // A scale that differs between x and y is refused with an error.
  EXPECT_NE(object->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(1, 2, 1))), eOk);
}

TEST_F(MultiLeaders, LeadersFromAboveEndOverTheMiddleOfTheText) {
  const OdDbObjectId id = addText(L"text", {{{0, 100, 0}}, {{0, 0, 0}}});
  auto object = open<OdDbMLeader>(id, OdDb::kForWrite);
  MLeaderLook look = object->look();
  // Both tips are at x 0 and would share a landing on the left. With this direction setLook has to
  // part them by itself into one leader above and one below.
  look.attachmentDirection = 1;
  object->setLook(look);
  const OdDbMLeader::Frame frame = object->contentFrame();
  ASSERT_EQ(object->leaders().size(), 2u);
  EXPECT_NEAR(object->leaders()[0].landing.x, frame.topLeft.x + frame.width / 2, 1e-9);
  // Landings keep 2 units from the text: with a top at 52 and a height of 4 they would be at 54
  // and 46.
  EXPECT_NEAR(object->leaders()[0].landing.y, frame.topLeft.y + 2, 1e-9);
  EXPECT_NEAR(object->leaders()[1].landing.y, frame.topLeft.y - frame.height - 2, 1e-9);
}
