// Whose edges the lines of a drawn view are. The viewport keeps it, so that dimensions go on with the same edges of the
// same solids when the view is drawn again.
#pragma once
#include <vector>

#include "database/id.h"
#include "solids/modeller.h"

struct DrawnEdges {
  struct Solid {
    OdDbObjectId id;
    std::vector<OdGePoint2d> corners;  // and centres, from left to right
    std::vector<OdGePoint3d> inSpace;  // in the world, where it is seen at an angle
  };
  struct Line {
    OdDbObjectId id;
    OdGePoint2d start, end;
    std::vector<size_t> solids;  // several where they touch
  };
  struct Covered {
    OdDbObjectId association;
    int point;
    std::vector<size_t> solids;
  };
  OdGeVector3d towardViewer;
  std::vector<Solid> solids;
  std::vector<Line> lines;
  std::vector<Covered> covered;  // what dimensions measure though the line there is that of a nearer solid

  explicit DrawnEdges(const OdGeVector3d& towardViewer) : towardViewer(towardViewer.normal()) {}
  OdGePoint2d seen(const OdGePoint3d& point) const;
  void addSolid(OdDbObjectId id, const BodyShape& shape);
  void addLine(OdDbObjectId id, std::vector<size_t> solids);
};

// Without lines when the view was drawn before this was kept.
DrawnEdges drawnEdgesOf(OdDbObjectId viewport);
void keepDrawnEdges(OdDbObjectId viewport, const DrawnEdges& edges);

// Dimensions and leaders on the lines that were there go on with those that are there now. The associations of those
// that can't, because a solid or its edge is gone or may be one of several, are returned as they were.
OdDbObjectIdArray leadDimensionsOn(const DrawnEdges& before, DrawnEdges& now);
