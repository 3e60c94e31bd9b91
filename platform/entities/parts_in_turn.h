// What consists of many others can be drawn bit by bit, while the user goes on working: a block of a whole plan, all
// that is dragged. It draws them in a loop that may begin and end anywhere:
//
//   PartsInTurn parts(draw);
//   for (size_t i = parts.first(); i < count && parts.goesOnTo(i); ++i) draw->geometry().draw(part(i));
#pragma once
#include <chrono>
#include <vector>

#include "database/id.h"
#include "graphics/renderer.h"

// Where a drawing stopped: the next part in each of the loops that it was in, from the outermost inwards.
struct LoopOfParts {
  size_t number = 0, part = 0;  // among the loops of the part around it
  OdDbObjectIdArray ids{};
};
using PlaceInParts = std::vector<LoopOfParts>;

class PartsInTurn {
 public:
  explicit PartsInTurn(const OdGiWorldDraw* draw);
  ~PartsInTurn();
  PartsInTurn(const PartsInTurn&) = delete;

  size_t first() const { return first_; }
  bool areThere() const { return first_ == SIZE_MAX; }  // all of them
  bool goesOnTo(size_t part);
  OdDbObjectIdArray ids;  // for those who have to look for their parts: kept until all are drawn

 private:
  const OdGiWorldDraw* const draw_;
  const bool isGradual_;
  size_t level_ = 0, first_ = 0;
};

class GradualRenderer final : public Renderer {
 public:
  using Clock = std::chrono::steady_clock;
  using Renderer::Renderer;

  // Goes on where it stopped. True: the canvas has all of it, and paints what waits there before what comes next.
  bool drawMore(const OdGiDrawable& drawable, PlaceInParts& place, Clock::time_point end);
  bool regenAbort() const override { return isOver_ || Renderer::regenAbort(); }

 private:
  friend PartsInTurn;
  PlaceInParts from_;  // where it stopped, until it is there again: what comes before has been drawn
  PlaceInParts at_;
  std::vector<size_t> loops_;  // begun in the part at hand of each level
  Clock::time_point end_;
  int looks_ = 0;
  bool isOver_ = false;
};
