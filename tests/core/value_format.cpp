#include "core/value_format.h"

#include <gtest/gtest.h>

#include "core/variables.h"

TEST(ValueFormat, ShowsNumbers) {
  const std::tuple<const wchar_t*, double, const wchar_t*> cases[] = {
      {L"%lu2%pr2%ps[,%]", 12.5, L"12.50%"},
      {L"%lu2%pr1%th44", 1234567.26, L"1,234,567.3"},
      {L"%lu2%pr2%ds44%th46", -1234.5, L"-1.234,50"},
      {L"%lu2%pr2%ps[$,]%nn1", -3, L"($3.00)"},
      {L"%lu4%pr4", 15.5, L"1'-3 1/2\""},
      {L"%lu2%pr3%ct8[0.001]%zs8", 1500, L"1.5"},
      {L"%lu2%pr2%ds[\\]]", 1.5, L"1]50"},
      {L"%lu2%pr2%th48", 1250, L"1250.00"},  // and not 10250
      {L"", 1.5, L"1.500000"},
  };
  for (const auto& [format, value, text] : cases)
    EXPECT_EQ(ValueFormat(format).text(value), text) << utf8(OdString(format));
  EXPECT_EQ(ValueFormat(L"%th44").text(int64_t(1234567)), L"1,234,567");
  EXPECT_EQ(ValueFormat(L"%lu2%pr1%pt5%ls59").text(OdGePoint3d(1, 2, 3)), L"1.0; 3.0");
  EXPECT_EQ(ValueFormat(L"%au0%pr1").angleText(OdaPI / 4), L"45.0");
}

TEST(ValueFormat, ReadsWhatItWrites) {
  for (const wchar_t* format :
       {L"%lu2%pr2%ls59%ct8[0.001]%ds44%ps[$,%]%th46%pt5%zs12%nn1", L"%pr2%tc3%au5", L"yyyy-MM-dd", L"%lu2%th[\\,\\']"})
    EXPECT_EQ(ValueFormat(format).format(), format);
  ValueFormat(L"%ps[");  // cut off, and still no harm
  ValueFormat(L"%lu%ct8[x]%ds[\\");
}

TEST(ValueFormat, ShowsDates) {
  const OdDbDate moment{2460311 + 14.5 / 24};  // 1 January 2024, half past two in the afternoon
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {{L"M/d/yyyy", L"1/1/2024"},
                                                             {L"dddd, MMMM dd, yyyy", L"Monday, January 01, 2024"},
                                                             {L"yyyy-MM-dd HH:mm", L"2024-01-01 14:30"},
                                                             {L"d MMM yy 'at' h tt", L"1 Jan 24 at 2 PM"},
                                                             {L"%X", L"2:30:00 PM"}};
  for (const auto& [pattern, text] : cases) EXPECT_EQ(ValueFormat(pattern).dateText(moment), text);
}
