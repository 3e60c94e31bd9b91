// A drawing of 160 by 120 units on the screen, to pick points in.
#pragma once
#include <gtest/gtest.h>

#include "app/command_services.h"
#include "boundary/picked_loops.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "editor/views.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"

// The constructor opens a new drawing and sets the view, a test then draws into the current space
// and picks through the one loop builder, and the destructor empties the builder and closes the
// drawing.
struct Picking : testing::Test {
  const OdGeVector3d up{0, 0, 1};

  Picking() {
    kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test");
    // Height 120 gives width 160, so x runs from -30 to 130 and y from -10 to 110.
    look({50, 50}, 120);
  }
  ~Picking() override {
    // Members are destroyed only after this body, so the builder is emptied here while the drawing
    // is still open.
    builder.clear();
    kvDocManagerPtr()->close(kvDocManagerPtr()->curDocument());
  }

  void look(OdGePoint2d center, double height) {
    ViewState view = currentView();
    view.center = center;
    view.height = height;
    view.width = height * 4 / 3;
    setCurrentView(view);
  }
  template <class T, class... A>
  OdDbObjectId draw(A&&... arguments) {
    return appendEntityToCurrentSpace(std::make_unique<T>(std::forward<A>(arguments)...));
  }
  OdDbObjectId line(double x1, double y1, double x2, double y2) {
    return draw<OdDbLine>(OdGePoint3d(x1, y1, 0), OdGePoint3d(x2, y2, 0));
  }
  OdDbObjectId circle(double x, double y, double r) { return draw<OdDbCircle>(OdGePoint3d(x, y, 0), up, r); }
  OdDbObjectId rectangle(double x, double y, double width, double height) {
    auto made = std::make_unique<OdDbPolyline>();
    // For positive sizes the corners run counterclockwise. The first one is not repeated, since
    // closing the polyline adds the fourth side.
    for (OdGePoint2d p : {OdGePoint2d(x, y), {x + width, y}, {x + width, y + height}, {x, y + height}}) {
      made->addVertexAt(made->numVerts(), p);
    }
    made->setClosed(true);
    return appendEntityToCurrentSpace(std::move(made));
  }
  HatchPick pick(double x, double y) { return builder.pickHatchPoint({x, y, 0}, up, outlines, false); }
  int objectCount() {
    // Counts the model space without its erased entities, while draw() adds to the current space,
    // so the two agree only while the model space is current.
    int count = 0;
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(curDatabase()->getModelSpaceId())->newIterator())
      count += !id.isErased();
    return count;
  }

  CKvHatchLoopBuilder builder{false};
  OdDbObjectIdArray outlines;
};
