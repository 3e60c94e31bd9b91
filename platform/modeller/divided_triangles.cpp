// Refines the kernel's triangulation until it follows the surface. The kernel creates coarse triangulations quickly,
// but fine ones only slowly.
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box2d.hxx>
#include <Geom2d_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_Curve.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>

#include <map>
#include <set>
#include <unordered_map>

#include "modeller/shapes.h"

namespace {

using FacesOfEdges = TopTools_IndexedDataMapOfShapeListOfShape;

// How fast the normals of adjacent spline surfaces rotate around their common edge, in radians per unit of its
// parameter: large for the corners of a twisted bar. 0 if they hardly rotate, or in both directions.
double windingAlong(const TopoDS_Edge& either, const FacesOfEdges& neighbours) {
  const TopoDS_Edge edge = TopoDS::Edge(either.Oriented(TopAbs_FORWARD));  // the same value for both sides of a seam
  double from, until, most = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, from, until);
  if (curve.IsNull() || !neighbours.Contains(edge)) return 0;
  for (const TopoDS_Shape& one : neighbours.FindFromKey(edge)) {
    const TopoDS_Face& face = TopoDS::Face(one);
    const BRepAdaptor_Surface surface(face, false);
    if (surface.GetType() == GeomAbs_Plane) return 0;  // planar faces aren't refined
    if (surface.GetType() != GeomAbs_BSplineSurface && surface.GetType() != GeomAbs_BezierSurface) continue;
    double first, last;
    const Handle(Geom2d_Curve) pcurve = BRep_Tool::CurveOnSurface(edge, face, first, last);
    if (pcurve.IsNull()) continue;
    const auto outAt = [&](double at) {
      const gp_Pnt2d place = pcurve->Value(at);
      gp_Pnt point;
      gp_Vec u, v;
      surface.D1(place.X(), place.Y(), point, u, v);
      return u.Crossed(v);
    };
    double least = RealLast(), fastest = 0, sense = 0;
    for (const double part : {0.07, 0.31, 0.52, 0.74, 0.93}) {
      const double at = std::lerp(from, until, part), step = 1e-4 * (until - from);
      gp_Pnt point;
      gp_Vec heading;
      curve->D1(at, point, heading);
      if (heading.SquareMagnitude() == 0) return 0;
      heading.Normalize();
      gp_Vec before = outAt(at - step), after = outAt(at + step);
      before -= heading * before.Dot(heading);
      after -= heading * after.Dot(heading);
      const double turn = std::atan2(heading.Dot(before.Crossed(after)), before.Dot(after)) / (2 * step);
      if (turn * sense < 0) least = 0;
      sense = turn;
      least = std::min(least, std::abs(turn));
      fastest = std::max(fastest, std::abs(turn));
    }
    if (least * (until - from) > OdaPI / 18) most = std::max(most, fastest);
  }
  return most;
}

// Whether and where a side is divided depends only on its ends, so that adjacent triangles and faces still match.
class DividedFace {
 public:
  DividedFace(const TopoDS_Face& face, const Handle(Poly_Triangulation) & mesh, const TopLoc_Location& place,
              const DeviationAt& allowed)
      : mesh_(mesh), surface_(BRep_Tool::Surface(face)), allowed_(allowed) {
    isFlat_ = surface_.GetType() == GeomAbs_Plane || !mesh->HasUVNodes();
    places_.reserve(size_t(mesh->NbNodes()));
    for (int i = 1; i <= mesh->NbNodes(); ++i) places_.push_back({mesh->Node(i).Transformed(place)});
    for (int i = 1; !isFlat_ && i <= mesh->NbNodes(); ++i) {
      const gp_Pnt2d at = places_[size_t(i) - 1].at = mesh->UVNode(i);
      range_.Add(at);
      nodes_.push_back(surface_.Value(at.X(), at.Y()).XYZ());
    }
  }

