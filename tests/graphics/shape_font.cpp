#include "graphics/shape_font.h"

#include <gtest/gtest.h>

namespace {
std::string show(const Glyph* glyph) {
  if (!glyph) return "none";
  std::string text;
  auto add = [&](OdGePoint2d p) {
    char number[64];
    snprintf(number, sizeof number, "%g,%g", std::round(p.x * 1000) / 1000 + 0.0, std::round(p.y * 1000) / 1000 + 0.0);
    text += number;
  };
  for (const OdGePoint2dArray& stroke : glyph->strokes) {
    for (OdGePoint2d p : stroke) {
      add(p);
      text += ' ';
    }
    text.back() = ';';
  }
  text += " to ";
  add(OdGePoint2d::kOrigin + glyph->advance);
  return text;
}
std::string u16(int value) { return {char(value), char(value >> 8)}; }
}  // namespace

// Each movement by what it draws; 5 is the height of a capital letter.
TEST(ShapeFont, Movements) {
  const std::pair<const char*, const char*> shapes[] = {
      {"054,050,0", "0,0 0,1 1,1; to 1,1"},                      // up, right
      {"051,0", "0,0 1,0.5; to 1,0.5"},                          // 22.5 degrees: a whole step across
      {"2,8,(5,-5),1,8,(-10,5),0", "1,-1 -1,0; to -1,0"},        // pen up, signed steps
      {"9,(5,0),(0,5),(0,0),050,0", "0,0 1,0 1,1 2,1; to 2,1"},  // many steps
      {"4,2,3,4,040,0", "0,0 0.4,0; to 0.4,0"},                  // doubled, then a quarter
      {"5,050,6,054,0", "0,0 1,0;0,0 0,1; to 0,1"},              // remembered place
      {"7,66,054,0", "0,0 1,0 1,1; to 1,1"},                     // another shape inside
      {"14,054,050,0", "0,0 1,0; to 1,0"},                       // only for vertical text
  };
  for (auto [movements, drawn] : shapes) {
    std::string file = "*0,4,Test\n5,1,0,0\n*66,2,b\n050,0\n*65,9,a\n" + std::string(movements) + "\n";
    auto font = readShapeFile(file);
    ASSERT_TRUE(font);
    EXPECT_EQ(show(font->glyph('A')), drawn) << movements;
  }
}

TEST(ShapeFont, Arcs) {
  // From the right end of a circle of radius 5 a quarter counter-clockwise, then back clockwise with a share of an
  // octant.
  auto font = readShapeFile("*0,4,Test\n5,0,0,0\n*65,4,a\n10,(5,002),0\n*66,7,b\n11,(0,128,0,5,-001),0\n");
  ASSERT_TRUE(font);
  EXPECT_EQ(show(font->glyph('A')).substr(show(font->glyph('A')).find("to")), "to -1,1");
  OdGeVector2d end = font->glyph('B')->advance;
  EXPECT_NEAR(end.x, std::cos(OdaPI / 8) - 1, 1e-9);
  EXPECT_NEAR(end.y, -std::sin(OdaPI / 8), 1e-9);
  // A half circle from its bulge, clockwise: over the top.
  font = readShapeFile("*0,4,Test\n5,0,0,0\n*65,5,a\n12,(10,0,-127),0\n");
  const OdGePoint2dArray& arc = font->glyph('A')->strokes[0];
  EXPECT_NEAR(arc[arc.size() / 2].y, 1, 0.02);
  EXPECT_TRUE(arc.last() == OdGePoint2d(2, 0));
}

// Letters made of others could have any number of points.
TEST(ShapeFont, LettersEnd) {
  std::string many = "*66,9999,b\n9,", often = "*65,9999,a\n";
  for (int i = 0; i < 1000; ++i) {
    many += "(1,1),";
    often += "7,66,";
  }
  const auto font = readShapeFile("*0,4,Test\n5,1,0,0\n" + many + "(0,0),0\n" + often + "0\n");
  ASSERT_TRUE(font);
  size_t points = 0;
  for (const OdGePoint2dArray& stroke : font->glyph('A')->strokes) points += stroke.size();
  EXPECT_GT(points, 1000u);
  EXPECT_LT(points, 20000u);
}

TEST(ShapeFont, CompiledKinds) {
  const std::string own("T\0\5\1\0\0", 6), a("a\0\x54\x50\0", 5);
  const std::string shapes =
      "x shapes 1.0\r\n\x1A" + u16(0) + u16(65) + u16(2) + u16(0) + u16(own.size()) + u16(65) + u16(a.size()) + own + a;
  const std::string unicode =
      std::string("x unifont 1.0\r\n\x1A") + u16(2) + u16(0) + u16(own.size()) + own + u16(65) + u16(a.size()) + a;
  std::string big = "x bigfont 1.0\r\n\x1A" + u16(0) + u16(2) + u16(0);
  const size_t data = big.size() + 16;
  big += u16(0) + u16(own.size()) + u16(data) + u16(0) + u16(65) + u16(a.size()) + u16(data + own.size()) + u16(0) +
         own + a;
  for (const std::string& file : {shapes, unicode, big}) {
    auto font = readShapeFile(file);
    ASSERT_TRUE(font);
    EXPECT_EQ(show(font->glyph('A')), "0,0 0,1 1,1; to 1,1");
    EXPECT_EQ(font->findShape(L"A"), 65);
    // Cut off anywhere, it is refused or read as far as it goes.
    for (size_t length = 0; length < file.size(); ++length) {
      if (auto part = readShapeFile(file.substr(0, length))) part->glyph('A');
    }
  }
  EXPECT_FALSE(readShapeFile("no font"));
}

TEST(ShapeFont, ChineseLettersByTheirCode) {
  const std::string own("T\0\5\0\0\0", 6), letter("\0\x54\0", 3);
  std::string file = "x bigfont 1.0\r\n\x1A" + u16(0) + u16(2) + u16(0);
  const size_t data = file.size() + 16;
  file += u16(0) + u16(own.size()) + u16(data) + u16(0);
  file += u16(0xD6D0) + u16(letter.size()) + u16(data + own.size()) + u16(0) + own + letter;
  auto font = readShapeFile(file);
  ASSERT_TRUE(font);
  EXPECT_EQ(show(font->glyph(U'中')), "0,0 0,1; to 0,1");
  EXPECT_FALSE(font->glyph(U'文'));
}

TEST(ShapeFont, ToleranceSymbolsComeWithTheSystem) {
  auto font = OdFontTable::load(L"gdt");
  ASSERT_TRUE(font);
  for (char symbol : std::string("abcdefghijklmnprstu")) {
    const Glyph* glyph = font->glyph(char32_t(symbol));
    EXPECT_TRUE(glyph && glyph->box.isValid()) << symbol;
  }
}
