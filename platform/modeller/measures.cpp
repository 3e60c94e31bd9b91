// Mass properties. Volume, area and moments are integrals along the edges of the faces, by Gauss quadrature between the
// knots of curves and surfaces: exact for planar faces, and practically exact for others.
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepTools.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <ElSLib.hxx>
#include <GProp_GProps.hxx>
#include <GProp_PrincipalProps.hxx>
#include <Geom2dAdaptor_Curve.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TopExp_Explorer.hxx>
#include <math.hxx>
#include <math_Vector.hxx>

#include <array>

#include "modeller/model_body.h"

namespace {

constexpr int order = 10;

template <class Add>
void overSpan(double from, double until, Add add) {
  struct Rule {
    math_Vector points{1, order}, weights{1, order};
    Rule() {
      math::GaussPoints(order, points);
      math::GaussWeights(order, weights);
    }
  };
  static const Rule rule;
  const double middle = (from + until) / 2, half = (until - from) / 2;
  for (int i = 1; i <= order; ++i) add(middle + half * rule.points(i), half * rule.weights(i));
}

// Volume; its first moments x y z; second moments x² y² z² and xy yz zx; area vector; total area.
using Sums = std::array<double, 14>;
void addTo(Sums& all, const Sums& some, double times) {
  for (size_t i = 0; i < all.size(); ++i) all[i] += some[i] * times;
}

class FaceSums {
 public:
  FaceSums(const TopoDS_Face& face, const gp_XYZ& origin)
      : face_(TopoDS::Face(face.Oriented(TopAbs_FORWARD))), origin_(origin), surface_(face_, false) {
    BRepTools::UVBounds(face_, low_[0], high_[0], low_[1], high_[1]);
    TColStd_Array1OfReal u(1, surface_.NbUIntervals(GeomAbs_CN) + 1), v(1, surface_.NbVIntervals(GeomAbs_CN) + 1);
    surface_.UIntervals(u, GeomAbs_CN);
    surface_.VIntervals(v, GeomAbs_CN);
    knots_[0] = within(u, 0);
    knots_[1] = within(v, 1);
  }

  Sums sums() const {
    Sums all{};
    for (TopExp_Explorer edges(face_, TopAbs_EDGE); edges.More(); edges.Next()) {
      const TopoDS_Edge edge = TopoDS::Edge(edges.Current());
      const bool isReversed = edge.Orientation() == TopAbs_REVERSED;
      if (!isReversed && edge.Orientation() != TopAbs_FORWARD) continue;
      double from, until;
      const Handle(Geom2d_Curve) line = BRep_Tool::CurveOnSurface(edge, face_, from, until);
      if (line.IsNull()) throw Standard_Failure("an edge without a place on its face");
      const std::vector<double> parts = partsOf(Geom2dAdaptor_Curve(line, from, until));
      for (size_t i = 1; i < parts.size(); ++i) {
        overSpan(parts[i - 1], parts[i], [&](double t, double weight) {
          gp_Pnt2d at;
          gp_Vec2d along;
          line->D1(t, at, along);
          if (std::abs(along.Y()) > 1e-14) addTo(all, upTo(at), weight * along.Y() * (isReversed ? -1 : 1));
        });
      }
    }
    return all;
  }

 private:
  std::vector<double> within(const TColStd_Array1OfReal& values, int axis) const {
    const double near = 1e-9 * (high_[axis] - low_[axis]);
    std::vector<double> inside;
    for (const double value : values)
      if (value > low_[axis] + near && value < high_[axis] - near) inside.push_back(value);
    return inside;
  }

