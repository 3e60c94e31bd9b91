// Intersects ellipses and NURBS curves: subdivides both until the pieces are nearly straight, then finds the common
// point by Newton's method.
#include "geometry/bezier.h"
#include "geometry/edge_tree.h"
#include "geometry/planar_shape.h"

namespace {
constexpr double kNearlyStraight = 0.9;  // minimum cosine between tangents and chord
// A tangential contact takes about 200 pairs. Curves that run side by side almost within the tolerance would take
// millions.
constexpr int kMostPairs = 1000, kMostPairsInAll = 50000;

struct Stretch {
  double from, to;
  // The slack is relative to the length of the stretch, since ends of pieces computed in different
  // ways differ by rounding.
  bool holds(double a, double b) const {
    double slack = 1e-9 * (to - from);
    return a >= from - slack && b <= to + slack;
  }
};

// Parameter of the point nearest to p on this piece, if nearer than `within`.
std::optional<double> closestOn(const PlanarShape& s, const Bezier& piece, OdGePoint2d p, double within) {
  // Lines and conics are searched as a whole, so the result may lie outside the piece and farther
  // away than `within`. Callers check the distance themselves.
  if (s.kind != PlanarShape::nurbs) return s.closestTo(p);
  return s.data->closestParamOnSpan(OdGePoint3d(p), (piece.lo + piece.hi) / 2, within);
}

// The Bézier pieces of a curve, with a spatial index.
struct Pieces : std::vector<Bezier> {
  Pieces(const PlanarShape& curve, std::vector<Bezier> all, double tol)
      : std::vector<Bezier>(std::move(all)), curve(curve), tol(tol) {
    // Widening the boxes by the tolerance lets paramAt query with a bare point and still reach
    // pieces that pass beside it. The stored number is the index in this vector.
    const OdGeVector2d around(tol, tol);
    std::vector<EdgeTree::Entry> boxes;
    for (const Bezier& piece : *this) {
      const OdGeExtents3d box = piece.box();
      boxes.push_back({{box.minPoint.convert2d() - around, box.maxPoint.convert2d() + around}, int(boxes.size())});
    }
    tree = EdgeTree(std::move(boxes));
  }
  // Parameter where the curve passes a point within the tolerance; the nearest if there are several.
  std::optional<double> paramAt(OdGePoint2d p) const {
    std::optional<double> best;
    double least = tol;
    tree.visit({p, p}, [&](int i) {
      const auto t = closestOn(curve, (*this)[size_t(i)], p, least);
      // A missing parameter counts as a distance of `tol`, which the strict comparison rejects.
      // Each hit lowers `least`, so later pieces have to be nearer.
      const double distance = t ? curve.evaluate(*t).distanceTo(p) : tol;
      if (distance < least) {
        best = t;
        least = distance;
      }
    });
    return best;
  }
  // A reference: the shape has to outlive this index.
  const PlanarShape& curve;
  double tol;
  EdgeTree tree;
};

// Collects meetings of a and b as candidates and reduces them in merge. For two curves the order
// matters: contactsOfEnds supplies the candidates from which findShared derives the stretches, and
// search skips pieces inside these. Run earlier, search would spend its pairs on coincident parts.
// merge comes last, since it reorders the candidates and moves those at a seam.
struct FreeformFinder {
  const PlanarShape &a, &b;
  const Pieces &ofA, &ofB;
  double tol;
  const MeetingsSoFar& tell;
  OdArray<OdGeMeeting2d> candidates{};
  std::vector<Stretch> shared{};  // stretches of a's parameter where the curves coincide, sorted
  int pairs = 0, pairsInAll = 0;
  const bool areEllipses = a.kind == PlanarShape::conic && b.kind == PlanarShape::conic;

  // The callback may be empty. It may also throw to abandon the search, so it is called from the
  // steps that repeat often.
  void reportProgress() const {
    if (tell) tell(candidates.size());
  }

  bool isOnBoth(double t) const {
    reportProgress();
    return ofB.paramAt(a.evaluate(t)).has_value();
  }
  bool sideBySide(double t1, double t2) const {
    // Samples at uneven fractions: between 0 and 10 these are 5, 3.1 and 7.7. The first miss
    // decides.
    for (double f : {0.5, 0.31, 0.77}) {
      if (!isOnBoth(t1 + (t2 - t1) * f)) return false;
    }
    return true;
  }
  bool isShared(double from, double to) const {
    // The stretches are sorted and don't overlap, so only the last one that starts at or before
    // the middle can contain the range.
    const auto behind = std::ranges::upper_bound(shared, (from + to) / 2, {}, &Stretch::from);
    return behind != shared.begin() && std::prev(behind)->holds(from, to);
  }

