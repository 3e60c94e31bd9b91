#include "database/files/foreign_drawing.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/path.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/files/own_copy.h"

// The reader's package takes long for lines and the like, so they are written from its memory. A new release of it may
// keep them elsewhere: then everything still comes, but slowly.
TEST(ForeignDrawing, LinesComeFromMemory) {
  const std::string folder = std::filesystem::temp_directory_path(), path = folder + "/line.dwg";
  std::ofstream(folder + "/line.dxf")
      << "0\nSECTION\n2\nENTITIES\n0\nLINE\n8\n0\n10\n1\n20\n2\n11\n3\n21\n4\n0\nENDSEC\n0\nEOF\n";
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.dxfIn(fromUtf8(folder + "/line.dxf")), eOk);
  ASSERT_EQ(drawing.saveAs(fromUtf8(path), false, OdDb::kShared), eOk);
  std::string file;
  ASSERT_TRUE(readFile(fromUtf8(path), file));
  std::filesystem::resize_file(path, sizeWithoutOwnCopy(file));

  const auto read = readForeignDrawing(fromUtf8(path), file);
  EXPECT_TRUE(read->problem.empty()) << utf8(read->problem);
  const std::string ofPackage = "\r\n  0\r\nLINE\r\n", ours = "\n0\r\nLINE\r\n";
  EXPECT_EQ(read->dxf.find(ofPackage), read->dxf.npos);
  EXPECT_NE(read->dxf.find(ours), read->dxf.npos);
}