  // Divides a boundary curve at its own knots and where it crosses knots of the surface.
  std::vector<double> partsOf(const Geom2dAdaptor_Curve& line) const {
    TColStd_Array1OfReal own(1, line.NbIntervals(GeomAbs_CN) + 1);
    line.Intervals(own, GeomAbs_CN);
    std::vector<double> parts{own.First()};
    for (int i = own.Lower(); i < own.Upper(); ++i) {
      constexpr int pieces = 4;
      for (int k = 1; k <= pieces; ++k) {
        const double from = parts.back(), until = own(i) + (own(i + 1) - own(i)) * k / pieces;
        std::vector<double> crossings;
        for (int axis = 0; axis < 2; ++axis) {
          const auto past = [&](double t, double knot) { return line.Value(t).Coord(axis + 1) > knot; };
          for (const double knot : knots_[axis]) {
            double a = from, b = until;
            if (past(a, knot) == past(b, knot)) continue;
            for (int step = 0; step < 50; ++step) (past((a + b) / 2, knot) == past(a, knot) ? a : b) = (a + b) / 2;
            crossings.push_back(a);
          }
        }
        std::ranges::sort(crossings);
        parts.insert(parts.end(), crossings.begin(), crossings.end());
        parts.push_back(until);
      }
    }
    return parts;
  }

  // Integral along a line of constant v, from the lowest u to this point.
  Sums upTo(const gp_Pnt2d& at) const {
    Sums all{};
    std::vector<double> ends{low_[0]};
    for (const double knot : knots_[0])
      if (knot < at.X()) ends.push_back(knot);
    if (std::abs(at.X() - low_[0]) < 1e-12 * (high_[0] - low_[0])) return all;
    ends.push_back(at.X());
    const int pieces = surface_.GetType() == GeomAbs_Plane || ends.size() > 2 ? 1 : 3;
    for (size_t i = 1; i < ends.size(); ++i) {
      const double step = (ends[i] - ends[i - 1]) / pieces;
      for (int k = 0; k < pieces; ++k)
        overSpan(ends[i - 1] + step * k, ends[i - 1] + step * (k + 1),
                 [&](double u, double weight) { addTo(all, at_(u, at.Y()), weight); });
    }
    return all;
  }

  Sums at_(double u, double v) const {
    gp_Pnt point;
    gp_Vec alongU, alongV;
    surface_.D1(u, v, point, alongU, alongV);
    const gp_Vec n = alongU.Crossed(alongV);
    const double x = point.X() - origin_.X(), y = point.Y() - origin_.Y(), z = point.Z() - origin_.Z();
    return {(x * n.X() + y * n.Y() + z * n.Z()) / 3,
            x * x / 2 * n.X(),
            y * y / 2 * n.Y(),
            z * z / 2 * n.Z(),
            x * x * x / 3 * n.X(),
            y * y * y / 3 * n.Y(),
            z * z * z / 3 * n.Z(),
            x * x * y / 2 * n.X(),
            y * y * z / 2 * n.Y(),
            z * z * x / 2 * n.Z(),
            n.X(),
            n.Y(),
            n.Z(),
            n.Magnitude()};
  }