  // The one way into the candidates: whatever estimate or iteration gave the parameters, the
  // points have to be within the tolerance. The stored point is the one on a.
  bool offer(double ta, double tb) {
    OdGePoint2d p = a.evaluate(ta);
    if (p.distanceTo(b.evaluate(tb)) > tol) return false;
    candidates.append({ta, tb, p});
    return true;
  }

  // Coincident curves of these types can only separate where a piece of one of them ends.
  void contactsOfEnds() {
    auto offerA = [&](double t) {
      reportProgress();
      if (const auto onB = ofB.paramAt(a.evaluate(t))) offer(t, *onB);
    };
    auto offerB = [&](double t) {
      reportProgress();
      if (const auto onA = ofA.paramAt(b.evaluate(t))) offer(*onA, t);
    };
    // The starts of the pieces and the end of the curve cover the joints without offering the
    // common end of two neighbours twice.
    for (const Bezier& piece : ofA) offerA(piece.lo);
    offerA(a.hi);
    for (const Bezier& piece : ofB) offerB(piece.lo);
    offerB(b.hi);
  }

  void findShared() {
    sortMeetings(candidates);
    for (size_t i = 0; i + 1 < candidates.size(); ++i) {
      double from = candidates[i].t1, to = candidates[i + 1].t1;
      // Neighbours this close would pass sideBySide by their nearness alone. They are one contact
      // and no stretch.
      if (candidates[i].point.distanceTo(candidates[i + 1].point) <= tol && isOnBoth((from + to) / 2)) continue;
      if (!sideBySide(from, to)) continue;
      // Adjacent stretches share the very same candidate parameter, so exact comparison is enough.
      // Candidates at 0, 1 and 2 with both gaps coincident give one stretch from 0 to 2.
      if (!shared.empty() && shared.back().to == from)
        shared.back().to = to;
      else
        shared.push_back({from, to});
    }
  }

  // Whether the control points of both pieces are separated, measured perpendicular to the chord of p.
  bool apart(const Bezier& p, const Bezier& q) const {
    OdGeVector2d along = (p.end() - p.start()).convert2d();
    double length = along.length();
    // A piece that returns to its start has no chord to measure from. Not being apart just means
    // that it is subdivided further.
    if (length == 0) return false;
    OdGePoint2d base = p.start().convert2d();
    auto range = [&](const Bezier& piece) {
      double lo = std::numeric_limits<double>::infinity(), hi = -lo;
      for (int i = 0; i <= piece.degree; ++i) {
        // Signed distance from the chord's line. A curve lies within the hull of its control
        // points, so ranges of 0 to 0.2 and 0.5 to 0.8 rule out a meeting. search calls this in
        // both orders, as each chord gives another direction to separate along.
        double side = along.crossProduct(piece.point(i).convert2d() - base) / length;
        lo = std::min(lo, side);
        hi = std::max(hi, side);
      }
      return std::pair(lo, hi);
    };
    auto [pLo, pHi] = range(p);
    auto [qLo, qHi] = range(q);
    return qLo > pHi + tol || qHi < pLo - tol;
  }

  // Whether a piece is completely inside or outside a full ellipse. Comparing chords doesn't separate two nearly equal
  // ellipses.
  bool isBeside(const PlanarShape& ellipse, const Bezier& p) const {
    const double area = ellipse.u.crossProduct(ellipse.v);
    double at[3][3], heaviest = 0, slope = 0;  // in coordinates where the ellipse is the unit circle
    // Takes exactly three control points with weighted coordinates, which is why search calls this
    // only when both curves are conics.
    for (int i = 0; i < 3; ++i) {
      const double w = p.at[i][3];
      const OdGeVector2d from(p.at[i][0] - ellipse.origin.x * w, p.at[i][1] - ellipse.origin.y * w);
      at[i][0] = from.crossProduct(ellipse.v) / area;
      at[i][1] = ellipse.u.crossProduct(from) / area;
      at[i][2] = w;
      heaviest = std::max(heaviest, w);
      slope = std::max(slope, (ellipse.v * at[i][0] - ellipse.u * at[i][1]).length() / (w * std::abs(area)));
    }
    // The five values below are the Bernstein coefficients of x² + y² - w² along the piece: all
    // positive means outside, all negative inside. For a quarter of a circle of radius 2 around
    // the unit circle they are 3, 2.12, 2, 2.12 and 3.
    const auto product = [&](int i, int k) { return at[i][0] * at[k][0] + at[i][1] * at[k][1] - at[i][2] * at[k][2]; };
    const double reach = tol * std::hypot(ellipse.u.length(), ellipse.v.length()) / std::abs(area);
    // The tolerance converted to the scale of the products: a shift by `tol` changes x² + y² by at
    // most about 2 * tol * slope plus the square of `reach`. The weights enter twice, as in the
    // products.
    const double least = (2 * tol * slope + reach * reach) * heaviest * heaviest;
    const auto [inner, outer] = std::minmax(
        {product(0, 0), product(0, 1), (2 * product(1, 1) + product(0, 2)) / 3, product(1, 2), product(2, 2)});
    return inner > least || outer < -least;
  }

