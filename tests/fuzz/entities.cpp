// What a damaged drawing holds is drawn, measured, snapped to, exploded, moved and copied.
#include "database/block_record.h"
#include "database/database.h"
#include "database/files/drawing_reader.h"
#include "database/files/dxf_format.h"
#include "database/id_mapping.h"
#include "entities/entity.h"
#include "entities/line.h"
#include "entities/picture.h"
#include "graphics/view.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  DxfInput input({reinterpret_cast<const char*>(data), size});
  if (!input.isDxf()) return -1;
  OdDbDatabase drawing(false, true);
  // A drawing that cannot be read still returns 0, so the fuzzer may keep it and change it
  // further.
  if (readDrawing(drawing, input).result) return 0;
  const OdDbObjectId space = drawing.getModelSpaceId();
  OdGsView view;
  view.setView({0, 0, 1}, {0, 0, 0}, {0, 1, 0}, 100, 100);
  drawPicture(view, space, 64, 64);

  // The ids are gathered first, as the copying at the end needs the same list.
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(space)->newIterator()) ids.append(id);
  const OdDbLine line({-100, -50, 0}, {100, 70, 0});
  for (OdDbObjectId id : ids) {
    const auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
    // Not every id has to open as an entity.
    if (!entity) continue;
    OdGeExtents3d box;
    entity->getGeomExtents(box);
    OdGePoint3dArray points;
    entity->getGripPoints(points);
    for (int mode : {1, 2, 3, 4, 5, 7, 8, 9, 10}) {
      // Results are ignored here and below: an entity may refuse a request, it only must not
      // crash.
      entity->getOsnapPoints(OdDb::OsnapMode(mode), 0, {1, 2, 0}, {3, 4, 0}, {}, points);
    }
    entity->intersectWith(&line, OdDb::kOnBothOperands, points);
    OdDbEntityArray pieces;
    entity->explode(pieces);
    std::unique_ptr<OdDbEntity> copy;
    // Unequal factors also ask for copies that the entity's own class may be unable to hold, such
    // as a squeezed circle.
    entity->getTransformedCopy(OdGeMatrix3d::scaling(OdGeScale3d(1, 2, 3)), copy);
    // Turning comes last because it changes the entity itself; the copies made after the loop are
    // taken from the turned ones.
    entity->transformBy(OdGeMatrix3d::rotation(1, {0, 0, 1}));
  }
  OdDbIdMapping mapping;
  drawing.deepCloneObjects(ids, space, mapping);
  return 0;
}
