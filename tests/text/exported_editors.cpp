// The text classes that only other modules use.
#include "editor/current_space.h"
#include "editor/document.h"
#include "entities/mtext.h"
#include "entities/text.h"
#include "graphics/transient_graphics.h"
#include "graphics/vectorizer.h"
#include "graphics/view.h"
#include "tests/editor/command_line.h"
#include "tests/entities/sketch.h"
#include "text/exported_background.h"
#include "text/exported_find_editor.h"

namespace {

using Editor = CKvFindCmdTextEditor;

// Areas and lines that are drawn, with the colour of each.
struct Drawn final : OdGiBaseVectorizer {
  using OdGiBaseVectorizer::OdGiBaseVectorizer;
  void polygon(Points points, const OdGeVector3d*) override { add("area", points); }
  void polyline(Points points, const OdGeVector3d*) override { add("line", points); }
  void lineOut(Points, bool) override {}
  void fillOut(std::span<const OdGePoint3dArray>, const Fill&) override {}
  void add(const char* kind, Points points) {
    // A plus sign marks what is drawn filled, so the order of shapes and their filling can be
    // compared as one text. The number of a word in it is also the index into all and colors.
    kinds += std::string(kind) + (subEntityTraits().fillType() == kOdGiFillAlways ? "+ " : " ");
    all.push_back({points.begin(), points.end()});
    colors.push_back(subEntityTraits().trueColor());
  }
  std::string kinds;
  std::vector<OdGePoint3dArray> all;
  std::vector<OdCmEntityColor> colors;
};

// Three short paragraphs at a height of 5. A width of 0 sets no limit to the rows, which changes
// what is drawn around them.
OdDbMText threeRows(double width) {
  OdDbMText text;
  text.setTextHeight(3);
  text.setContents(L"one\\Ptwo\\Pthree");
  text.setWidth(width);
  text.setLocation({10, 20, 5});
  return text;
}

class ExportedEditors : public CommandLine {
 protected:
  // Draws the background of a text once and returns what arrived. The highlights are given as four
  // numbers each.
  Drawn draw(const OdDbMText& text, const OdArray<double>& highlight = {}) {
    KvDbTextEditor editor(&text);
    CBackground background(&editor);
    background.highlightRects = highlight;
    Drawn drawn(view_);
    background.viewportDraw(&drawn);
    return drawn;
  }
  const OdGsView view_;
};

}  // namespace

TEST_F(ExportedEditors, PaintTheRowsOfAText) {
  // Eight numbers make two highlights, drawn after everything else. Two of the three lines come
  // only for several rows with a width: without a width, or with a single row, one line is left.
  const Drawn limited = draw(threeRows(100), {1, 2, 3, 4, 5, 6, 7, 8});
  EXPECT_EQ(limited.kinds, "area+ area+ area+ line line line area+ area+ ");
  // The numbers are left, top, width and height: 1 + 3 = 4 to the right and 2 - 4 = -2 downwards,
  // at the height of the text.
  EXPECT_EQ(sketch(limited.all[6]), sketch(OdGePoint3dArray{{1, 2, 5}, {4, 2, 5}, {4, -2, 5}, {1, -2, 5}}));
  EXPECT_EQ(limited.colors[3], OdCmEntityColor(150, 125, 103));
  EXPECT_EQ(limited.colors[6], OdCmEntityColor(16, 62, 116));
  EXPECT_EQ(draw(threeRows(0)).kinds, "area+ area+ area+ line ");
  OdDbMText single = threeRows(100);
  single.setContents(L"one");
  EXPECT_EQ(draw(single).kinds, "area+ line ");
}

// Whatever its direction and attachment, the frame surrounds the text.
TEST_F(ExportedEditors, FollowTheDirectionOfAText) {
  OdDbMText text = threeRows(0);
  text.setNormal({0, -1, 0});
  text.setRotation(0.5);
  text.setAttachment(OdDbMText::kMiddleCenter);
  OdGePoint3dArray corners;  // top left, top right, bottom left, bottom right
  text.getBoundingPoints(corners);
  // Three areas for the rows come first, so the frame is the fourth shape.
  const OdGePoint3dArray frame = draw(text).all[3];
  // The corners come row by row, whereas the frame runs around the text and returns to its start,
  // hence the order 0, 2, 3, 1, 0.
  EXPECT_EQ(sketch(frame), sketch(OdGePoint3dArray{corners[0], corners[2], corners[3], corners[1], corners[0]}));

  OdGePoint3d point(1, 2, 3);
  // Without an editor there is no text to follow, and the point stays where it is.
  CBackground(nullptr).tranPoint(point);
  EXPECT_EQ(point, OdGePoint3d(1, 2, 3));
}

