/*
 * Exports a red line from (0,0,0) to (10,0,0) through kvdbWmfOut, reads the written file back and
 * plays its records to see what would be drawn.
 */
#include "services/metafile_output.h"

#include "../editor/command_line.h"
#include "core/path.h"
#include "entities/line.h"
#include "graphics/metafile.h"

namespace {

TEST_F(CommandLine, ObjectsBecomeAMetafile) {
  OdDbLine line({0, 0, 0}, {10, 0, 0});
  line.setColorIndex(1);
  for (const wchar_t* name : {L"\\a.wmf", L"\\a.emf"}) {
    const OdString path = folderOf(makeTemporaryFile(L"wmf")) + name;
    ASSERT_TRUE(kvdbWmfOut(path, {&line}));
    std::string bytes;
    ASSERT_TRUE(readFile(path, bytes));
    // The fourth character of the name picks the reader: 'w' in "\a.wmf" means the placeable
    // format, 'e' in "\a.emf" the enhanced one.
    const auto file = name[3] == L'w' ? Metafile::readPlaceable(bytes) : Metafile::readEnhanced(bytes);
    ASSERT_TRUE(file);
    MetafileState state;
    int lines = 0;
    for (const MetafileRecord& record : file->records()) {
      state.play(record);
      for (const auto& points : record.figures()) {
        ++lines;
        EXPECT_EQ(state.pen.color, RGB(255, 0, 0));
        // Colour index 1 must arrive as pure red, in one level stroke from left to right.
        EXPECT_TRUE(points.size() == 2 && points[0].y == points[1].y && points[0].x < points[1].x);
      }
    }
    EXPECT_EQ(lines, 1);
  }
  EXPECT_FALSE(kvdbWmfOut(L"C:\\no such folder\\a.wmf", {&line}));
}

}  // namespace
