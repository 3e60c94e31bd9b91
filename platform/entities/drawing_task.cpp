#include "entities/drawing_task.h"

#include "core/long_work.h"
#include "core/scoped_value.h"
#include "database/database.h"

DrawingTask::DrawingTask(OdDbDatabase* drawing, ResumableTask steps) : drawing_(drawing), steps_(std::move(steps)) {
  if (drawing_) drawing_->addReactor(this);
}
DrawingTask::~DrawingTask() {
  if (drawing_) drawing_->removeReactor(this);
}

static DrawingTask::Clock::time_point end = DrawingTask::Clock::time_point::max();
DrawingTask::Clock::time_point DrawingTask::sliceEnd() { return end; }
DrawingTask::Clock::time_point DrawingTask::after(double milliseconds) {
  return Clock::now() +
         std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double, std::milli>(milliseconds));
}

bool DrawingTask::runSlice(double milliseconds) {
  const ScopedValue slice(end, after(milliseconds));
  bool goesOn = true;
  while ((goesOn = steps_.next()) && Clock::now() < end) {
  }
  return goesOn;
}

void DrawingTask::finish() {
  constexpr double slice = 100;
  for (LongWork work; runSlice(slice) && !work.isCancelled();) {
  }
}
