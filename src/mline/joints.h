// The joints of MLEDIT: crosses, tees and corners. Both arguments may be the same multiline at two positions.
#pragma once
#include "mline/edited_multiline.h"

enum class Joint { kClosedCross, kOpenCross, kMergedCross, kClosedTee, kOpenTee, kMergedTee, kCorner };

// A multiline and the point where it was picked.
struct Joined {
  EditedMultiline& line;
  OdGePoint3d pick;
};

enum class JointFault { kNone, kDontMeet, kMeetsWrongly, kIsClosed, kPickedTooNear };
// If this returns a fault, neither multiline should be stored.
JointFault join(Joint joint, const Joined& first, const Joined& second);