  void takeEdges(const TopoDS_Face& face, const TopLoc_Location& place, const FacesOfEdges& neighbours) {
    size_t edges = 0;
    for (TopExp_Explorer all(face, TopAbs_EDGE); all.More(); all.Next(), ++edges) {
      const TopoDS_Edge& edge = TopoDS::Edge(all.Current());
      const Handle(Poly_PolygonOnTriangulation) line = BRep_Tool::PolygonOnTriangulation(edge, mesh_, place);
      if (line.IsNull()) continue;
      const int count = line->NbNodes();
      double from, until;
      if (BRep_Tool::Degenerated(edge)) {  // a pole: one of its surface parameters is undefined
        const Handle(Geom2d_Curve) along = BRep_Tool::CurveOnSurface(edge, face, from, until);
        if (along.IsNull()) continue;
        const gp_Vec2d step(along->Value(from), along->Value(until));
        for (int i = 1; i <= count; ++i)
          places_[size_t(line->Node(i)) - 1].pole = std::abs(step.X()) > std::abs(step.Y()) ? kAnyU : kAnyV;
        continue;
      }
      Bound bound{BRep_Tool::Curve(edge, from, until), nullptr, until - from};
      if (bound.curve.IsNull() || !line->HasParameters()) continue;
      if (!isFlat_) {
        // A seam has one curve on each side of the parameter range: choose the one that the nodes belong to.
        const gp_Pnt2d start = places_[size_t(line->Node(1)) - 1].at;
        for (const TopoDS_Shape& one : {TopoDS_Shape(edge), edge.Reversed()}) {
          const Handle(Geom2d_Curve) pcurve = BRep_Tool::CurveOnSurface(TopoDS::Edge(one), face, from, until);
          const auto apart = [&](const Handle(Geom2d_Curve) & curve) {
            return curve->Value(line->Parameter(1)).SquareDistance(start);
          };
          if (!pcurve.IsNull() && (bound.onSurface.IsNull() || apart(pcurve) < apart(bound.onSurface)))
            bound.onSurface = pcurve;
        }
        if (bound.onSurface.IsNull()) continue;
      }
      const int number = int(curves_.size());
      curves_.push_back(bound);
      const double winding = windingAlong(edge, neighbours);
      for (int i = 1; i < count; ++i) {
        const int a = line->Node(i) - 1, b = line->Node(i + 1) - 1;
        addBound(a, b, {number, a, line->Parameter(i), line->Parameter(i + 1)}, winding);
      }
    }
    isOutlineKnown_ = curves_.size() == edges;
  }

  // Divides breadth-first: if the limit of points is reached, the refinement is spread evenly.
  void divide(bool isTurned, BodyTriangles& to) {
    std::vector<std::array<int, 3>> waiting = startingTriangles();
    std::vector<int> known;  // index in the result by our own index
    const auto add = [&](int corner) {
      known.resize(places_.size(), -1);
      int& place = known[size_t(corner)];
      if (place < 0) {
        place = int(to.points.size());
        to.points.append(pointOf(places_[size_t(corner)].point));
      }
      return place;
    };
    if (isTurned)
      for (auto& [a, b, c] : waiting) std::swap(b, c);
    for (size_t i = 0; i < waiting.size(); ++i) {
      const std::array<int, 3> corners = waiting[i];
      std::array<Side, 3> sides;
      for (size_t k = 0; k < 3; ++k) sides[k] = sideOf(corners[k], corners[(k + 1) % 3]);
      // A triangle is covered by the balls around its sides, so it is out of sight.
      if (std::ranges::none_of(sides, &Side::isSeen)) continue;
      const auto divided = std::ranges::count_if(sides, &Side::isDivided);
      size_t k = 0;  // index of the first side that is divided
      while (divided > 0 && (!sides[k].isDivided() || (divided == 2 && !sides[(k + 1) % 3].isDivided()))) ++k;
      const int from = corners[k], next = corners[(k + 1) % 3], last = corners[(k + 2) % 3], first = sides[k].middle,
                second = sides[(k + 1) % 3].middle, third = sides[(k + 2) % 3].middle;
      if (divided == 1) {
        // Next to a longer side that stays whole, dividing may produce the same long triangle again and again. So limit
        // how often the sides across it are divided.
        constexpr int most = 4;
        const double along = lengthOf(next, last), back = lengthOf(last, from);
        const Side& longer = sides[(along > back ? k + 1 : k + 2) % 3];
        if (longer.isSeen && std::max(along, back) >= lengthOf(from, next)) {
          const int again = sides[k].again + 1;
          Side& across = sides_[keyOf(first, last)] = again > most ? longer : newSide(first, last);
          across.again = again;
        }
      }
      if (divided == 0) to.faces.insert(to.faces.end(), {3, add(from), add(next), add(last)});
      if (divided == 1) waiting.insert(waiting.end(), {{from, first, last}, {first, next, last}});
      if (divided == 2)
        waiting.insert(waiting.end(), {{first, next, second}, {from, first, second}, {from, second, last}});
      if (divided == 3)
        waiting.insert(waiting.end(),
                       {{first, second, third}, {from, first, third}, {first, next, second}, {third, second, last}});
    }
  }

