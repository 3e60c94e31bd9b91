#include "annotation/named_dimensions.h"

#include "annotation/dimension.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/layout.h"
#include "graphics/text_layout.h"

static OdString nameOf(const OdDbDimension& dimension) {
  OdString contents;
  dimension.formatMeasurement(contents, dimension.measurement(), dimension.dimensionText());
  const OdString text = plainText(contents);
  const auto space = open<OdDbBlockTableRecord>(dimension.blockId());
  const bool isElsewhere = space && space->isLayout() && dimension.blockId() != dimension.database()->currentSpaceId();
  const auto layout = open<OdDbLayout>(isElsewhere ? space->getLayoutId() : OdDbObjectId());
  return layout ? formatText(L"%s (%s)", text, layout->getLayoutName()) : text;
}

OdString whatTheyRead(const OdDbObjectIdArray& dimensions) {
  constexpr int most = 5;
  OdString names;
  int count = 0;
  for (OdDbObjectId id : dimensions) {
    const auto dimension = open<OdDbDimension>(id);
    if (!dimension) continue;
    names += count ? L", " : L"";
    if (++count > most) {
      names += L"…";
      break;
    }
    names += nameOf(*dimension);
  }
  return count ? formatText(Text{0, L" They read: %s."}, names) : OdString();
}

void tellNoLongerFollow(const OdDbObjectIdArray& dimensions) {
  if (dimensions.isEmpty()) return;
  kvutPrintf(Text{0, L"\nDimensions that no longer follow what was replaced: %d."}, dimensions.length());
  kvutPrintf(L"%s", whatTheyRead(dimensions));
}
