// A finished table, put into the drawing where the user wants it.
#pragma once
#include "drag/following_drag.h"
#include "drag/preview_entity.h"
#include "tables/table.h"

// It follows the cursor until a point is given. Null: the user gave up, and the table is gone.
OdDbObjectId dragTableOnce(std::unique_ptr<OdDbTable> table);

// A free table would be drawn anew at each step, which takes long with thousands of cells: these are drawn once.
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
