// How a prompt takes points: typed, or picked with snaps and ortho.
#pragma once
#include "core/held.h"
#include "editor/aim.h"
#include "editor/prompt.h"

enum class PointAnswer {
  kPoint,
  kAskAgain,  // part of an answer, like the name of an object snap; or refused with a message
  kNoPoint,   // some other text
};

PointAnswer readPoint(Prompt& prompt, const PointRules& rules, OdGePoint3d& point);
PointRules rulesOf(const Prompt& prompt, const OdGePoint3d* base);
// The same for an answer to a drag. `next` is what the next question shows.
PointAnswer readPoint(EditorSession& session, const Answer& answer, const PointRules& rules, const OdString& prompt,
                      OdString& next, OdGePoint3d& point);

// Shows the way from the base to the cursor until the end of the scope. The rules are asked anew each time.
class RubberBand {
 public:
  enum Shape { kLine, kWindow, kBox };  // along the screen, along the axes of the UCS
  RubberBand(EditorSession& session, const PointRules& rules, Shape shape = kLine);
  RubberBand(EditorSession& session, std::function<PointRules()> rules, std::function<OdGePoint3dArray()> band);
  RubberBand(const RubberBand&) = delete;

 private:
  PointQuestion question_;
  const Held<std::function<OdGePoint3dArray()>> band_;
  const Held<PointQuestion*> asked_;
};

// Tells whoever watches the prompts of a document how one ended. A text counts as typed unless it gave a point.
void tellInputEnded(EditorSession& session, HostStatus status, const OdGePoint3d& ucsPoint, const OdString& typed);
