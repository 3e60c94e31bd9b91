#include "blocks/minsert_block.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/plane_image.h"

ODRX_DEFINE(OdDbMInsertBlock, OdDbBlockReference, L"INSERT")

OdResult OdDbMInsertBlock::setNumRows(int rows) {
  if (rows < 1 || rows > 32767) return eInvalidInput;
  return change(rows_, rows), eOk;
}

OdResult OdDbMInsertBlock::setNumColumns(int columns) {
  if (columns < 1 || columns > 32767) return eInvalidInput;
  return change(columns_, columns), eOk;
}

OdResult OdDbMInsertBlock::setRowSpacing(double spacing) { return change(rowSpacing_, spacing), eOk; }

OdResult OdDbMInsertBlock::setColumnSpacing(double spacing) { return change(columnSpacing_, spacing), eOk; }

// Of more than a million no screen shows each: some of them stand for all, from the first to the last.
static constexpr int mostInstances = 1000000, manyInOneDirection = 1000;
bool OdDbMInsertBlock::isImmense() const { return int64_t(rows_) * columns_ > mostInstances; }

std::vector<OdGeMatrix3d> OdDbMInsertBlock::instances() const {
  const OdGeMatrix3d first = blockTransform();
  const OdGeVector3d along = ecsDirection(rotation(), normal()), up = normal().crossProduct(along);
  const int rows = isImmense() ? std::min(rows_, manyInOneDirection) : rows_;
  const int columns = isImmense() ? std::min(columns_, manyInOneDirection) : columns_;
  const auto numberOf = [](int i, int shown, int all) {
    return shown < all ? int64_t(i) * (all - 1) / (shown - 1) : i;
  };
  std::vector<OdGeMatrix3d> all;
  all.reserve(size_t(rows) * columns);
  for (int i = 0; i < rows; ++i) {
    const OdGeVector3d toRow = up * (double(numberOf(i, rows, rows_)) * rowSpacing_);
    for (int k = 0; k < columns; ++k) {
      const OdGeVector3d toColumn = along * (double(numberOf(k, columns, columns_)) * columnSpacing_);
      all.push_back(OdGeMatrix3d::translation(toRow + toColumn) * first);
    }
  }
  return all;
}

std::vector<OdGeMatrix3d> placesOf(const OdDbBlockReference& reference) {
  const auto* many = castTo<OdDbMInsertBlock>(&reference);
  return many ? many->instances() : std::vector{reference.blockTransform()};
}

OdResult OdDbMInsertBlock::subExplode(OdDbEntityArray& pieces) const {
  OdDbEntityArray one;
  if (OdResult result = OdDbBlockReference::subExplode(one)) return result;
  if (int64_t(one.size()) * rows_ * columns_ > mostInstances) return eOutOfMemory;
  const std::vector<OdGeMatrix3d> places = instances();
  for (const OdGeMatrix3d& place : places) {
    const OdGeMatrix3d shift = OdGeMatrix3d::translation(place.origin() - places.front().origin());
    for (const auto& piece : one) {
      std::unique_ptr<OdDbEntity> copy;
      if (!piece->getTransformedCopy(shift, copy)) pieces.append(std::move(copy));
    }
  }
  return eOk;
}

// Spacings follow the axes of the reference; mirrored ones turn their sign.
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
