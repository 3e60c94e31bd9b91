// Frames around the letters that FIND has found, over the drawing.
#pragma once
#include "entities/entity.h"
#include "text/text_finder.h"

class FoundFrames {
 public:
  FoundFrames() = default;
  FoundFrames(const FoundFrames&) = delete;
  ~FoundFrames() { clear(); }
  void show(const FindResult& result);
  void clear();
  const OdGeExtents3d& place() const { return place_; }  // not valid where nothing is framed

 private:
  std::unique_ptr<OdDbEntity> shown_;
  OdGeExtents3d place_;
};
