// Whoever draws faces that hide what lies behind them is an OdGiWorldDraw and this. Bodies ask for it: as wires they
// have edges only.
#pragma once
#include <functional>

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
  // Of a block within others that shows no larger than a few pixels one part stands for all. False: draw it as it is.
  virtual bool drawSpeck(const std::function<OdGeExtents3d()>& /*box*/, const std::function<void()>& /*parts*/) {
    return false;
  }

 protected:
  ~FaceDisplay() = default;
};
