// Additional interface of an OdGiWorldDraw that draws faces with hidden surfaces. Bodies look for it; without it they
// only draw their edges.
#pragma once
#include <functional>

#include "database/id.h"
#include "geometry/point.h"

class ShellCache;

class FaceDisplay {
 public:
  virtual bool showsFaces() const = 0;
  virtual bool showsEdges() const = 0;
  virtual bool showsIsolines() const { return true; }
  virtual void drawsIsolines(bool) {}  // called before and after drawing isolines
  virtual void drawsOnFaces(bool) {}   // the same for hatches on faces, whose lines aren't edges
  // True if the result is only a picture, so that curves and faces don't have to be identified. Bodies may then use the
  // cached ShellCache.
  virtual bool isPicture() const { return false; }
  virtual void drawCached(const ShellCache&) {}
  // Lets the renderer simplify a block that is only a few pixels large. Returns false if the block must be drawn
  // normally.
  virtual bool drawBlock(OdDbObjectId /*block*/, const std::function<OdGeExtents3d()>& /*box*/,
                         const std::function<void()>& /*parts*/) {
    return false;
  }

 protected:
  ~FaceDisplay() = default;
};
