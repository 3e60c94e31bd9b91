// Offsets chains of curves: offsets each piece, fills the gaps at the corners, splits the result at its intersections
// and keeps only the parts that are as far from the chain as the offset distance.
#include <numeric>
#include <set>

#include "core/long_work.h"
#include "core/user_break.h"
#include "geometry/arc3d.h"
#include "geometry/bezier.h"
#include "geometry/composite3d.h"
#include "geometry/corners.h"
#include "geometry/edge_tree.h"
#include "geometry/intersect3d.h"
#include "geometry/nurbs3d.h"
#include "geometry/parallel.h"
#include "geometry/tolerances.h"

namespace {
using Pieces = OdArray<OdGeCurve3dPtr>;

struct Ends {
  OdGePoint3d start, end;
  OdGeVector3d out, in;  // unit tangents at start and end
  explicit Ends(const OdGeCurve3d& curve) {
    const OdGeInterval range = curve.getInterval();
    start = curve.evalPoint(range.lowerBound());
    end = curve.evalPoint(range.upperBound());
    out = curve.firstDeriv(range.lowerBound()).normal();
    in = curve.firstDeriv(range.upperBound()).normal();
  }
};

bool isLineOrArc(const OdGeCurve3d& curve) {
  return curve.type() == OdGeType::lineSeg || curve.type() == OdGeType::circArc;
}

// Index of intervals on the X axis, to find the few that are near a position.
class AcrossIndex {
 public:
  void add(double low, double high, size_t thing) {
    entries_.push_back({low, high, thing});
    widest_ = std::max(widest_, high - low);
  }
  void sort() {
    std::sort(entries_.begin(), entries_.end(), [](const Entry& a, const Entry& b) { return a.low < b.low; });
  }
  // Calls visit for everything within `reach` of x, until it returns true.
  template <class Visit>
  bool any(double x, double reach, Visit visit) const {
    auto at = std::lower_bound(entries_.begin(), entries_.end(), x - reach - widest_,
                               [](const Entry& entry, double value) { return entry.low < value; });
    for (; at != entries_.end() && at->low <= x + reach; ++at) {
      if (at->high >= x - reach && visit(at->thing)) return true;
    }
    return false;
  }

 private:
  struct Entry {
    double low, high;
    size_t thing;
  };
  std::vector<Entry> entries_;
  double widest_ = 0;
};

// Subdivides a curve into nearly straight parts and adds their bounding boxes.
void addStraightParts(const Bezier& piece, int depth, const std::function<void(const OdGeExtents3d&)>& add) {
  constexpr double hardlyBent = 0.995;
  if (depth == 0 || piece.turning() > hardlyBent) return add(piece.box());
  Bezier first, second;
  piece.halve(first, second);
  addStraightParts(first, depth - 1, add);
  addStraightParts(second, depth - 1, add);
}

// Spatial index of curves. Splines are indexed span by span, since most spans are far from a given point.
class SourceIndex {
 public:
  explicit SourceIndex(const std::vector<const OdGeCurve3d*>& curves) {
    std::vector<EdgeTree::Entry> boxes;
    const auto add = [&](const OdGeExtents3d& box, const Piece& piece) {
      boxes.push_back({{box.minPoint.convert2d(), box.maxPoint.convert2d()}, int(pieces_.size())});
      pieces_.push_back(piece);
    };
    for (size_t i = 0; i < curves.size(); ++i) {
      if (curves[i]->type() != OdGeType::nurbCurve) {
        add(curves[i]->extents(), {i, curves[i]});
        continue;
      }
      const OdGeNurbsData& spline = static_cast<const OdGeNurbCurve3d&>(*curves[i]).data();
      for (const Bezier& piece : spline.beziers()) {
        addStraightParts(piece, 5, [&](const OdGeExtents3d& box) {
          add(box, {i, curves[i], &spline, (piece.lo + piece.hi) / 2});
        });
      }
    }
    tree_ = EdgeTree(std::move(boxes));
  }
  // Whether any curve that `counts` accepts is nearer to p than `distance`.
  template <class Counts>
  bool hasNearer(const OdGePoint3d& p, double distance, Counts counts) const {
    const auto isNearer = [&](const Piece& piece) {
      if (!counts(piece.curve)) return false;
      return piece.spline ? piece.spline->closestParamOnSpan(p, piece.middle, distance).has_value()
                          : piece.whole->distanceTo(p) < distance;
    };
    // Distance 0 ends the search at the first hit.
    const auto distanceOf = [&](int i) { return isNearer(pieces_[size_t(i)]) ? 0 : distance; };
    double least = distance;
    return tree_.nearest(p.convert2d(), 1, distanceOf, least) >= 0;
  }

