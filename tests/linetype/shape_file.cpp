#include "linetype/shape_file.h"

// A straight way of ten units at a resolution of 128: scaled up, moved in steps that fit a byte, and scaled down again.
TEST(ShapeFile, PenMovementsFitIntoBytes) {
  const ShapeCode code = encodeShape({{{0, 0}, {10, 0}}}, 128);
  OdString text;
  for (const OdString& item : code.items) text += (text.empty() ? L"" : L",") + item;
  EXPECT_EQ(text,
            L"4,125,4,80,3,250,3,4,3,128,002,9,(0,0),001,9,(127,0),(1,0),(0,0),002,9,(-127,0),(-1,0),(0,0),001,4,128,4,4,"
            L"4,250,3,80,3,125");
  EXPECT_EQ(code.bytes, 41);
}

TEST(ShapeFile, FactorsAreSmallerThan254) {
  EXPECT_TRUE(factorsOf(257).empty());
  for (const int64_t value : {1LL, 253LL, 254LL, 10000LL, 1LL << 40}) {
    int64_t product = 1;
    for (int factor : factorsOf(value)) {
      EXPECT_LT(factor, 254);
      product *= factor;
    }
    EXPECT_EQ(product, value);
  }
}
