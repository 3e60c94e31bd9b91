#include "database/block_record.h"
#include "database/database.h"
#include "tables/table.h"

TEST(Tables, FindTheirCellsAndGrowWithTheirTexts) {
  OdDbDatabase drawing;
  auto table = std::make_unique<OdDbTable>();
  ASSERT_EQ(table->setGrid({10, 10, 10}, {50, 50}), eOk);
  ASSERT_EQ(table->mergeCells(0, 0, 0, 1), eOk);
  EXPECT_EQ(table->mergeCells(0, 0, 3, 0), eInvalidInput);
  ASSERT_EQ(table->makeBlock(drawing), eOk);
  table->setPosition({100, 100, 0});
  table->setRotation(OdaPI / 2);  // rows lead to the right

  int row, column;
  ASSERT_TRUE(table->cellAt({125, 170, 0}, row, column));
  EXPECT_EQ(std::pair(row, column), std::pair(2, 1));
  ASSERT_TRUE(table->cellAt({105, 170, 0}, row, column));
  EXPECT_EQ(std::pair(row, column), std::pair(0, 0));  // merged
  EXPECT_FALSE(table->cellAt({125, 99, 0}, row, column));
  EXPECT_FALSE(table->cellAt({125, 170, 5}, row, column));
  EXPECT_EQ(table->setTextString(3, 0, L"outside"), eInvalidInput);

  const OdString longText(900, L'x');
  ASSERT_EQ(table->setTextString(2, 1, longText), eOk);
  EXPECT_EQ(table->textString(2, 1), longText);
  EXPECT_EQ(table->textString(1, 1), L"");
  ASSERT_EQ(table->setTextString(2, 0, L"one\\Ptwo\\Pthree"), eOk);
  EXPECT_GT(table->rowHeight(2), 15);
  EXPECT_EQ(table->rowHeight(1), 10);
}