 private:
  struct Piece {
    size_t curve;
    const OdGeCurve3d* whole;
    const OdGeNurbsData* spline = nullptr;
    double middle = 0;
  };
  std::vector<Piece> pieces_;
  EdgeTree tree_;
};

// Rounding error of computed points. For arcs it depends on the centre, which is far away if the arc is flat.
double roundingTolerance(const OdGeCompositeCurve3d& chain) {
  double largest = 0;
  const auto add = [&](const OdGePoint3d& p, double radius) {
    largest = std::max({largest, std::abs(p.x) + radius, std::abs(p.y) + radius, std::abs(p.z) + radius});
  };
  for (int i = 0; i < chain.numPieces(); ++i) {
    const Ends ends(chain.piece(i));
    add(ends.start, 0);
    add(ends.end, 0);
    if (chain.piece(i).type() != OdGeType::circArc) continue;
    const auto& arc = static_cast<const OdGeCircArc3d&>(chain.piece(i));
    add(arc.center(), arc.radius());
  }
  return 16 * std::numeric_limits<double>::epsilon() * largest;
}

class ChainOffset {
 public:
  // `apart`: the largest gap between consecutive pieces that is due to rounding.
  ChainOffset(const OdGeCompositeCurve3d& chain, double distance, const OdGeVector3d& normal, OdGeOffsetCorner corner,
              double apart)
      : chain_(chain),
        distance_(distance),
        normal_(normal.normal()),
        corner_(corner),
        tol_(std::max({1e-8 * std::abs(distance), std::min(1e-8, 1e-6 * std::abs(distance)), apart})),
        closed_(chain.isClosed(OdGeTol(tol_))) {
    for (int i = 0; i < chain.numPieces(); ++i) {
      // Offsets fitted by splines are less exact.
      if (isLineOrArc(chain.piece(i))) continue;
      const OdGeExtents3d box = chain.piece(i).extents();
      slack_ = std::max(slack_, 5e-6 * (box.maxPoint.distanceTo(box.minPoint) + std::abs(distance)));
    }
    // Offsets of lines and arcs are exact except for gaps between consecutive pieces.
    double widestJoint = 0;
    for (int i = 1; i < chain.numPieces(); ++i) {
      widestJoint = std::max(widestJoint, Ends(chain.piece(i - 1)).end.distanceTo(Ends(chain.piece(i)).start));
    }
    slack_ = std::max(slack_, apart + 2 * widestJoint);
  }

  bool run(OdArray<OdGeCurve3dPtr>& curves) {
    for (int i = 0; i < chain_.numPieces(); ++i) {
      if (!movePiece(chain_.piece(i))) return false;
    }
    if (closed_ && sources_.size() > 0) {
      const int behind = raw_.length();
      join(*sources_.back(), *sources_.front());
      owners_.resize(raw_.size(), {sources_.size() - 1, 0});
      if (sources_.size() > 2) meetInside(behind, 0);
    }
    addLimits();
    findCrossings();
    Pieces left = survivors();
    if (isEscTyped()) return false;
    Pieces direct, round, sharp;
    const auto hasRound = [&] { return !round.isEmpty() || runRound(round); };
    // Where a narrow part of the chain has vanished, extended corners miss each other, but rounded ones still meet. So
    // offset with rounded corners, then extend these to sharp ones. Fails if there was no narrow part.
    if (reachesAcross_ && hasRound() && sharpen(round, false, sharp)) {
      for (auto& curve : sharp) curves.append(std::move(curve));
      return true;
    }
    const bool isFound = chainUp(std::move(left), direct);
    // Extended corners that overshoot may split the result where rounded ones don't.
    const bool isWhole = corner_ != OdGeOffsetCorner::extend || direct.size() == 1 || !hasRound() ||
                         (isFound && round.size() >= direct.size());
    if (!isWhole) {
      sharp.clear();
      sharpen(round, true, sharp);
    }
    for (auto& curve : isWhole ? direct : sharp) curves.append(std::move(curve));
    return (isFound || !isWhole) && !isEscTyped();
  }

 private:
  OdGeVector3d side(const OdGeVector3d& along) const { return normal_.crossProduct(along); }

  // An arc with a smaller radius than the offset distance vanishes. Its ends are still joined as corners.
  bool movePiece(const OdGeCurve3d& piece) {
    if (piece.length() <= OdGeContext::gTol.equalPoint()) return true;
    const size_t own = sources_.size();
    const int behind = raw_.length();
    if (own) join(*sources_.back(), piece);
    owners_.resize(raw_.size(), {own - 1, own});
    sources_.push_back(&piece);
    const bool isMoved = moveAside(piece, distance_, raw_);
    owners_.resize(raw_.size(), {own, own});
    if (own && isMoved) meetInside(behind, behind + 1);
    if (isMoved) return true;
    return piece.type() == OdGeType::circArc &&
           static_cast<const OdGeCircArc3d&>(piece).normal().isParallelTo(normal_, OdGeTol(1e-8));
  }

  bool moveAside(const OdGeCurve3d& piece, double distance, Pieces& moved) const {
    return isLineOrArc(piece) ? piece.getTrimmedOffset(distance, normal_, moved)
                              : parallelParts(piece, distance, normal_, moved);
  }

