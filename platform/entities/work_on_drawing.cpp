#include "entities/work_on_drawing.h"

#include "core/long_work.h"
#include "core/scoped_value.h"
#include "database/database.h"

WorkOnDrawing::WorkOnDrawing(OdDbDatabase* drawing, ResumableTask steps) : drawing_(drawing), steps_(std::move(steps)) {
  if (drawing_) drawing_->addReactor(this);
}
WorkOnDrawing::~WorkOnDrawing() {
  if (drawing_) drawing_->removeReactor(this);
}

static WorkOnDrawing::Clock::time_point end = WorkOnDrawing::Clock::time_point::max();
WorkOnDrawing::Clock::time_point WorkOnDrawing::sliceEnd() { return end; }
WorkOnDrawing::Clock::time_point WorkOnDrawing::after(double milliseconds) {
  return Clock::now() +
         std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double, std::milli>(milliseconds));
}

bool WorkOnDrawing::goOn(double milliseconds) {
  const ScopedValue slice(end, after(milliseconds));
  bool goesOn = true;
  while ((goesOn = steps_.next()) && Clock::now() < end) {
  }
  return goesOn;
}

void WorkOnDrawing::finish() {
  constexpr double slice = 100;
  for (LongWork work; goOn(slice) && !work.isEnded();) {
  }
}
