// Colours and materials of single faces and edges. The kernel's shapes can't store them, so they are kept beside the
// parts. After an operation they are transferred to those parts of the result that coincide with parts of the source.
#include <sys/resource.h>
#include <unistd.h>
#include <zlib.h>
#include <BOPTools_AlgoTools3D.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepBndLib.hxx>
#include <BRep_Tool.hxx>
#include <BinTools.hxx>
#include <Bnd_Box.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <IntTools_Context.hxx>
#include <TopExp.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Vertex.hxx>

#include <cstring>
#include <fstream>
#include <sstream>
#include <unordered_map>

#include "modeller/model_body.h"

namespace {

constexpr double closeBy = 1e-5;
const PartAppearance plain;

struct Spot {  // a point in the middle of a part, with the direction of the part there
  gp_Pnt point;
  gp_Dir direction;
};

class Places {
 public:
  bool spotOf(const TopoDS_Face& face, Spot& spot) {
    gp_Pnt2d at;
    return BOPTools_AlgoTools3D::PointInFace(face, spot.point, at, context_) == 0 &&
           BOPTools_AlgoTools3D::GetNormalToSurface(BRep_Tool::Surface(face), at.X(), at.Y(), spot.direction);
  }
  static bool spotOf(const TopoDS_Edge& edge, Spot& spot) {
    const BRepAdaptor_Curve curve(edge);
    gp_Vec along;
    curve.D1((curve.FirstParameter() + curve.LastParameter()) / 2, spot.point, along);
    if (along.Magnitude() < 1e-12) return false;
    spot.direction = gp_Dir(along);
    return true;
  }
  bool liesOn(const Spot& spot, const TopoDS_Face& face) {
    if (!isNear(spot, face) || !context_->IsValidPointForFace(spot.point, face, closeBy)) return false;
    GeomAPI_ProjectPointOnSurf& foot = context_->ProjPS(face);
    foot.Perform(spot.point);
    double u, v;
    gp_Dir normal;
    if (!foot.IsDone() || !foot.NbPoints()) return false;
    foot.LowerDistanceParameters(u, v);
    return BOPTools_AlgoTools3D::GetNormalToSurface(BRep_Tool::Surface(face), u, v, normal) &&
           normal.IsParallel(spot.direction, 1e-3);
  }
  bool liesOn(const Spot& spot, const TopoDS_Edge& edge) {
    if (!isNear(spot, edge)) return false;
    GeomAPI_ProjectPointOnCurve& foot = context_->ProjPC(edge);
    foot.Perform(spot.point);
    if (!foot.NbPoints() || foot.LowerDistance() > closeBy) return false;
    gp_Pnt point;
    gp_Vec along;
    BRepAdaptor_Curve(edge).D1(foot.LowerDistanceParameter(), point, along);
    return along.Magnitude() > 1e-12 && gp_Dir(along).IsParallel(spot.direction, 1e-3);
  }

 private:
  // Quick rejection by bounding box, since projecting onto spline surfaces is slow.
  bool isNear(const Spot& spot, const TopoDS_Shape& part) {
    const Bnd_Box* known = boxes_.Seek(part);
    if (!known) {
      Bnd_Box box;
      BRepBndLib::Add(part, box, false);
      // For some surfaces the box is only an estimate.
      if (!box.IsVoid()) box.Enlarge(closeBy + 0.1 * std::sqrt(box.SquareExtent()));
      known = boxes_.Bound(part, box);
    }
    return known->IsVoid() || !known->IsOut(spot.point);
  }

  NCollection_DataMap<TopoDS_Shape, Bnd_Box, TopTools_ShapeMapHasher> boxes_;
  Handle(IntTools_Context) context_ = new IntTools_Context;
};

// Copies the looks of source parts to the parts that coincide with them.
template <class Part, class Member>
std::vector<PartAppearance> looksFrom(const std::vector<Part>& parts, std::span<const BodyShape> sources,
                                      std::vector<Part> ModelBody::*of, Member lookOf) {
  Places places;
  std::vector<PartAppearance> looks(parts.size());
  for (size_t i = 0; i < parts.size(); ++i) {
    Spot spot;
    bool isKnown = false;
    for (const BodyShape& source : sources) {
      if (!source || !hasAppearance(*source)) continue;
      const std::vector<Part>& others = (*source).*of;
      for (size_t k = 0; k < others.size() && looks[i] == plain; ++k) {
        const PartAppearance& look = lookOf(*source->parts, k);
        if (look == plain) continue;
        if (!isKnown && !places.spotOf(parts[i], spot)) break;
        isKnown = true;
        if (places.liesOn(spot, others[k])) looks[i] = look;
      }
    }
  }
  return looks;
}

const PartAppearance& lookOfFace(const BodyParts& parts, size_t i) { return parts.faces[i].look; }
const PartAppearance& lookOfEdge(const BodyParts& parts, size_t i) { return parts.edges[i].look; }

bool isAnyPainted(std::span<const BodyShape> bodies) {
  return std::any_of(bodies.begin(), bodies.end(), [](const BodyShape& body) { return body && hasAppearance(*body); });
}

}  // namespace

