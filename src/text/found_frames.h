// Draws frames around the text that FIND shows.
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
  const OdGeExtents3d& place() const { return place_; }  // invalid if nothing is framed

 private:
  std::unique_ptr<OdDbEntity> shown_;
  OdGeExtents3d place_;
};
