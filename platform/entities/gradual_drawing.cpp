/*
 * Draws a drawable bit by bit within a time limit: each call runs through the drawing from the
 * start and skips what precedes the place where the last call stopped. PartOfIt counts its way
 * through the nested drawables, and next_ carries that place from one call to the next.
 */
#include "entities/gradual_drawing.h"

#include <chrono>

#include "database/database.h"
#include "entities/drawing_context.h"
#include "graphics/renderer.h"

namespace {

using Clock = std::chrono::steady_clock;

// Leaves out what was drawn before, and what there is no time for.
class PartOfIt final : public Renderer {
 public:
  PartOfIt(Canvas& canvas, const OdGsView& view, const PictureOptions& options, const OdGiContext& context,
           std::vector<size_t>& next, Clock::time_point end)
      : Renderer(canvas, view, options, &context), next_(next), first_(next), end_(end) {}

  void draw(const OdGiDrawable* drawable) override {
    const size_t depth = path().size();
    if (depth == 0) return Renderer::draw(drawable);
    if (isOver_) return;
    // at_ holds one index per nesting level, and a new level starts at 0. If first_ is {2, 1},
    // then {0} and {1} are skipped, {2} is entered because it leads to the goal, {2, 0} is skipped
    // and {2, 1} is drawn.
    const bool isFirst = at_.size() < depth;
    at_.resize(depth);
    at_.back() += !isFirst;
    const bool holdsNext = at_.size() < first_.size() && std::ranges::equal(at_, std::span(first_).first(depth));
    if (at_ < first_ && !holdsNext) return;
    // The clock counts only after something has been drawn, so that even a limit of 0 ms brings
    // progress.
    if (isAnyDrawn_ && Clock::now() >= end_) return next_ = at_, void(isOver_ = true);
    Renderer::draw(drawable);
    isAnyDrawn_ = true;
  }
  bool regenAbort() const override { return isOver_ || Renderer::regenAbort(); }
  bool isOver() const { return isOver_; }

 private:
  std::vector<size_t>& next_;
  const std::vector<size_t> first_;
  std::vector<size_t> at_;
  const Clock::time_point end_;
  bool isAnyDrawn_ = false, isOver_ = false;
};

}  // namespace

bool GradualDrawing::drawMore(Pixels& picture, const OdGsView& view, const OdGiDrawable& drawable,
                              double milliseconds) {
  OdGsView sized = view;
  sized.setSize(picture.width, picture.height);
  OdGiContextForDbDatabase context(workingDatabase(), view.viewportId());
  context.isOnDark = true;
  PictureOptions options;
  options.pixelsPerMillimetre *= picture.scale, options.thinnestLine = picture.scale;
  options.lightensDark = true;
  Canvas canvas(picture);
  const auto end = Clock::now() +
                   std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double, std::milli>(milliseconds));
  PartOfIt renderer(canvas, sized, options, context, next_, end);
  renderer.draw(&drawable);
  canvas.finish();
  return !renderer.isOver();
}