  // The parameter of a conic, an angle, isn't linear along its Bézier pieces.
  static void halve(const PlanarShape& s, const Bezier& piece, Bezier& first, Bezier& second) {
    piece.halve(first, second);
    // Both halves receive the same value, so no gap in the parameter arises between them.
    if (s.kind == PlanarShape::conic) first.hi = second.lo = startParam(s, piece, second.start().convert2d());
  }
  static double startParam(const PlanarShape& s, const Bezier& piece, OdGePoint2d p) {
    if (s.kind != PlanarShape::conic) {
      OdGeVector2d along = (piece.end() - piece.start()).convert2d();
      double size = along.lengthSqrd();
      // Projects the point onto the chord. A point 3 along a chord of 10, on a piece from 2 to 4,
      // gives 2.6. Without a chord the middle is used.
      double f = size > 0 ? (p - piece.start().convert2d()).dotProduct(along) / size : 0.5;
      return piece.lo + std::clamp(f, 0.0, 1.0) * (piece.hi - piece.lo);
    }
    double t = s.paramOf(p), middle = (piece.lo + piece.hi) / 2;
    // Adds full turns until the angle is nearest the middle of the piece. For a piece from 3.0 to
    // 3.6 and an angle of -3.0 that is one turn, giving 3.283.
    return std::clamp(t + Oda2PI * std::round((middle - t) / Oda2PI), piece.lo, piece.hi);
  }

  // Newton's method for two equations in the parameters. False if it doesn't converge to a solution within the pieces.
  template <class Equations>
  bool solve(const Bezier& p, const Bezier& q, double& s, double& t, const Equations& equations) const {
    double widthP = p.hi - p.lo, widthQ = q.hi - q.lo;
    for (int i = 0; i < 30; ++i) {
      double f[2], j[2][2];
      equations(s, t, f, j);
      double det = j[0][0] * j[1][1] - j[0][1] * j[1][0];
      double ds = (f[0] * j[1][1] - f[1] * j[0][1]) / det, dt = (j[0][0] * f[1] - j[1][0] * f[0]) / det;
      // A determinant of zero gives infinite or undefined steps, which end the search here.
      if (!std::isfinite(ds) || !std::isfinite(dt)) return false;
      // Iterates may leave a piece by a quarter of its width, so that a solution near an end can
      // be approached from outside. The check after the loop is much stricter.
      s = std::clamp(s - ds, p.lo - widthP / 4, p.hi + widthP / 4);
      t = std::clamp(t - dt, q.lo - widthQ / 4, q.hi + widthQ / 4);
      if (std::abs(ds) <= 1e-15 * std::max(std::abs(s), widthP) &&
          std::abs(dt) <= 1e-15 * std::max(std::abs(t), widthQ)) {
        break;
      }
    }
    bool inside = s >= p.lo - 1e-9 * widthP && s <= p.hi + 1e-9 * widthP && t >= q.lo - 1e-9 * widthQ &&
                  t <= q.hi + 1e-9 * widthQ;
    s = std::clamp(s, p.lo, p.hi);
    t = std::clamp(t, q.lo, q.hi);
    // True says that the parameters lie within the pieces. Callers pass them to offer, which
    // checks the distance.
    return inside;
  }
  bool crossing(const Bezier& p, const Bezier& q, double& s, double& t) const {
    return solve(p, q, s, t, [this](double s, double t, double* f, double(*j)[2]) {
      OdGeVector2d da, db, gap = a.evaluate(s, &da, 1) - b.evaluate(t, &db, 1);
      f[0] = gap.x;
      f[1] = gap.y;
      j[0][0] = da.x;
      j[0][1] = -db.x;
      j[1][0] = da.y;
      j[1][1] = -db.y;
    });
  }
  // Finds where the tangents are parallel and the shortest connection is perpendicular to them.
  bool nearestParallel(const Bezier& p, const Bezier& q, double& s, double& t) const {
    return solve(p, q, s, t, [this](double s, double t, double* f, double(*j)[2]) {
      OdGeVector2d da[2], db[2], gap = a.evaluate(s, da, 2) - b.evaluate(t, db, 2);
      // Where curves touch, their tangents are parallel and the equations in crossing become
      // singular. These two remain solvable there if the curvatures differ. For two straight
      // pieces the first row of the matrix is zero, and solve returns false.
      f[0] = da[0].crossProduct(db[0]);
      f[1] = gap.dotProduct(db[0]);
      j[0][0] = da[1].crossProduct(db[0]);
      j[0][1] = da[0].crossProduct(db[1]);
      j[1][0] = da[0].dotProduct(db[0]);
      j[1][1] = gap.dotProduct(db[1]) - db[0].lengthSqrd();
    });
  }

