/*
 * Draws nested loops in time slices by recording the loop and part reached at each nesting level.
 * drawMore() publishes itself in `drawing`, where each ResumableLoop finds it and adds its entry
 * to at_. When time is up, continuesAt() returns false and the destructors leave their entries in
 * at_ for the next call.
 */
#include "entities/resumable_loop.h"

static GradualRenderer* drawing = nullptr;

ResumableLoop::ResumableLoop(const OdGiWorldDraw* draw)
    : draw_(draw), isGradual_(drawing && draw == drawing && !drawing->isOver_) {
  if (!isGradual_) return;
  DrawingPosition &at = drawing->at_, &from = drawing->from_;
  level_ = at.size();
  const size_t number = drawing->loops_[level_]++;
  if (!from.empty()) {
    // Loops completed before the stop get SIZE_MAX and draw nothing: with a stored number of 2,
    // loops 0 and 1 are passed over and loop 2 starts at its stored part.
    const bool isIt = number == from[level_].number;
    first_ = isIt ? from[level_].part : SIZE_MAX;
    if (isIt) ids = std::move(from[level_].ids);
    if (isIt && level_ + 1 == from.size()) from.clear();
  }
  at.push_back({number, first_});
  drawing->loops_.push_back(0);
}

ResumableLoop::~ResumableLoop() {
  if (!isGradual_) return;
  if (drawing->isOver_) {
    drawing->at_[level_].ids = std::move(ids);
    return;
  }
  drawing->at_.pop_back();
  drawing->loops_.pop_back();
}

bool ResumableLoop::continuesAt(size_t part) {
  if (draw_->regenAbort()) return false;
  if (!isGradual_) return true;
  drawing->at_[level_].part = part;
  drawing->loops_[level_ + 1] = 0;
  // Accepted without looking at the clock, so that a slice gets past the part where the previous
  // one stopped.
  if (part == first_) return true;
  drawing->from_.clear();
  constexpr int some = 4;  // check the clock only every few parts
  if (++drawing->looks_ % some == 0 && GradualRenderer::Clock::now() >= drawing->end_) drawing->isOver_ = true;
  return !drawing->isOver_;
}

bool GradualRenderer::drawMore(const OdGiDrawable& drawable, DrawingPosition& place, Clock::time_point end) {
  if (!canvas_.paintUntil(end)) return false;
  const struct Turn {  // RAII: restores the outer renderer even if drawing an object throws
    GradualRenderer* const outer = ::drawing;
    ~Turn() { ::drawing = outer; }
  } turn;
  ::drawing = this;
  from_ = std::exchange(place, {});
  at_ = {};
  loops_ = {0};
  end_ = end;
  draw(&drawable);
  if (isOver_) place = std::move(at_);
  from_.clear();
  return !std::exchange(isOver_, false);
}
