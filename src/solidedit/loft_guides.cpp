#include "solidedit/loft_guides.h"

#include "geometry/linear3d.h"
#include "geometry/nurbs3d.h"

namespace {

constexpr int between = 8;  // number of outlines between two sections
constexpr int samples = 16;

// Consecutive curves, parametrised by length.
class Chain {
 public:
  explicit Chain(std::vector<BodyCurve> pieces) : pieces_(std::move(pieces)) {
    for (const BodyCurve& piece : pieces_) ends_.push_back(length() + piece->length());
  }
  double length() const { return ends_.empty() ? 0 : ends_.back(); }
  const std::vector<double>& ends() const { return ends_; }
  OdGePoint3d at(double along, OdGeVector3d* direction = nullptr) const {
    const auto [piece, t] = place(along);
    if (direction) *direction = pieces_[piece]->firstDeriv(t).normal();
    return pieces_[piece]->evalPoint(t);
  }
  double closestTo(const OdGePoint3d& point) const {
    double best = 1e300, found = 0;
    for (size_t i = 0; i < pieces_.size(); ++i) {
      const double t = pieces_[i]->closestParamTo(point), distance = pieces_[i]->evalPoint(t).distanceTo(point);
      if (distance >= best - 1e-12) continue;
      best = distance;
      found = startOf(i) + pieces_[i]->length(pieces_[i]->getInterval().lowerBound(), t);
    }
    return found;
  }
  BodyCurve cut(double from, double until) const {  // both must be on the same piece
    const auto [piece, middle] = place((from + until) / 2);
    const OdGeCurve3d& curve = *pieces_[piece];
    const double start = curve.getInterval().lowerBound(), before = startOf(piece);
    if (from - before < 1e-9 && until - before > curve.length() - 1e-9) return pieces_[piece];
    return curve.trimmed(curve.paramAtLength(start, from - before), curve.paramAtLength(start, until - before));
  }
  void reverse() {
    std::vector<BodyCurve> turned;
    for (auto piece = pieces_.rbegin(); piece != pieces_.rend(); ++piece) {
      OdGeCurve3dPtr copy = (*piece)->copy();
      copy->reverseParam();
      turned.push_back(std::move(copy));
    }
    *this = Chain(std::move(turned));
  }
  // A closed chain with another start.
  Chain from(double start) const {
    std::vector<double> cuts{start};
    for (const double end : ends_) cuts.push_back(end > start + 1e-9 ? end : end + length());
    cuts.push_back(start + length());
    std::sort(cuts.begin(), cuts.end());
    std::vector<BodyCurve> pieces;
    for (size_t i = 1; i < cuts.size(); ++i) {
      const double shift = cuts[i - 1] >= length() - 1e-9 ? length() : 0;
      if (cuts[i] - cuts[i - 1] > 1e-9) pieces.push_back(cut(cuts[i - 1] - shift, cuts[i] - shift));
    }
    return Chain(std::move(pieces));
  }

 private:
  double startOf(size_t piece) const { return piece ? ends_[piece - 1] : 0; }
  std::pair<size_t, double> place(double along) const {
    size_t piece = 0;
    while (piece + 1 < pieces_.size() && along > ends_[piece]) ++piece;
    const OdGeCurve3d& curve = *pieces_[piece];
    return {piece, curve.paramAtLength(curve.getInterval().lowerBound(), along - startOf(piece))};
  }