  void join(const OdGeCurve3d& before, const OdGeCurve3d& behind) {
    const Ends first(before), second(behind);
    const OdGePoint3d corner = second.start;
    const OdGePoint3d from = first.end + side(first.in) * distance_, to = corner + side(second.out) * distance_;
    if (from.isEqualTo(to, OdGeTol(tol_)) || first.in.isCodirectionalTo(second.out, directionTolerance)) return;
    const double turn = first.in.crossProduct(second.out).dotProduct(normal_);
    const bool gap = turn * distance_ < 0 || first.in.dotProduct(second.out) < -1 + 1e-9;
    const OdGeVector3d arm = from - corner;
    const double sweep = arm.angleTo(to - corner, normal_);
    const bool isCusp = std::abs(sweep - OdaPI) < 1e-6;  // the chain turns straight back: use an arc around the tip
    if (gap && !isCusp && corner_ == OdGeOffsetCorner::extend && extend(before, behind, corner, from, to)) return;
    if (gap && corner_ == OdGeOffsetCorner::chamfer) chamfered_.append(corner);
    // An arc around the corner. On the inner side of a bend it only matters if a neighbour vanishes.
    const bool clockwise = isCusp ? distance_ > 0 : sweep > OdaPI;
    raw_.append(std::make_unique<OdGeCircArc3d>(corner, clockwise ? -normal_ : normal_, arm, std::abs(distance_), 0,
                                                clockwise ? Oda2PI - sweep : sweep));
  }

  // On the inner side of a slight bend, trims both neighbours at their intersection and drops the arc between them. The
  // parts beyond are hardly nearer to the chain than the offset distance, so survivors() wouldn't remove them.
  void meetInside(int around, int next) {
    if (around < 1 || std::max(around, next) >= raw_.length() || owners_[around].first == owners_[around].second)
      return;
    const auto [before, behind] = owners_[around];
    if (owners_[around - 1] != std::pair(before, before) || owners_[next] != std::pair(behind, behind)) return;
    const Ends first(*sources_[before]), second(*sources_[behind]);
    const double turn = first.in.crossProduct(second.out).dotProduct(normal_);
    if (turn * distance_ <= 0 || first.in.dotProduct(second.out) < 0.9) return;
    OdGeCurve3dPtr &ending = raw_[around - 1], &starting = raw_[next];
    const OdGePoint3d corner = Ends(*ending).end;
    const OdGeCurveCurveInt3d meetings(*ending, *starting, normal_, OdGeContext::gTol);
    double nearest = std::numeric_limits<double>::max(), end = 0, start = 0;
    for (int i = 0; i < meetings.numIntPoints(); ++i) {
      const double apart = meetings.intPoint(i).distanceTo(corner);
      if (apart < nearest) {
        nearest = apart;
        meetings.getIntParams(i, end, start);
      }
    }
    if (nearest == std::numeric_limits<double>::max()) return;
    OdGeCurve3dPtr shorter = ending->trimmed(ending->getInterval().lowerBound(), end);
    OdGeCurve3dPtr later = starting->trimmed(start, starting->getInterval().upperBound());
    if (!shorter || !later) return;
    ending = std::move(shorter);
    starting = std::move(later);
    raw_.erase(raw_.begin() + around);
    owners_.erase(owners_.begin() + around);
  }

  static OdGeCurve3dPtr carrier(const OdGeCurve3d& curve) {
    if (curve.type() != OdGeType::circArc) {
      return std::make_unique<OdGeLine3d>(static_cast<const OdGeLineSeg3d&>(curve).getLine());
    }
    const auto& arc = static_cast<const OdGeCircArc3d&>(curve);
    return std::make_unique<OdGeCircArc3d>(arc.center(), arc.normal(), arc.refVec(), arc.radius(), 0, Oda2PI);
  }

  // Extends both neighbours to the intersection of their underlying curves that is nearest to the corner.
  bool extend(const OdGeCurve3d& before, const OdGeCurve3d& behind, const OdGePoint3d& corner, const OdGePoint3d& from,
              const OdGePoint3d& to) {
    const auto lead = [&](const OdGeCurve3d& piece, const OdGePoint3d& end, const OdGeVector3d& along, Pieces& lines) {
      if (isLineOrArc(piece)) return piece.getTrimmedOffset(distance_, normal_, lines);
      // Extend splines by their tangent.
      lines.append(std::make_unique<OdGeLineSeg3d>(end, end + along * std::abs(distance_)));
      return true;
    };
    Pieces first, second;
    if (!lead(before, from, Ends(before).in, first) || !lead(behind, to, Ends(behind).out, second)) return false;
    return leadOn(*first[0], *second[0], corner, from, to, raw_);
  }

  bool leadOn(const OdGeCurve3d& first, const OdGeCurve3d& second, const OdGePoint3d& corner, const OdGePoint3d& from,
              const OdGePoint3d& to, Pieces& added) const {
    const OdGeCurve3dPtr on = carrier(first), in = carrier(second);
    const OdGeCurveCurveInt3d meetings(*on, *in, normal_, OdGeContext::gTol);
    const OdGePoint3d* best = nullptr;
    for (int i = 0; i < meetings.numIntPoints(); ++i) {
      const OdGePoint3d& point = meetings.intPoint(i);
      if (!best || point.distanceTo(corner) < best->distanceTo(corner)) best = &point;
    }
    if (!best) return false;
    const auto part = [&](const OdGeCurve3d& whole, const OdGePoint3d& start,
                          const OdGePoint3d& end) -> OdGeCurve3dPtr {
      if (whole.type() != OdGeType::circArc) return std::make_unique<OdGeLineSeg3d>(start, end);
      const auto& circle = static_cast<const OdGeCircArc3d&>(whole);
      const double begin = circle.paramOf(start);
      return std::make_unique<OdGeCircArc3d>(circle.center(), circle.normal(), circle.refVec(), circle.radius(), begin,
                                             begin + reduceAngle(circle.paramOf(end) - begin));
    };
    OdGeCurve3dPtr longer = part(*on, from, *best), earlier = part(*in, *best, to);
    // Going the long way round a circle is no extension.
    if (longer->length() > OdaPI * 2 * from.distanceTo(*best) + tol_) return false;
    if (earlier->length() > OdaPI * 2 * to.distanceTo(*best) + tol_) return false;
    if (longer->length() > tol_) added.append(std::move(longer));
    if (earlier->length() > tol_) added.append(std::move(earlier));
    return true;
  }

