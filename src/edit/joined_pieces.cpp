/*
 * Links open polylines end to end into longer chains, which may close. Touching ends are paired
 * first, then ends across a gap if the rules allow it. These joints are accepted by increasing
 * gap, each end being used at most once, and every chain is built by walking its joints both ways
 * from its piece with the lowest index. The steps share the lists of joints and must run in this
 * order, once per Joiner. The results hold modified copies; the pieces passed in don't change.
 */
#include "edit/joined_pieces.h"

#include <numeric>
#include <optional>
#include <tuple>

#include "core/user_break.h"
#include "entities/polyline_shape.h"
#include "fillet/polyline_end.h"
#include "geometry/arc3d.h"
#include "geometry/intersect3d.h"
#include "geometry/tolerances.h"

namespace {

struct End {
  int piece;
  bool atStart;
};

// In the list of joints, a never has a higher piece index than b. Both ends may still belong to
// one piece there; choose() drops those.
struct Joint {
  End a, b;
  double gap;
  std::optional<OdGePoint3d> crossing;  // intersection to which both ends are extended or trimmed
  bool hasSegment = false;
};

OdGePoint2d pointOf(const LoosePiece& piece, bool atStart) {
  return atStart ? piece.shape.vertices.front().point : piece.shape.vertices.back().point;
}

double lengthOf(const OdGiPolyline& shape) {
  double length = 0;
  for (int i = 0; i < segmentCount(shape); ++i) length += segmentOf(shape, i).length();
  return length;
}

class Joiner {
 public:
  Joiner(const std::vector<LoosePiece>& pieces, const JoinRules& rules) : pieces_(pieces), rules_(rules) {}

  std::vector<JoinedPieces> run() {
    findJoints();
    // Esc stops the search early and leaves the joints incomplete, so nothing is joined then.
    if (isEscTyped()) return {};
    choose();
    std::vector<JoinedPieces> joined;
    std::vector<bool> isDone(pieces_.size());
    for (int i = 0; i < int(pieces_.size()); ++i) {
      // Pieces are tried by index, so a chain starts at its lowest one. Pieces without joints are
      // left out.
      if (isDone[size_t(i)] || (next_[0][size_t(i)] < 0 && next_[1][size_t(i)] < 0)) continue;
      joined.push_back(build(i));
      isDone[size_t(i)] = true;
      for (int other : joined.back().others) isDone[size_t(other)] = true;
    }
    return joined;
  }

 private:
  // Finds pairs of ends within the tolerance by a sweep along x. Thousands of ends may coincide; these are joined
  // immediately, in the order of the pieces.
  void findJoints() {
    std::vector<End> ends;
    double longest = 1;
    for (int i = 0; i < int(pieces_.size()); ++i) {
      ends.push_back({i, true});
      ends.push_back({i, false});
      lengths_.push_back(rules_.adds ? lengthOf(pieces_[size_t(i)].shape) : 0);
      longest = std::max(longest, lengths_.back());
    }
    const auto pointAt = [&](const End& end) { return pointOf(pieces_[size_t(end.piece)], end.atStart); };
    // Sorted by x, the possible partners of an end are contiguous, and a search can stop at the
    // first difference in x beyond the tolerance.
    std::sort(ends.begin(), ends.end(), [&](const End& a, const End& b) { return pointAt(a).x < pointAt(b).x; });
    std::vector<OdGePoint2d> at;
    std::vector<size_t> placeOf(ends.size());  // indexes of both ends of each piece, start first
    for (size_t i = 0; i < ends.size(); ++i) {
      at.push_back(pointAt(ends[i]));
      placeOf[size_t(2 * ends[i].piece + !ends[i].atStart)] = i;
    }
    for (size_t i = 0; i < placeOf.size(); i += 2)
      if (placeOf[i] > placeOf[i + 1]) std::swap(placeOf[i], placeOf[i + 1]);
    std::vector<bool> isJoined(ends.size());
    for (const size_t i : placeOf) {
      if (isJoined[i] || isEscTyped()) continue;
      size_t other = i;
      size_t j = i;
      while (j > 0 && at[i].x - at[j - 1].x <= near_) --j;
      for (; j < ends.size() && at[j].x - at[i].x <= near_; ++j) {
        // Takes the later piece with the lowest index; an earlier piece would already have taken
        // this end. With ends of pieces 2, 5 and 7 at one point, 2 takes 5, and 7 stays free.
        const bool isNext = ends[j].piece > ends[i].piece && (other == i || ends[j].piece < ends[other].piece);
        if (isNext && !isJoined[j] && at[i].distanceTo(at[j]) <= near_) other = j;
      }
      if (other == i) continue;
      joints_.push_back({ends[i], ends[other], 0, {}, false});
      isJoined[i] = isJoined[other] = true;
    }
    // An upper bound for what canJoin() accepts. If segments are added, with a fuzz of 0.5 and a
    // longest piece of 20, pairs up to 10 apart are tried, but if the piece with the higher index
    // is only 4 long, the gap may be at most 2.
    const double reach = std::max(near_, rules_.fuzz * (rules_.adds ? longest : 1));
    for (size_t i = 0; i < ends.size() && !isEscTyped(); ++i) {
      for (size_t j = i + 1; !isJoined[i] && j < ends.size() && at[j].x - at[i].x <= reach; ++j) {
        const double gap = at[i].distanceTo(at[j]);
        if (gap > reach || gap <= near_ || isJoined[j]) continue;
        Joint joint{ends[i], ends[j], gap, {}, false};
        if (joint.a.piece > joint.b.piece) std::swap(joint.a, joint.b);
        if (canJoin(joint)) joints_.push_back(joint);
      }
    }
    const auto rank = [](const Joint& joint) { return std::tuple(joint.gap, joint.a.piece, joint.b.piece); };
    std::stable_sort(joints_.begin(), joints_.end(), [&](const Joint& a, const Joint& b) { return rank(a) < rank(b); });
  }

