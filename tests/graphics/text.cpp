/*
 * Checks text from its codes to its place on the page. Control codes are first turned into
 * letters; shaping then gives strokes, outlines and an end point, and measuring has to agree with
 * it without drawing. Layout splits formatted contents into runs, each with its style, position
 * and width, and most expectations are sums of text heights or widths measured by the same
 * functions, so they hold for whichever font is found. Baselines lie at negative y, since lines go
 * down from zero.
 */
#include <gtest/gtest.h>

#include "graphics/font.h"
#include "graphics/text_layout.h"
#include "graphics/text_shape.h"
#include "graphics/truetype.h"
#include "runner/memory_limit.h"

namespace {
double width(const wchar_t* text, OdGiTextStyle style = {}) { return measureText(style, text).end.x; }

// A bar marks a run that ends its line, a dot one that is followed by another on the same line. A
// width of 0 means that lines are not broken.
std::wstring lines(double width, const wchar_t* contents) {
  TextFormat format;
  format.width = width;
  std::wstring text;
  for (const TextLayout::Run& run : layOutText(format, contents).runs) text += run.text + (run.endsLine ? L"|" : L"·");
  return text;
}
}  // namespace

TEST(Text, ControlCodesAreLetters) {
  // A code by number needs three digits: %%065 becomes A, while %%65 stays as it stands, like the
  // unknown %%x. Switches for lines under and over the text vanish, and three percent signs give
  // one.
  EXPECT_EQ(withoutControlCodes(L"%%c9 %%P1 %%d %%u%%O%%65%%065 %%x \\U+4E2D 50%%%"), L"∅9 ±1 ° %%65A %%x 中 50%");
  EXPECT_EQ(withoutControlCodes(L"%%12750 %%1285 %%129"), L"°50 ±5 ∅");
  EXPECT_EQ(width(L"%%u%%cAB"), width(L"∅AB"));
  OdGiTextStyle plain;
  // The flag takes the text literally. On the right, each group of three signs gives one, so that
  // side also measures two percent signs and a c.
  EXPECT_EQ(measureText(plain, L"%%c", true).end.x, width(L"%%%%%%c"));
}

// So that texts of pages can be searched and copied, whatever stands in for a missing font.
TEST(Text, LentOutlinesAreLettersThatLieWhereTheyAreDrawn) {
  OdGiTextStyle style;
  style.fileName = L"nosuch.shx";
  style.bigFontFileName = L"nosuchbig.shx";
  style.textSize = 3;
  style.xScale = 0.8;
  style.obliquingAngle = 0.3;
  for (bool isVertical : {false, true}) {
    style.isVertical = isVertical;
    const TextShape shape = shapeText(style, L"A1中（");
    ASSERT_EQ(shape.letters.size(), 4u);
    EXPECT_EQ(shape.letters[3].font == nullptr, isVertical);
    EXPECT_EQ(shape.unwritten.empty(), !isVertical) << "a bracket on its side is drawn";
    const TextShape::Letter& letter = shape.letters[2];
    EXPECT_EQ(letter.code, U'中');
    // The letter's own em scales it from font units to the text height. The slant is applied
    // before the width factor, so the shift by height is narrowed too. Comparing with the first
    // outline also means that A and 1 before it must add none.
    const double size = 3 * letter.em / outlineFaceOf(*letter.font).em;
    const OdGePoint2d own = letter.font->glyph(U'中')->contours[0][0], drawn = shape.outlines[0][0];
    EXPECT_NEAR(letter.origin.x + (own.x + own.y * std::tan(0.3)) * 0.8 * size, drawn.x, 1e-9);
    EXPECT_NEAR(letter.origin.y + own.y * size, drawn.y, 1e-9);
  }
}

TEST(Text, MeasuresWhatItDraws) {
  OdGiTextStyle style;
  style.textSize = 3;
  style.xScale = 0.5;
  EXPECT_DOUBLE_EQ(width(L"中文", style), 2 * 3 * 0.5);  // a Chinese letter is as wide as the text is high
  EXPECT_NEAR(measureText(style, L"H").box.maxPoint.y, 3, 1e-12);
  for (bool backward : {false, true}) {
    style.isBackward = backward;
    TextShape drawn = shapeText(style, L"Try 中"), measured = measureText(style, L"Try 中");
    OdGeExtents2d box;
    for (const auto& stroke : drawn.strokes) {
      for (OdGePoint2d p : stroke) box.addPoint(p);
    }
    EXPECT_EQ(measured.end.x < 0, backward);
    EXPECT_NEAR(box.minPoint.y, measured.box.minPoint.y, 1e-9);  // the tail of the y
    EXPECT_EQ(drawn.end, measured.end);
  }
}

