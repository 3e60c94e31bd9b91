#include "core/units.h"

#include <gtest/gtest.h>

#include "core/variables.h"
#include "database/database.h"
#include "geometry/point.h"

static std::string shown(const OdString& text) { return utf8(text); }

TEST(Distances, AreShownInEveryUnit) {
  struct {
    double value;
    int unit, precision, dimzin;
    bool asTyped;
    const char* text;
  } const cases[] = {
      {15.5, kScientific, 2, 0, false, "1.55E+01"},
      {15.5, kDecimal, 2, 0, false, "15.50"},
      {15.5, kEngineering, 2, 0, false, "1'-3.50\""},
      {15.5, kEngineering, 2, 0, true, "1'3.50\""},
      {15.5, kArchitectural, 1, 0, false, "1'-3 1/2\""},
      {15.5, kArchitectural, 1, 0, true, "1'3-1/2\""},
      {15.5, kFractional, 1, 0, false, "15 1/2"},
      {15.5, kFractional, 1, 0, true, "15-1/2"},
      // zero suppression
      {6.5, kArchitectural, 1, 0, false, "6 1/2\""},
      {12, kArchitectural, 1, 0, false, "1'"},
      {6.5, kArchitectural, 1, 1, false, "0'-6 1/2\""},
      {12, kArchitectural, 1, 1, false, "1'-0\""},
      {6.5, kArchitectural, 1, 2, false, "0'-6 1/2\""},
      {12, kEngineering, 2, 2, false, "1'"},
      {6.5, kArchitectural, 1, 3, false, "6 1/2\""},
      {12, kArchitectural, 1, 3, false, "1'-0\""},
      {0, kArchitectural, 4, 0, false, "0\""},
      {0.5, kDecimal, 2, 4, false, ".50"},
      {15.5, kDecimal, 4, 8, false, "15.5"},
      {15, kDecimal, 4, 8, false, "15"},
      {-0.5, kDecimal, 4, 12, false, "-.5"},
      // rounding carries upward, ties go away from zero, and zero has no sign
      {11.9999, kArchitectural, 4, 0, false, "1'"},
      {11.999, kEngineering, 2, 0, false, "1'"},
      {9.999, kScientific, 2, 0, false, "1.00E+01"},
      {1234567, kScientific, 3, 0, false, "1.235E+06"},
      {0.00125, kScientific, 1, 0, false, "1.3E-03"},
      {2.675, kDecimal, 2, 0, false, "2.68"},
      {200.115 - 200, kDecimal, 2, 0, false, "0.12"},  // equal walls read alike wherever they stand
      {3512345.115 - 3512345, kDecimal, 2, 0, false, "0.12"},
      {-0.125, kDecimal, 2, 0, false, "-0.13"},
      {-0.0001, kDecimal, 2, 0, false, "0.00"},
      {-0.001, kFractional, 3, 0, false, "0"},
      {0.1, kDecimal, 16, 0, false, "0.1000000000000000"},
      {7.99, kFractional, 8, 0, false, "7 253/256"},
  };
  for (const auto& c : cases) {
    const OdString text = distanceText(c.value, {c.unit, c.precision, c.dimzin, c.asTyped});
    EXPECT_EQ(shown(text), c.text);
    double back = 1e9;
    EXPECT_TRUE(distanceFromText(text, back)) << c.text;
    EXPECT_NEAR(back, c.value, std::abs(c.value) * 0.05 + 0.01) << c.text;
  }
}

TEST(Distances, AreReadAsPeopleWriteThem) {
  struct {
    const wchar_t* text;
    double value;
  } const good[] = {{L"1/4", 0.25},     {L"10'6\"", 126}, {L"10'6", 126},   {L"-1'-3 1/2\"", -15.5},
                    {L"1'3-1/2", 15.5}, {L"+.5", 0.5},    {L"1.5e3", 1500}, {L"5\"", 5},
                    {L"2 3/8", 2.375},  {L" 7 ", 7},      {L"1e2'", 1200},  {L"1/2'", 6}};
  for (const auto& c : good) {
    double value = 0;
    EXPECT_TRUE(distanceFromText(c.text, value)) << utf8(c.text);
    EXPECT_NEAR(value, c.value, 1e-12) << utf8(c.text);
  }
  for (const wchar_t* bad :
       {L"", L" ", L"x", L"1x", L"1/0", L"1''", L"1 2", L"--1", L"1..2", L"3-2", L"1/", L"\"", L"'", L"1'234.50"}) {
    double value = 42;
    EXPECT_FALSE(distanceFromText(bad, value)) << utf8(bad);
    EXPECT_EQ(value, 42);
  }
}

