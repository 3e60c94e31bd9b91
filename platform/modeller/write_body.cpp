// Writes bodies as the records that drawings and files store.
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <GeomConvert.hxx>
#include <GeomConvert_ApproxSurface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <charconv>
#include <numeric>

#include "modeller/shapes.h"
#include "solids/body_output.h"

namespace {

using Item = std::function<void(BodyOutput&)>;  // one field of a record
using Items = std::vector<Item>;

Item link(int record) {
  return [=](BodyOutput& out) { out.reference(record); };
}
Item number(double value) {
  return [=](BodyOutput& out) { out.number(value); };
}
Item whole(int value) {
  return [=](BodyOutput& out) { out.whole(value); };
}
Item place(const gp_XYZ& p) {
  return [=](BodyOutput& out) { out.place({p.X(), p.Y(), p.Z()}); };
}
Item direction(const gp_XYZ& v) {
  return [=](BodyOutput& out) { out.direction({v.X(), v.Y(), v.Z()}); };
}
Item flag(const char* word, bool isSet = false) {
  return [=](BodyOutput& out) { out.flag(word, isSet); };
}
Item sense(bool isReversed) { return flag(isReversed ? "reversed" : "forward", isReversed); }
Item word(const char* word) {
  return [=](BodyOutput& out) { out.word(word); };
}
Item choice(const char* word, int number) {
  return [=](BodyOutput& out) { out.choice(word, number); };
}
Item unbounded(int ends) {
  return [=](BodyOutput& out) { out.unbounded(ends); };
}
const Item useCount = [](BodyOutput& out) { out.useCount(); };
const Item beginForm = [](BodyOutput& out) { out.beginForm(); };
const Item endForm = [](BodyOutput& out) { out.endForm(); };
const Item endLine = [](BodyOutput& out) { out.endLine(); };

class Writer {
 public:
  explicit Writer(const ModelBody& model, bool withRecords = true) {
    const TopoDS_Shape& shape = model.shape;
    const int body = add("body");
    if (hasAppearance(model)) {
      for (size_t i = 0; i < model.faces.size(); ++i) looks_.Bind(model.faces[i], model.parts->faces[i].look);
      for (size_t i = 0; i < model.edges.size(); ++i) looks_.Bind(model.edges[i], model.parts->edges[i].look);
    }
    std::vector<int> lumps;
    if (withRecords) {
      for (const TopoDS_Shape& solid : pieces(shape, TopAbs_SOLID)) lumps.push_back(lump(solid, body, true));
      for (const TopoDS_Shape& shell : pieces(shape, TopAbs_SHELL, TopAbs_SOLID))
        lumps.push_back(lump(shell, body, false));
      for (const TopoDS_Shape& face : pieces(shape, TopAbs_FACE, TopAbs_SHELL))
        lumps.push_back(lump(face, body, false));
      if (lumps.empty()) throw Standard_Failure("a body without faces");
      chain(lumps);
    }
    if (!withRecords || !std::ranges::all_of(pieces(shape, TopAbs_FACE), isPolygon)) addExactForm(shape, body);
    records_[size_t(body)].items = {link(withRecords ? lumps[0] : -1), link(-1), link(-1)};
    pairCoedges();
  }

  void write(BodyOutput& out, bool withExactForm = true) const {
    for (const Record& record : records_) {
      if (!withExactForm && record.type == exactFormRecord) continue;  // it is the last record, so links stay valid
      if (record.isAttribute)
        out.beginAttribute(record.type);
      else
        out.begin(record.type, record.attribute);
      for (const Item& item : record.items) item(out);
      out.end();
    }
  }

 private:
  struct Record {
    const char* type;
    Items items;
    int attribute = -1;
    bool isAttribute = false;
  };
  struct Coedge {
    int record, next, previous, loop, edge;
    bool isReversed;
  };

  int add(const char* type, Items items = {}) {
    records_.push_back({type, std::move(items), -1, false});
    return int(records_.size()) - 1;
  }
  // Links records to a list: each begins with the link to the next one.
  void chain(const std::vector<int>& records) {
    for (size_t i = 0; i < records.size(); ++i) {
      Items& items = records_[size_t(records[i])].items;
      items.insert(items.begin(), link(i + 1 < records.size() ? records[i + 1] : -1));
    }
  }