 private:
  enum Pole : uint8_t { kNone, kAnyU, kAnyV };
  struct Place {
    gp_Pnt point;
    gp_Pnt2d at{};
    Pole pole = kNone;
  };
  struct Bound {
    Handle(Geom_Curve) curve;
    Handle(Geom2d_Curve) onSurface;
    double range;  // length of its parameter range
  };
  struct PathEdge {
    int bound;
    int start;  // index of the start point
    double from, until;
  };
  struct Side {
    bool isSeen = false;
    int middle = -1;  // index of the midpoint, -1 if the side isn't divided
    int again = 0;    // how often it was created next to a longer, undivided side
    bool isDivided() const { return middle >= 0; }
  };

  // Divides an edge according to its winding: the edges of a twisted bar may be almost straight although its faces
  // rotate.
  void addBound(int a, int b, const PathEdge& stretch, double winding) {
    constexpr double most = OdaPI / 30, part = 1.0 / 4096;
    const auto [curve, start, from, until] = bounds_[keyOf(a, b)] = stretch;
    const double range = std::abs(until - from);
    if (range * winding <= most || range < part * std::abs(curves_[size_t(curve)].range)) return;
    const double at = (from + until) / 2;
    Place middle{curves_[size_t(curve)].curve->Value(at)};
    if (!isFlat_) middle.at = curves_[size_t(curve)].onSurface->Value(at);
    const int place = int(places_.size());
    places_.push_back(middle);
    sides_[keyOf(a, b)] = {true, place};
    isWound_ = true;
    addBound(a, place, {curve, a, from, at}, winding);
    addBound(place, b, {curve, place, at, until}, winding);
  }

  std::vector<std::array<int, 3>> startingTriangles() {
    std::vector<std::array<int, 3>> all = net();
    if (!all.empty()) return all;
    for (int i = 1; i <= mesh_->NbTriangles(); ++i) {
      int a, b, c;
      mesh_->Triangle(i).Get(a, b, c);
      all.push_back({a - 1, b - 1, c - 1});
    }
    return all;
  }

