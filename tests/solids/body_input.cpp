// Bodies as files from 2013 on hold them.
#include <gtest/gtest.h>

#include "solids/body_output.h"

TEST(BodyInput, NumbersOfTransformationsMayStandInOneText) {
  const auto number = [](int32_t value) { return std::string(reinterpret_cast<const char*>(&value), sizeof value); };
  const std::string moved = "1 0 0 0 1 0 0 0 1 1200 -50.5 400 1 no_rotate no_reflect no_shear ";
  // The version and three more numbers follow the opening text as raw 32-bit values.
  std::string data = "ASM BinaryFile4" + number(21800) + number(0) + number(0) + number(0);
  for (int i = 0; i < 6; ++i) data += std::string("\x07\x01x", 3);
  // Lengths precede the texts: 9 for "transform", 15 for the end mark. That mark is a literal of
  // its own, as its E would otherwise count as a hexadecimal digit of \x0F.
  data += "\x0D\x09transform\x12" + number(int32_t(moved.size())) + moved + "\x11\x0D\x0F" + "End-of-ASM-data";
  int version = 0;
  std::vector<std::vector<std::string>> records;
  ASSERT_TRUE(readBodyRecords(data, version, records));
  ASSERT_EQ(records.size(), 1u);
  // The name and the 9 + 3 + 1 + 3 words of the text.
  ASSERT_EQ(records[0].size(), 17u);
  EXPECT_EQ(records[0][11], "-50.5");
}
