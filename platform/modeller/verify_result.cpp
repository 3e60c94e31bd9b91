// Checks the results of operations by intersecting them and their sources with test lines. The kernel sometimes loses
// whole parts of a body although the rest is closed and looks valid.
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRepTools.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <gp_Lin.hxx>

#include "modeller/shapes.h"

namespace {

class Skin {
 public:
  explicit Skin(const TopoDS_Shape& body) : body_(body) {
    for (const TopoDS_Shape& face : pieces(withShortFaces(body), TopAbs_FACE)) {
      parts_.push_back({TopoDS::Face(face)});
      BRepBndLib::Add(face, parts_.back().box, false);
      box_.Add(parts_.back().box);
    }
  }

  // Where the line enters and leaves the body, alternately. Nothing if ambiguous, for example if the line runs along an
  // edge.
  std::optional<std::vector<double>> crossings(const gp_Lin& line) {
    if (box_.IsVoid() || box_.IsOut(line)) return std::vector<double>();
    const auto met = meetings(line);
    if (!met) return std::nullopt;
    std::vector<std::pair<double, bool>> all;
    for (const auto& [at, transition] : *met)
      if (transition != IntCurveSurface_Tangent) all.emplace_back(at, transition == IntCurveSurface_In);
    std::vector<double> places;
    for (size_t i = 0; i < all.size();) {  // a line through an edge meets two faces at once
      size_t next = i + 1;
      bool isTouched = false;
      for (; next < all.size() && all[next].first - all[i].first < 1e-5; ++next)
        isTouched |= all[next].second != all[i].second;
      if (!isTouched) {
        if (all[i].second != (places.size() % 2 == 0)) return std::nullopt;
        places.push_back(all[i].first);
      }
      i = next;
    }
    if (places.size() % 2) return std::nullopt;
    return places;
  }

  // Whether the line enters the body twice without leaving it, or leaves it before entering. Ignores intersections
  // closer together than `near`, since the line may run through an edge there.
  bool hasNoSense(const gp_Lin& line, double near) {
    const auto all = meetings(line);
    if (!all) return false;
    int depth = 0, least = 0, most = 0;
    for (size_t i = 0; i < all->size(); ++i) {
      const auto& [at, transition] = (*all)[i];
      if (transition == IntCurveSurface_Tangent || (i && at - (*all)[i - 1].first < near)) return false;
      depth += transition == IntCurveSurface_In ? 1 : -1;
      least = std::min(least, depth);
      most = std::max(most, depth);
    }
    return depth == 0 && (least < 0 || most > 1);
  }

  bool holds(const gp_Pnt& point) {
    if (box_.IsVoid() || box_.IsOut(point)) return false;
    if (!inside_) inside_ = std::make_unique<BRepClass3d_SolidClassifier>(body_);
    inside_->Perform(point, 1e-6);
    return inside_->State() == TopAbs_IN;
  }

  // Sample points with the tangent and the normal of the face: at least one per face, or on a subset of the faces if
  // there are too many.
  std::vector<gp_Ax2> places(size_t least, size_t most) const {
    std::vector<gp_Ax2> all;
    if (parts_.empty()) return all;
    const size_t count = std::clamp(parts_.size(), least, most), each = std::max<size_t>(1, count / parts_.size()),
                 chosen = std::min(count, parts_.size());
    for (size_t k = 0; k < chosen; ++k) {
      const TopoDS_Face& face = parts_[k * parts_.size() / chosen].face;
      double u1, u2, v1, v2;
      BRepTools::UVBounds(face, u1, u2, v1, v2);
      BRepTopAdaptor_FClass2d onFace(face, 1e-7);
      const BRepAdaptor_Surface surface(face, false);
      for (size_t i = 1, found = 0; found < each && i < 8 * each; ++i) {
        const double along = std::fmod(double(i) * 0.7548776662, 1), across = std::fmod(double(i) * 0.5698402910, 1);
        const gp_Pnt2d at(u1 + (u2 - u1) * along, v1 + (v2 - v1) * across);
        if (onFace.Perform(at) != TopAbs_IN) continue;
        gp_Pnt point;
        gp_Vec u, v;
        surface.D1(at.X(), at.Y(), point, u, v);
        const gp_Vec out = u.Crossed(v);
        const bool isClear = out.Magnitude() > 1e-9 * u.Magnitude() * v.Magnitude();
        all.push_back(isClear ? gp_Ax2(point, out, u) : gp_Ax2(point, gp::DZ()));
        ++found;
      }
    }
    return all;
  }
  std::vector<gp_Pnt> points(size_t least, size_t most) const {
    std::vector<gp_Pnt> all;
    for (const gp_Ax2& place : places(least, most)) all.push_back(place.Location());
    return all;
  }
  double size() const { return box_.IsVoid() ? 0 : std::sqrt(box_.SquareExtent()); }