bool hasAppearance(const ModelBody& body) {
  const auto hasLook = [](const auto& part) { return !(part.look == plain); };
  return body.parts && (std::any_of(body.parts->faces.begin(), body.parts->faces.end(), hasLook) ||
                        std::any_of(body.parts->edges.begin(), body.parts->edges.end(), hasLook));
}

std::shared_ptr<ModelBody> painted(const ModelBody& body, std::span<const PartAppearance> faces,
                                   std::span<const PartAppearance> edges) {
  auto made = std::make_shared<ModelBody>(body.shape);
  made->parts = std::make_unique<BodyParts>(partsOf(body));
  made->faces = body.faces;
  made->edges = body.edges;
  for (size_t i = 0; i < made->faces.size() && i < faces.size(); ++i) made->parts->faces[i].look = faces[i];
  for (size_t i = 0; i < made->edges.size() && i < edges.size(); ++i) made->parts->edges[i].look = edges[i];
  return made;
}

BodyShape withInheritedAppearance(const BodyShape& made, std::span<const BodyShape> sources) {
  if (!made || !isAnyPainted(sources)) return made;
  partsOf(*made);
  try {
    return painted(*made, looksFrom(made->faces, sources, &ModelBody::faces, lookOfFace),
                   looksFrom(made->edges, sources, &ModelBody::edges, lookOfEdge));
  } catch (const Standard_Failure&) {
    return made;  // the body itself is valid
  }
}

BodyShape withMovedAppearance(const BodyShape& made, const BodyShape& source, std::span<const int> moved) {
  const BodyShape known = withInheritedAppearance(made, std::span(&source, 1));
  if (!known || !hasAppearance(*source)) return known;
  try {
    Places places;
    std::vector<std::pair<size_t, Spot>> free;
    for (size_t i = 0; i < known->faces.size(); ++i) {
      Spot spot;
      const auto holds = [&](const TopoDS_Face& face) { return places.liesOn(spot, face); };
      if (places.spotOf(known->faces[i], spot) && std::none_of(source->faces.begin(), source->faces.end(), holds)) {
        free.push_back({i, spot});
      }
    }
    std::vector<PartAppearance> looks;
    for (const BodyParts::Face& face : known->parts->faces) looks.push_back(face.look);
    for (const int face : moved) {
      Spot was;
      if (free.empty() || !places.spotOf(source->faces[size_t(face)], was)) continue;
      const auto nearest = std::min_element(free.begin(), free.end(), [&](const auto& a, const auto& b) {
        return a.second.point.SquareDistance(was.point) < b.second.point.SquareDistance(was.point);
      });
      looks[nearest->first] = source->parts->faces[size_t(face)].look;
      free.erase(nearest);
    }
    return painted(*known, looks, {});
  } catch (const Standard_Failure&) {
    return known;
  }
}

// Stores looks in a compound, so that they can be serialised with the shape: each part is followed by a vertex whose
// coordinates encode its look.
TopoDS_Shape packed(const TopoDS_Shape& shape, const std::vector<std::pair<TopoDS_Shape, PartAppearance>>& looks) {
  const BRep_Builder build;
  TopoDS_Compound all;
  build.MakeCompound(all);
  build.Add(all, shape);
  for (const auto& [part, look] : looks) {
    TopoDS_Vertex numbers;
    build.MakeVertex(numbers,
                     {double(look.color.color()), double(look.material >> 32), double(uint32_t(look.material))}, 1e-7);
    build.Add(all, part);
    build.Add(all, numbers);
  }
  return all;
}

BodyShape unpacked(const TopoDS_Shape& packed) {
  TopoDS_Iterator at(packed);
  const auto body = std::make_shared<ModelBody>(at.Value());
  at.Next();
  if (!at.More()) return body;
  partsOf(*body);
  std::vector<PartAppearance> faces(body->faces.size()), edges(body->edges.size());
  const auto put = [&](const auto& parts, std::vector<PartAppearance>& looks, const PartAppearance& look) {
    for (size_t i = 0; i < parts.size(); ++i) {
      if (parts[i].IsSame(at.Value())) looks[i] = look;
    }
  };
  for (; at.More(); at.Next()) {
    TopoDS_Iterator next = at;
    next.Next();
    const gp_Pnt numbers = BRep_Tool::Pnt(TopoDS::Vertex(next.Value()));
    const PartAppearance look{OdCmEntityColor(uint32_t(numbers.X())),
                              uint64_t(numbers.Y()) << 32 | uint64_t(numbers.Z())};
    put(body->faces, faces, look);
    put(body->edges, edges, look);
    at = next;
  }
  return painted(*body, faces, edges);
}