  bool runRound(OdArray<OdGeCurve3dPtr>& curves) const {
    ChainOffset round(chain_, distance_, normal_, OdGeOffsetCorner::fillet, tol_);
    round.work_ = work_;
    return round.run(curves);
  }

  // Replaces the rounded corners of an offset by extended ones. Where that is impossible the corner stays round, or,
  // without mayStayRound, the function returns false. Also false if no narrow part had vanished.
  bool sharpen(const Pieces& round, bool mayStayRound, Pieces& sharp) const {
    bool isFound = false;
    AcrossIndex corners;
    std::vector<OdGePoint3d> starts;
    for (const OdGeCurve3d* source : sources_) {
      starts.push_back(Ends(*source).start);
      corners.add(starts.back().x, starts.back().x, starts.size() - 1);
    }
    corners.sort();
    const auto isCorner = [&](const OdGeCurve3d& piece) {
      if (piece.type() != OdGeType::circArc) return false;
      const auto& arc = static_cast<const OdGeCircArc3d&>(piece);
      return std::abs(arc.radius() - std::abs(distance_)) < tol_ && corners.any(arc.center().x, tol_, [&](size_t i) {
        return starts[i].isEqualTo(arc.center(), OdGeTol(tol_));
      });
    };
    for (const auto& curve : round) {
      const auto& chain = static_cast<const OdGeCompositeCurve3d&>(*curve);
      const int count = chain.numPieces();
      const auto piece = [&](int i) -> const OdGeCurve3d& { return chain.piece((i % count + count) % count); };
      const bool isLoop = chain.isClosed();
      int first = 0;
      while (first < count && isCorner(piece(first))) ++first;
      if (first == count || (first && !isLoop)) {
        if (!mayStayRound) return false;
        sharp.append(curve->copy());
        continue;
      }
      std::vector<EdgeTree::Entry> boxes;
      for (int i = 0; i < count; ++i) {
        const OdGeExtents3d box = piece(i).extents();
        boxes.push_back({{box.minPoint.convert2d(), box.maxPoint.convert2d()}, i});
      }
      const EdgeTree pieces(std::move(boxes));
      Pieces whole;
      const auto add = [&](OdGeCurve3dPtr next) {
        if (whole.isEmpty() || !(merge(whole.last(), *next) || foldBack(whole.last(), *next))) {
          whole.append(std::move(next));
        }
      };
      for (int i = first; i < first + count; ++i) {
        if (isEscTyped()) return false;
        if (!isCorner(piece(i))) {
          add(piece(i).copy());
          continue;
        }
        int behind = i;
        while (behind < first + count && isCorner(piece(behind))) ++behind;
        if (behind == first + count && !isLoop) {
          if (!mayStayRound) return false;
          for (int k = i; k < behind; ++k) add(piece(k).copy());
          break;
        }
        isFound |= behind > i + 1;
        const OdGeCurve3d &before = piece(i - 1), &next = piece(behind);
        const Ends from(before), to(next);
        Pieces added;
        const OdGeVector3d gap = to.start - from.end;
        const bool isStraightOn = before.type() == OdGeType::lineSeg && next.type() == OdGeType::lineSeg &&
                                  gap.isCodirectionalTo(from.in, OdGeTol(1e-7)) &&
                                  gap.isCodirectionalTo(to.out, OdGeTol(1e-7));
        if (isStraightOn) added.append(std::make_unique<OdGeLineSeg3d>(from.end, to.start));
        const bool isSharp = isLineOrArc(before) && isLineOrArc(next) &&
                             (isStraightOn || leadOn(before, next, Ends(piece(i)).end, from.end, to.start, added));
        if (!isSharp && !mayStayRound) return false;
        // Lines may also be shortened, but not by more than their length.
        const auto isTooShort = [&](const OdGeCurve3dPtr& part) {
          const OdGeVector3d out = Ends(*part).out;
          return part->type() == OdGeType::lineSeg &&
                 ((out.isCodirectionalTo(-from.in, OdGeTol(1e-6)) && part->length() >= before.length()) ||
                  (out.isCodirectionalTo(-to.out, OdGeTol(1e-6)) && part->length() >= next.length()));
        };
        const bool isShort = std::ranges::any_of(added, isTooShort);
        if (isShort && !mayStayRound) return false;
        // Keep the corner round if extending it would cross other parts of the outline.
        const auto crossesOthers = [&](const OdGeCurve3dPtr& part) {
          const OdGeExtents3d box = part->extents();
          bool isCrossing = false;
          pieces.visit({box.minPoint.convert2d(), box.maxPoint.convert2d()}, [&](int k) {
            const bool isNeighbor = (k - i + 1 + 2 * count) % count <= behind - i + 1;
            if (!isNeighbor && !isCrossing)
              isCrossing = OdGeCurveCurveInt3d(*part, piece(k), normal_, OdGeContext::gTol).numIntPoints() > 0;
          });
          return isCrossing;
        };
        if (!isSharp || isShort || std::ranges::any_of(added, crossesOthers)) {
          added.clear();
          for (int k = i; k < behind; ++k) added.append(piece(k).copy());
        }
        for (auto& part : added) add(std::move(part));
        i = behind - 1;
      }
      if (isLoop && whole.size() > 1 &&
          (merge(whole.last(), *whole.first()) || foldBack(whole.last(), *whole.first()))) {
        whole.first() = std::move(whole.last());
        whole.pop_back();
      }
      sharp.append(std::make_unique<OdGeCompositeCurve3d>(std::move(whole)));
    }
    return isFound;
  }