  // Records in the joint how the gap is bridged. An intersection has priority over an added
  // segment, but is sought only within the plain fuzz, not the one scaled by length.
  bool canJoin(Joint& joint) const {
    if (rules_.extends && joint.gap <= rules_.fuzz) {
      joint.crossing = crossingOf(joint);
      if (joint.crossing) return true;
    }
    // The tolerance increases with the length of the polyline.
    joint.hasSegment = rules_.adds && joint.gap <= rules_.fuzz * std::max(1.0, lengths_[size_t(joint.b.piece)]);
    return joint.hasSegment;
  }

  // Both ends must be within the fuzz of the intersection, and the smallest sum of distances wins.
  // With a fuzz of 1, distances of 0.8 and 0.5 beat 0.9 and 0.6, while 1.2 and 0.1 are refused.
  std::optional<OdGePoint3d> crossingOf(const Joint& joint) const {
    const auto lastSegment = [&](const End& end) {
      const OdGiPolyline& shape = pieces_[size_t(end.piece)].shape;
      return segmentOf(shape, end.atStart ? 0 : segmentCount(shape) - 1);
    };
    const PathSegment a = lastSegment(joint.a), b = lastSegment(joint.b);
    const OdGePoint3d atA = joint.a.atStart ? a.start : a.end, atB = joint.b.atStart ? b.start : b.end;
    const auto curveA = a.extendedCurve(true, true), curveB = b.extendedCurve(true, true);
    const OdGeCurveCurveInt3d crossings(*curveA, *curveB, a.normal);
    std::optional<OdGePoint3d> best;
    double shortest = std::numeric_limits<double>::infinity();
    for (int i = 0; i < crossings.numIntPoints(); ++i) {
      const OdGePoint3d& point = crossings.intPoint(i);
      const double fromA = point.distanceTo(atA), fromB = point.distanceTo(atB);
      if (fromA > rules_.fuzz || fromB > rules_.fuzz || fromA + fromB >= shortest) continue;
      shortest = fromA + fromB;
      best = point;
    }
    // Collinear ends have no intersection: extend one to the start of the other.
    if (!best && curveA->distanceTo(atB) < near_) best = atB;
    return best;
  }

