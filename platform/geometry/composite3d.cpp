/*
 * Treats a chain of curves as one curve by handing each request to the pieces it touches.
 * globalToLocalParam and localToGlobalParam convert between the shared parameter and a piece's
 * own, and evaluation and the point searches go through them. Length, trimming and sampling
 * instead walk the pieces and cut each to the fraction between 0 and 1 that they need. Each
 * composite owns its pieces, so copying one duplicates them.
 */
#include "geometry/composite3d.h"

OdGeCompositeCurve3d::OdGeCompositeCurve3d(const OdGeCompositeCurve3d& other) : OdGeCurve3d(other) {
  pieces_.reserve(other.pieces_.size());
  for (const auto& piece : other.pieces_) pieces_.append(piece->copy());
}
OdGeCompositeCurve3d& OdGeCompositeCurve3d::operator=(const OdGeCompositeCurve3d& other) {
  // The copy is complete before the move assignment replaces the old pieces, so assigning a curve
  // to itself keeps its contents.
  return *this = OdGeCompositeCurve3d(other);
}

const OdGeCurve3d* OdGeCompositeCurve3d::globalToLocalParam(double t, double& local, int& index) const {
  if (pieces_.empty()) return nullptr;
  // Only the index is clamped, so outside the range the end piece is extrapolated. With three
  // pieces, 3.5 gives index 2 and fraction 1.5; paramOf relies on this.
  index = std::clamp(int(std::floor(t)), 0, numPieces() - 1);
  OdGeInterval range = pieces_[index]->getInterval();
  double fraction = t - index;
  // Takes the upper bound itself at the end, since the sum could miss it by rounding.
  local = fraction == 1 ? range.upperBound() : range.lowerBound() + fraction * range.length();
  return pieces_[index].get();
}
double OdGeCompositeCurve3d::localToGlobalParam(int index, double local) const {
  OdGeInterval range = pieces_[index]->getInterval();
  // A piece whose interval has no length maps to its index, which avoids a division by zero.
  return range.length() > 0 ? index + (local - range.lowerBound()) / range.length() : index;
}

OdGePoint3d OdGeCompositeCurve3d::evaluate(double t, int order, OdGeVector3d* derivs) const {
  double local;
  int index;
  const OdGeCurve3d* piece = globalToLocalParam(t, local, index);
  if (!piece) {
    for (int i = 0; derivs && i < order; ++i) derivs[i] = OdGeVector3d();
    return {};
  }
  OdGePoint3d p = piece->evaluate(local, order, derivs);
  // By the chain rule, one unit of the global parameter covers the whole local interval. For an
  // interval from 2 to 6 the first derivative is multiplied by 4 and the second by 16.
  double speed = piece->getInterval().length();
  if (derivs && order > 0) derivs[0] *= speed;
  if (derivs && order > 1) derivs[1] *= speed * speed;
  return p;
}
double OdGeCompositeCurve3d::closestParamTo(const OdGePoint3d& p) const {
  double best = 0, nearest = std::numeric_limits<double>::infinity();
  for (int i = 0; i < numPieces(); ++i) {
    double local = pieces_[i]->closestParamTo(p), distance = pieces_[i]->evalPoint(local).distanceTo(p);
    // On a tie the earlier piece wins; without pieces the result stays 0.
    if (distance < nearest) {
      nearest = distance;
      best = localToGlobalParam(i, local);
    }
  }
  return best;
}
// An open curve is extended beyond its ends if its first or last piece is a segment.
double OdGeCompositeCurve3d::paramOf(const OdGePoint3d& p, const OdGeTol& tol) const {
  double best = closestParamTo(p);
  if (pieces_.empty() || isClosed(tol)) return best;
  double nearest = evalPoint(best).distanceTo(p);
  auto offer = [&](int i, bool before) {
    if (!pieces_[i]->isKindOf(OdGeType::lineSeg)) return;
    double t = localToGlobalParam(i, pieces_[i]->paramOf(p, tol));
    // Only a parameter beyond the curve's own end is a new candidate, since closestParamTo has
    // covered the rest.
    if (before ? t >= 0 : t <= numPieces()) return;
    double distance = evalPoint(t).distanceTo(p);
    if (distance < nearest) {
      nearest = distance;
      best = t;
    }
  };
  offer(0, true);
  offer(numPieces() - 1, false);
  return best;
}