  const TopoDS_Face face_;
  const gp_XYZ origin_;
  const BRepAdaptor_Surface surface_;
  double low_[2], high_[2];
  std::vector<double> knots_[2];
};

struct KnownProperties : GProp_GProps {
  KnownProperties(const gp_XYZ& centroid, double mass, const gp_Mat& matrix) {
    loc = centroid;
    dim = mass;
    inertia = matrix;
  }
};

// The extreme points of a sphere or torus in a direction: there, the surface is perpendicular to it.
std::vector<gp_Pnt> farthestOn(const BRepAdaptor_Surface& surface, const gp_Vec& to) {
  if (surface.GetType() == GeomAbs_Sphere)
    return {surface.Sphere().Location().Translated(to * surface.Sphere().Radius())};
  const gp_Torus ring = surface.Torus();
  const gp_Vec axis = ring.Axis().Direction();
  gp_Vec across = to - axis * to.Dot(axis);
  // A whole circle of extreme points: any of them will do.
  if (across.Magnitude() < 1e-9) across = ring.XAxis().Direction();
  const gp_Pnt top = ring.Location().Translated(to * ring.MinorRadius());
  const gp_Vec reach = across.Normalized() * ring.MajorRadius();
  return {top.Translated(reach), top.Translated(-reach)};
}

// Extends the box by the extreme points of a curved face within its outline, which may exclude most of the surface.
void addFarthest(const TopoDS_Face& face, const BRepAdaptor_Surface& surface, OdGeExtents3d& all) {
  const BRepTopAdaptor_FClass2d outline(face, 1e-9);
  double low[2], high[2], step[2];
  BRepTools::UVBounds(face, low[0], high[0], low[1], high[1]);
  const int counts[] = {std::max(4 * surface.NbUIntervals(GeomAbs_CN), 12),
                        std::max(4 * surface.NbVIntervals(GeomAbs_CN), 12)};
  for (int i = 0; i < 2; ++i) step[i] = (high[i] - low[i]) / counts[i];
  struct Top {
    double height = -std::numeric_limits<double>::infinity(), u = 0, v = 0;
    gp_Pnt point{};
  };
  const auto heightOf = [](const gp_Pnt& point, int direction) {
    return (direction % 2 ? -1 : 1) * point.Coord(direction / 2 + 1);
  };
  std::array<Top, 6> tops;  // highest and lowest along each axis
  for (int i = 0; i <= counts[0]; ++i) {
    for (int j = 0; j <= counts[1]; ++j) {
      const double u = low[0] + i * step[0], v = low[1] + j * step[1];
      const gp_Pnt point = surface.Value(u, v);
      bool isInside = false;
      for (int direction = 0; direction < 6; ++direction) {
        const double height = heightOf(point, direction);
        if (height <= tops[size_t(direction)].height) continue;
        if (!isInside && outline.Perform(gp_Pnt2d(u, v)) == TopAbs_OUT) break;
        isInside = true;
        tops[size_t(direction)] = {height, u, v, point};
      }
    }
  }
  for (int direction = 0; direction < 6; ++direction) {  // refine by hill climbing with decreasing steps
    Top& top = tops[size_t(direction)];
    if (std::isinf(top.height)) continue;
    int left = 300;
    for (double part = 0.5; part > 1e-8 && left > 0; --left) {
      const Top from = top;
      for (int side = 0; side < 9; ++side) {
        const double u = std::clamp(from.u + (side % 3 - 1) * part * step[0], low[0], high[0]),
                     v = std::clamp(from.v + (side / 3 - 1) * part * step[1], low[1], high[1]);
        const gp_Pnt point = surface.Value(u, v);
        const double height = heightOf(point, direction);
        if (height > top.height && outline.Perform(gp_Pnt2d(u, v)) != TopAbs_OUT) top = {height, u, v, point};
      }
      if (top.height == from.height) part /= 2;
    }
    all.addPoint(pointOf(top.point));
  }
}

bool isRuled(const BRepAdaptor_Surface& surface) {  // its extreme points are on its edges
  switch (surface.GetType()) {
    case GeomAbs_Plane:
    case GeomAbs_Cylinder:
    case GeomAbs_Cone:
    case GeomAbs_SurfaceOfExtrusion:
      return true;
    case GeomAbs_BSplineSurface:
    case GeomAbs_BezierSurface:
      return surface.UDegree() == 1 || surface.VDegree() == 1;
    default:
      return false;
  }
}

}  // namespace

