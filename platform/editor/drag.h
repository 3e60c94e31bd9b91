// Implementation of KvEdJig::drag: processes input events and calls the jig's sampler.
#pragma once
#include <functional>

#include "editor/jig.h"
#include "editor/point_prompt.h"
#include "editor/session.h"

class Drag {
 public:
  enum class Wanted { kPoint, kDistance, kAngle, kText };
  // Result of one acquire call for the current event.
  struct Value {
    int status = KvEdJig::kNoChange;
    OdGePoint3d point;  // UCS
    OdGePoint3d base;   // UCS; origin for distances and angles
    double number = 0;
    bool typedNumber = false;
    OdString text;
  };

  Drag(KvEdJig& jig, std::function<int()> sample, bool preview);
  ~Drag();

  static inline uint64_t changes = 1;  // incremented whenever the dragged object changes, in any drag

  int run();
  Value acquire(Wanted wanted, const OdGePoint3d* baseWcs);
  bool isMouseMoved() const { return isMouseMoved_; }

 private:
  enum class Event { kMove, kPick, kText, kKeyword, kEnter, kEscape };

  int sample(Event event);
  int finish(Event event);
  std::optional<Event> eventOf(Answer& answer, OdString& shown);
  PointRules rules() const;
  Value refuse(Value value, const wchar_t* reason);
  void storeResult(int status);

  KvEdJig& jig_;
  std::function<int()> sample_;
  bool preview_;
  Drag* outer_;
  EditorSession& session_;
  std::function<const OdDbEntity*()> outerPreview_;
  RubberBand band_;

  Event event_ = Event::kMove;
  OdGePoint3d point_;  // UCS
  OdString text_;
  int keyword_ = -1;
  bool isMouseMoved_ = false;

  // Set by the last sample:
  Wanted wanted_ = Wanted::kPoint;
  std::optional<UcsPoint> base_;
  std::optional<double> given_;  // distance or angle by the cursor
  bool acquired_ = false;
  const wchar_t* refused_ = nullptr;  // why the answer was rejected
};
