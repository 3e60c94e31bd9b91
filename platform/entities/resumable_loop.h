// Resumable drawing of objects with many parts (large blocks, dragged selections) in time slices, while the user
// continues to work. The parts must be drawn in a loop that can stop and resume at any index:
//
//   ResumableLoop parts(draw);
//   for (size_t i = parts.first(); i < count && parts.continuesAt(i); ++i) draw->geometry().draw(part(i));
#pragma once
#include <chrono>
#include <vector>

#include "database/id.h"
#include "graphics/renderer.h"

// Where drawing has stopped: the index in each of the nested loops, from the outermost inwards.
struct LoopPosition {
  size_t number = 0, part = 0;  // `number` counts the loops within the same part of the enclosing loop
  OdDbObjectIdArray ids{};
};
using DrawingPosition = std::vector<LoopPosition>;

class ResumableLoop {
 public:
  explicit ResumableLoop(const OdGiWorldDraw* draw);
  ~ResumableLoop();
  ResumableLoop(const ResumableLoop&) = delete;

  size_t first() const { return first_; }
  bool isComplete() const { return first_ == SIZE_MAX; }  // all parts have been drawn
  bool continuesAt(size_t part);
  OdDbObjectIdArray ids;  // for objects that have to search for their parts: cached until all are drawn

 private:
  const OdGiWorldDraw* const draw_;
  const bool isGradual_;
  size_t level_ = 0, first_ = 0;
};

class GradualRenderer final : public Renderer {
 public:
  using Clock = std::chrono::steady_clock;
  using Renderer::Renderer;

  // Continues at `place`. Returns true when the whole drawable is on the canvas; some of it may still be waiting to be
  // painted, which the next call does first.
  bool drawMore(const OdGiDrawable& drawable, DrawingPosition& place, Clock::time_point end);
  bool regenAbort() const override { return isOver_ || Renderer::regenAbort(); }

 private:
  friend ResumableLoop;
  DrawingPosition from_;  // place to resume at; empty once it is reached
  DrawingPosition at_;
  std::vector<size_t> loops_;  // per level: number of loops started in the current part
  Clock::time_point end_;
  int looks_ = 0;
  bool isOver_ = false;
};
