// Objects that are dragged as one: a picture of them follows the hand as they are moved, turned and scaled.
#pragma once
#include <cstdint>

#include "geometry/matrix.h"

class OdGiDrawable;
class OdGiWorldDraw;

class DraggedSet {
 public:
  virtual ~DraggedSet() = default;
  virtual OdGeMatrix3d placed() const = 0;  // from where they lay
  virtual void drawWhereTheyLay(OdGiWorldDraw* draw) const = 0;
  virtual const OdGiDrawable* beside() const { return nullptr; }  // what doesn't keep its shape
  uint64_t content() const { return content_; }                   // another number: other objects

 protected:
  void contentChanges() {
    static uint64_t last = 0;
    content_ = ++last;
  }

 private:
  uint64_t content_ = 0;
};