  // Replaces the kernel's triangles of a four-sided face by a regular grid. In bends of pipes the kernel's triangles
  // don't match the outline well, and refining them takes several times as many. Returns nothing if the face isn't
  // rectangular in its parameters, if opposite sides have different points, or if the kernel added inner points.
  std::vector<std::array<int, 3>> net() {
    if (isFlat_ || !isOutlineKnown_) return {};
    double low[2], high[2];
    range_.Get(low[0], low[1], high[0], high[1]);
    // Points sorted by their parameter: sides along u at the lowest and highest v, then those along v.
    std::map<double, int> sides[2][2];
    std::set<int> outline;
    for (const auto& [ends, _] : bounds_) outline.insert({int(ends >> 32), int(ends & 0xFFFFFFFF)});
    for (const int corner : outline) {
      const size_t i = size_t(corner);
      const double at[] = {places_[i].at.X(), places_[i].at.Y()};
      bool isOnSide = false;
      for (int along : {0, 1}) {
        const int across = 1 - along;
        const double near = 1e-9 * (high[across] - low[across]);
        for (int end : {0, 1}) {
          if (std::abs(at[across] - (end ? high : low)[across]) > near) continue;
          sides[along][end][at[along]] = corner;
          isOnSide = true;
        }
      }
      if (!isOnSide) return {};
    }
    if (isWound_) return woundNet(sides);
    std::vector<double> steps[2];
    for (int along : {0, 1}) {
      const auto& [one, other] = sides[along];
      const double near = 1e-6 * (high[along] - low[along]);
      const auto isLevel = [&](const auto& a, const auto& b) { return std::abs(a.first - b.first) <= near; };
      if (one.size() < 3 || !std::ranges::equal(one, other, isLevel)) return {};
      for (const auto& [at, corner] : one) steps[along].push_back(at);
    }
    const size_t columns = steps[0].size(), rows = steps[1].size();
    constexpr size_t most = 20000;
    if (columns * rows > most || columns * rows < places_.size()) return {};
    std::vector<int> corners(columns * rows, -1);
    for (int end : {0, 1}) {
      size_t column = 0, row = 0;
      for (const auto& [at, corner] : sides[0][end]) corners[(end ? rows - 1 : 0) * columns + column++] = corner;
      for (const auto& [at, corner] : sides[1][end]) {
        int& known = corners[row++ * columns + (end ? columns - 1 : 0)];
        if (known >= 0 && known != corner) return {};
        known = corner;
      }
    }
    for (size_t i = 0; i < corners.size(); ++i) {
      if (corners[i] >= 0) continue;
      corners[i] = int(places_.size());
      const gp_Pnt2d at(steps[0][i % columns], steps[1][i / columns]);
      places_.push_back({surface_.Value(at.X(), at.Y()), at});
    }
    std::vector<std::array<int, 3>> all;
    for (size_t i = 0; i + columns < corners.size(); ++i) {
      if (i % columns == columns - 1) continue;
      const int a = corners[i], b = corners[i + 1], c = corners[i + columns + 1], d = corners[i + columns];
      all.insert(all.end(), {{a, b, c}, {a, c, d}});
    }
    return all;
  }

  // Grid for twisted faces: strips across the direction of the twist, each with a row of points in its middle. With
  // diagonals from side to side the body would become thicker or thinner, and opposite faces could touch. Only the two
  // short sides need matching points.
  std::vector<std::array<int, 3>> woundNet(const std::map<double, int> (&sides)[2][2]) {
    using Row = std::vector<std::pair<double, int>>;
    const auto isEven = [&](int axis) {
      double low[2], high[2];
      range_.Get(low[0], low[1], high[0], high[1]);
      const double near = 1e-6 * (high[axis] - low[axis]);
      return std::ranges::equal(sides[axis][0], sides[axis][1],
                                [&](const auto& a, const auto& b) { return std::abs(a.first - b.first) <= near; });
    };
    const int along = !isEven(0) || (isEven(1) && sides[0][0].size() > sides[1][0].size()) ? 0 : 1, across = 1 - along;
    const auto rowOf = [&](int axis, int end) { return Row(sides[axis][end].begin(), sides[axis][end].end()); };
    const Row begin = rowOf(across, 0), end = rowOf(across, 1), first = rowOf(along, 0), last = rowOf(along, 1);
    constexpr size_t most = 20000;
    if (!isEven(across) || std::min({begin.size(), first.size(), last.size()}) < 2 ||
        begin.size() * first.size() > most)
      return {};
    const auto add = [&](double at, double beside) {
      const gp_Pnt2d place = along ? gp_Pnt2d(beside, at) : gp_Pnt2d(at, beside);
      places_.push_back({surface_.Value(place.X(), place.Y()), place});
      return std::pair(at, int(places_.size()) - 1);
    };
    std::vector<std::array<int, 3>> all;
    const auto addTriangle = [&](int a, int b, int c) {
      all.push_back(along ? std::array{a, b, c} : std::array{a, c, b});
    };
    const auto join = [&](const Row& one, const Row& other) {
      for (size_t i = 0, k = 0; i + 1 < one.size() || k + 1 < other.size();) {
        const bool isFirst = k + 1 == other.size() || (i + 1 < one.size() && one[i + 1].first <= other[k + 1].first);
        addTriangle(one[i].second, other[k].second, isFirst ? one[i + 1].second : other[k + 1].second);
        ++(isFirst ? i : k);
      }
    };
    Row before = first;
    for (size_t column = 1; column < begin.size(); ++column) {
      Row after, middle;
      const double beside = begin[column].first, between = (begin[column - 1].first + beside) / 2;
      if (column + 1 == begin.size()) {
        after = last;
      } else {
        after.push_back({first.front().first, begin[column].second});
        for (size_t i = 1; i + 1 < first.size(); ++i) after.push_back(add(first[i].first, beside));
        after.push_back({first.back().first, end[column].second});
      }
      // Take the spacing from the side with more points: there, opposite faces are most alike.
      const Row& fuller = after.size() > before.size() ? after : before;
      for (size_t i = 1; i < fuller.size(); ++i)
        middle.push_back(add((fuller[i - 1].first + fuller[i].first) / 2, between));
      addTriangle(before.front().second, after.front().second, middle.front().second);
      join(before, middle);
      join(middle, after);
      addTriangle(before.back().second, middle.back().second, after.back().second);
      before = after;
    }
    return all;
  }