 private:
  struct Part {
    TopoDS_Face face;
    Bnd_Box box{};
    std::unique_ptr<IntCurvesFace_Intersector> cut{};
  };

  // Intersections of the line with all faces, sorted. Nothing if the line runs along a face.
  using Meetings = std::vector<std::pair<double, IntCurveSurface_TransitionOnCurve>>;
  std::optional<Meetings> meetings(const gp_Lin& line) {
    Meetings all;
    for (Part& part : parts_) {
      if (part.box.IsOut(line)) continue;
      if (!part.cut) part.cut = std::make_unique<IntCurvesFace_Intersector>(part.face, 1e-7);
      IntCurvesFace_Intersector& cut = *part.cut;
      cut.Perform(line, -RealLast(), RealLast());
      if (!cut.IsDone() || cut.IsParallel()) return std::nullopt;
      for (int i = 1; i <= cut.NbPnt(); ++i) all.emplace_back(cut.WParameter(i), cut.Transition(i));
    }
    std::ranges::sort(all);
    return all;
  }

  TopoDS_Shape body_;
  std::vector<Part> parts_;
  Bnd_Box box_;
  std::unique_ptr<BRepClass3d_SolidClassifier> inside_;
};

// Whether a spline surface folds back within its face, like the inner side of a bend that is too tight for its pipe. At
// a fold the normal flips between points that are arbitrarily close.
bool isFolded(const TopoDS_Face& face, int lines) {
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() != GeomAbs_BSplineSurface && surface.GetType() != GeomAbs_OffsetSurface) return false;
  BRepTopAdaptor_FClass2d onFace(face, 1e-7);
  const auto outOf = [&](const gp_XY& at) {
    gp_Pnt point;
    gp_Vec u, v;
    surface.D1(at.X(), at.Y(), point, u, v);
    return u.Crossed(v);
  };
  const auto turns = [&](gp_XY from, gp_XY until, gp_Vec here, gp_Vec there) {
    for (int i = 0; i < 8 && here.Dot(there) < 0; ++i) {
      const gp_XY middle = (from + until) / 2;
      const gp_Vec between = outOf(middle);
      if (here.Dot(between) < 0) {
        until = middle;
        there = between;
      } else {
        from = middle;
        here = between;
      }
    }
    return here.Dot(there) < -0.9 * here.Magnitude() * there.Magnitude() && onFace.Perform(gp_Pnt2d(from)) == TopAbs_IN;
  };
  std::array<std::vector<double>, 2> places =
      knotsOf(BRepAdaptor_Surface(face));  // the sharpest bends are at the knots
  for (std::vector<double>& along : places) {
    const std::vector<double> knots = std::exchange(along, {});
    const size_t steps = 120 / (knots.size() - 1) + 1;
    for (size_t i = 1; i < (knots.size() - 1) * steps; ++i)
      along.push_back(std::lerp(knots[i / steps], knots[i / steps + 1], double(i % steps) / double(steps)));
  }
  for (int i = 0; i < 2 * lines; ++i) {
    const std::vector<double>& across = places[size_t(i + 1) % 2];
    const double beside = across[size_t((i / 2 + 0.5) / lines * double(across.size()))];
    gp_XY before;
    gp_Vec last;
    for (const double along : places[size_t(i) % 2]) {
      const gp_XY at = i % 2 ? gp_XY(beside, along) : gp_XY(along, beside);
      const gp_Vec out = outOf(at);
      if (last.Dot(out) < 0 && turns(before, at, last, out)) return true;
      before = at;
      last = out;
    }
  }
  return false;
}

}  // namespace

