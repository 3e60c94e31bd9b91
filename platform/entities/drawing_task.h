// Runs a coroutine that works on a drawing in time slices, while the user continues to work. Stops when the drawing is
// closed.
#pragma once
#include <chrono>

#include "core/resumable_task.h"
#include "database/reactors.h"

class DrawingTask final : OdDbDatabaseReactor {
 public:
  DrawingTask(OdDbDatabase* drawing, ResumableTask steps);
  ~DrawingTask() override;

  bool runSlice(double milliseconds);  // runs one time slice; false if done, or if the drawing has been closed
  void finish();                       // runs to the end, unless the user presses Esc
  // For coroutines that can pause anywhere: when the current time slice ends.
  using Clock = std::chrono::steady_clock;
  static Clock::time_point sliceEnd();
  static Clock::time_point after(double milliseconds);

 private:
  void goodbye(const OdDbDatabase*) override {
    steps_ = {};
    drawing_ = nullptr;
  }

  OdDbDatabase* drawing_;
  ResumableTask steps_;
};