  std::vector<BodyCurve> pieces_;
  std::vector<double> ends_;
};

std::vector<BodyCurve> outlineOf(const BodyProfile& section) {
  const BodyParts& parts = modeller().parts(section.shape);
  std::vector<BodyCurve> all;
  const auto add = [&](int edge, bool isReversed) {
    OdGeCurve3dPtr curve = parts.edges[size_t(edge)].curve->copy();
    if (isReversed) curve->reverseParam();
    all.push_back(std::move(curve));
  };
  if (section.isClosed) {
    for (const BodyParts::Bound& bound : parts.faces.at(0).loops.at(0)) add(bound.edge, bound.isReversed);
    return all;
  }
  const auto end = [&](int edge, bool isLast) {
    const OdGeCurve3d& curve = *parts.edges[size_t(edge)].curve;
    const OdGeInterval range = curve.getInterval();
    return curve.evalPoint(isLast ? range.upperBound() : range.lowerBound());
  };
  const int count = int(parts.edges.size());
  for (int i = 0; i < count; ++i) {  // reverse edges that don't begin at the end of the previous one
    const auto joins = [&](const OdGePoint3d& point, int other) {
      return point.distanceTo(end(other, false)) < 1e-5 || point.distanceTo(end(other, true)) < 1e-5;
    };
    if (all.empty()) {
      add(i, count > 1 && !joins(end(i, true), 1));
    } else {
      const OdGePoint3d last = all.back()->evalPoint(all.back()->getInterval().upperBound());
      add(i, last.distanceTo(end(i, false)) > last.distanceTo(end(i, true)));
    }
  }
  return all;
}

struct Crossing {
  double onSection = 0, onGuide = 0;
};

bool cross(const Chain& section, const Chain& guide, Crossing& crossing) {
  double best = 1e300;
  constexpr int starts = 100;
  for (int i = 0; i <= starts; ++i) {
    const double at = guide.length() * i / starts, foot = section.closestTo(guide.at(at));
    const double distance = section.at(foot).distanceTo(guide.at(at));
    if (distance < best) {
      best = distance;
      crossing = {foot, at};
    }
  }
  for (int i = 0; i < 200 && best > 1e-10; ++i) {  // project back and forth between both curves
    crossing.onGuide = guide.closestTo(section.at(crossing.onSection));
    crossing.onSection = section.closestTo(guide.at(crossing.onGuide));
    best = section.at(crossing.onSection).distanceTo(guide.at(crossing.onGuide));
  }
  return best < 1e-5 * (1 + section.length());
}

// Moves, rotates and scales so that the points a and b are mapped to toA and toB.
OdGeMatrix3d carrying(const OdGePoint3d& a, const OdGePoint3d& b, const OdGePoint3d& toA, const OdGePoint3d& toB) {
  const OdGeVector3d was = b - a, is = toB - toA;
  OdGeMatrix3d matrix = OdGeMatrix3d::translation(toA - a);
  if (was.length() < 1e-9 || is.length() < 1e-9) return matrix;
  const OdGeVector3d axis = was.crossProduct(is);
  const double angle = std::atan2(axis.length(), was.dotProduct(is));
  if (axis.length() > 1e-12 * was.length() * is.length()) {
    matrix = OdGeMatrix3d::rotation(angle, axis.normal(), toA) * matrix;
  }
  return OdGeMatrix3d::scaling(is.length() / was.length(), toA) * matrix;
}

// Cubic interpolation of values at 0, 1, 2 …
template <class Value>
auto through(size_t span, double part, size_t count, Value value) {
  const auto here = value(span), next = value(span + 1);
  const auto before = span ? value(span - 1) : here + (here - next);
  const auto after = span + 2 < count ? value(span + 2) : next + (next - here);
  const double t = part, t2 = t * t, t3 = t2 * t;
  return here + (next - here) * (3 * t2 - 2 * t3) + (next - before) * ((t3 - 2 * t2 + t) / 2) +
         (after - here) * ((t3 - t2) / 2);
}

class GuidedLoft {
 public:
  bool begin(const std::vector<BodyProfile>& sections, const std::vector<std::vector<BodyCurve>>& guides) {
    isClosed_ = sections.front().isClosed;
    for (const std::vector<BodyCurve>& guide : guides) guides_.emplace_back(guide);
    for (const BodyProfile& section : sections) sections_.emplace_back(outlineOf(section));
    if (!findCrossings()) return false;
    if (isClosed_) {
      for (size_t i = 0; i < sections_.size(); ++i) turnLikeFirst(i);
      orderGuides();
    } else {
      orderGuides();
      for (size_t i = 1; i < sections_.size(); ++i) {
        const Chain& first = sections_[0];
        const bool isTurned = guides_.size() > 1 ? crossings_[i].front().onSection > crossings_[i].back().onSection
                                                 : sections_[i].at(0).distanceTo(first.at(0)) >
                                                       sections_[i].at(sections_[i].length()).distanceTo(first.at(0));
        if (isTurned) sections_[i].reverse();
      }
      if (!findCrossings()) return false;
    }
    return divide();
  }