  // Merges a line with one that runs back over it.
  static bool foldBack(OdGeCurve3dPtr& first, const OdGeCurve3d& second) {
    if (first->type() != OdGeType::lineSeg || second.type() != OdGeType::lineSeg) return false;
    const auto &a = static_cast<const OdGeLineSeg3d&>(*first), &b = static_cast<const OdGeLineSeg3d&>(second);
    if (!a.direction().isCodirectionalTo(-b.direction(), OdGeTol(1e-7))) return false;
    first = std::make_unique<OdGeLineSeg3d>(a.startPoint(), b.endPoint());
    return true;
  }

  // Pieces too close to an open chain may also end where they meet the offset on its other side or the circles around
  // its ends.
  void addLimits() {
    if (closed_ || sources_.empty()) return;
    const double radius = std::abs(distance_);
    limits_.append(std::make_unique<OdGeCircArc3d>(Ends(*sources_.front()).start, normal_, radius));
    limits_.append(std::make_unique<OdGeCircArc3d>(Ends(*sources_.back()).end, normal_, radius));
    for (const OdGeCurve3d* source : sources_) moveAside(*source, -distance_, limits_);
  }

  // If the chain crosses itself, so does its offset: there the distance to the other branch must be ignored.
  void findCrossings() {
    struct Box {
      OdGeExtents3d box;
      size_t source;
    };
    std::vector<Box> boxes;
    for (size_t i = 0; i < sources_.size(); ++i) boxes.push_back({sources_[i]->extents(), i});
    std::sort(boxes.begin(), boxes.end(),
              [](const Box& a, const Box& b) { return a.box.minPoint.x < b.box.minPoint.x; });
    for (size_t i = 0; i < boxes.size() && !work_.isCancelled(); ++i) {
      for (size_t k = i + 1; k < boxes.size() && boxes[k].box.minPoint.x <= boxes[i].box.maxPoint.x; ++k) {
        const OdGeExtents3d &a = boxes[i].box, &b = boxes[k].box;
        if (a.minPoint.y > b.maxPoint.y || b.minPoint.y > a.maxPoint.y) continue;
        const size_t one = boxes[i].source, other = boxes[k].source;
        const size_t apart = std::max(one, other) - std::min(one, other);
        if (apart == 1 || (closed_ && apart == sources_.size() - 1)) continue;
        findCrossings(one, other);
      }
    }
  }
  // Near a crossing of short pieces, their neighbours are also too close to each other. Adds all pairs up to where the
  // branches are further apart. A loop too small for that is ignored: no offset could follow it.
  void addCrossing(std::pair<size_t, size_t> crossing) {
    constexpr size_t most = 10000;
    const size_t count = sources_.size();
    const double reach = 2 * std::abs(distance_);
    std::set<std::pair<size_t, size_t>> around{crossing};
    std::vector<std::pair<size_t, size_t>> open{crossing};
    const auto gap = [&](size_t a, size_t b) {
      const Ends one(*sources_[a]), other(*sources_[b]);
      return std::min({sources_[a]->distanceTo(other.start), sources_[a]->distanceTo(other.end),
                       sources_[b]->distanceTo(one.start), sources_[b]->distanceTo(one.end)});
    };
    bool isLoop = true;
    while (isLoop && !open.empty()) {
      const auto [a, b] = open.back();
      open.pop_back();
      const std::pair<size_t, size_t> next[] = {
          {(a + 1) % count, b}, {(a + count - 1) % count, b}, {a, (b + 1) % count}, {a, (b + count - 1) % count}};
      for (const auto& pair : next) {
        const size_t from = pair.first == a ? b : a, to = pair.first == a ? pair.second : pair.first;
        if (!closed_ && std::max(from, to) - std::min(from, to) > 1) continue;  // beyond an end of the chain
        if (around.count(pair) || gap(pair.first, pair.second) >= reach) continue;
        isLoop = pair.first != pair.second && around.size() < most;
        if (!isLoop) break;
        around.insert(pair);
        open.push_back(pair);
      }
    }
    if (!isLoop) around = {crossing};
    for (const auto& [a, b] : around) {
      crossings_.insert({a, b});
      crossings_.insert({b, a});
    }
  }
  // How the chain passes a point on one of its pieces: the indices of the incoming and the outgoing piece, and the
  // directions in which they leave the point.
  struct Passage {
    size_t from, to;
    OdGeVector3d back, on;
    bool isInside = false, isWhole = true;  // not at a corner; not at an end of the chain
  };
  Passage passageAt(const OdGePoint3d& point, size_t source) const {
    const Ends ends(*sources_[source]);
    const size_t count = sources_.size();
    const auto isAt = [&](const OdGePoint3d& end) { return point.distanceTo(end) < 100 * tol_; };
    if (isAt(ends.start)) {
      const size_t before = (source + count - 1) % count;
      return {before, source, -Ends(*sources_[before]).in, ends.out, false, closed_ || source > 0};
    }
    if (isAt(ends.end)) {
      const size_t next = (source + 1) % count;
      return {source, next, -ends.in, Ends(*sources_[next]).out, false, closed_ || next > 0};
    }
    const OdGeVector3d on = sources_[source]->firstDeriv(sources_[source]->paramOf(point)).normal();
    return {source, source, -on, on, true};
  }

