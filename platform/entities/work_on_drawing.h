// Steps that look at a drawing, done while the user goes on working. They end when it is closed.
#pragma once
#include <chrono>

#include "core/steps.h"
#include "database/reactors.h"

class WorkOnDrawing final : OdDbDatabaseReactor {
 public:
  WorkOnDrawing(OdDbDatabase* drawing, Steps steps);
  ~WorkOnDrawing() override;

  bool goOn(double milliseconds);  // false: it is finished, or the drawing has been closed
  void finish();                   // unless Esc ends it
  // For steps that can stop anywhere: when the part at hand is over.
  using Clock = std::chrono::steady_clock;
  static Clock::time_point sliceEnd();
  static Clock::time_point after(double milliseconds);

 private:
  void goodbye(const OdDbDatabase*) override { steps_ = {}, drawing_ = nullptr; }

  OdDbDatabase* drawing_;
  Steps steps_;
};
