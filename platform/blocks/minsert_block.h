#pragma once
#include "blocks/block_reference.h"

// A rectangular array of block references, along the rotated ECS axes.
class OdDbMInsertBlock : public OdDbBlockReference {
  ODRX_CLASS(OdDbMInsertBlock, OdDbBlockReference)
 public:
  OdDbMInsertBlock() = default;
  int numRows() const { return rows_; }
  OdResult setNumRows(int rows);  // 1 to 32767
  int numColumns() const { return columns_; }
  OdResult setNumColumns(int columns);
  double rowSpacing() const { return rowSpacing_; }
  OdResult setRowSpacing(double spacing);
  double columnSpacing() const { return columnSpacing_; }
  OdResult setColumnSpacing(double spacing);

  OdResult subExplode(OdDbEntityArray& pieces) const override;  // the contents of all instances
  BlockPlaces instances() const override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  void describe(Facts& facts) const override;
  const wchar_t* subclassMarker() const override { return L"AcDbMInsertBlock"; }
  void wrOwnFields(OdDbDxfFiler& filer) const override;
  void rdOwnField(OdDbDxfFiler& filer, int group) override;

 private:
  int rows_ = 1, columns_ = 1;
  double rowSpacing_ = 0, columnSpacing_ = 0;
};