  // At a corner two branches may touch without crossing: they cross only if one changes from one side of the other to
  // its other side.
  void findCrossings(size_t one, size_t other) {
    const OdGeCurveCurveInt3d meetings(*sources_[one], *sources_[other], normal_, OdGeContext::gTol);
    for (int i = 0; i < meetings.numIntPoints(); ++i) {
      const Passage a = passageAt(meetings.intPoint(i), one), b = passageAt(meetings.intPoint(i), other);
      if (!a.isWhole || !b.isWhole || a.from == b.to || b.from == a.to) continue;
      const double left = a.back.angleTo(a.on, normal_);
      const auto isLeft = [&](const OdGeVector3d& direction) { return a.back.angleTo(direction, normal_) < left; };
      if (!(a.isInside && b.isInside) && isLeft(b.back) == isLeft(b.on)) continue;
      for (size_t ofA : {a.from, a.to})
        for (size_t ofB : {b.from, b.to}) addCrossing({ofA, ofB});
    }
  }

  // Notes whether an extended corner intersects pieces that aren't its neighbours.
  void noteReach(size_t a, size_t b) {
    const auto &one = owners_[a], &other = owners_[b];
    const bool isLengthened = one.first != one.second || other.first != other.second;
    const bool isNeighbor = one.first == other.first || one.first == other.second || one.second == other.first ||
                            one.second == other.second;
    reachesAcross_ |= corner_ == OdGeOffsetCorner::extend && isLengthened && !isNeighbor;
  }

  // Splits the raw pieces at all intersections and drops the parts that are too close to the chain.
  Pieces survivors() {
    struct Box {
      const OdGeCurve3d* curve;
      OdGeExtents3d box;
      int rank;  // index of a raw piece, -1 for a limit
    };
    std::vector<Box> boxes;
    for (int i = 0; i < raw_.length(); ++i) boxes.push_back({raw_[i].get(), raw_[i]->extents(), i});
    for (const auto& limit : limits_) boxes.push_back({limit.get(), limit->extents(), -1});
    std::sort(boxes.begin(), boxes.end(),
              [](const Box& a, const Box& b) { return a.box.minPoint.x < b.box.minPoint.x; });
    std::vector<OdGeDoubleArray> cuts(raw_.size());
    for (int i = 0; i < raw_.length(); ++i) {
      if (isLineOrArc(*raw_[i])) continue;
      const OdGeCurveCurveInt3d crossings(*raw_[i], *raw_[i], normal_, OdGeContext::gTol);
      for (int m = 0; m < crossings.numIntPoints(); ++m) {
        double once, again;
        crossings.getIntParams(m, once, again);
        cuts[i].append(once);
      }
    }
    for (size_t i = 0; i < boxes.size() && !work_.isCancelled(); ++i) {
      for (size_t k = i + 1; k < boxes.size() && boxes[k].box.minPoint.x <= boxes[i].box.maxPoint.x + tol_; ++k) {
        const Box &a = boxes[i], &b = boxes[k];
        if ((a.rank < 0 && b.rank < 0) || a.box.minPoint.y > b.box.maxPoint.y + tol_ ||
            b.box.minPoint.y > a.box.maxPoint.y + tol_ || a.box.minPoint.z > b.box.maxPoint.z + tol_ ||
            b.box.minPoint.z > a.box.maxPoint.z + tol_) {
          continue;
        }
        const OdGeCurveCurveInt3d meetings(*a.curve, *b.curve, normal_, OdGeContext::gTol);
        if (meetings.numIntPoints() && a.rank >= 0 && b.rank >= 0) noteReach(size_t(a.rank), size_t(b.rank));
        for (int m = 0; m < meetings.numIntPoints(); ++m) {
          double onA, onB;
          meetings.getIntParams(m, onA, onB);
          if (a.rank >= 0) cuts[a.rank].append(onA);
          if (b.rank >= 0) cuts[b.rank].append(onB);
        }
      }
    }
    const SourceIndex sources(sources_);
    const double least = std::abs(distance_) - slack_;
    Pieces left;
    for (int i = 0; i < raw_.length(); ++i) {
      OdGeDoubleArray& at = cuts[i];
      const OdGeInterval range = raw_[i]->getInterval();
      at.append({range.lowerBound(), range.upperBound()});
      std::sort(at.begin(), at.end());
      for (size_t k = 1; k < at.size(); ++k) {
        if (work_.isCancelled()) return left;
        const bool isLong = raw_[i]->evalPoint(at[k - 1]).distanceTo(raw_[i]->evalPoint(at[k])) > tol_;
        if (!isLong && raw_[i]->length(at[k - 1], at[k]) <= tol_) continue;
        const OdGePoint3d middle = raw_[i]->evalPoint((at[k - 1] + at[k]) / 2);
        const auto counts = [&](size_t source) {
          const auto [before, behind] = owners_[size_t(i)];
          return !crossings_.count({before, source}) && !crossings_.count({behind, source});
        };
        if (sources.hasNearer(middle, least, counts)) continue;
        if (auto part = raw_[i]->trimmed(at[k - 1], at[k])) left.append(std::move(part));
      }
    }
    return left;
  }