  static uint64_t keyOf(int a, int b) { return uint64_t(std::min(a, b)) << 32 | uint64_t(std::max(a, b)); }

  Side sideOf(int a, int b) {
    const auto [known, isNew] = sides_.try_emplace(keyOf(a, b));
    if (isNew) known->second = newSide(a, b);
    return known->second;
  }

  double lengthOf(int a, int b) const { return places_[size_t(a)].point.Distance(places_[size_t(b)].point); }

  bool isLong(int a, int b, const PathEdge* bound) const {
    constexpr double part = 1.0 / 30;
    if (bound) return std::abs(bound->until - bound->from) > part * curves_[size_t(bound->bound)].range;
    double low[2], high[2];
    range_.Get(low[0], low[1], high[0], high[1]);
    const gp_XY offset = places_[size_t(b)].at.XY() - places_[size_t(a)].at.XY();
    return std::abs(offset.X()) > part * (high[0] - low[0]) || std::abs(offset.Y()) > part * (high[1] - low[1]);
  }

  Side newSide(int a, int b) {
    // Takes about a second; boundaries have no limit, since adjacent faces need the same points.
    constexpr size_t most = 100000;
    const Place one = places_[size_t(a)], other = places_[size_t(b)];
    const auto bound = bounds_.find(keyOf(a, b));
    const bool isBound = bound != bounds_.end();
    // In invalid bodies, points may be away from their curves and surfaces. Measure from where they should be, since
    // dividing a side wouldn't bring it any nearer.
    const auto rightPlaceOf = [&](int corner) {
      if (!isBound)
        return size_t(corner) < nodes_.size() ? nodes_[size_t(corner)] : places_[size_t(corner)].point.XYZ();
      const auto& [curve, start, from, until] = bound->second;
      return curves_[size_t(curve)].curve->Value(start == corner ? from : until).XYZ();
    };
    const gp_XYZ start = rightPlaceOf(a);
    const gp_XYZ chord = rightPlaceOf(b) - start;
    const double length = chord.Modulus(), allowed = allowed_(pointOf(start + chord / 2), length * 0.6);
    const Side whole{allowed < outOfSight};
    if (!whole.isSeen || (!isBound && (isFlat_ || places_.size() >= size_t(mesh_->NbNodes()) + most))) return whole;
    double strays = 0;
    gp_Vec heading;  // tangent of a boundary curve, or normal of the surface
    const auto placeAt = [&](double part) {
      Place place;
      if (isBound) {
        const auto& [curve, start, from, until] = bound->second;
        const double at = from + (until - from) * (start == a ? part : 1 - part);
        curves_[size_t(curve)].curve->D1(at, place.point, heading);
        if (!isFlat_) place.at = curves_[size_t(curve)].onSurface->Value(at);
      } else {
        const auto between = [&](double x, double y, Pole any) {
          return one.pole == any ? y : other.pole == any ? x : x + (y - x) * part;
        };
        place.at = {between(one.at.X(), other.at.X(), kAnyU), between(one.at.Y(), other.at.Y(), kAnyV)};
        gp_Vec alongU, alongV;
        surface_.D1(place.at.X(), place.at.Y(), place.point, alongU, alongV);
        heading = alongU.Crossed(alongV);
      }
      const gp_Vec offset = place.point.XYZ() - start - chord * part;
      const bool hasNormal = !isBound && heading.SquareMagnitude() > 0;  // facets deviate only along the normal
      strays = hasNormal ? std::abs(offset * heading) / heading.Magnitude() : offset.Magnitude();
      return place;
    };
    const Place middle = placeAt(0.5);
    // At an inflection the midpoint alone doesn't show the deviation.
    if (strays <= allowed) placeAt(0.25);
    const gp_Vec before = heading;
    if (strays <= allowed) placeAt(0.75);
    if (!(strays > allowed)) {
      // Parts that are thin compared with their body stay round, with at least sixteen sides, even if the tolerance is
      // large. Not so for short sides: sharp ridges and rough faces bend as much at any length.
      constexpr size_t enough = 20000;
      const bool isRound = (isBound || places_.size() < size_t(mesh_->NbNodes()) + enough) &&
                           before.SquareMagnitude() > 0 && heading.SquareMagnitude() > 0 &&
                           before.Angle(heading) > OdaPI / 8.5 && isLong(a, b, isBound ? &bound->second : nullptr);
      if (!isRound) return whole;
    }
    const int place = int(places_.size());
    places_.push_back(middle);
    if (isBound) {
      const auto [curve, start, from, until] = bound->second;
      const double at = (from + until) / 2;
      bounds_[keyOf(start, place)] = {curve, start, from, at};
      bounds_[keyOf(place, start == a ? b : a)] = {curve, place, at, until};
    }
    return {true, place};
  }

