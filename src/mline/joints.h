// What MLEDIT does where multilines meet: crosses, tees and corners. Both may be the same line, met in two places.
#pragma once
#include "mline/edited_multiline.h"

enum class Joint { kClosedCross, kOpenCross, kMergedCross, kClosedTee, kOpenTee, kMergedTee, kCorner };

// One of the two multilines, and where it was picked.
struct Joined {
  EditedMultiline& line;
  OdGePoint3d pick;
};

enum class JointFault { kNone, kDontMeet, kMeetsWrongly, kIsClosed, kPickedTooNear };
// After a fault neither line should be stored.
JointFault join(Joint joint, const Joined& first, const Joined& second);
