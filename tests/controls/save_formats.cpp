/*
 * Saves a new drawing in each format that is offered, so that a format which saving would refuse
 * is noticed here.
 */
#include "controls/save_formats.h"

#include <gtest/gtest.h>

#include "database/database.h"
#include "editor/document.h"

TEST(SaveFormats, AreThoseThatDrawingsCanHave) {
  kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test");
  OdDbDatabase* drawing = curDatabase();
  for (const SaveFormat& format : saveFormats()) {
    // The file is removed after each save, so the next format can use the same name.
    const std::string path = testing::TempDir() + (format.isDxf ? "format.dxf" : "format.dwg");
    EXPECT_EQ(drawing->saveAs(fromUtf8(path), false, format.version), eOk) << utf8(format.description);
    std::remove(path.c_str());
  }
  kvDocManagerPtr()->close(kvDocManagerPtr()->curDocument());
}