TopoDS_Shape requireNoSelfIntersection(const TopoDS_Shape& body, const Balls& doubted) {
  if (pieces(body, TopAbs_SOLID).empty()) return body;
  const std::vector<TopoDS_Shape> faces = pieces(body, TopAbs_FACE);
  const int lines = std::clamp(96 / int(faces.size()), 3, 24);  // test lines per face
  for (const TopoDS_Shape& face : faces)
    if (isFolded(TopoDS::Face(face), lines)) throw Standard_Failure("it would cross itself");
  Skin skin(body);
  double turn = 0;
  int found = 0;
  // Choose line directions relative to the faces, so that the result doesn't depend on the body's orientation.
  for (const gp_Ax2& place : skin.places(400, 400)) {
    turn += 2.39996323;
    const gp_Vec direction = gp_Vec(place.XDirection()) * std::cos(turn) + gp_Vec(place.YDirection()) * std::sin(turn) +
                             gp_Vec(place.Direction()) * std::cos(1.7 * turn);
    if (skin.hasNoSense(gp_Lin(place.Location(), direction), 1e-4 * skin.size()) && ++found > 1)
      throw Standard_Failure("it would cross itself");
  }
  const auto anyDirection = [&] {
    turn += 2.39996323;
    const double height = std::cos(1.7 * turn);
    return gp_Vec(std::cos(turn), std::sin(turn), height).Normalized();
  };
  for (const gp_Pnt& center : doubted.centers) {
    constexpr int lines = 24;
    found = 0;
    for (int i = 0; i < lines; ++i) {
      const gp_Pnt through = center.Translated(anyDirection() * (doubted.radius * (i % 4) / 4));
      if (skin.hasNoSense(gp_Lin(through, anyDirection()), doubted.radius / 100) && ++found > 1)
        throw Standard_Failure("it would cross itself");
    }
  }
  return body;
}

double verifyByTestLines(const TopoDS_Shape& made, const std::vector<TopoDS_Shape>& sources,
                         const ShouldContainPoint& isKept) {
  std::vector<Skin> skins;
  for (const TopoDS_Shape& source : sources) skins.emplace_back(source);
  skins.emplace_back(made);
  double size = 0;
  for (const Skin& skin : skins) size = std::max(size, skin.size());
  const size_t least = std::max<size_t>(2, 60 / skins.size()), most = std::max<size_t>(2, 400 / skins.size());
  std::vector<bool> inside(skins.size());
  const auto isRight = [&] {
    const std::vector<bool> those(inside.begin(), inside.end() - 1);
    return isKept(those) == inside.back();
  };
  double turn = 0;
  int lines = 0, unclear = 0;
  for (const Skin& skin : skins) {
    for (const gp_Pnt& point : skin.points(least, most)) {
      turn += 2.39996323;
      const double height = std::cos(1.7 * turn);
      const gp_Lin line(point, gp_Dir(std::cos(turn), std::sin(turn), height));
      std::vector<std::pair<double, size_t>> marks;
      size_t clear = 0;
      for (; clear < skins.size(); ++clear) {
        const auto places = skins[clear].crossings(line);
        if (!places) break;
        for (const double place : *places) marks.emplace_back(place, clear);
      }
      lines += clear >= sources.size();
      if (clear == sources.size()) ++unclear;  // faces cross each other or leave gaps
      if (clear < skins.size()) continue;
      std::ranges::sort(marks);
      inside.assign(skins.size(), false);
      bool isDoubted = false;  // the line found a difference, but testing the point itself didn't confirm it
      for (size_t i = 0; i + 1 < marks.size(); ++i) {
        inside[marks[i].second] = !inside[marks[i].second];
        if (marks[i + 1].first - marks[i].first < 1e-4 * size || isRight()) continue;
        const std::vector<bool> told = inside;
        const gp_Pnt middle =
            line.Location().Translated(gp_Vec(line.Direction()) * ((marks[i].first + marks[i + 1].first) / 2));
        for (size_t k = 0; k < skins.size(); ++k) inside[k] = skins[k].holds(middle);
        if (!isRight()) return 1;
        inside = told;
        isDoubted = true;
      }
      unclear += isDoubted;
    }
  }
  return lines ? double(unclear) / lines : 0;
}