  const Handle(Poly_Triangulation) mesh_;
  const GeomAdaptor_Surface surface_;
  const DeviationAt& allowed_;
  bool isFlat_ = false;  // planar, or without surface parameters
  bool isOutlineKnown_ = false;
  bool isWound_ = false;  // has edges with winding, like the faces of a twisted bar
  Bnd_Box2d range_;       // range of the surface parameters
  std::vector<Place> places_;
  std::vector<gp_XYZ> nodes_;  // exact surface points of the nodes that came from the kernel
  std::vector<Bound> curves_;
  std::unordered_map<uint64_t, PathEdge> bounds_;
  std::unordered_map<uint64_t, Side> sides_;
};

// Whether the triangulation is exact: a planar face with straight edges only.
bool isAngular(const TopoDS_Face& face) {
  if (BRepAdaptor_Surface(face, false).GetType() != GeomAbs_Plane) return false;
  for (TopExp_Explorer edges(face, TopAbs_EDGE); edges.More(); edges.Next())
    if (BRepAdaptor_Curve(TopoDS::Edge(edges.Current())).GetType() != GeomAbs_Line) return false;
  return true;
}

void takeAll(const Poly_Triangulation& mesh, const TopLoc_Location& place, bool isTurned, BodyTriangles& to) {
  to.points.reserve(size_t(mesh.NbNodes()));
  to.faces.reserve(4 * size_t(mesh.NbTriangles()));
  for (int i = 1; i <= mesh.NbNodes(); ++i) to.points.append(pointOf(mesh.Node(i).Transformed(place)));
  for (int i = 1; i <= mesh.NbTriangles(); ++i) {
    int a, b, c;
    mesh.Triangle(i).Get(a, b, c);
    if (isTurned) std::swap(b, c);
    to.faces.insert(to.faces.end(), {3, a - 1, b - 1, c - 1});
  }
}

}  // namespace

std::vector<BodyTriangles> dividedTriangles(const ModelBody& body, const DeviationAt& allowed) {
  std::vector<BodyTriangles> all;
  FacesOfEdges neighbours;
  TopExp::MapShapesAndAncestors(body.shape, TopAbs_EDGE, TopAbs_FACE, neighbours);
  for (const TopoDS_Face& face : body.faces) {
    BodyTriangles& part = all.emplace_back();
    TopLoc_Location place;
    const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
    if (mesh.IsNull()) continue;
    if (isAngular(face)) {
      takeAll(*mesh, place, face.Orientation() == TopAbs_REVERSED, part);
      continue;
    }
    DividedFace divided(face, mesh, place, allowed);
    divided.takeEdges(face, place, neighbours);
    divided.divide(face.Orientation() == TopAbs_REVERSED, part);
  }
  return all;
}
