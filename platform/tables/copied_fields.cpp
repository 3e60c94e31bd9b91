#include "tables/copied_fields.h"

#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "tables/table.h"
#include "tables/text_fields.h"

static OdDbObjectIdArray withAttributes(const OdDbObjectIdArray& ids) {
  OdDbObjectIdArray all;
  for (OdDbObjectId id : ids) {
    all.append(id);
    const auto reference = open<OdDbBlockReference>(id);
    if (!reference) continue;
    for (const OdDbAttribute* attribute : reference->attributes()) all.append(attribute->objectId());
  }
  return all;
}

FieldsOfCopied::FieldsOfCopied(const OdDbObjectIdArray& originals) : originals_(withAttributes(originals)) {
  if (!originals.isEmpty()) drawing_.set(originals.first().database()->getModelSpaceId());
  for (size_t i = 0; i < originals_.size(); ++i) {
    const auto add = [&](int row, int column, const FieldText& field) {
      const auto isCopied = [&](OdDbObjectId measured) { return originals_.contains(measured); };
      if (!std::ranges::all_of(field.objects, isCopied)) places_.push_back({i, row, column, field});
    };
    const auto entity = open<OdDbEntity>(originals_[i]);
    const auto* table = castTo<OdDbTable>(entity.get());
    if (!table && entity) add(0, 0, textField(*entity));
    for (int row = 0; table && row < table->numRows(); ++row)
      for (int column = 0; column < table->numColumns(); ++column)
        for (const TableContent& content : table->contents(row, column)) add(row, column, content.field);
  }
}

void FieldsOfCopied::restore(const OdDbObjectIdArray& ids) const {
  const OdDbObjectIdArray copies = withAttributes(ids);
  const bool isSameDrawing =
      !copies.isEmpty() && drawing_.get() && copies.first().database() == drawing_.get().database();
  if (!isSameDrawing || copies.size() != originals_.size()) return;
  for (auto [object, row, column, field] : places_) {
    for (OdDbObjectId& measured : field.objects)
      if (const auto at = std::ranges::find(originals_, measured); at != originals_.end())
        measured = copies[size_t(at - originals_.begin())];
    const auto entity = open<OdDbEntity>(copies[object], OdDb::kForWrite, kOpenOnLockedLayer);
    if (!entity || std::ranges::any_of(field.objects, &OdDbObjectId::isErased)) continue;  // keeps the last result
    auto* table = castTo<OdDbTable>(entity.get());
    if (table)
      table->setField(row, column, field);
    else
      setTextField(*entity, field);
  }
}