TEST(Text, MissingOutlineFontIsReplacedByAnother) {
  OdGiTextStyle missing;
  missing.setFont(L"No Such Face", true, false);
  EXPECT_FALSE(missing.getFont());
  EXPECT_FALSE(shapeText(missing, L"Plan").outlines.empty());
  OdGiTextStyle strokes;
  strokes.setFileName(L"nosuch.shx");
  EXPECT_TRUE(shapeText(strokes, L"Plan").outlines.empty());
}

// Letters that the strokes lack come from elsewhere, and are all as high as that font makes them.
TEST(Text, BorrowedLettersShareOneHeight) {
  OdGiTextStyle style;
  const auto height = [&](const wchar_t* letter) {
    // A letter without outlines counts as height 0. Two such letters would pass as equally high,
    // so the height is also held against 1 below.
    return shapeText(style, letter).outlines.empty() ? 0.0 : [&] {
      OdGeExtents2d box;
      for (const auto& line : shapeText(style, letter).outlines) {
        for (OdGePoint2d p : line) box.addPoint(p);
      }
      return box.maxPoint.y;
    }();
  };
  EXPECT_NEAR(height(L"\u04A2"), height(L"\u04C0"), 0.02);  // a wide and a narrow capital of another script
  EXPECT_NEAR(height(L"\u04C0"), 1, 0.05);
}

TEST(TextLayout, BreaksLines) {
  // The extra hundredth keeps rounding from breaking a line that just fits. A word wider than the
  // line stays whole on a line of its own, while Chinese text may break between letters: three fit
  // into 3.5.
  double w = width(L"one two") * 1.01;
  const std::tuple<double, const wchar_t*, const wchar_t*> cases[] = {
      {0, L"one two three", L"one two three|"},
      {w, L"one two three", L"one two|three|"},
      {w, L"one\\Ptwo\\P\\Pend", L"one|two||end|"},
      {w, L"unbreakableword x", L"unbreakableword|x|"},
      {3.5, L"中文字换行", L"中文字|换行|"},
      {w, L"one {\\C1;two} three", L"one ·two|three|"},
      {0, L"a\\{b\\}\\\\c\\~d",
       L"a{b}\\c\x00A0"
       L"d|"},
      {0, L"\\A1;x\\S1/2;", L"x·1·2|"},
      {0, L"\\Qbroken", L"broken|"},
      {0, L"\\C1text \\H2xand", L"text ·and|"},  // some writers leave the semicolon out
      {0, L"a\\U+00B0b",
       L"a\x00B0"
       L"b|"},
      {0, L"{{{}}}}}\\", L"\\|"},
  };
  for (auto [width, contents, expected] : cases) EXPECT_EQ(lines(width, contents), expected);
}

TEST(TextLayout, FormatsReachToTheBrace) {
  TextFormat format;
  format.style.textSize = 2;
  // The factor 1.5x multiplies the height in force, 2, to 3, while 5 replaces it. Each closing
  // brace brings back the format from before its opening one, so d is plain again, and the tallest
  // run sets the height of the line.
  TextLayout layout = layOutText(format, L"a{\\H1.5x;\\C3;\\fSome Face|b1|i0;b}{\\H5;\\Lc}d");
  ASSERT_EQ(layout.runs.size(), 4u);
  EXPECT_EQ(layout.runs[1].style->textSize, 3);
  EXPECT_EQ(layout.runs[1].color->colorIndex(), 3);
  EXPECT_EQ(layout.runs[1].style->typeface, L"Some Face");
  EXPECT_TRUE(layout.runs[2].style->isUnderlined);
  EXPECT_EQ(layout.runs[3].style->textSize, 2);
  EXPECT_FALSE(layout.runs[3].color || layout.runs[3].style->isUnderlined);
  EXPECT_EQ(layout.height, 5);
}

