#include "block/user_arrowheads.h"

#include "annotation/dimension.h"
#include "annotation/leader.h"
#include "annotation/multileader.h"

static void useAtEnd(OdDbObjectId block, OdDbDimension& dimension, DimensionEnd end) {
  const bool isFirst = end == DimensionEnd::kFirst;
  const OdDbObjectId other = !dimension.dimsah() ? dimension.dimblk()
                             : isFirst           ? dimension.dimblk2()
                                                 : dimension.dimblk1();
  dimension.setDimsah(true);
  dimension.setDimblk1(isFirst ? block : other);
  dimension.setDimblk2(isFirst ? other : block);
}

void useAsArrowhead(OdDbObjectId block, const OdDbObjectIdArray& objects, DimensionEnd end) {
  for (OdDbObjectId id : objects) {
    if (const auto dimension = open<OdDbDimension>(id, OdDb::kForWrite)) useAtEnd(block, *dimension, end);
    if (const auto leader = open<OdDbLeader>(id, OdDb::kForWrite)) leader->setDimldrblk(block);
    if (const auto multileader = open<OdDbMLeader>(id, OdDb::kForWrite)) {
      MLeaderLook look = multileader->look();
      look.arrow = block;
      multileader->setLook(look);
    }
  }
}