  std::vector<std::vector<BodyCurve>> outlines() const {
    std::vector<std::vector<BodyCurve>> all;
    for (size_t i = 0; i < sections_.size(); ++i) {
      std::vector<BodyCurve>& exact = all.emplace_back();
      for (size_t k = 1; k < cuts_[i].size(); ++k) exact.push_back(sections_[i].cut(cuts_[i][k - 1], cuts_[i][k]));
      if (i + 1 == sections_.size()) break;
      for (int step = 1; step < between; ++step) all.push_back(outlineBetween(i, double(step) / between));
    }
    return all;
  }

 private:
  bool findCrossings() {
    crossings_.assign(sections_.size(), {});
    for (size_t i = 0; i < sections_.size(); ++i) {
      for (const Chain& guide : guides_) {
        if (!cross(sections_[i], guide, crossings_[i].emplace_back())) return false;
      }
    }
    return true;
  }

  // Gives all outlines the same direction and lets them begin at the first guide.
  void turnLikeFirst(size_t i) {
    const auto area = [&](const Chain& outline) {
      OdGeVector3d sum;
      const OdGePoint3d start = outline.at(0);
      for (int k = 1; k < 100; ++k) {
        sum += (outline.at(outline.length() * k / 100) - start)
                   .crossProduct(outline.at(outline.length() * (k + 1) / 100) - start);
      }
      return sum;
    };
    OdGeVector3d along;
    const Chain& guide = guides_[0];
    guide.at(crossings_[i][0].onGuide, &along);
    if (crossings_[0][0].onGuide > crossings_.back()[0].onGuide) along = -along;
    if (area(sections_[i]).dotProduct(along) < 0) sections_[i].reverse();
    cross(sections_[i], guide, crossings_[i][0]);
    sections_[i] = sections_[i].from(crossings_[i][0].onSection);
    for (size_t k = 0; k < guides_.size(); ++k) cross(sections_[i], guides_[k], crossings_[i][k]);
    crossings_[i][0].onSection = 0;
  }