  void start(const Bezier& p, const Bezier& q) {
    reportProgress();
    // The limit on pairs applies to each start, while the total decides how large it is. Both are
    // updated before the search.
    pairsInAll += pairs;
    pairs = 0;
    search(p, q, 80);
  }
  void search(const Bezier& p, const Bezier& q, int depth) {
    OdGeExtents3d boxP = p.box(), boxQ = q.box();
    // The cheap box test comes first, then the control points, and the ellipse test last.
    if (boxP.minPoint.x > boxQ.maxPoint.x + tol || boxQ.minPoint.x > boxP.maxPoint.x + tol ||
        boxP.minPoint.y > boxQ.maxPoint.y + tol || boxQ.minPoint.y > boxP.maxPoint.y + tol || apart(p, q) ||
        apart(q, p) || (areEllipses && (isBeside(b, p) || isBeside(a, q)))) {
      return;
    }
    // Over the limit, the pair is given up without a result. Once earlier starts have used 50000
    // pairs, each further one gets 100 instead of 1000.
    if (++pairs > (pairsInAll < kMostPairsInAll ? kMostPairs : kMostPairs / 10)) return;
    if (isShared(p.lo, p.hi)) return;
    double sizeP = boxP.maxPoint.distanceTo(boxP.minPoint), sizeQ = boxQ.maxPoint.distanceTo(boxQ.minPoint);
    double turnP = p.turning(), turnQ = q.turning();
    OdGePoint2d middle = lerp(p.start(), p.end(), 0.5).convert2d();
    double s = (p.lo + p.hi) / 2, t = startParam(b, q, middle);
    if (turnP > kNearlyStraight && turnQ > kNearlyStraight) {
      OdGeVector2d chordP = (p.end() - p.start()).convert2d(), chordQ = (q.end() - q.start()).convert2d();
      double angle = chordP.angleTo(chordQ);
      // Each tangent is within acos(turn) of its chord. With 0.99 for both this is 8.1 degrees
      // each, so chords 30 degrees apart leave no parallel tangents and thus no second crossing.
      // The smaller angle counts because direction doesn't matter.
      if (std::min(angle, OdaPI - angle) > std::acos(turnP) + std::acos(turnQ) + 1e-9) {  // at most one intersection
        OdGeVector2d between = (q.start() - p.start()).convert2d();
        double across = chordP.crossProduct(chordQ), f = between.crossProduct(chordQ) / across;
        double g = between.crossProduct(chordP) / across;
        // f and g tell where the lines of the chords cross, as fractions of each chord. The margin
        // of 0.3 allows for curves that bulge away from their chords. Other cases are left to
        // subdivision.
        if (std::min(f, g) > -0.3 && std::max(f, g) < 1.3) {
          OdGePoint2d estimate = p.start().convert2d() + chordP * std::clamp(f, 0.0, 1.0);
          s = startParam(a, p, estimate);
          t = startParam(b, q, estimate);
          if (crossing(p, q, s, t) && offer(s, t)) return;
        }
      }
      // Within the tolerance such pieces look like parallel lines, so halving them would multiply
      // pairs without deciding anything. They are settled here by a few direct attempts.
      if ((std::max(sizeP, sizeQ) * std::sin(angle) <= tol && touching(p, q, sizeP, sizeQ)) ||
          (areEllipses && sideBySide(p.lo, p.hi))) {
        double s1 = s, t1 = t;
        // Tries contact before crossing, on copies of the estimate, since a failed iteration
        // leaves its parameters anywhere in the pieces.
        if (nearestParallel(p, q, s1, t1) && offer(s1, t1)) return;
        s1 = s;
        t1 = t;
        if (crossing(p, q, s1, t1) && offer(s1, t1)) return;
        if (areEllipses) return;           // two ellipses can only touch here or at their ends
        for (double end : {p.lo, p.hi}) {  // two short, almost parallel pieces: an end of one may touch the other
          if (const auto t = closestOn(b, q, a.evaluate(end), tol); t && offer(end, *t)) return;
        }
        for (double end : {q.lo, q.hi}) {
          if (const auto t = closestOn(a, p, b.evaluate(end), tol); t && offer(*t, end)) return;
        }
        return;
      }
    }
    // The pieces are too small to matter or the depth is used up. The estimate is taken as it is,
    // and offer rejects it if the curves are apart there.
    if (depth == 0 || std::max(sizeP, sizeQ) <= tol / 4) {
      offer(s, t);
      return;
    }
    Bezier first, second;
    // Halving the larger piece keeps both sizes similar, so that the box tests soon take effect.
    if (sizeP >= sizeQ) {
      halve(a, p, first, second);
      search(first, q, depth - 1);
      search(second, q, depth - 1);
    } else {
      halve(b, q, first, second);
      search(p, first, depth - 1);
      search(p, second, depth - 1);
    }
  }
  // Whether both pieces are straight within the tolerance.
  bool touching(const Bezier& p, const Bezier& q, double sizeP, double sizeQ) const {
    auto bulge = [](const Bezier& piece, double size) {
      // Estimates how far a piece departs from its chord by its steepest tangent: size 10 and
      // cosine 0.9999 give about 0.07. The lower limit of 0 guards against a cosine rounded above
      // 1.
      return size * std::sqrt(std::max(0.0, 1 - piece.turning() * piece.turning())) / 2;
    };
    return bulge(p, sizeP) <= tol && bulge(q, sizeQ) <= tol;
  }

