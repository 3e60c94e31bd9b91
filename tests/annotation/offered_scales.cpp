#include <gtest/gtest.h>

#include "annotation/annotative.h"
#include "annotation/unit_scales.h"
#include "database/database.h"

// In a drawing in centimetres on metric paper 1:10 shows it as large as "1:100 cm".
TEST(OfferedScales, LeavesOutOnlyWhatRepeatsOneAndNobodyUses) {
  OdDbDatabase drawing;
  drawing.setInsunits(OdDb::kUnitsCentimeters);
  auto* scales = drawing.objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION);
  const auto isOffered = [&](const wchar_t* name) {
    const auto offered = offeredScales(drawing, false);
    return std::ranges::any_of(offered, [&](const auto& scale) { return scale.getName() == name; });
  };
  scales->addContext({L"1:10", 1, 10});
  scales->addContext({L"1:30", 1, 30});    // nothing else is as large
  scales->addContext({L"Survey", 1, 10});  // somebody made it
  EXPECT_TRUE(isOffered(L"1:100 cm") && isOffered(L"1:30") && isOffered(L"Survey"));
  EXPECT_FALSE(isOffered(L"1:10"));
  const auto typed = takeScale(drawing, L"1:10");
  ASSERT_TRUE(typed);
  drawing.setCannoscale(typed.get());
  EXPECT_TRUE(isOffered(L"1:10"));
}

// The scale list of a drawing in inches has the usual names already, for paper in inches.
TEST(OfferedScales, TellsScalesOfTheSameNameApart) {
  OdDbDatabase drawing;
  drawing.setInsunits(OdDb::kUnitsFeet);
  auto* scales = drawing.objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION);
  scales->addContext({L"1/4\" = 1'-0\"", 0.25, 12});
  const auto nameOf = [&](double factor) {
    for (const auto& scale : offeredScales(drawing, false))
      if (isScale(scale, factor)) return scale.getName();
    return OdString();
  };
  EXPECT_EQ(nameOf(6.35), L"1/4\" = 1'-0\" ft");
  EXPECT_EQ(nameOf(304.8 / 24), L"1/2\" = 1'-0\"");
}
