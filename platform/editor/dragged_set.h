// Interface of a group of dragged objects that can be drawn once and then moved, rotated and scaled as a bitmap.
#pragma once
#include <cstdint>

#include "geometry/matrix.h"

class OdGiDrawable;
class OdGiWorldDraw;

class DraggedSet {
 public:
  virtual ~DraggedSet() = default;
  virtual OdGeMatrix3d placed() const = 0;  // transform from the original position
  virtual void drawAtOriginalPosition(OdGiWorldDraw* draw) const = 0;
  virtual const OdGiDrawable* beside() const { return nullptr; }  // objects that change their shape; drawn separately
  uint64_t content() const { return content_; }                   // changes whenever the set contains other objects

 protected:
  void contentChanges() {
    static uint64_t last = 0;
    content_ = ++last;
  }

 private:
  uint64_t content_ = 0;
};