  // Merges intersections between which the curves stay within the tolerance. Of these an end of either curve takes
  // precedence over points inside it, then the place where the curves are nearest.
  void merge(OdArray<OdGeMeeting2d>& out) {
    auto atSeam = [this](const PlanarShape& s, double& t) {
      if (t == s.hi && isRing(s)) t = s.lo;
    };
    // Done before sorting because it changes the sort key. A meeting at the seam, found from both
    // ends, then has the same parameters.
    for (auto& m : candidates) {
      atSeam(a, m.t1);
      atSeam(b, m.t2);
    }
    sortMeetings(candidates);
    std::vector<std::pair<size_t, size_t>> groups;
    for (size_t i = 0; i < candidates.size(); ++i) {
      // Only neighbours in the order of t1 are compared, so a group is a range of indices and can
      // grow along a chain of close candidates.
      if (i > 0 && together(candidates[i - 1], candidates[i]))
        groups.back().second = i;
      else
        groups.push_back({i, i});
    }
    // On a ring the last group may continue in the first. One of them has to go, and the first
    // supplies the result.
    if (groups.size() > 1 && isRing(a) && togetherOverSeam(candidates.last(), candidates.first())) groups.pop_back();
    for (auto [first, last] : groups) {
      size_t best = first;
      double least = std::numeric_limits<double>::infinity();
      for (size_t k = first; k <= last; ++k) {
        const OdGeMeeting2d& m = candidates[k];
        const bool isEnd = m.t1 == a.lo || m.t1 == a.hi || m.t2 == b.lo || m.t2 == b.hi;
        const double gap = isEnd ? 0 : m.point.distanceTo(b.evaluate(m.t2));
        // An end counts as gap 0 and so beats inner points. Among equal gaps the later candidate
        // wins.
        if (gap <= least) {
          best = k;
          least = gap;
        }
      }
      const double from = candidates[first].t1, to = candidates[last].t1;
      // Finds the last stretch that starts at or before the end of the group. If it reaches the
      // group, the points belong to the overlap and aren't listed, even where they merely touch
      // its end.
      const auto behind = std::ranges::upper_bound(shared, to, {}, &Stretch::from);
      if (behind == shared.begin() || std::prev(behind)->to < from) out.append(candidates[best]);
    }
  }
  bool isRing(const PlanarShape& s) const { return s.ends[0].distanceTo(s.ends[1]) <= tol; }
  bool sameBranch(const OdGeMeeting2d& m, const OdGeMeeting2d& n, double most) const {
    double apart = std::abs(m.t2 - n.t2) / (b.hi - b.lo);
    // On a ring, parameters near both ends are neighbours: 0.01 and 0.99 of the range are 0.98
    // apart, which exceeds 1 - 0.25.
    return apart < most || (isRing(b) && apart > 1 - most);
  }
  bool together(const OdGeMeeting2d& m, const OdGeMeeting2d& n) const {
    if (isShared(m.t1, n.t1)) return true;
    if (m.point.distanceTo(n.point) <= 2 * tol) {  // unless b passes here twice
      OdGePoint2d between = b.evaluate((m.t2 + n.t2) / 2);
      // Almost equal parameters on b are enough. Up to a quarter of the range, b also has to be
      // near a halfway between, otherwise it has left and returned.
      return sameBranch(m, n, 1e-3) || (sameBranch(m, n, 0.25) && ofA.paramAt(between));
    }
    // For points farther apart, the cheap test of the tangents comes before the samples, which
    // search the whole index.
    return sameBranch(m, n, 0.25) && !partBetween(m, n) && sideBySide(m.t1, n.t1);
  }
  // Curves that cross at a clear angle separate soon.
  bool partBetween(const OdGeMeeting2d& m, const OdGeMeeting2d& n) const {
    OdGeVector2d alongA, alongB;
    a.evaluate(m.t1, &alongA, 1);
    b.evaluate(m.t2, &alongB, 1);
    // Limit for the sine between the tangents. It is looser for near points: 100 tolerances apart
    // it is 0.09, about 5 degrees. together calls this only for points more than 2 * tol apart, so
    // the distance isn't zero.
    const double clear = 0.05 + 4 * tol / m.point.distanceTo(n.point);
    return std::abs(alongA.crossProduct(alongB)) > clear * alongA.length() * alongB.length();
  }
  bool togetherOverSeam(const OdGeMeeting2d& last, const OdGeMeeting2d& first) const {
    // Both remainders are checked, from the last point to the end of a and from its start to the
    // first point.
    return sameBranch(last, first, 0.25) && sideBySide(last.t1, a.hi) && sideBySide(a.lo, first.t1);
  }
};

OdGeExtents2d boxOf(const PlanarShape& s) {
  constexpr double far = std::numeric_limits<double>::infinity();
  if (s.kind == PlanarShape::line) {
    // One missing end is enough to make the box infinite, and then no piece of the other curve is
    // filtered out.
    if (!s.hasEnd(0) || !s.hasEnd(1)) return {{-far, -far}, {far, far}};
    return OdGeBoundBlock2d(s.ends[0], s.ends[1]);
  }
  // Limits u * cos + v * sin for each axis, whatever part of the ellipse is used. With u = (3, 0)
  // and v = (0, 2) this is 3 by 2, the exact half size.
  const OdGeVector2d reach(std::abs(s.u.x) + std::abs(s.v.x), std::abs(s.u.y) + std::abs(s.v.y));
  if (s.kind == PlanarShape::conic) return {s.origin - reach, s.origin + reach};
  OdGeExtents2d box;
  for (const OdGePoint3d& point : s.data->points) box.addPoint(point.convert2d());
  return box;
}
// The Bézier pieces of s that may come near the other curve.
std::vector<Bezier> piecesOf(const PlanarShape& s, const PlanarShape& other, double tol) {
  if (s.kind == PlanarShape::nurbs) {
    const OdGeExtents2d box = boxOf(other);
    const OdGeVector2d around(2 * tol, 2 * tol);  // wide enough to keep pieces that are next to very short ones
    const OdGePoint2d least = box.minPoint - around, most = box.maxPoint + around;
    std::vector<Bezier> pieces;
    const OdGePoint3d* points = s.data->points.data();
    const int degree = s.data->degree;
    for (int span = degree; span < s.data->points.length(); ++span) {
      // A span depends on degree + 1 control points, the last of which has the span's number. If
      // all are beyond one side of the box, so is the curve there, and its Bézier form needn't be
      // computed.
      const auto isBeside = [&](auto beside) { return std::all_of(points + span - degree, points + span + 1, beside); };
      if (isBeside([&](const OdGePoint3d& p) { return p.x < least.x; }) ||
          isBeside([&](const OdGePoint3d& p) { return p.x > most.x; }) ||
          isBeside([&](const OdGePoint3d& p) { return p.y < least.y; }) ||
          isBeside([&](const OdGePoint3d& p) { return p.y > most.y; }))
        continue;
      if (!s.data->bezierOf(span, pieces.emplace_back())) pieces.pop_back();
    }
    return pieces;
  }
  auto inSpace = [](OdGeVector2d v) { return OdGeVector3d(v); };
  return OdGeNurbsData::fromEllipse(s.origin, inSpace(s.u), inSpace(s.v), s.lo, s.hi).beziers();
}
// Neither a point nor out of the number range.
bool hasExtent(const std::vector<Bezier>& pieces, double tol) {
  // An empty list fails here too, as its box is invalid and the size 0. This ends the search when
  // filtering has left no pieces.
  OdGeExtents3d box;
  for (const Bezier& piece : pieces) box.addExt(piece.box());
  double size = box.isValid() ? box.maxPoint.distanceTo(box.minPoint) : 0;
  return size > tol && std::isfinite(size);
}
// Lines may be unbounded: uses only the part within the other curve's bounding box.
std::vector<Bezier> piecesOfLine(const PlanarShape& line, const std::vector<Bezier>& others, double tol) {
  OdGeExtents3d box;
  for (const Bezier& piece : others) box.addExt(piece.box());
  double reach = box.maxPoint.distanceTo(box.minPoint) / 2 + tol, length = line.u.length();
  if (length == 0 || others.empty()) return {};
  // Points in the box are at most half its diagonal from the center, so the line can be cut at
  // that distance on both sides. With a reach of 10 and a direction of length 2 that is 5
  // parameter units each way.
  double middle = line.paramOf(box.center().convert2d());
  double lo = std::max(line.lo, middle - reach / length), hi = std::min(line.hi, middle + reach / length);
  if (hi <= lo) return {};
  std::vector<Bezier> pieces = OdGeNurbsData::fromLine(line.evaluate(lo), line.evaluate(hi)).beziers();
  // Restores the line's own parameters on its piece, since evaluation and results use those.
  pieces[0].lo = lo;
  pieces[0].hi = hi;
  return pieces;
}
}