TEST(Angles, AreShownAndReadInEveryUnit) {
  struct {
    double degrees;
    int unit, precision;
    bool asTyped;
    const char* text;
  } const cases[] = {
      {45, kDegrees, 4, false, "45.0000"},
      {-90, kDegrees, 0, false, "-90"},
      {45, kDegMinSec, 4, false, "45d0'0\""},
      {45.5, kDegMinSec, 1, false, "45d30'"},
      {45.4, kDegMinSec, 0, false, "45d"},
      {10.5084, kDegMinSec, 6, false, "10d30'30.24\""},
      {29.99999999, kDegMinSec, 2, false, "30d0'"},
      {45, kGrads, 4, false, "50.0000g"},
      {45, kRadians, 4, false, "0.7854r"},
      {45, kSurveyor, 4, false, "N 45d0'0\" E"},
      {45, kSurveyor, 4, true, "N45d0'0\"E"},
      {120, kSurveyor, 0, false, "N 30d W"},
      {200, kSurveyor, 0, false, "S 70d W"},
      {300, kSurveyor, 0, false, "S 30d E"},
      {0, kSurveyor, 4, false, "E"},
      {90, kSurveyor, 4, false, "N"},
      {180, kSurveyor, 4, false, "W"},
      {270, kSurveyor, 4, false, "S"},
  };
  for (const auto& c : cases) {
    const double radians = c.degrees * OdaPI / 180;
    const OdString text = angleText(radians, {c.unit, c.precision, 0, c.asTyped});
    EXPECT_EQ(shown(text), c.text);
    double back = 99;
    EXPECT_TRUE(angleFromText(text, kDegrees, back)) << c.text;  // the suffixes tell the unit
    EXPECT_NEAR(back * 180 / OdaPI, c.degrees, 0.51) << c.text;
  }
  double radians = 7;
  EXPECT_TRUE(angleFromText(L"100", kGrads, radians));
  EXPECT_NEAR(radians, OdaPI2, 1e-12);
  EXPECT_TRUE(angleFromText(L"-720", kDegrees, radians));
  EXPECT_NEAR(radians, -4 * OdaPI, 1e-12);
  for (const wchar_t* bad : {L"", L"a", L"45x", L"N45", L"N 95d E", L"45gr", L"E5", L"1'234.50"}) {
    EXPECT_FALSE(angleFromText(bad, kDegrees, radians)) << utf8(bad);
  }
}

TEST(Angles, StartAtTheBaseDirection) {
  OdDbDatabase drawing;
  setWorkingDatabase(&drawing);
  TemporaryVariable zeros(L"DIMZIN", 0), units(L"AUNITS", 0), decimals(L"AUPREC", 0), base(L"ANGBASE", OdaPI2);
  EXPECT_EQ(shown(kvdbAngToS(OdaPI)), "90");
  EXPECT_EQ(shown(kvdbRawAngToS(OdaPI)), "180");
  EXPECT_EQ(shown(kvdbAngToS(OdaPI2 - 1e-5)), "0");  // not 360
  double angle = 0;
  {
    TemporaryVariable clockwise(L"ANGDIR", 1);
    EXPECT_EQ(shown(kvdbAngToS(0)), "90");
    EXPECT_EQ(kvdbAngToF(L"90", -1, angle), RTNORM);
    EXPECT_NEAR(angle, 0, 1e-12);
  }
  EXPECT_EQ(kvdbAngToF(L"-90", -1, angle), RTNORM);
  EXPECT_NEAR(angle, 0, 1e-12);
  setWorkingDatabase(nullptr);
}

TEST(Units, ConvertByName) {
  double value = 0;
  EXPECT_EQ(kvutCvUnit(2, L"inches", L"MM", value), RTNORM);
  EXPECT_NEAR(value, 50.8, 1e-12);
  EXPECT_EQ(kvutCvUnit(2, L"inches", L"degrees", value), RTERROR);
  EXPECT_EQ(kvutCvUnit(2, L"Undefined", L"inches", value), RTERROR);
  EXPECT_NEAR(kvdbGetUnitsConversion(6, 4), 1000, 1e-9);
  EXPECT_EQ(kvdbGetUnitsConversion(0, 4), 1);
}