// Each word would take as much memory as the name.
TEST(TextLayout, NamesOfFontsWithoutEndAreNone) {
  const TextLayout layout = layOutText({}, L"{\\f" + OdString(100000, L'n') + L";a b}");
  EXPECT_EQ(layout.runs.at(0).style->typeface, L"");
}

TEST(TextLayout, DecimalPointsStandBelowOneAnother) {
  const TextLayout layout = layOutText({}, L"\\S+12.5  ^ -0.25;x");
  ASSERT_EQ(layout.runs.size(), 3u);
  // The parts before the points are +12 and -0, so the lower number moves right by the difference
  // of their widths. What follows the stack starts behind whichever number reaches further.
  const double indent = width(L"+12") - width(L"-0");
  EXPECT_NEAR(layout.runs[1].position.x - layout.runs[0].position.x, indent, 1e-9);
  EXPECT_NEAR(layout.runs[2].position.x, std::max(width(L"+12.5"), indent + width(L"-0.25")), 1e-9);
}

TEST(TextLayout, DigitsWithoutSignStandBelowDigits) {
  // One blank after the caret is used up. A second one, as in the first stack, keeps room for a
  // sign, so the 0 stands below a digit; in the last stack none is left and the 0 starts below the
  // plus.
  const TextLayout layout = layOutText({}, L"\\S+0.05^  0;\\S 0^ -0.05;\\S+1^ 0;");
  ASSERT_EQ(layout.runs.size(), 6u);
  EXPECT_NEAR(layout.runs[1].position.x - layout.runs[0].position.x, width(L"+"), 1e-9);
  EXPECT_NEAR(layout.runs[2].position.x - layout.runs[3].position.x, width(L"-"), 1e-9);
  EXPECT_NEAR(layout.runs[4].position.x, layout.runs[5].position.x, 1e-9);  // the first blank ends the sign before it
}

TEST(TextLayout, LinesStandFiveThirdsApart) {
  TextFormat format;
  format.style.textSize = 3;
  format.spacingFactor = 2;
  format.alignment = 2;
  TextLayout layout = layOutText(format, L"long line\\Px");
  // Lines are 3 * 5/3 * 2 = 10 apart. The first baseline lies one text height down, at -3, and the
  // second at -13.
  EXPECT_DOUBLE_EQ(layout.height, 3 + 10);
  EXPECT_DOUBLE_EQ(layout.runs[1].position.y, -13);
  EXPECT_NEAR(layout.runs[1].position.x + layout.runs[1].width, layout.width, 1e-12);
}

TEST(TextLayout, ParagraphsHaveIndentsAlignmentAndTabs) {
  TextFormat format;
  format.style.textSize = 2;
  format.width = 40;
  // In heights of the text: the first line 1 + 2, the others 2, and stops at 6 and 10.
  TextLayout layout = layOutText(format, L"\\pi1,l2,t6,r10;a\tb\tc\\P\\pi0,l0,qr;end\\P\\pqc;mid");
  ASSERT_EQ(layout.runs.size(), 5u);
  // With a text height of 2 the first line starts at (1 + 2) * 2 = 6. The first tab leads to 6 * 2
  // = 12, and the second to a right stop, so that c ends at 10 * 2 = 20.
  EXPECT_DOUBLE_EQ(layout.runs[0].position.x, 6);
  EXPECT_DOUBLE_EQ(layout.runs[1].position.x, 12);
  EXPECT_NEAR(layout.runs[2].position.x + layout.runs[2].width, 20, 1e-9);
  EXPECT_NEAR(layout.runs[3].position.x + layout.runs[3].width, 40, 1e-9);
  EXPECT_NEAR(layout.runs[4].position.x + layout.runs[4].width / 2, 20, 1e-9);
}

TEST(TextLayout, JustifiedLinesFillTheirWidth) {
  TextFormat format;
  format.width = 9 * width(L"H");
  const TextLayout layout = layOutText(format, L"\\pqj;HH HH HH HH HH");
  const auto endOf = [&](size_t run) { return layout.runs[run].position.x + layout.runs[run].width; };
  ASSERT_GE(layout.runs.size(), 3u);
  // The last run is left out because the last line of a paragraph is not stretched, as the check
  // after the loop shows.
  for (size_t i = 0; i + 1 < layout.runs.size(); ++i) {
    if (layout.runs[i].endsLine) {
      EXPECT_NEAR(endOf(i), format.width, 1e-9);
    }
  }
  EXPECT_LT(endOf(layout.runs.size() - 1), format.width * 0.9);
}