void meetFreeform(const PlanarShape& a, const PlanarShape& b, double tol, OdArray<OdGeMeeting2d>& found, bool& overlap,
                  const MeetingsSoFar& tell) {
  if ((a.kind == PlanarShape::nurbs && !a.data->isValid()) || (b.kind == PlanarShape::nurbs && !b.data->isValid())) {
    return;
  }
  std::vector<Bezier> piecesA, piecesB;
  PlanarShape boundedA = a, boundedB = b;
  if (a.kind != PlanarShape::line) piecesA = piecesOf(a, b, tol);
  if (b.kind != PlanarShape::line) piecesB = piecesOf(b, a, tol);
  auto bound = [tol](const PlanarShape& line, std::vector<Bezier>& pieces, const std::vector<Bezier>& others) {
    pieces = piecesOfLine(line, others, tol);
    // The shape is cut like its piece, so that lo and hi are finite and agree with it. Origin and
    // direction stay, and so do the parameters.
    return pieces.empty() ? line : PlanarShape::fromLine(line.origin, line.u, pieces[0].lo, pieces[0].hi);
  };
  // Lines come after the curves because their range is taken from the pieces of the other side.
  if (a.kind == PlanarShape::line) boundedA = bound(a, piecesA, piecesB);
  if (b.kind == PlanarShape::line) boundedB = bound(b, piecesB, piecesA);
  if (!hasExtent(piecesA, tol) || !hasExtent(piecesB, tol)) return;

  // The finder and both indices keep references to these local objects, so they have to be
  // declared in this order and stay in place until merge is done.
  const Pieces ofA(boundedA, std::move(piecesA), tol), ofB(boundedB, std::move(piecesB), tol);
  FreeformFinder finder{boundedA, boundedB, ofA, ofB, tol, tell};
  finder.contactsOfEnds();
  finder.findShared();
  for (const Bezier& p : ofA) {
    const OdGeExtents3d box = p.box();
    // The box isn't widened here, since those in the tree already include the tolerance.
    ofB.tree.visit({box.minPoint.convert2d(), box.maxPoint.convert2d()},
                   [&](int k) { finder.start(p, ofB[size_t(k)]); });
  }
  finder.merge(found);
  if (!finder.shared.empty()) overlap = true;
}

