// Whoever draws faces that hide what lies behind them is an OdGiWorldDraw and this. Bodies ask for it: as wires they
// have edges only.
#pragma once
#include <functional>

#include "database/id.h"
#include "geometry/point.h"

class KeptFaces;

class FaceDisplay {
 public:
  virtual bool showsFaces() const = 0;
  virtual bool showsEdges() const = 0;
  virtual bool showsIsolines() const { return true; }
  virtual void drawsIsolines(bool) {}  // from now on, or no longer
  // Of a picture nobody asks which curves and faces there were: what was kept of the last one will do.
  virtual bool isPicture() const { return false; }
  virtual void drawKept(const KeptFaces&) {}
  // Not all parts of a block may be needed: of one that shows no larger than a few pixels one stands for all. False:
  // draw it as it is.
  virtual bool drawBlock(OdDbObjectId /*block*/, const std::function<OdGeExtents3d()>& /*box*/,
                         const std::function<void()>& /*parts*/) {
    return false;
  }

 protected:
  ~FaceDisplay() = default;
};