static OdGeExtents3d extentsOf(const ModelBody& body) {
  OdGeExtents3d all;
  const BodyParts& parts = partsOf(body);
  for (const BodyParts::Edge& edge : parts.edges) all.addExt(edge.curve->extents());
  for (const OdGePoint3d& vertex : parts.vertices) all.addPoint(vertex);
  for (const TopoDS_Face& face : body.faces) {
    const BRepAdaptor_Surface surface(face, false);
    if (isRuled(surface)) continue;
    if (surface.GetType() == GeomAbs_Sphere || surface.GetType() == GeomAbs_Torus) {
      const BRepTopAdaptor_FClass2d inside(face, 1e-9);
      for (const gp_Dir& axis : {gp::DX(), gp::DY(), gp::DZ()}) {
        for (const double side : {-1, 1}) {
          for (const gp_Pnt& point : farthestOn(surface, gp_Vec(axis) * side)) {
            double u, v;
            if (surface.GetType() == GeomAbs_Sphere)
              ElSLib::Parameters(surface.Sphere(), point, u, v);
            else
              ElSLib::Parameters(surface.Torus(), point, u, v);
            if (inside.Perform(gp_Pnt2d(u, v)) != TopAbs_OUT) all.addPoint(pointOf(point));
          }
        }
      }
      continue;
    }
    addFarthest(face, surface, all);
  }
  return all;
}

BodyMeasures measuresOf(const TopoDS_Shape& shape) {
  Bnd_Box box;
  BRepBndLib::Add(shape, box, false);
  BodyMeasures m;
  if (box.IsVoid()) return m;
  const gp_XYZ origin = (box.CornerMin().XYZ() + box.CornerMax().XYZ()) / 2;
  Sums all{};
  const auto add = [&](const TopoDS_Shape& one, bool isClosed) {
    const TopoDS_Face face = TopoDS::Face(one);
    Sums some = FaceSums(face, origin).sums();
    m.area += std::abs(some.back());
    if (isClosed) addTo(all, some, face.Orientation() == TopAbs_REVERSED ? -1 : 1);
  };
  for (TopExp_Explorer shells(shape, TopAbs_SHELL); shells.More(); shells.Next()) {
    const bool isClosed = BRep_Tool::IsClosed(shells.Current());
    for (TopExp_Explorer faces(shells.Current(), TopAbs_FACE); faces.More(); faces.Next())
      add(faces.Current(), isClosed);
  }
  for (TopExp_Explorer faces(shape, TopAbs_FACE, TopAbs_SHELL); faces.More(); faces.Next()) add(faces.Current(), false);
  // For a closed body the area vector is zero. If it isn't, the body has no valid volume.
  if (gp_XYZ(all[10], all[11], all[12]).Modulus() > 0.01 * m.area) return m;
  const double volume = m.volume = all[0];
  if (std::abs(volume) < 1e-300) return m;
  const gp_XYZ local(all[1] / volume, all[2] / volume, all[3] / volume), centroid = origin + local;
  m.centroid = pointOf(centroid);
  double squares[3], products[3];  // relative to the centroid
  for (int i = 0; i < 3; ++i) {
    const double a = local.Coord(i + 1), b = local.Coord((i + 1) % 3 + 1);
    squares[i] = all[size_t(4 + i)] - volume * a * a;
    products[i] = all[size_t(7 + i)] - volume * a * b;
  }
  gp_Mat matrix;
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const double a = centroid.Coord(i + 1), b = centroid.Coord(j + 1), c = centroid.Coord(k + 1);
    matrix(i + 1, i + 1) = squares[j] + squares[k];
    matrix(i + 1, j + 1) = matrix(j + 1, i + 1) = -products[i];
    m.moments[i] = squares[j] + squares[k] + volume * (b * b + c * c);
    m.products[i] = products[i] + volume * a * b;
  }
  const GProp_PrincipalProps principal = KnownProperties(centroid, volume, matrix).PrincipalProperties();
  principal.Moments(m.principalMoments[0], m.principalMoments[1], m.principalMoments[2]);
  m.principalAxes[0] = vectorOf(principal.FirstAxisOfInertia().XYZ());
  m.principalAxes[1] = vectorOf(principal.SecondAxisOfInertia().XYZ());
  m.principalAxes[2] = vectorOf(principal.ThirdAxisOfInertia().XYZ());
  return m;
}

const OdGeExtents3d& boxOf(const ModelBody& body) {
  if (!body.box) body.box = extentsOf(body);
  return *body.box;
}
