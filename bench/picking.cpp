// Measures finding, picking and drawing objects in a drawing with many lines: bench-picking [COUNT [block]]
// With "block", the objects are in a block that is inserted once.
#include <cstdlib>

#include "bench/measure.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "entities/hit.h"
#include "entities/line.h"
#include "entities/picture.h"

int main(int count, char** arguments) {
  const int lines = count > 1 ? std::atoi(arguments[1]) : 1000000, columns = int(std::sqrt(double(lines)));
  OdDbDatabase drawing;
  const OdDbObjectId space = drawing.getModelSpaceId();
  OdDbObjectId last, holder = space;
  if (count > 2) {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(L"ALL");
    holder = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block))->objectId();
    auto reference = std::make_unique<OdDbBlockReference>(OdGePoint3d(), holder);
    open<OdDbBlockTableRecord>(space, OdDb::kForWrite)->appendOdDbEntity(std::move(reference));
  }
  measure("append", [&] {
    auto block = open<OdDbBlockTableRecord>(holder, OdDb::kForWrite);
    for (int i = 0; i < lines; ++i) {
      const OdGePoint3d from(i % columns * 3, i / columns * 3, 0);
      auto line = std::make_unique<OdDbLine>(from, from + OdGeVector3d(2, i % 3, 0));
      line->setColorIndex(1 + i % 7);
      last = block->appendOdDbEntity(std::move(line))->objectId();
    }
  });
  OdGsView all, part;
  measure("first question", [&] { all = viewOfAll(space, 1024, 768); });
  part.zoomExtents({0, 0, 0}, {100, 80, 0});
  auto pick = [&] {
    Hit found;
    entityAt(space, part, ViewPrism::aperture(part, {50, 50, 0}, 5), found);
  };
  measure("pick", pick);
  measure("change one", [&] { open<OdDbLine>(last, OdDb::kForWrite)->setEndPoint({50, 50, 0}); });
  measure("pick after it", pick);
  measure("picture of a part", [&] { drawPicture(part, space, 1024, 768); });
  measure("picture of all", [&] { drawPicture(all, space, 1024, 768); });
}
