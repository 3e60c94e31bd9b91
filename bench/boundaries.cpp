// Measures boundary detection around a picked point in a large drawing: bench-boundaries [COUNT [block]]
// With "block", the objects are in a block that is inserted once.
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "blocks/block_reference.h"
#include "boundary/picked_loops.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "editor/output.h"
#include "editor/views.h"
#include "entities/circle.h"
#include "entities/line.h"

// Draws rows of rooms, each with four walls, a column and a table of five lines.
static void drawRooms(OdDbBlockTableRecord& block, int objects, int columns) {
  auto line = [&](double x1, double y1, double x2, double y2) {
    block.appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(x1, y1, 0), OdGePoint3d(x2, y2, 0)));
  };
  for (int i = 0; i < objects / 10; ++i) {
    const double x = i % columns * 6.0, y = i / columns * 5.0;
    line(x, y, x + 5, y);
    line(x + 5, y, x + 5, y + 4);
    line(x + 5, y + 4, x, y + 4);
    line(x, y + 4, x, y);
    line(x + 2, y + 2, x + 3, y + 2);
    line(x + 3, y + 2, x + 3, y + 3);
    line(x + 3, y + 3, x + 2, y + 3);
    line(x + 2, y + 3, x + 2, y + 2);
    line(x + 2, y + 2, x + 3, y + 3);
    block.appendOdDbEntity(std::make_unique<OdDbCircle>(OdGePoint3d(x + 1, y + 1, 0), OdGeVector3d::kZAxis, 0.2));
  }
}

int main(int count, char** arguments) {
  const int objects = count > 1 ? std::atoi(arguments[1]) : 100000, columns = std::max(1, int(std::sqrt(objects / 10)));
  KvApDocument* document = kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Drawing");
  showCommandLine([](const OdString&) {});
  OdDbDatabase& drawing = *document->database();
  if (count > 2) {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(L"PLAN");
    const OdDbObjectId plan = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block))->objectId();
    drawRooms(*open<OdDbBlockTableRecord>(plan, OdDb::kForWrite), objects, columns);
    open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
        ->appendOdDbEntity(std::make_unique<OdDbBlockReference>(OdGePoint3d(), plan));
  } else {
    drawRooms(*open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite), objects, columns);
  }
  ViewState view = currentView();
  view.center = {columns * 3.0, columns * 2.5};
  view.height = columns * 5.5;
  view.width = view.height * 4 / 3;
  setCurrentView(view);

  CKvHatchLoopBuilder builder(false);
  OdDbObjectIdArray outlines;
  auto pick = [&](const char* what, double x, double y) {
    auto start = std::chrono::steady_clock::now();
    const HatchPick result = builder.pickHatchPoint({x, y, 0}, OdGeVector3d::kZAxis, outlines, false);
    std::printf("%-22s %9.3f ms  result %d, %d loops\n", what,
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count(),
                int(result), int(builder.derivedLoops().size()));
  };
  const double middle = columns / 2;
  pick("the first pick", middle * 6 + 4, middle * 5 + 1);
  pick("the same again", middle * 6 + 4, middle * 5 + 1.5);
  pick("next door", middle * 6 + 10, middle * 5 + 1);
  pick("far away", 4, 1);
  pick("outside of all", -0.3 * columns, middle * 5);
  pick("outside again", -0.2 * columns, middle * 5);
  {
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    const OdGePoint3d corners[] = {
        {-2, -2, 0}, {columns * 6.0, -2, 0}, {columns * 6.0, columns * 5.1, 0}, {-2, columns * 5.1, 0}};
    for (int i = 0; i < 4; ++i) {
      space->appendOdDbEntity(std::make_unique<OdDbLine>(corners[i], corners[(i + 1) % 4]));
    }
  }
  builder.clear();
  pick("around all rooms", -1, middle * 5);
  builder.clear();
  kvDocManagerPtr()->close(document);
}