TEST(TextLayout, FullColumnsGoOnInTheNext) {
  TextFormat format;
  format.style.textSize = 3;
  format.width = 10;
  format.columns.width = 10;
  format.columns.gutter = 2;
  format.columns.height = 8;
  format.columns.count = 2;
  TextLayout layout = layOutText(format, L"a\\Pb\\Pc\\Pd\\Pe");  // two lines are 3 + 5 high
  ASSERT_EQ(layout.runs.size(), 5u);
  // The lines a and b fill the column height of 8 exactly. The next column starts at 10 + 2 = 12,
  // with its first baseline at -3 again.
  EXPECT_DOUBLE_EQ(layout.runs[1].position.y, -8);
  EXPECT_EQ(layout.runs[2].position, OdGePoint2d(12, -3));
  EXPECT_DOUBLE_EQ(layout.runs[4].position.x, 12);  // the last one takes all that is left
  EXPECT_DOUBLE_EQ(layout.width, 22);
  layout = layOutText(format, L"a\\Nb");
  EXPECT_EQ(layout.runs[1].position, OdGePoint2d(12, -3));
}

TEST(TextLayout, VerticalLinesStandSideBySide) {
  TextFormat format;
  format.style.textSize = 3;
  format.style.isVertical = true;
  TextLayout layout = layOutText(format, L"abc\\Pd");
  ASSERT_EQ(layout.runs.size(), 2u);
  // Columns of letters are spaced like lines, 3 * 5/3 = 5, and go on to the right. Each letter
  // takes one and a half text heights downwards.
  EXPECT_DOUBLE_EQ(layout.runs[1].position.x - layout.runs[0].position.x, 5);
  EXPECT_DOUBLE_EQ(layout.width, 3 + 5);
  EXPECT_DOUBLE_EQ(layout.height, 3 * 4.5);
}

// By it, lines that are out of sight are left out.
TEST(TextLayout, RunsTellTheirRoom) {
  TextFormat format;
  format.width = 12;
  format.style.obliquingAngle = 0.3;
  format.style.xScale = 0.8;
  for (const auto& [isVertical, isBackward] : {std::pair(false, false), {true, false}, {false, true}}) {
    format.style.isVertical = isVertical;
    format.style.isBackward = isBackward;
    for (const TextLayout::Run& run : layOutText(format, L"jg Ay 中文 {\\H3;\\Lbig gy} \\S1/23; more  words").runs) {
      // The text is measured from zero, so the room of a run is relative to its own start and not
      // to the layout.
      const OdGeExtents2d room = measureText(*run.style, run.text).room();
      EXPECT_LT((run.room.minPoint - room.minPoint).length() + (run.room.maxPoint - room.maxPoint).length(), 1e-9)
          << utf8(run.text);
    }
  }
}

TEST(TextLayout, PlainText) {
  EXPECT_EQ(plainText(L"{\\fArial|b0;a\\Pb} \\S1^2;"), L"a\r\nb 1^2");
  // Unescaped, the \P in this path would be read as a new paragraph.
  EXPECT_EQ(plainText(escapeFormatCodes(L"C:\\Pfad {x}")), L"C:\\Pfad {x}");
}

// Files of a few kB may hold them.
TEST(Text, TextsWithoutEndFillNoMemory) {
  OdString contents = L"\\pt";
  for (int i = 1; i < 20000; ++i) contents += std::to_wstring(i) + L",";
  contents += L";";
  // Copied for each of the 10000 changes, 19999 stops would make about 200 million numbers, or 1.6
  // GB at eight bytes each, far above the limit set below.
  for (int i = 0; i < 10000; ++i) contents += L"A\\pl1;";  // each with all those stops
  const MemoryLimit memory(500'000'000);
  EXPECT_FALSE(layOutText({}, contents).runs.empty());
  // A text that is too long is cut off, and the dots at its end tell so.
  EXPECT_TRUE(layOutText({}, OdString(20'000'000, L'A')).runs.back().text.ends_with(L"…"));
}