  // Merges two consecutive pieces of the same line or circle.
  static bool merge(OdGeCurve3dPtr& first, const OdGeCurve3d& second) {
    if (first->type() != second.type() || !isLineOrArc(second)) return false;
    const OdGeTol tol(1e-7);
    if (first->type() == OdGeType::lineSeg) {
      const auto &a = static_cast<const OdGeLineSeg3d&>(*first), &b = static_cast<const OdGeLineSeg3d&>(second);
      if (!a.direction().isCodirectionalTo(b.direction(), tol)) return false;
      first = std::make_unique<OdGeLineSeg3d>(a.startPoint(), b.endPoint());
      return true;
    }
    const auto &a = static_cast<const OdGeCircArc3d&>(*first), &b = static_cast<const OdGeCircArc3d&>(second);
    if (!a.center().isEqualTo(b.center(), tol) || std::abs(a.radius() - b.radius()) > 1e-7 ||
        !a.normal().isCodirectionalTo(b.normal(), tol)) {
      return false;
    }
    const double sweep = a.endAng() - a.startAng() + b.endAng() - b.startAng();
    if (sweep > Oda2PI + 1e-9) return false;
    first = std::make_unique<OdGeCircArc3d>(a.center(), a.normal(), a.refVec(), a.radius(), a.startAng(),
                                            a.startAng() + std::min(sweep, Oda2PI));
    return true;
  }

  // Replaces the arc around a chamfered corner by a line. Done last, since the line is closer to the corner than the
  // offset distance.
  void chamfer(OdGeCurve3dPtr& piece) const {
    if (piece->type() != OdGeType::circArc) return;
    const auto& arc = static_cast<const OdGeCircArc3d&>(*piece);
    if (std::abs(arc.radius() - std::abs(distance_)) > tol_ || !chamfered_.contains(arc.center())) return;
    piece = std::make_unique<OdGeLineSeg3d>(arc.startPoint(), arc.endPoint());
  }