  void addLook(const TopoDS_Shape& part, int owner) {
    const PartAppearance* look = looks_.Seek(part);
    if (!look) return;
    std::vector<std::pair<const char*, Item>> found;
    if (const OdCmEntityColor color = look->color; color.isByColor()) {
      found.push_back({"truecolor-adesk-attrib", whole(int(color.color()))});
    } else if (!color.isNone()) {
      found.push_back({"color-adesk-attrib", whole(color.colorIndex())});
    }
    char handle[20] = {};
    std::to_chars(handle, std::end(handle) - 1, look->material, 16);
    const std::string text = handle;
    if (look->material) found.push_back({"material-tolvex-attrib", [=](BodyOutput& out) { out.text(text); }});
    const int first = int(records_.size()), last = first + int(found.size()) - 1;
    for (int i = first; i <= last; ++i) {
      const auto& [type, value] = found[size_t(i - first)];
      add(type, {link(i < last ? i + 1 : -1), link(i > first ? i - 1 : -1), link(owner), value});
      records_.back().isAttribute = true;
    }
    if (!found.empty()) records_[size_t(owner)].attribute = first;
  }

  // Whether a face is planar, with straight edges and no repeated vertex. For other faces the records are ambiguous:
  // reading them may give a different face.
  static bool isPolygon(const TopoDS_Shape& one) {
    const TopoDS_Face face = TopoDS::Face(one);
    TopTools_IndexedMapOfShape edges, corners;
    TopExp::MapShapes(face, TopAbs_EDGE, edges);
    TopExp::MapShapes(face, TopAbs_VERTEX, corners);
    return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane && edges.Extent() == corners.Extent() &&
           std::all_of(edges.cbegin(), edges.cend(), [](const TopoDS_Shape& one) {
             const TopoDS_Edge edge = TopoDS::Edge(one);
             return BRepAdaptor_Curve(edge).GetType() == GeomAbs_Line && BRep_Tool::MaxContinuity(edge) == GeomAbs_C0;
           });
  }
  // Also stores the kernel's own format, for bodies with ambiguous records.
  void addExactForm(const TopoDS_Shape& shape, int body) {
    std::vector<std::pair<TopoDS_Shape, PartAppearance>> looks;
    for (Looks::Iterator look(looks_); look.More(); look.Next()) looks.push_back({look.Key(), look.Value()});
    const int record = add(exactFormRecord, {link(-1), link(-1), link(body), number(0)});
    records_[size_t(record)].items.push_back([=](BodyOutput& out) {
      const std::string form = exactForm(packed(shape, looks));
      constexpr size_t most = 240;  // maximum length of a text
      out.whole(int((form.size() + most - 1) / most));
      for (size_t at = 0; at < form.size(); at += most) {
        out.text(form.substr(at, most));
        out.endLine();
      }
    });
    records_[size_t(record)].isAttribute = true;
    records_[size_t(body)].attribute = record;
  }

  int lump(const TopoDS_Shape& shape, int body, bool isSolid) {
    const int lump = add("lump");
    std::vector<int> shells;
    std::vector<TopoDS_Shape> parts;
    for (TopExp_Explorer e(shape, TopAbs_SHELL); e.More(); e.Next()) parts.push_back(e.Current());
    if (parts.empty()) parts.push_back(shape);
    for (const TopoDS_Shape& part : parts) {
      const int shell = add("shell");
      shells.push_back(shell);
      std::vector<int> faces;
      for (TopExp_Explorer e(part, TopAbs_FACE); e.More(); e.Next()) {
        faces.push_back(face(TopoDS::Face(e.Current()), shell, isSolid));
      }
      chain(faces);
      records_[size_t(shell)].items = {link(-1), link(faces.empty() ? -1 : faces[0]), link(-1), link(lump)};
    }
    chain(shells);
    records_[size_t(lump)].items = {link(shells[0]), link(body)};
    return lump;
  }

  int face(const TopoDS_Face& face, int shell, bool isSolid) {
    const int record = add("face");
    addLook(face, record);
    std::vector<int> loops;
    // Isolated points where bodies touch are there, too.
    for (TopExp_Explorer wire(face, TopAbs_WIRE); wire.More(); wire.Next())
      addLoops(TopoDS::Wire(wire.Current()), face, record, loops);
    chain(loops);
    bool isTurned = false;
    const int surface = this->surface(face, isTurned);
    const bool isReversed = (face.Orientation() == TopAbs_REVERSED) != isTurned;
    Items& items = records_[size_t(record)].items;
    items = {link(loops.empty() ? -1 : loops[0]), link(shell), link(-1), link(surface), sense(isReversed)};
    items.push_back(flag(isSolid ? "single" : "double", !isSolid));
    if (!isSolid) items.push_back(flag("out"));
    return record;
  }