  // Selects joints by increasing gap, then by order of the pieces, and uses each end once. A chain may be closed, a
  // single piece may not.
  void choose() {
    for (auto& side : next_) side.assign(pieces_.size(), -1);
    std::vector<int> towards(pieces_.size());  // disjoint-set forest of chains
    std::iota(towards.begin(), towards.end(), 0);
    const auto chainOf = [&](int piece) {
      while (towards[size_t(piece)] != piece) {
        piece = towards[size_t(piece)] = towards[size_t(towards[size_t(piece)])];
      }
      return piece;
    };
    for (int i = 0; i < int(joints_.size()); ++i) {
      const Joint& joint = joints_[size_t(i)];
      int& a = next_[joint.a.atStart][size_t(joint.a.piece)];
      int& b = next_[joint.b.atStart][size_t(joint.b.piece)];
      if (a >= 0 || b >= 0 || joint.a.piece == joint.b.piece) continue;
      const int chainA = chainOf(joint.a.piece), chainB = chainOf(joint.b.piece);
      // Closing a chain needs a gap within the plain fuzz. With a fuzz of 0.5 and a piece of
      // length 20, a gap of 3 can link two chains but not close one.
      if (chainA == chainB && joint.gap > rules_.fuzz) continue;
      towards[size_t(chainB)] = chainA;
      a = b = i;
    }
  }

  // The shape of a piece, with its joined ends extended or trimmed to the intersections.
  OdGiPolyline ledOn(int piece) const {
    OdGiPolyline shape = pieces_[size_t(piece)].shape;
    for (bool atStart : {true, false}) {
      const int joint = next_[atStart][size_t(piece)];
      if (joint < 0 || !joints_[size_t(joint)].crossing) continue;
      // The call below changes the last segment, so for the start the shape is reversed and then
      // turned back.
      if (atStart) reverse(shape);
      endAt(shape, segmentCount(shape) - 1, *joints_[size_t(joint)].crossing);
      if (atStart) reverse(shape);
    }
    return shape;
  }

  // Appends the pieces that follow the end of the first one, then reverses the shape to append
  // those before its start. A closed chain is already complete in the first pass. Segments of
  // appended pieces count as added too: a piece of 3 segments across a filled gap adds 4.
  JoinedPieces build(int first) const {
    JoinedPieces result;
    result.first = first;
    result.shape = ledOn(first);
    for (bool backwards : {false, true}) {
      int piece = first;
      bool leavesAtStart = backwards;
      if (backwards) reverse(result.shape);
      for (;;) {
        const int index = next_[leavesAtStart][size_t(piece)];
        if (index < 0) break;
        const Joint& joint = joints_[size_t(index)];
        const End& other = joint.a.piece == piece && joint.a.atStart == leavesAtStart ? joint.b : joint.a;
        result.addedSegments += joint.hasSegment;
        if (other.piece == first) {  // back at the first piece: closed
          if (backwards) reverse(result.shape);
          closeUp(result.shape, joint.hasSegment);
          return result;
        }
        OdGiPolyline more = ledOn(other.piece);
        if (!other.atStart) reverse(more);
        if (!pieces_[size_t(other.piece)].hasWidths) takeWidth(more, result.shape);
        appendShape(result.shape, more, joint.hasSegment);
        result.others.push_back(other.piece);
        result.addedSegments += segmentCount(more);
        piece = other.piece;
        leavesAtStart = !other.atStart;
      }
      if (backwards) reverse(result.shape);
    }
    return result;
  }

  // Widths are stored with the vertex where a segment starts, so the width at the end of an open
  // shape is in the last vertex but one.
  static void takeWidth(OdGiPolyline& shape, const OdGiPolyline& neighbour) {
    const size_t count = neighbour.vertices.size();
    const double width = neighbour.vertices[count > 1 ? count - 2 : 0].endWidth;
    for (auto& vertex : shape.vertices) vertex.startWidth = vertex.endWidth = width;
  }

  // Without a gap segment the last vertex repeats the first and is dropped: the 4 vertices of a
  // triangle become 3. With one it stays, and the closing segment spans the gap.
  static void closeUp(OdGiPolyline& shape, bool hasSegment) {
    if (!hasSegment) shape.vertices.pop_back();
    shape.closed = true;
  }

  const std::vector<LoosePiece>& pieces_;
  const JoinRules rules_;
  // One tolerance for all pieces, taken at the start of the first. The initializer reads pieces_,
  // so it must be declared after it.
  const double near_ = pieces_.empty() ? 0 : pointToleranceAt(pointOf(pieces_.front(), true));
  std::vector<double> lengths_;
  std::vector<Joint> joints_;
  std::vector<int> next_[2];  // per piece: index of the joint at its end [0] and start [1]; -1 if none
};

}  // namespace

std::vector<JoinedPieces> joinPieces(const std::vector<LoosePiece>& pieces, const JoinRules& rules) {
  return Joiner(pieces, rules).run();
}