  bool chainUp(Pieces left, OdArray<OdGeCurve3dPtr>& curves) const {
    const OdGeTol near(100 * tol_);
    const size_t before = curves.size();
    std::vector<Ends> ends;
    AcrossIndex starting, ending;
    for (const auto& piece : left) {
      ends.emplace_back(*piece);
      starting.add(ends.back().start.x, ends.back().start.x, ends.size() - 1);
      ending.add(ends.back().end.x, ends.back().end.x, ends.size() - 1);
    }
    starting.sort();
    ending.sort();
    const auto isLedTo = [&](size_t i) {
      return isEscTyped() || ending.any(ends[i].start.x, near.equalPoint(), [&](size_t k) {
        return k != i && left[k] && ends[k].end.isEqualTo(ends[i].start, near);
      });
    };
    const auto leadsOn = [&](size_t i) {
      return starting.any(ends[i].end.x, near.equalPoint(),
                          [&](size_t k) { return k != i && left[k] && ends[k].start.isEqualTo(ends[i].end, near); });
    };
    // At sharp bends of ellipses and splines, tiny remnants may seem far enough from the chain. They are dead ends:
    // remove them.
    for (bool found = closed_; found;) {
      found = false;
      for (size_t i = 0; i < left.size() && !isEscTyped(); ++i) {
        if (!left[i] || ends[i].start.isEqualTo(ends[i].end, near) || (isLedTo(i) && leadsOn(i))) continue;
        left[i].reset();
        found = true;
      }
    }
    // Begin with pieces that have no predecessor: they start the open chains.
    std::vector<size_t> order(left.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_partition(order.begin(), order.end(), [&](size_t i) { return !isLedTo(i); });
    for (size_t first : order) {
      if (isEscTyped()) return false;
      if (!left[first]) continue;
      const OdGePoint3d start = ends[first].start;
      OdGePoint3d end = ends[first].end;
      Pieces chain;
      chain.append(std::move(left[first]));
      for (size_t next = first; !end.isEqualTo(start, near) && !isEscTyped();) {
        // If there are several successors, take the next one along the source chain.
        const size_t count = left.size();
        size_t found = count, steps = count;
        starting.any(end.x, near.equalPoint(), [&](size_t i) {
          const size_t ahead = (i + count - next) % count;
          if (left[i] && ahead < steps && ends[i].start.isEqualTo(end, near)) {
            found = i;
            steps = ahead;
          }
          return false;
        });
        if (found == count) break;
        end = ends[found].end;
        if (!merge(chain.last(), *left[found])) chain.append(std::move(left[found]));
        left[found].reset();
        next = found;
      }
      const bool loop = end.isEqualTo(start, near);
      if (closed_ && !loop) continue;  // a remnant without continuation
      if (loop && chain.size() > 1 && merge(chain.last(), *chain.first())) {
        chain.first() = std::move(chain.last());
        chain.pop_back();
      }
      for (auto& piece : chain) chamfer(piece);
      auto whole = std::make_unique<OdGeCompositeCurve3d>(std::move(chain));
      if (closed_ && whole->length() < 100 * slack_) continue;  // smaller than the numerical errors
      curves.append(std::move(whole));
    }
    return curves.size() > before;
  }

  const OdGeCompositeCurve3d& chain_;
  double distance_;
  OdGeVector3d normal_;
  OdGeOffsetCorner corner_;
  double tol_;
  bool closed_, reachesAcross_ = false;
  double slack_ = 0;
  std::vector<const OdGeCurve3d*> sources_;
  Pieces raw_, limits_;
  // By raw piece: the two sources that it joins, or twice the one that it is parallel to.
  std::vector<std::pair<size_t, size_t>> owners_;
  std::set<std::pair<size_t, size_t>> crossings_;  // pairs of sources that cross each other
  OdGePoint3dArray chamfered_;                     // corners that get a chamfer
  LongWork work_;
};
}  // namespace

bool OdGeCompositeCurve3d::getTrimmedOffset(double distance, const OdGeVector3d& normal,
                                            OdArray<OdGeCurve3dPtr>& curves, OdGeOffsetCorner corner,
                                            const OdGeTol&) const {
  if (distance == 0 || normal.isZeroLength() || pieces_.isEmpty()) return false;
  // Move the chain to the origin, where coordinates are most precise, and flatten it: small differences in height are
  // allowed.
  const OdGeVector3d place = Ends(*pieces_.first()).start.asVector();
  const OdGeMatrix3d flat = OdGeMatrix3d::projection(OdGePlane({}, normal), normal);
  const OdGeCurve3dPtr near = transformed(flat * OdGeMatrix3d::translation(-place));
  OdArray<OdGeCurve3dPtr> found;
  ChainOffset offset(static_cast<const OdGeCompositeCurve3d&>(*near), distance, normal, corner,
                     roundingTolerance(*this));
  if (!offset.run(found)) return false;
  for (const auto& curve : found) curves.append(curve->transformed(OdGeMatrix3d::translation(place)));
  return true;
}

static bool offsetAsNurbs(Pieces source, double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                          OdGeOffsetCorner corner, const OdGeTol& tol) {
  OdArray<OdGeCurve3dPtr> chains;
  if (!OdGeCompositeCurve3d(std::move(source)).getTrimmedOffset(distance, normal, chains, corner, tol)) return false;
  for (const auto& chain : chains) {
    OdGeNurbCurve3d whole = OdGeNurbCurve3d::fromCurve(*chain);
    if (whole.numControlPoints() > 0) curves.append(whole.copy());
  }
  return !curves.empty();
}
bool OdGeEllipArc3d::getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                                      OdGeOffsetCorner corner, const OdGeTol& tol) const {
  Pieces source;
  source.append(copy());
  return offsetAsNurbs(std::move(source), distance, normal, curves, corner, tol);
}
bool OdGeNurbCurve3d::getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                                       OdGeOffsetCorner corner, const OdGeTol& tol) const {
  const OdGeInterval range = getInterval();
  double start = range.lowerBound();
  if (start != 0) {  // parameters are most precise near 0
    OdGeNurbCurve3d near = *this;
    for (double& knot : near.data_.knots) knot -= start;
    return near.getTrimmedOffset(distance, normal, curves, corner, tol);
  }
  Pieces source;
  // Split where the direction or the curvature changes abruptly: the offset isn't smooth there.
  for (double knot : knots().distinct()) {
    const bool inside = knot > start && knot < range.upperBound();
    if (!inside || knots().multiplicityAt(knot) < degree() - 1) continue;
    const double step = 1e-9 * range.length();
    OdGeVector3d before[2], behind[2];
    evaluate(knot - step, 2, before);
    evaluate(knot + step, 2, behind);
    const auto bend = [](const OdGeVector3d* d) { return d[0].crossProduct(d[1]) / std::pow(d[0].length(), 3); };
    if (before[0].isCodirectionalTo(behind[0], OdGeTol(1e-6)) &&
        (bend(before) - bend(behind)).length() * std::abs(distance) < 1e-6) {
      continue;
    }
    source.append(trimmed(start, knot));
    start = knot;
  }
  if (auto last = trimmed(start, range.upperBound())) source.append(std::move(last));
  for (OdGeCurve3dPtr& piece : source) {  // the spline may have been joined from several curves
    if (OdGeCurve3dPtr simple = source.size() > 1 ? asLineOrArc(*piece) : nullptr) piece = std::move(simple);
  }
  return offsetAsNurbs(std::move(source), distance, normal, curves, corner, tol);
}
