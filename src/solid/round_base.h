// The circle on which a cone stands, that a sphere has or that a torus follows: from its centre, through two or three
// points, or touching two objects.
#pragma once
#include "core/translation.h"
#include "drag/size_drag.h"
#include "prompts/tangent_radius_circle.h"

struct RoundBase {
  OdGePoint3d center;  // WCS
  double radius = 0;
  OdGeVector3d normal = ucsNormalVector();
  OdGePoint3d shown;        // the point on it that was shown last; the centre where the radius was typed
  bool isTilted = false;    // it lies in the plane of three points
  bool isByRadius = false;  // the radius was given, not found
};

// What a command calls its circle, in the order of its questions.
struct RoundWords {
  enum Says {
    kAskCenter,
    kAskRadius,
    kAskDiameter,
    kNoRadius,
    kAskFirstEnd,
    kAskSecondEnd,
    kAskFirst,
    kAskSecond,
    kAskThird,
    kSamePoint,
    kInLine,
    kFirstTangent,
    kSecondTangent
  };
  const Text* says;
  OdString options;  // with "3P 2P Ttr" among them
  TangentCircleFor tangents;
};

// RTKWORD: an option that is the command's own. The radius of the last one is offered; `show` gives the preview of a
// circle.
using ShowRound = std::function<std::unique_ptr<OdDbEntity>(const RoundBase&)>;
HostStatus askRoundBase(const RoundWords& words, double offered, const ShowRound& show, RoundBase& base);
