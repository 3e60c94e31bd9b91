// Reads points at a prompt: typed coordinates, or picks with object snaps and ortho.
#pragma once
#include "core/scoped_value.h"
#include "editor/point_tracking.h"
#include "editor/prompt.h"

enum class PointAnswer {
  kPoint,
  kAskAgain,  // an incomplete answer, such as the name of an object snap, or a rejected one
  kNoPoint,   // other text
};

PointAnswer readPoint(Prompt& prompt, const PointRules& rules, OdGePoint3d& point);
PointRules rulesOf(const Prompt& prompt, const OdGePoint3d* base);
// The same for drags. `next` gets the text of the next prompt.
PointAnswer readPoint(EditorSession& session, const Answer& answer, const PointRules& rules, const OdString& prompt,
                      OdString& next, OdGePoint3d& point);

// Shows a rubber band from the base to the cursor for the lifetime of the object. The rules are re-evaluated on each
// move.
class RubberBand {
 public:
  enum Shape { kLine, kWindow, kBox };  // kWindow: aligned with the screen; kBox: aligned with the UCS axes
  RubberBand(EditorSession& session, const PointRules& rules, Shape shape = kLine);
  RubberBand(EditorSession& session, std::function<PointRules()> rules, std::function<OdGePoint3dArray()> band);
  RubberBand(const RubberBand&) = delete;

 private:
  PointQuestion question_;
  const ScopedValue<std::function<OdGePoint3dArray()>> band_;
  const ScopedValue<PointQuestion*> asked_;
};

// Notifies the KvEdInputContextReactors of the document. Pass the typed text unless it gave a point.
void notifyInputEnded(EditorSession& session, HostStatus status, const OdGePoint3d& ucsPoint, const OdString& typed);