  // Sorts the guides by their position on the first section.
  void orderGuides() {
    std::vector<size_t> order(guides_.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = i;
    std::sort(order.begin(), order.end(),
              [&](size_t a, size_t b) { return crossings_[0][a].onSection < crossings_[0][b].onSection; });
    const std::vector<Chain> guides = guides_;
    const auto crossings = crossings_;
    for (size_t k = 0; k < order.size(); ++k) {
      guides_[k] = guides[order[k]];
      for (size_t i = 0; i < crossings_.size(); ++i) crossings_[i][k] = crossings[i][order[k]];
    }
  }

  // Divides all sections at the guides and at corners, into the same number of pieces.
  bool divide() {
    cuts_.assign(sections_.size(), {});
    guideOf_.clear();
    std::vector<std::vector<double>> marks(sections_.size());  // positions of guides and ends
    const size_t lead = isClosed_ || crossings_[0][0].onSection < 1e-6 ? 0 : 1;
    for (size_t i = 0; i < sections_.size(); ++i) {
      if (lead) marks[i].push_back(0);
      for (const Crossing& crossing : crossings_[i]) marks[i].push_back(crossing.onSection);
      if (isClosed_ || crossings_[0].back().onSection < sections_[0].length() - 1e-6) {
        marks[i].push_back(sections_[i].length());
      }
      for (size_t k = 1; k < marks[i].size(); ++k) {
        if (marks[i][k] < marks[i][k - 1] + 1e-9) return false;  // the guides cross each other
      }
      if (!lead) marks[i][0] = 0;
      marks[i].back() = sections_[i].length();
    }
    for (size_t strip = 1; strip < marks[0].size(); ++strip) {
      std::vector<std::vector<double>> corners(sections_.size());  // as fractions of the strip
      for (size_t i = 0; i < sections_.size(); ++i) {
        const double from = marks[i][strip - 1], width = marks[i][strip] - from;
        for (const double end : sections_[i].ends()) {
          if (end > from + 1e-6 && end < from + width - 1e-6) corners[i].push_back((end - from) / width);
        }
      }
      const bool isAlike = std::all_of(corners.begin(), corners.end(),
                                       [&](const auto& other) { return other.size() == corners[0].size(); });
      if (!isAlike) {
        std::vector<double> all;
        for (const auto& some : corners) all.insert(all.end(), some.begin(), some.end());
        std::sort(all.begin(), all.end());
        all.erase(std::unique(all.begin(), all.end(), [](double a, double b) { return b - a < 1e-6; }), all.end());
        corners.assign(sections_.size(), all);
      }
      for (size_t i = 0; i < sections_.size(); ++i) {
        const double from = marks[i][strip - 1], width = marks[i][strip] - from;
        cuts_[i].push_back(from);
        for (const double part : corners[i]) cuts_[i].push_back(from + part * width);
      }
      const int first = int(strip) - 1 - int(lead);  // index of the guide at which the strip begins
      for (size_t k = 0; k <= corners[0].size(); ++k) guideOf_.push_back(first);
    }
    for (size_t i = 0; i < sections_.size(); ++i) cuts_[i].push_back(sections_[i].length());
    return true;
  }

  std::vector<BodyCurve> outlineBetween(size_t span, double part) const {
    const size_t count = sections_.size();
    const auto pointOn = [&](size_t k, double within, OdGeVector3d* direction = nullptr) {
      const auto position = [&](size_t i) {
        return sections_[i].at(cuts_[i][k] + within * (cuts_[i][k + 1] - cuts_[i][k])).asVector();
      };
      if (direction) {
        *direction = through(span, part, count, [&](size_t i) {
          OdGeVector3d one;
          // Stay off the corners, which belong to two pieces.
          const double margin = 1e-7 * (cuts_[i][k + 1] - cuts_[i][k]);
          const double at = cuts_[i][k] + within * (cuts_[i][k + 1] - cuts_[i][k]);
          sections_[i].at(within < 0.5 ? at + margin : at - margin, &one);
          return one;
        });
      }
      return OdGePoint3d() + through(span, part, count, position);
    };
    const auto guideAt = [&](size_t guide) {
      const double from = crossings_[span][guide].onGuide, until = crossings_[span + 1][guide].onGuide;
      return guides_[guide].at(from + part * (until - from));
    };
    const int guides = int(guides_.size()), pieces = int(guideOf_.size());
    OdGePoint3dArray base;  // points where the interpolated outline would meet the guides
    for (int guide = 0; guide < guides; ++guide) {
      const auto at = std::find(guideOf_.begin(), guideOf_.end(), guide);
      base.append(at == guideOf_.end() ? pointOn(size_t(pieces) - 1, 1) : pointOn(size_t(at - guideOf_.begin()), 0));
    }
    std::vector<BodyCurve> outline;
    for (int k = 0; k < pieces; ++k) {
      const int from = guideOf_[size_t(k)];
      int until = from + 1;
      if (isClosed_) until %= guides;
      const bool hasBoth = from >= 0 && until < guides && from != until;
      const size_t one = size_t(std::clamp(from, 0, guides - 1));
      const OdGeMatrix3d carry = hasBoth
                                     ? carrying(base[one], base[size_t(until)], guideAt(one), guideAt(size_t(until)))
                                     : OdGeMatrix3d::translation(guideAt(one) - base[one]);
      OdGePoint3dArray points;
      OdGeVector3d start, end;
      for (int i = 0; i <= samples; ++i) {
        OdGeVector3d* direction = i == 0 ? &start : i == samples ? &end : nullptr;
        points.append(carry * pointOn(size_t(k), double(i) / samples, direction));
      }
      bool isStraight = true;
      const OdGeVector3d chord = points.last() - points.first();
      for (const OdGePoint3d& point : points) {
        isStraight &= (point - points.first()).crossProduct(chord).length() < 1e-9 * chord.length() * chord.length();
      }
      if (isStraight && !chord.isZeroLength()) {
        outline.push_back(std::make_shared<OdGeLineSeg3d>(points.first(), points.last()));
      } else {
        outline.push_back(std::make_shared<OdGeNurbCurve3d>(points, carry * start, carry * end));
      }
    }
    return outline;
  }

  bool isClosed_ = false;
  std::vector<Chain> sections_, guides_;
  std::vector<std::vector<Crossing>> crossings_;  // by section, then guide
  std::vector<std::vector<double>> cuts_;         // by section
  std::vector<int> guideOf_;                      // by piece: the guide before it, -1 if none
};

}  // namespace

std::vector<std::vector<BodyCurve>> outlinesAlongGuides(const std::vector<BodyProfile>& sections,
                                                        const std::vector<std::vector<BodyCurve>>& guides) {
  GuidedLoft loft;
  return loft.begin(sections, guides) ? loft.outlines() : std::vector<std::vector<BodyCurve>>();
}
