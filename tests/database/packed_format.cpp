/*
 * Checks the packed form of drawings by writing and reading it back. PackedOutput takes the groups
 * of one object after another and finish() returns the whole file, from which PackedInput gives an
 * object for each next(). Since next() returns false at the end as well as at damage, isBroken()
 * must be asked afterwards to tell which it was.
 */
#include "database/files/packed_format.h"

#include <gtest/gtest.h>

#include <sstream>

// Each object gets the same seven groups with values that depend on i, among them negative
// integers, fractions without an exact binary form, and text with a line break and letters outside
// ASCII.
static std::string sampleDrawing(int objects) {
  const std::vector<uint8_t> thumbnail = {1, 2, 3};
  PackedOutput out(OdDb::k2010, thumbnail);
  for (int i = 0; i < objects; ++i) {
    const double point[] = {i * 0.1, -i / 3.0, i % 2 ? 7.5 : 0};
    out.word(0, "LINE");
    out.handle(5, 0x100 + i);
    out.word(100, "AcDbLine");
    out.point(10, point, 3);
    out.point(11, point, 2);
    out.integer(70, -i);
    out.text(1, L"Höhe\n你");
  }
  return out.finish(0x1234);
}

TEST(PackedFormat, ComesBackAcrossBlocks) {
  constexpr int objects = 50000;
  const std::string file = sampleDrawing(objects);
  std::istringstream stream(file);
  EXPECT_EQ(PackedInput::thumbnail(stream), (std::vector<uint8_t>{1, 2, 3}));
  PackedInput input(file);
  EXPECT_EQ(input.version(), OdDb::k2010);
  EXPECT_EQ(input.handleSeed(), 0x1234u);
  for (int i = 0; i < objects; ++i) {
    ASSERT_TRUE(input.next());
    ASSERT_EQ(input.type(), "LINE");
    // Seven groups were written but six are here, because group 0 is given by type() instead.
    auto& items = input.items();
    ASSERT_EQ(items.size(), 6u);
    ASSERT_EQ(items[0].integer, 0x100 + i);
    ASSERT_EQ(std::string(items[1].text, items[1].length), "AcDbLine");
    ASSERT_EQ(items[2].real[1], -i / 3.0);
    ASSERT_EQ(items[2].real[2], i % 2 ? 7.5 : 0);
    // Group 11 was written with two coordinates, and that count must survive.
    ASSERT_EQ(items[3].length, 2u);
    ASSERT_EQ(items[4].integer, -i);
    ASSERT_EQ(fromUtf8({items[5].text, items[5].length}), L"Höhe\n你");
  }
  EXPECT_FALSE(input.next());
  EXPECT_FALSE(input.isBroken());
}

TEST(PackedFormat, TakesLittleForWhatRepeats) {
  PackedOutput out(OdDb::k2018, {});
  for (int i = 0; i < 1000; ++i) {
    out.word(0, "TEXT");
    out.text(1, OdString(1000, L'x'));
  }
  const std::string file = out.finish(1);
  EXPECT_LT(file.size(), 100000u);
  PackedInput input(file);
  for (int i = 0; i < 1000; ++i) {
    ASSERT_TRUE(input.next());
    ASSERT_EQ(input.items()[0].length, 1000u);
  }
  EXPECT_FALSE(input.next() || input.isBroken());
}

TEST(PackedFormat, DamageIsNoticed) {
  const std::string file = sampleDrawing(100);
  const auto isWhole = [](const std::string& data) {
    PackedInput input(data);
    while (input.next()) {
    }
    return !input.isBroken();
  };
  ASSERT_TRUE(isWhole(file));
  // Cuts at every seventh length, starting with an empty file.
  for (size_t length = 0; length < file.size(); length += 7) EXPECT_FALSE(isWhole(file.substr(0, length))) << length;
  std::string flipped = file;
  // One changed bit is enough to be noticed.
  flipped[file.size() / 2] ^= 4;
  EXPECT_FALSE(isWhole(flipped));
}

// As files have them that were saved where no threads could be had.
TEST(PackedFormat, AnEmptyBlockIsNotTheEnd) {
  constexpr int objects = 5000;
  std::string file = sampleDrawing(objects);
  // The first block follows 24 bytes and the 3 of the thumbnail. The packed size is read at offset
  // 4 of its 12-byte head, so the zeros go in exactly behind the block, as a head with nothing
  // after it.
  constexpr size_t firstBlock = 24 + 3, head = 12;
  uint32_t packed;
  std::memcpy(&packed, file.data() + firstBlock + 4, sizeof packed);
  file.insert(firstBlock + head + packed, head, '\0');
  PackedInput input(file);
  int count = 0;
  while (input.next()) ++count;
  EXPECT_EQ(count, objects);
  // All objects are still read, yet the file counts as broken.
  EXPECT_TRUE(input.isBroken());
}

// A name with blanks around it would end a text file that it goes into.
TEST(PackedFormat, NamesObjectsAsOtherFormsDo) {
  PackedOutput out(OdDb::k2018, {});
  out.word(0, "EOF  ");
  const std::string file = out.finish(1);
  PackedInput input(file);
  ASSERT_TRUE(input.next());
  EXPECT_EQ(input.type(), "EOF");
}