namespace {
// Searches a curve against itself. A piece compared with itself would match at every parameter, so
// `within` splits it and compares the halves, and `neighbours` isolates the end that two
// consecutive pieces share. Only pairs without that end go to start.
struct SelfFinder : FreeformFinder {
  static bool bendsLittle(const Bezier& p, const Bezier& q) {
    OdGeVector3d chord = q.end() - p.start();
    for (const Bezier* piece : {&p, &q}) {
      for (int i = 0; i < piece->degree; ++i) {
        OdGeVector3d leg = piece->point(i + 1) - piece->point(i);
        // If every leg of the control polygon advances along the chord, by less than about 84
        // degrees off it, the curve can't come back to cross itself. A leg of length zero fails
        // the test, and the pieces are split further.
        if (leg.dotProduct(chord) <= 0.1 * leg.length() * chord.length()) return false;
      }
    }
    return true;
  }
  void within(const Bezier& piece, int depth) {
    // A cosine above 0.1 means that the piece keeps advancing along its chord and has no loop.
    if (depth == 0 || piece.turning() > 0.1 || piece.box().maxPoint.distanceTo(piece.box().minPoint) <= tol) return;
    Bezier first, second;
    piece.halve(first, second);
    within(first, depth - 1);
    within(second, depth - 1);
    neighbours(first, second, depth - 1);
  }
  // Consecutive pieces: their common end is no self-intersection.
  void neighbours(const Bezier& p, const Bezier& q, int depth) {
    if (depth == 0 || bendsLittle(p, q)) return;
    Bezier p1, p2, q1, q2;
    p.halve(p1, p2);
    q.halve(q1, q2);
    start(p1, q1);
    start(p1, q2);
    start(p2, q2);
    // Of the four pairs of halves only this one contains the common end, so the uncertain part
    // shrinks by half with each level.
    neighbours(p2, q1, depth - 1);
  }
};
}

