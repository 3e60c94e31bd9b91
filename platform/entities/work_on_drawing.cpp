#include "entities/work_on_drawing.h"

#include "core/held.h"
#include "core/long_work.h"
#include "database/database.h"

WorkOnDrawing::WorkOnDrawing(OdDbDatabase* drawing, Steps steps) : drawing_(drawing), steps_(std::move(steps)) {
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
  const Held slice(end, after(milliseconds));
  constexpr int some = 4;  // between two looks at the clock
  bool goesOn = true;
  for (int count = 1; (goesOn = steps_.next()); ++count)
    if (count % some == 0 && Clock::now() >= end) break;
  return goesOn;
}

void WorkOnDrawing::finish() {
  constexpr double slice = 100;
  for (LongWork work; goOn(slice) && !work.isEnded();) {
  }
}
