/*
 * Writes the same conversion report twice, for the user and for a package, and checks that the
 * second names the drawing by its place in the package.
 */
#include <gtest/gtest.h>

#include "convert/conversion.h"

TEST(ConversionReport, InAPackageNamesNoFolderOfTheUser) {
  PackageFiles files;
  PackageFile& plan = *files.roots.emplace_back(std::make_unique<PackageFile>());
  plan.kind = PackageFile::kDrawing, plan.path = L"C:\\home\\offers\\plan.dwg", plan.nameInPackage = L"site\\plan.dwg";
  ConversionResult result;
  // The output path also contains "home", so the last check covers it as well as the path of the
  // drawing.
  result.output = L"C:\\home\\sent.zip", result.isReplaced = true, result.notSaved = {&plan};
  const std::string shown = reportText(conversionReport(files, {}, result)),
                    sent = reportText(conversionReport(files, {}, result, true));
  EXPECT_NE(shown.find("/home/offers/plan.dwg"), std::string::npos);
  EXPECT_NE(sent.find("site/plan.dwg"), std::string::npos);
  EXPECT_EQ(sent.find("home"), std::string::npos) << sent;
}
