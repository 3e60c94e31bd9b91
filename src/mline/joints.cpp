#include "mline/joints.h"

namespace {

constexpr int kAxis = EditedMultiline::kAxis;

// The intersection of both axes.
struct Meeting {
  EditedMultiline &first, &second;
  Place here, there;

  std::optional<Crossing> crossing(int element, int otherElement) const {
    return first.crossing(element, here, second, otherElement, there);
  }
};

struct Cut {
  EditedMultiline* line;
  int element;
  Place from, to;
};
using Cuts = std::vector<Cut>;

JointFault apply(const Cuts& cuts) {
  for (const Cut& cut : cuts) cut.line->cut(cut.element, cut.from, cut.to);
  return JointFault::kNone;
}

// Cuts an element of the first line between two elements of the second. Returns false if they don't intersect.
bool openBetween(const Meeting& at, int element, int one, int other, Cuts& cuts) {
  const auto from = at.crossing(element, one), to = at.crossing(element, other);
  if (from && to) cuts.push_back({&at.first, element, from->here, to->here});
  return from && to;
}

Meeting reversed(const Meeting& at) { return {at.second, at.first, at.there, at.here}; }

// ---- Crosses

JointFault cross(const Meeting& at, bool opensBoth) {
  const int last = at.first.elements() - 1, otherLast = at.second.elements() - 1;
  Cuts cuts;
  for (int element = 0; element <= last; ++element) {
    if (!openBetween(at, element, 0, otherLast, cuts)) return JointFault::kMeetsWrongly;
  }
  if (opensBoth && (!openBetween(reversed(at), 0, 0, last, cuts) ||
                    (otherLast && !openBetween(reversed(at), otherLast, 0, last, cuts)))) {
    return JointFault::kMeetsWrongly;
  }
  return apply(cuts);
}

// Joins pairs of elements from the outside inwards. Inner elements without a partner pass through.
JointFault mergedCross(const Meeting& at) {
  const int last = at.first.elements() - 1, otherLast = at.second.elements() - 1;
  Cuts cuts;
  for (int i = 0; i < last - i && i <= otherLast - i; ++i) {
    const int inner = otherLast - i;
    if (!openBetween(at, i, i, inner, cuts) || !openBetween(at, last - i, i, inner, cuts) ||
        !openBetween(reversed(at), i, i, last - i, cuts) ||
        (inner != i && !openBetween(reversed(at), inner, i, last - i, cuts))) {
      return JointFault::kMeetsWrongly;
    }
  }
  return apply(cuts);
}

// ---- Tees and corners

// The outer element of the second line that the remaining part of the first line reaches first.
int facingElement(const Meeting& at, bool keepAfter) {
  const int last = at.second.elements() - 1;
  const auto one = at.crossing(kAxis, 0), other = at.crossing(kAxis, last);
  if (!one || !other) return 0;
  const double away = at.first.distanceAlong(kAxis, one->here) - at.first.distanceAlong(kAxis, other->here);
  return (away > 0) == keepAfter ? 0 : last;
}

bool keepsAfter(const EditedMultiline& line, const Place& meeting, const OdGePoint3d& pick) {
  return line.distanceAlong(kAxis, line.nearest(kAxis, pick)) > line.distanceAlong(kAxis, meeting);
}

JointFault tee(Joint joint, Meeting at, const OdGePoint3d& pick) {
  const bool keepAfter = keepsAfter(at.first, at.here, pick), isSame = &at.first == &at.second;
  // A line that is joined to itself must keep the part that contains the joint.
  if (isSame && keepAfter != (at.here.segment < at.there.segment)) return JointFault::kMeetsWrongly;
  const std::optional<int> gone = at.first.endAxisAt(at.here, keepAfter);
  if (!gone) return JointFault::kMeetsWrongly;
  if (isSame) at.there.segment -= *gone;
  at.here = at.first.axisEnd(!keepAfter);

  const int last = at.first.elements() - 1, otherLast = at.second.elements() - 1;
  const int step = facingElement(at, keepAfter) == 0 ? 1 : -1;
  int facing = step > 0 ? 0 : otherLast;
  const int innermost = step > 0 ? (otherLast + 1) / 2 : otherLast / 2;
  Cuts cuts;
  for (int i = 0; i <= last - i; ++i) {
    const auto one = at.crossing(i, facing), other = at.crossing(last - i, facing);
    if (one) at.first.endAt(i, one->here, keepAfter);
    if (!one) at.first.endAtAxis(i, keepAfter);
    if (i < last - i && other) at.first.endAt(last - i, other->here, keepAfter);
    if (i < last - i && !other) at.first.endAtAxis(last - i, keepAfter);
    if (joint == Joint::kClosedTee || !one || !other || i == last - i) continue;
    if (joint == Joint::kOpenTee && i > 0) continue;
    if (joint == Joint::kMergedTee && facing == innermost) continue;
    cuts.push_back({&at.second, facing, one->there, other->there});
    if (joint == Joint::kMergedTee) facing += step;
  }
  return apply(cuts);
}

// For each of `count` elements, from the inside of the corner outwards, the element of the other line at which it ends.
// Middle elements without a partner end at the one that closes the corner outside them.
std::vector<int> partners(int count, int others) {
  std::vector<int> partner(size_t(count), others / 2);
  for (int i = 0; i <= (std::min(count, others) - 1) / 2; ++i) {
    partner[size_t(i)] = i;
    partner[size_t(count - 1 - i)] = others - 1 - i;
  }
  return partner;
}

JointFault corner(Meeting at, const OdGePoint3d& pick, const OdGePoint3d& otherPick) {
  const bool isSame = &at.first == &at.second;
  bool keepAfter = keepsAfter(at.first, at.here, pick), otherAfter = keepsAfter(at.second, at.there, otherPick);
  if (isSame) {
    // Keep the part between the two positions.
    if (keepAfter == otherAfter || keepAfter != (at.here.segment < at.there.segment)) return JointFault::kMeetsWrongly;
    const std::optional<int> gone = at.first.endAxisAt(keepAfter ? at.there : at.here, false);
    if (!gone || !at.first.endAxisAt(keepAfter ? at.here : at.there, true)) return JointFault::kMeetsWrongly;
  } else if (!at.first.endAxisAt(at.here, keepAfter) || !at.second.endAxisAt(at.there, otherAfter)) {
    return JointFault::kMeetsWrongly;
  }
  at.here = at.first.axisEnd(!keepAfter);
  at.there = at.second.axisEnd(!otherAfter);

  const int count = at.first.elements(), others = at.second.elements();
  const bool fromLast = facingElement(reversed(at), otherAfter) != 0, otherFromLast = facingElement(at, keepAfter) != 0;
  struct End {
    EditedMultiline* line;
    int element;
    std::optional<Place> place;
    bool keepAfter;
  };
  std::vector<End> ends;
  const auto element = [](int fromInside, int count, bool fromLast) {
    return fromLast ? count - 1 - fromInside : fromInside;
  };
  const std::vector<int> here = partners(count, others), there = partners(others, count);
  for (int i = 0; i < count; ++i) {
    const int its = element(i, count, fromLast);
    const auto meets = at.crossing(its, element(here[size_t(i)], others, otherFromLast));
    ends.push_back({&at.first, its, meets ? std::optional(meets->here) : std::nullopt, keepAfter});
  }
  for (int i = 0; i < others; ++i) {
    const int its = element(i, others, otherFromLast);
    const auto meets = at.crossing(element(there[size_t(i)], count, fromLast), its);
    ends.push_back({&at.second, its, meets ? std::optional(meets->there) : std::nullopt, otherAfter});
  }
  for (const End& end : ends) {
    if (end.place) {
      end.line->endAt(end.element, *end.place, end.keepAfter);
    } else {
      end.line->endAtAxis(end.element, end.keepAfter);
    }
  }
  return JointFault::kNone;
}

}  // namespace

JointFault join(Joint joint, const Joined& first, const Joined& second) {
  EditedMultiline &line = first.line, &other = second.line;
  const bool isSame = &line == &other, isTee = joint >= Joint::kClosedTee && joint <= Joint::kMergedTee;
  const Place here = line.nearest(kAxis, first.pick), there = other.nearest(kAxis, second.pick);
  if (isSame && std::abs(here.segment - there.segment) < 2) return JointFault::kPickedTooNear;
  if ((isTee || joint == Joint::kCorner) && line.isClosed()) return JointFault::kIsClosed;
  if (joint == Joint::kCorner && other.isClosed()) return JointFault::kIsClosed;
  const auto crossing = line.crossing(kAxis, here, other, kAxis, there, !isTee);
  if (!crossing) return JointFault::kDontMeet;
  const Meeting at{line, other, crossing->here, crossing->there};
  if (joint == Joint::kMergedCross) return mergedCross(at);
  if (joint == Joint::kCorner) return corner(at, first.pick, second.pick);
  return isTee ? tee(joint, at, first.pick) : cross(at, joint == Joint::kOpenCross);
}