double OdGeCompositeCurve3d::length(double t1, double t2, const OdGeTol& tol) const {
  double lo = std::min(t1, t2), hi = std::max(t1, t2), sum = 0;
  // From 0.5 to 2.25 this adds the second half of piece 0, all of piece 1 and the first quarter of
  // piece 2, as fractions of their parameter intervals.
  for (int i = std::max(int(lo), 0); i < numPieces() && i < hi; ++i) {
    OdGeInterval range = pieces_[i]->getInterval();
    double from = std::max(lo - i, 0.0), to = std::min(hi - i, 1.0);
    sum +=
        pieces_[i]->length(range.lowerBound() + from * range.length(), range.lowerBound() + to * range.length(), tol);
  }
  return sum;
}
// Walks from t piece by piece, backwards for a negative distance, using up the length left in
// each. With pieces of length 3 and 5, a distance of 4 from the start leaves 1 to cover from the
// lower bound of piece 1. A distance that is too long stops at the curve's end, and without pieces
// t comes back unchanged.
double OdGeCompositeCurve3d::paramAtLength(double t, double distance, const OdGeTol& tol) const {
  double local, rest = std::abs(distance);
  int i;
  if (!globalToLocalParam(t, local, i)) return t;
  int step = distance < 0 ? -1 : 1;
  for (;; i += step) {
    OdGeInterval range = pieces_[i]->getInterval();
    double far = step > 0 ? range.upperBound() : range.lowerBound(), left = pieces_[i]->length(local, far, tol);
    bool last = i + step < 0 || i + step >= numPieces();
    if (rest <= left) return localToGlobalParam(i, pieces_[i]->paramAtLength(local, step * rest, tol));
    if (last) return step > 0 ? numPieces() : 0;
    rest -= left;
    OdGeInterval next = pieces_[i + step]->getInterval();
    local = step > 0 ? next.lowerBound() : next.upperBound();
  }
}

OdGeCompositeCurve3d& OdGeCompositeCurve3d::reverseParam() {
  // Both the order and the direction of the pieces must turn, or their ends would no longer meet.
  std::reverse(pieces_.begin(), pieces_.end());
  for (auto& piece : pieces_) piece->reverseParam();
  return *this;
}
OdGeCurve3dPtr OdGeCompositeCurve3d::transformed(const OdGeMatrix3d& m) const {
  OdArray<OdGeCurve3dPtr> moved;
  for (const auto& piece : pieces_) {
    if (auto part = piece->transformed(m)) moved.append(std::move(part));
  }
  return moved.empty() ? nullptr : std::make_unique<OdGeCompositeCurve3d>(std::move(moved));
}
// The result counts its parameter from 0 again and a partly used piece becomes a full unit, so
// trimming from 0.5 to 2 gives a range of 0 to 2.
OdGeCurve3dPtr OdGeCompositeCurve3d::trimmed(double t1, double t2) const {
  OdArray<OdGeCurve3dPtr> parts;
  auto add = [&](double from, double to) {
    for (int i = std::max(int(from), 0); i < numPieces() && i < to; ++i) {
      OdGeInterval range = pieces_[i]->getInterval();
      double lo = std::max(from - i, 0.0), hi = std::min(to - i, 1.0);
      if (hi <= lo) continue;
      if (lo == 0 && hi == 1)
        parts.append(pieces_[i]->copy());
      else if (auto part = pieces_[i]->trimmed(range.lowerBound() + lo * range.length(),
                                               range.lowerBound() + hi * range.length()))
        parts.append(std::move(part));
    }
  };
  // On a closed curve a start after the end runs across the seam: with four pieces, 3.5 to 0.5
  // takes the second half of piece 3, then the first half of piece 0. An open curve yields null.
  if (t2 < t1 && isClosed()) {
    add(t1, numPieces());
    add(0, t2);
  } else
    add(t1, t2);
  return parts.empty() ? nullptr : std::make_unique<OdGeCompositeCurve3d>(std::move(parts));
}

OdGeExtents3d OdGeCompositeCurve3d::extents() const {
  OdGeExtents3d box;
  for (const auto& piece : pieces_) box.addExt(piece->extents());
  return box;
}
void OdGeCompositeCurve3d::addSpanningPoints(OdGePoint3dArray& points) const {
  for (const auto& piece : pieces_) piece->addSpanningPoints(points);
}
void OdGeCompositeCurve3d::getSamplePoints(double lo, double hi, double eps, OdGePoint3dArray& points,
                                           OdGeDoubleArray* params) const {
  points = {evalPoint(lo)};
  if (params) *params = {lo};
  for (int i = std::max(int(lo), 0); i < numPieces() && i < hi; ++i) {
    OdGeInterval range = pieces_[i]->getInterval();
    OdGePoint3dArray part;
    OdGeDoubleArray at;
    double from = std::max(lo - i, 0.0), to = std::min(hi - i, 1.0);
    if (to <= from) continue;
    pieces_[i]->getSamplePoints(range.lowerBound() + from * range.length(), range.lowerBound() + to * range.length(),
                                eps, part, &at);
    // Skips the first sample of each piece, which repeats the point at lo or the end of the piece
    // before.
    for (size_t k = 1; k < part.size(); ++k) {
      points.append(part[k]);
      // The last sample gets its parameter directly, so joints carry no rounding from the
      // conversion.
      if (params) params->append(k + 1 == part.size() ? i + to : localToGlobalParam(i, at[k]));
    }
  }
  // Reached when no piece added a point, as for an empty range; the result still has two points.
  if (points.size() == 1) {
    points.append(evalPoint(hi));
    if (params) params->append(hi);
  }
}
