// A file may name one field in thousands of cells: it belongs to one of them.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "database/database.h"
#include "database/filer.h"
#include "database/objects_of_class.h"
#include "tables/table.h"

// The file holds a table of 200 rows and one column, in which every cell points to the field F1.
// The code of that field has 20000 characters, so a copy for each cell would come to four million.
TEST(OneField, BelongsToOneCell) {
  const std::string value = "90\n4\n1\nab\n94\n0\n300\n\n302\nab\n304\nACVALUE_END\n", code(20000, 'x');
  std::string text =
      "0\nSECTION\n2\nENTITIES\n0\nACAD_TABLE\n5\n10\n100\nAcDbEntity\n8\n0\n100\nAcDbBlockReference\n2\n*T1\n"
      "10\n0\n20\n0\n30\n0\n100\nAcDbTable\n11\n1\n21\n0\n31\n0\n90\n22\n91\n200\n92\n1\n93\n0\n94\n0\n95\n0\n96\n0\n";
  for (int row = 0; row < 200; ++row) text += "141\n9\n";
  text += "142\n40\n";
  for (int row = 0; row < 200; ++row)
    text += "171\n1\n172\n0\n175\n1\n176\n1\n91\n0\n178\n0\n145\n0\n344\nF1\n92\n0\n301\nCELL_VALUE\n93\n2\n" + value;
  text += "0\nENDSEC\n0\nSECTION\n2\nOBJECTS\n0\nFIELD\n5\nF1\n330\n10\n100\nAcDbField\n1\n_text\n2\n" + code +
          "%<\\_FldIdx 0>%\n90\n1\n360\nF2\n97\n0\n91\n63\n92\n0\n0\nFIELD\n5\nF2\n330\nF1\n100\nAcDbField\n1\nAcVar\n"
          "2\n\\AcVar Author\n90\n0\n97\n0\n91\n63\n92\n0\n0\nENDSEC\n0\nEOF\n";
  const std::string folder = std::filesystem::temp_directory_path();
  std::ofstream(folder + "/a.dxf", std::ios::binary) << text;
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.dxfIn(fromUtf8(folder + "/a.dxf")), eOk);
  const auto table = open<OdDbTable>(objectsOfClass(drawing, OdDbTable::desc()).at(0));
  int fields = 0;
  for (int row = 0; row < 200; ++row) {
    EXPECT_EQ(table->textString(row, 0), L"ab");
    // Adds 1 for a cell that holds the field and 0 for another. All 200 show the stored "ab", but
    // just one may still be a field; the others keep their text without it.
    fields += table->contents(row, 0).at(0).type == TableContent::kField;
  }
  EXPECT_EQ(fields, 1);
}
