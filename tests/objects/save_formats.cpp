/*
 * Saves a new drawing in every listed format and reads the version back from the file, which must
 * be the one asked for.
 */
#include "objects/save_formats.h"

#include <gtest/gtest.h>

#include "database/files/drawing_files.h"
#include "editor/document.h"

TEST(SaveFormats, AreThoseThatDrawingsCanHave) {
  // curDatabase() belongs to the current document, so one is opened here and closed at the end.
  kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test");
  OdDbDatabase* drawing = curDatabase();
  for (const SaveFormat& format : saveFormats) {
    const std::string path = testing::TempDir() + (format.isDxf ? "format.dxf" : "format.dwg");
    const auto name = fromUtf8(path);
    const OdResult result =
        format.isDxf ? drawing->dxfOut(name, 16, format.version) : drawing->saveAs(name, false, format.version);
    EXPECT_EQ(result, eOk) << format.version;
    EXPECT_EQ(format.isDxf ? versionOfDxf(name) : versionOfDwg(name), format.version);
    std::remove(path.c_str());
  }
  kvDocManagerPtr()->close(kvDocManagerPtr()->curDocument());
}