  // Leaves out seams and poles, which only exist in the kernel. Without them a wire may consist of several loops, or
  // none.
  void addLoops(const TopoDS_Wire& wire, const TopoDS_Face& face, int record, std::vector<int>& loops) {
    std::vector<TopoDS_Edge> left;
    for (TopoDS_Iterator e(wire); e.More(); e.Next()) {
      const TopoDS_Edge edge = TopoDS::Edge(e.Value());
      const TopAbs_Orientation side = edge.Orientation();
      if (side != TopAbs_FORWARD && side != TopAbs_REVERSED) continue;  // another body touched the face here
      if (!BRep_Tool::Degenerated(edge) && !isSeam(edge, face)) left.push_back(edge);
    }
    while (!left.empty()) {
      std::vector<TopoDS_Edge> ring{left.front()};
      left.erase(left.begin());
      while (!TopExp::LastVertex(ring.back(), true).IsSame(TopExp::FirstVertex(ring.front(), true))) {
        const TopoDS_Vertex end = TopExp::LastVertex(ring.back(), true);
        const auto next = std::find_if(left.begin(), left.end(), [&](const TopoDS_Edge& edge) {
          return TopExp::FirstVertex(edge, true).IsSame(end);
        });
        if (next == left.end()) throw Standard_Failure("open loop");
        ring.push_back(*next);
        left.erase(next);
      }
      const int loop = add("loop"), count = int(ring.size()), first = loop + 1;
      for (int i = 0; i < count; ++i) add("coedge");
      loops.push_back(loop);
      records_[size_t(loop)].items = {link(first), link(record)};
      for (int i = 0; i < count; ++i) {
        const int edge = this->edge(ring[size_t(i)], first + i);
        const bool isReversed = ring[size_t(i)].Orientation() == TopAbs_REVERSED;
        coedges_.push_back(
            {first + i, first + (i + 1) % count, first + (i + count - 1) % count, loop, edge, isReversed});
      }
    }
  }

  void pairCoedges() {
    std::map<int, std::vector<int>> ofEdge;
    for (const Coedge& c : coedges_) ofEdge[c.edge].push_back(c.record);
    for (const Coedge& c : coedges_) {
      const std::vector<int>& all = ofEdge[c.edge];
      const size_t self = size_t(std::find(all.begin(), all.end(), c.record) - all.begin());
      records_[size_t(c.record)].items = {link(c.next),
                                          link(c.previous),
                                          link(all.size() > 1 ? all[(self + 1) % all.size()] : -1),
                                          link(c.edge),
                                          sense(c.isReversed),
                                          link(c.loop),
                                          useCount,
                                          link(-1)};
    }
  }

  int vertex(const TopoDS_Vertex& vertex, int edge) {
    if (const int* known = known_.Seek(vertex)) return *known;
    const int record = add("vertex");
    known_.Bind(vertex, record);
    const int point = add("point", {place(BRep_Tool::Pnt(vertex).XYZ())});
    records_[size_t(record)].items = {link(edge), useCount, link(point)};
    return record;
  }

  int edge(const TopoDS_Edge& edge, int coedge) {
    if (const int* known = known_.Seek(edge)) return *known;
    const int record = add("edge");
    known_.Bind(edge, record);
    addLook(edge, record);
    const TopoDS_Edge plain = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
    double from, until;
    const Handle(Geom_Curve) shape = BRep_Tool::Curve(plain, from, until);
    const int curve = this->curve(shape, from, until);
    const int start = vertex(TopExp::FirstVertex(plain), record), end = vertex(TopExp::LastVertex(plain), record);
    records_[size_t(record)].items = {
        link(start),  number(from), link(end),    number(until),
        link(coedge), link(curve),  sense(false), [](BodyOutput& out) { out.text("unknown"); }};
    return record;
  }

  static void addKnot(Items& items, double value, int times, bool isEnd) {
    items.push_back(number(value));
    items.push_back(whole(times - isEnd));
  }
  static void addPole(Items& items, const gp_XYZ& pole, bool isRational, double weight) {
    for (int axis = 1; axis <= 3; ++axis) items.push_back(number(pole.Coord(axis)));
    if (isRational) items.push_back(number(weight));
    items.push_back(endLine);
  }

