// Asks for the circle that defines a cone, cylinder, sphere or torus: by its centre, by two or three points, or by two
// objects that it touches.
#pragma once
#include "core/translation.h"
#include "drag/size_drag.h"
#include "prompts/tangent_radius_circle.h"

struct BaseCircle {
  OdGePoint3d center;  // world coordinates
  double radius = 0;
  OdGeVector3d normal = ucsNormalVector();
  OdGePoint3d shown;        // the last picked point on the circle; the centre if the radius was typed
  bool isTilted = false;    // three points define its plane
  bool isByRadius = false;  // the user entered the radius
};

// The texts of a command, in the order of its questions.
struct CircleTexts {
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
  OdString options;  // includes "3P 2P Ttr"
  TangentCircleFor tangents;
};

// Returns RTKWORD if the user enters another option of the command. `offered` is the default radius; `show` creates the
// preview for a circle.
using ShowCircle = std::function<std::unique_ptr<OdDbEntity>(const BaseCircle&)>;
HostStatus askBaseCircle(const CircleTexts& words, double offered, const ShowCircle& show, BaseCircle& base);
