// Lets the user place a new table in the drawing.
#pragma once
#include "drag/following_drag.h"
#include "drag/preview_entity.h"
#include "tables/table.h"

// Null: cancelled, and the table is deleted.
OdDbObjectId dragTableOnce(std::unique_ptr<OdDbTable> table);

// Draws the cells once and moves the picture: redrawing a large table at each step is slow.
class TableDrag {
 public:
  explicit TableDrag(const OdDbTable& table);
  FollowingDrag& operator*() { return drag_; }
  FollowingDrag* operator->() { return &drag_; }

 private:
  PakEntity cells_;
  OdGePoint3d place_;
  FollowingDrag drag_;
};