  int curve(Handle(Geom_Curve) curve, double from, double until) {
    if (auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(curve)) curve = trimmed->BasisCurve();
    if (auto line = Handle(Geom_Line)::DownCast(curve)) {
      const gp_Lin l = line->Lin();
      return add("straight-curve", {place(l.Location().XYZ()), direction(l.Direction().XYZ()), unbounded(2)});
    }
    if (auto conic = Handle(Geom_Conic)::DownCast(curve); conic && conic->IsClosed()) {
      const auto ellipse = Handle(Geom_Ellipse)::DownCast(curve);
      const double radius = ellipse ? ellipse->MajorRadius() : Handle(Geom_Circle)::DownCast(curve)->Radius();
      const gp_Ax2& frame = conic->Position();
      return add("ellipse-curve", {place(frame.Location().XYZ()), direction(frame.Direction().XYZ()),
                                   direction(frame.XDirection().XYZ() * radius),
                                   number(ellipse ? ellipse->MinorRadius() / radius : 1), unbounded(2)});
    }
    const Handle(Geom_BSplineCurve) s = GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(curve, from, until));
    const bool isRational = s->IsRational();
    Items items{sense(false),
                beginForm,
                word("exactcur"),
                choice("full", 0),
                word(isRational ? "nurbs" : "nubs"),
                whole(s->Degree()),
                choice("open", 0),
                whole(s->NbKnots()),
                endLine};
    for (int i = 1; i <= s->NbKnots(); ++i) addKnot(items, s->Knot(i), s->Multiplicity(i), i == 1 || i == s->NbKnots());
    items.push_back(endLine);
    for (int i = 1; i <= s->NbPoles(); ++i) addPole(items, s->Pole(i).XYZ(), isRational, s->Weight(i));
    items.push_back(number(0));
    items.push_back(endLine);
    for (const char* missing : {"null_surface", "null_surface", "nullbs", "nullbs"}) {
      items.push_back(word(missing));
      items.push_back(endLine);
    }
    items.push_back(unbounded(2));
    items.push_back(endForm);
    items.push_back(unbounded(2));
    return add("intcurve-curve", std::move(items));
  }

