#include "blocks/minsert_block.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/plane_image.h"

ODRX_DEFINE(OdDbMInsertBlock, OdDbBlockReference, L"INSERT")

OdResult OdDbMInsertBlock::setNumRows(int rows) {
  if (rows < 1 || rows > 32767) return eInvalidInput;
  return change(rows_, rows);
}

OdResult OdDbMInsertBlock::setNumColumns(int columns) {
  if (columns < 1 || columns > 32767) return eInvalidInput;
  return change(columns_, columns);
}

OdResult OdDbMInsertBlock::setRowSpacing(double spacing) { return change(rowSpacing_, spacing); }

OdResult OdDbMInsertBlock::setColumnSpacing(double spacing) { return change(columnSpacing_, spacing); }

BlockPlaces OdDbMInsertBlock::instances() const {
  const OdGeVector3d along = ecsDirection(rotation(), normal()), up = normal().crossProduct(along);
  return BlockPlaces(blockTransform(), {up * rowSpacing_, rows_}, {along * columnSpacing_, columns_});
}

OdResult OdDbMInsertBlock::subExplode(OdDbEntityArray& pieces) const {
  constexpr int64_t most = 1000000;
  OdDbEntityArray one;
  if (OdResult result = OdDbBlockReference::subExplode(one)) return result;
  if (int64_t(one.size()) * rows_ * columns_ > most) return eOutOfMemory;
  const BlockPlaces places = instances();
  for (size_t i = 0; i < places.size(); ++i) {
    const OdGeMatrix3d shift = OdGeMatrix3d::translation(places.shift(i));
    for (const auto& piece : one) {
      std::unique_ptr<OdDbEntity> copy;
      if (!piece->getTransformedCopy(shift, copy)) pieces.append(std::move(copy));
    }
  }
  return eOk;
}

// Spacings are along the reference's axes, so their signs change when it is mirrored.
OdResult OdDbMInsertBlock::subTransformBy(const OdGeMatrix3d& matrix) {
  const OdGeVector3d oldAlong = ecsDirection(rotation(), normal());
  const OdGeVector3d column = matrix * (oldAlong * columnSpacing_);
  const OdGeVector3d row = matrix * (normal().crossProduct(oldAlong) * rowSpacing_);
  if (OdResult result = OdDbBlockReference::subTransformBy(matrix)) return result;
  const OdGeVector3d along = ecsDirection(rotation(), normal());
  columnSpacing_ = column.dotProduct(along);
  rowSpacing_ = row.dotProduct(normal().crossProduct(along));
  return eOk;
}

void OdDbMInsertBlock::describe(Facts& facts) const {
  OdDbBlockReference::describe(facts);
  facts.append({L"number of columns", formatText(L"%d", columns_)});
  facts.append({L"column spacing", kvdbRToS(columnSpacing_)});
  facts.append({L"number of rows", formatText(L"%d", rows_)});
  facts.append({L"row spacing", kvdbRToS(rowSpacing_)});
}

void OdDbMInsertBlock::wrOwnFields(OdDbDxfFiler& filer) const {
  filer.wrInt16(70, int16_t(columns_));
  filer.wrInt16(71, int16_t(rows_));
  filer.wrDouble(44, columnSpacing_);
  filer.wrDouble(45, rowSpacing_);
}

void OdDbMInsertBlock::rdOwnField(OdDbDxfFiler& filer, int group) {
  switch (group) {
    case 70:
      columns_ = std::clamp(filer.rdInt16(), 1, 32767);
      break;
    case 71:
      rows_ = std::clamp(filer.rdInt16(), 1, 32767);
      break;
    case 44:
      columnSpacing_ = filer.rdDouble();
      break;
    case 45:
      rowSpacing_ = filer.rdDouble();
      break;
  }
}