// Limits the memory while reading, since damaged files may ask for any amount.
struct LimitedMemory {
  LimitedMemory() {
    getrlimit(RLIMIT_AS, &before);
    size_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    constexpr rlim_t most = rlim_t(1) << 30;
    rlimit now = before;
    now.rlim_cur = std::min(before.rlim_max, rlim_t(pages) * rlim_t(sysconf(_SC_PAGESIZE)) + most);
    if (pages) setrlimit(RLIMIT_AS, &now);
  }
  ~LimitedMemory() { setrlimit(RLIMIT_AS, &before); }
  rlimit before;
};

static uint32_t sumOf(std::string_view bytes) {
  uint32_t sum = 2166136261;
  for (const char byte : bytes) sum = (sum ^ uint8_t(byte)) * 16777619;
  return sum;
}

// Serialises, compresses and encodes a shape as text (3 bytes in 4 letters). Layout: size, checksum, compressed data,
// uncompressed size.
std::string exactForm(const TopoDS_Shape& packed) {
  std::ostringstream out;
  constexpr bool withTriangles = false, withNormals = false;  // triangulations made for drawing are large
  BinTools::Write(packed, out, withTriangles, withNormals, BinTools_FormatVersion_CURRENT);
  const std::string all = out.str();
  uLongf size = compressBound(all.size());
  std::string shape(size, '\0');
  compress2(reinterpret_cast<Bytef*>(shape.data()), &size, reinterpret_cast<const Bytef*>(all.data()), all.size(),
            Z_BEST_SPEED);
  shape.resize(size);
  const auto length = uint32_t(all.size());
  shape.append(reinterpret_cast<const char*>(&length), sizeof length);
  const uint32_t head[] = {uint32_t(shape.size()), sumOf(shape)};
  std::string bytes(reinterpret_cast<const char*>(head), sizeof head), letters;
  bytes.append(shape) += '\0';  // padding for the last bits
  uint32_t bits = 0;
  int count = 0;
  for (const char byte : bytes) {
    bits = bits << 8 | uint8_t(byte);
    count += 8;
    for (; count >= 6; count -= 6) letters += char('0' + (bits >> (count - 6) & 63));
  }
  return letters;
}

// Counts the nodes of a shape as often as a traversal meets them. The kernel doesn't validate its input: a few nested
// compounds, each containing the next one twice, would keep it busy for hours.
using PartCounts = std::unordered_map<const TopoDS_TShape*, double>;
static double partsMetIn(const TopoDS_Shape& shape, PartCounts& known) {
  if (int(shape.Orientation()) < TopAbs_FORWARD || int(shape.Orientation()) > TopAbs_EXTERNAL)
    throw Standard_Failure("a damaged body");
  const TopoDS_TShape* part = shape.TShape().get();
  if (const auto at = known.find(part); at != known.end()) return at->second;
  double count = 1;
  for (TopoDS_Iterator inner(shape, false, false); inner.More(); inner.Next())
    count += partsMetIn(inner.Value(), known);
  return known[part] = count;
}

TopoDS_Shape fromExactForm(std::string_view letters) {
  std::string bytes;
  uint32_t bits = 0;
  int count = 0;
  for (const char letter : letters) {
    bits = bits << 6 | ((letter - '0') & 63);
    count += 6;
    if (count >= 8) bytes += char(bits >> (count -= 8));
  }
  uint32_t head[2] = {};
  std::memcpy(head, bytes.data(), std::min(bytes.size(), sizeof head));
  bytes = bytes.substr(std::min(bytes.size(), sizeof head), head[0]);
  if (bytes.size() != head[0] || sumOf(bytes) != head[1]) throw Standard_Failure("a damaged body");
  const LimitedMemory limit;
  if (uint32_t length; !bytes.starts_with('\n') && bytes.size() > sizeof length) {  // older versions aren't compressed
    std::memcpy(&length, bytes.data() + bytes.size() - sizeof length, sizeof length);
    std::string all(length, '\0');
    uLongf size = length;
    if (uncompress(reinterpret_cast<Bytef*>(all.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
                   bytes.size() - sizeof length) != Z_OK)
      throw Standard_Failure("a damaged body");
    bytes = std::move(all);
  }
  std::istringstream in(bytes);
  TopoDS_Shape packed;
  BinTools::Read(packed, in);
  if (packed.IsNull() || packed.ShapeType() != TopAbs_COMPOUND || !packed.NbChildren() || packed.NbChildren() % 2 == 0)
    throw Standard_Failure("no body");
  PartCounts counts;
  if (partsMetIn(packed, counts) > double(bytes.size())) throw Standard_Failure("more parts than were written");
  return packed;
}