  int surface(const TopoDS_Face& face, bool& isTurned) {
    Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
    if (auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface)) surface = trimmed->BasisSurface();
    const auto plain = Handle(Geom_ElementarySurface)::DownCast(surface);
    if (!plain) {
      double u[2], v[2];
      BRepTools::UVBounds(face, u[0], u[1], v[0], v[1]);  // extruded and revolved surfaces may be infinite
      if (!surface->IsKind(STANDARD_TYPE(Geom_BSplineSurface))) {
        if (auto offset = Handle(Geom_OffsetSurface)::DownCast(surface))
          return splineSurface(splineAlong(offset, u, v));
        surface = new Geom_RectangularTrimmedSurface(surface, u[0], u[1], v[0], v[1]);
      }
      return splineSurface(GeomConvert::SurfaceToBSplineSurface(surface));
    }
    const gp_Ax3& frame = plain->Position();
    const gp_XYZ center = frame.Location().XYZ(), axis = frame.Direction().XYZ(), x = frame.XDirection().XYZ();
    isTurned = !frame.Direct();
    const Item forward = flag("forward_v");
    if (auto s = Handle(Geom_SphericalSurface)::DownCast(surface)) {
      return add("sphere-surface",
                 {place(center), number(s->Radius()), direction(x), direction(axis), forward, unbounded(4)});
    }
    if (auto s = Handle(Geom_ToroidalSurface)::DownCast(surface)) {
      return add("torus-surface", {place(center), direction(axis), number(s->MajorRadius()), number(s->MinorRadius()),
                                   direction(x), forward, unbounded(4)});
    }
    if (surface->IsKind(STANDARD_TYPE(Geom_Plane))) {
      return add("plane-surface", {place(center), direction(axis), direction(x), forward, unbounded(4)});
    }
    double angle = 0, radius = 0;
    gp_XYZ base = center;
    if (auto s = Handle(Geom_CylindricalSurface)::DownCast(surface)) radius = s->Radius();
    if (auto s = Handle(Geom_ConicalSurface)::DownCast(surface)) {
      angle = s->SemiAngle();
      radius = s->RefRadius();
      // The reference circle must not be the apex.
      if (radius < 1e-3) {
        base += axis * (1 / std::tan(angle));
        radius += 1;
      }
    }
    return add("cone-surface",
               {place(base), direction(axis), direction(x * radius), number(1), unbounded(2), number(std::sin(angle)),
                number(std::cos(angle)), number(radius), sense(false), unbounded(4)});
  }

  // Approximating the offset of a wavy surface closely may take minutes and block the program. For such surfaces, moves
  // the control points of the basis surface until it passes through sampled offset points.
  static Handle(Geom_BSplineSurface)
      splineAlong(const Handle(Geom_OffsetSurface) & offset, const double (&u)[2], const double (&v)[2]) {
    constexpr int highestDegree = 14, mostPieces = 2500, rounds = 5;
    const Handle(Geom_Surface) surface = new Geom_RectangularTrimmedSurface(offset, u[0], u[1], v[0], v[1]);
    const GeomAdaptor_Surface form(surface);
    if (form.NbUIntervals(GeomAbs_C2) * form.NbVIntervals(GeomAbs_C2) <= mostPieces) {
      const GeomConvert_ApproxSurface spline(surface, 1e-4, GeomAbs_C1, GeomAbs_C1, highestDegree, highestDegree,
                                             mostPieces, 1);
      if (spline.IsDone()) return spline.Surface();
    }
    const Handle(Geom_BSplineSurface) spline = GeomConvert::SurfaceToBSplineSurface(
        new Geom_RectangularTrimmedSurface(offset->BasisSurface(), u[0], u[1], v[0], v[1]));
    spline->IncreaseDegree(std::max(3, spline->UDegree()), std::max(3, spline->VDegree()));
    const auto middleOf = [](const TColStd_Array1OfReal& knots, int pole, int degree) {
      return std::accumulate(&knots(pole + 1), &knots(pole + 1) + degree, 0.0) / degree;
    };
    for (int round = 0; round < rounds; ++round) {
      for (int i = 1; i <= spline->NbUPoles(); ++i) {
        const double across = middleOf(spline->UKnotSequence(), i, spline->UDegree());
        for (int j = 1; j <= spline->NbVPoles(); ++j) {
          const double along = middleOf(spline->VKnotSequence(), j, spline->VDegree());
          const gp_Vec step(spline->Value(across, along), offset->Value(across, along));
          spline->SetPole(i, j, spline->Pole(i, j).Translated(step));
        }
      }
    }
    return spline;
  }

  int splineSurface(const Handle(Geom_BSplineSurface) & s) {
    double u1, u2, v1, v2;
    s->Bounds(u1, u2, v1, v2);
    // Makes it non-periodic, with all knots inside.
    if (s->IsUPeriodic() || s->IsVPeriodic()) s->Segment(u1, u2, v1, v2);
    const bool isRational = s->IsURational() || s->IsVRational();
    Items items{sense(false),
                beginForm,
                word("exactsur"),
                choice("full", 0),
                word(isRational ? "nurbs" : "nubs"),
                whole(s->UDegree()),
                whole(s->VDegree())};
    if (isRational) items.push_back(choice("both", 0));
    for (const char* end : {"open", "open", "none", "none"}) items.push_back(choice(end, 0));
    const int u = s->NbUKnots(), v = s->NbVKnots();
    items.push_back(whole(u));
    items.push_back(whole(v));
    items.push_back(endLine);
    for (int i = 1; i <= u; ++i) addKnot(items, s->UKnot(i), s->UMultiplicity(i), i == 1 || i == u);
    items.push_back(endLine);
    for (int i = 1; i <= v; ++i) addKnot(items, s->VKnot(i), s->VMultiplicity(i), i == 1 || i == v);
    items.push_back(endLine);
    for (int j = 1; j <= s->NbVPoles(); ++j) {
      for (int i = 1; i <= s->NbUPoles(); ++i) addPole(items, s->Pole(i, j).XYZ(), isRational, s->Weight(i, j));
    }
    items.push_back(number(0));
    items.push_back(endLine);
    for (int list = 0; list < 6; ++list) items.push_back(whole(0));
    for (int end : {1, 0, 1, 0}) {
      items.push_back(flag("F", true));
      items.push_back(number(end));
    }
    items.push_back(endForm);
    items.push_back(unbounded(4));
    return add("spline-surface", std::move(items));
  }

  std::vector<Record> records_;
  std::vector<Coedge> coedges_;
  using Looks = NCollection_DataMap<TopoDS_Shape, PartAppearance, TopTools_ShapeMapHasher>;
  Looks looks_;
  TopTools_DataMapOfShapeInteger known_;  // by shape and its location, since prisms use one edge in several places
};

}  // namespace

void writeBody(const ModelBody& body, BodyOutput& out) {
  try {
    return Writer(body).write(out);
  } catch (const Standard_Failure&) {  // the exact form alone is sufficient
  }
  Writer(body, false).write(out);
}

void writeRecords(const ModelBody& body, BodyOutput& out) { Writer(body).write(out, false); }
