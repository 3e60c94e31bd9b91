// Objects that are dragged as one. While they only move, their picture is drawn once and moves along.
#pragma once
#include <cstdint>
#include <optional>

#include "geometry/point.h"

class DraggedSet {
 public:
  virtual ~DraggedSet() = default;
  virtual std::optional<OdGeVector3d> way() const = 0;  // from where they lay; none: they turn or grow as well
  uint64_t content() const { return content_; }         // another number: other objects

 protected:
  void contentChanges() {
    static uint64_t last = 0;
    content_ = ++last;
  }

 private:
  uint64_t content_ = 0;
};