TEST_F(ExportedEditors, ReplaceOneMatchAfterTheOther) {
  OdDbText text;
  text.setTextString(L"a door, a Door, a door");
  Editor editor;
  ASSERT_EQ(editor.invoke(&text, false), eOk);
  EXPECT_EQ(editor.getCharCounts(0, L"door"), 3);
  EXPECT_EQ(editor.getCharCounts(Editor::kMatchCase, L"door"), 2);

  // The first one has become two matches, which don't count.
  OdArray<Editor::struRepInfo> matches(3);
  ASSERT_TRUE(editor.findMatchItem(0, L"door", L"", 0, matches, true));
  editor.replaceCurrentMatchItem(L"door or door");
  // Records that the first match was replaced, and by what. Places go on being counted as in the
  // first text: 0 is used up, 3 is past the last, and 2 is still the last door, although the
  // editor now holds four.
  matches[0] = {1, L"door or door"};
  EXPECT_FALSE(editor.findMatchItem(0, L"door", L"", 0, matches, true));
  EXPECT_FALSE(editor.findMatchItem(0, L"door", L"", 3, matches, true));
  editor.replaceSelPosMatchItemForHyperlink(0, L"door", L"gate", 2, matches);
  EXPECT_EQ(editor.getTextInTxtEditor(), L"a door or door, a Door, a gate");
  // Closing with false drops the changes; the text itself was never written.
  editor.closeEditor(&text, false);
  EXPECT_EQ(text.textString(), L"a door, a Door, a door");
}

TEST_F(ExportedEditors, FrameTheMatchUntilTheyAreClosed) {
  auto made = std::make_unique<OdDbMText>(threeRows(0));
  const auto text = open<OdDbMText>(lmutads::postToDb(std::move(made)), OdDb::kForWrite);
  Editor editor;
  OdArray<Editor::struRepInfo> matches(1);
  ASSERT_EQ(editor.invoke(text.get(), true), eOk);
  editor.findMatchItem(0, L"two", L"", 0, matches, true);
  // The frame is a temporary drawing of the document, so closing the editor has to remove it.
  EXPECT_EQ(document->transients().drawables().size(), 1u);
  editor.closeEditor(text.get(), false);
  EXPECT_TRUE(document->transients().drawables().empty());
}

TEST_F(ExportedEditors, LeaveReplacedTextToBeWrittenOnce) {
  OdDbMText text = threeRows(0), other = threeRows(0);
  text.setContents(L"{\\C1;door} and door");
  Editor editor;
  ASSERT_EQ(editor.invoke(&text, false), eOk);
  OdArray<Editor::struRepInfo> matches(2);
  editor.replaceAllMatchItems(0, L"door", L"gate", matches);
  EXPECT_EQ(editor.getMTextContentsInTxtEditor(), L"{\\C1;gate} and gate");
  editor.closeEditor(&text, false);

  // A copy, taken while the replaced text is still waiting. Using it on another text leaves the
  // original usable for the right one.
  FindCmdSetVauleImpl wrong = getFindCmdSetVaule();  // another object keeps its text
  EXPECT_TRUE(wrong.toDo(&other));
  EXPECT_EQ(other.text(), threeRows(0).text());
  EXPECT_TRUE(getFindCmdSetVaule().toDo(&text));
  // The waiting text is spent by the first call, so it can't be written twice.
  EXPECT_FALSE(getFindCmdSetVaule().toDo(&text));
  EXPECT_EQ(text.contents(), L"{\\C1;gate} and gate");

  ASSERT_EQ(editor.invoke(&text, false), eOk);
  ASSERT_TRUE(editor.findMatchItem(0, L"gate", L"", 1, matches, false));
  editor.replaceCurrentMatchItem(L"door");
  // Closing with true writes the text at once, without the detour above. Only the second match was
  // replaced, and the colour code around the first is kept.
  editor.closeEditor(&text, true);
  EXPECT_EQ(text.contents(), L"{\\C1;gate} and door");
}

// Other modules rely on the places of the public members.
TEST_F(ExportedEditors, KeepTheirLayout) {
  const Editor editor;
  const auto placeOf = [&](const void* member) {
    return static_cast<const char*>(member) - reinterpret_cast<const char*>(&editor);
  };
  // Places are counted in units of 8 bytes: 8 of them come before the transform, which takes 16,
  // and 3 follow it, 27 in all.
  EXPECT_EQ(placeOf(&editor.transform), 8 * 8);
  EXPECT_EQ(placeOf(&editor.transformed), 8 * (8 + 16));
  EXPECT_EQ(sizeof editor, 8u * (8 + 16 + 3));
}