void meetItself(const PlanarShape& a, double tol, OdArray<OdGeMeeting2d>& found, const MeetingsSoFar& tell) {
  // Reads the NURBS data directly, so lines and conics can't be passed.
  if (!a.data->isValid()) return;
  const Pieces pieces(a, a.data->beziers(), tol);
  if (!hasExtent(pieces, tol)) return;
  SelfFinder finder{{a, a, pieces, pieces, tol, tell}};
  for (size_t i = 0; i < pieces.size(); ++i) {
    finder.within(pieces[i], 40);
    if (i + 1 < pieces.size()) finder.neighbours(pieces[i], pieces[i + 1], 40);
  }
  pieces.tree.visitPairs([&](int i, int k) {
    // Neighbours were handled above with care for their common end. The lower index goes first, so
    // that t1 is less than t2 in the candidates.
    if (std::abs(i - k) > 1) finder.start(pieces[size_t(std::min(i, k))], pieces[size_t(std::max(i, k))]);
  });
  // Remove duplicates; after sorting they are close to each other in the list.
  OdArray<OdGeMeeting2d>& all = finder.candidates;
  sortMeetings(all);
  const double width = 1e-4 * (a.hi - a.lo);
  OdArray<OdGeMeeting2d> once;
  bool closed = a.ends[0].distanceTo(a.ends[1]) <= tol;
  // The search leaves out the seam as a meeting of the two ends, so it is added by hand. Its t1 is
  // the lowest possible, which keeps the list sorted for the loop below.
  if (closed) once.append({a.lo, a.hi, a.ends[0]});
  for (const OdGeMeeting2d& m : all) {
    bool known = false;
    // Scans back only while t1 is close. In a range of 0 to 10 the width is 0.001, so (2, 7) and
    // (2.0004, 7.0003) count as one.
    for (size_t i = once.size(); !known && i > 0 && m.t1 - once[i - 1].t1 <= width; --i)
      known = std::abs(m.t2 - once[i - 1].t2) <= width;
    // Nearly equal parameters are the same place on the curve and no crossing.
    if (!known && m.t2 - m.t1 > 1e-6 * (a.hi - a.lo)) once.append(m);
  }
  // Appending both orders breaks the sorting by t1, so a caller that needs it has to sort again,
  // as sortOnce does for curves in space.
  for (const OdGeMeeting2d& m : once) {
    found.append(m);
    found.append({m.t2, m.t1, m.point});
  }
}
