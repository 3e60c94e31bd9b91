// Reads bodies from the records that drawings and files store. Supports versions 1 to 7, and newer ones as far as their
// records begin in the same way. All input is validated, since files may be damaged or malicious.
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_GTransform.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepGProp.hxx>
#include <BRepLib.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box2d.hxx>
#include <GProp_GProps.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Shape.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Iterator.hxx>
#include <charconv>

#include "core/at_start.h"
#include "core/sandbox.h"
#include "modeller/model_body.h"
#include "modeller/shapes.h"
#include "solids/body_output.h"

namespace {

// Tolerance of the vertices, edges and faces built here, and the distance below which points count
// as equal. A vertex gets a larger one if its curve ends farther away.
constexpr double closeBy = 1e-6;
constexpr double smoothBend = 1e-6;  // edges with a smaller angle between their faces aren't drawn

using Record = std::vector<std::string>;  // the record's type, followed by its other words

double numberIn(const std::string& word) {
  // from_chars leaves the value alone when it fails, so a word that is no number gives NaN.
  // Words::number() rejects it, and comparisons with it are false.
  double value = NAN;
  std::from_chars(word.data(), word.data() + word.size(), value);
  return value;
}
int linkIn(const std::string& word) {  // the index after the "$"
  // "$12" gives 12. Both "$-1" and an unreadable number give -1, which stands for no link.
  int target = -1;
  std::from_chars(word.data() + 1, word.data() + word.size(), target);
  return target;
}

// A cursor into a record that it doesn't own. Methods that take it by value read on without moving
// the caller's position. It starts at 1, behind the type.
struct Words {  // reads the words of a record in order; throws past its end
  const Record* record;
  size_t at = 1;

  const std::string& next() {
    if (at >= record->size()) throw Standard_Failure(("short record: " + record->front()).c_str());
    return (*record)[at++];
  }
  bool isNext(const char* word) const { return at < record->size() && (*record)[at] == word; }
  double number() {
    const double value = numberIn(next());
    if (!std::isfinite(value)) throw Standard_Failure(("no number in " + record->front()).c_str());
    return value;
  }
  // Clamped first, since converting a double outside the range of int is undefined.
  int whole() { return int(std::clamp(number(), -2e9, 2e9)); }
  // Checks a count against the remaining words before memory is allocated for it.
  void expect(size_t words) const {
    // at never exceeds the size, as next() throws before that, so the difference can't wrap
    // around.
    if (words > record->size() - at) throw Standard_Failure(("short record: " + record->front()).c_str());
  }
  // Bounded by the length of the record, which also limits the loops and arrays that depend on the
  // count.
  int count() {
    const double value = number();
    if (value < 0 || value > double(record->size())) throw Standard_Failure("impossible count");
    return int(value);
  }
  int link() {
    const std::string& word = next();
    if (word[0] != '$') throw Standard_Failure(("no link in " + record->front()).c_str());
    return linkIn(word);
  }
  bool reversed() {
    const std::string& word = next();
    return word == "reversed" || word == "1";
  }
  gp_XYZ triple() {
    const double x = number(), y = number();
    return {x, y, number()};
  }
  // Skips two ends. F or 1 is followed by a number, other words stand alone: "F 0 I" takes three
  // words.
  void range() {
    for (int end = 0; end < 2; ++end) {
      if (const std::string& word = next(); word == "F" || word == "1") number();
    }
  }
};

constexpr const char* materialRecord = "material-tolvex-attrib";
uint64_t handleIn(const std::string& word) {
  uint64_t handle = 0;
  // Base 16: "1A3" gives 419. An unreadable word leaves 0.
  std::from_chars(word.data(), word.data() + word.size(), handle, 16);
  return handle;
}

// Follows the links from each body through lumps, shells, faces, loops and edges to rebuild its
// shape, unless a stored exact form still agrees with the records. Call bodies() once per object:
// owned_ keeps what was read, and a second pass would find these records taken. The records must
// outlive the reader, which keeps references and pointers into them.
class Reader {
 public:
  Reader(int version, const BodyRecords& records) : version_(version), records_(records) {
    for (const Record& record : records_) {  // "{ ref 2 }" refers to the third "{ … }" of the file
      for (size_t i = 1; i + 1 < record.size(); ++i) {
        // Remembers the word after the brace. References take no number of their own.
        if (record[i] == "{" && record[i + 1] != "ref") forms_.push_back({&record, i + 1});
      }
    }
  }

  std::vector<TopoDS_Shape> bodies() {
    std::vector<TopoDS_Shape> all;
    for (size_t at = 0; at < records_.size(); ++at) {
      const Record& record = records_[at];
      if (!isBody(record)) continue;
      // Null if there is no exact form or if it no longer fits; then the body is rebuilt from its
      // records.
      if (const TopoDS_Shape exact = exactFormOf(at); !exact.IsNull()) {
        all.push_back(exact);
        continue;
      }
      Words body = begin(record);
      const int lump = body.link();
      body.link();  // skip the wire
      TopoDS_Shape shape = lumps(lump);
      if (const int place = body.link(); place >= 0) shape = placed(shape, place);
      ShapeFix_Shape fix(shape);                         // adds parameter curves, seams, poles and tolerances
      fix.FixWireTool()->FixSelfIntersectionMode() = 0;  // may loop forever on damaged files
      // Would add zero-length edges where rounding separates two vertices.
      fix.FixWireTool()->FixLackingMode() = 0;
      fix.Perform();
      TopoDS_Shape fixed = fix.Shape();
      while (fixed.ShapeType() == TopAbs_COMPOUND && fixed.NbChildren() == 1) fixed = TopoDS_Iterator(fixed).Value();
      takeWholeSurfaces(fixed);
      BRepLib::EncodeRegularity(fixed, smoothBend);
      std::vector<std::pair<TopoDS_Shape, PartAppearance>> looks;
      // The repair may replace faces and edges, so each noted part is exchanged for what became of
      // it before its look is attached.
      for (const auto& [part, look] : looks_) looks.push_back({fix.Context()->Apply(part), look});
      looks_.clear();
      all.push_back(packed(fixed, looks));
    }
    return all;
  }

 private:
  Words begin(const Record& record) const {  // skips attributes, number and pattern
    Words words{&record};
    words.link();
    // Before 700, the content follows the first link at once. Later, in "body $-1 -1 $-1 $2", a
    // number and another link come first, and reading starts at $2.
    if (version_ < 700) return words;
    while (words.at < record.size() && record[words.at][0] != '$') ++words.at;
    words.link();
    while (record[0] == "body" && words.at < record.size() && record[words.at][0] != '$') ++words.at;
    return words;
  }
  Words begin(int index, const char* type) const {
    const Record& record = recordAt(index);
    if (!record[0].ends_with(type)) throw Standard_Failure(("link to no " + std::string(type)).c_str());
    return begin(record);
  }
  const Record& recordAt(int index) const {
    // Catches -1 as well, so optional links must be checked before they are followed.
    if (index < 0 || size_t(index) >= records_.size() || records_[size_t(index)].empty()) {
      throw Standard_Failure("link into nowhere");
    }
    return records_[size_t(index)];
  }
  Words form(Words& words) const {  // the content of "{ … }", or what its "ref" refers to
    while (words.next() != "{") {
    }
    // For "{ ref 2 }", returns a cursor to the third stored form, which may be in another record.
    if (!words.isNext("ref")) return words;
    words.next();
    const int index = words.whole();
    if (index < 0 || size_t(index) >= forms_.size()) throw Standard_Failure("form not known");
    return forms_[index];
  }
  template <typename Visit>
  // Visits a linked list of records; each begins with the link to the next.
  void chain(int index, const char* type, Visit visit) {
    while (index >= 0) {
      // An index is accepted once in all records. This ends circular lists and keeps a face from
      // being built into two shells.
      if (!owned_.insert(index).second) throw Standard_Failure((std::string(type) + " of two owners").c_str());
      Words words = begin(index, type);
      // The next link is read before the visit, which gets a copy of the cursor placed behind it.
      index = words.link();
      visit(words);
    }
  }

  // Notes the colour and material of a face or an edge. Other attributes are ignored.
  void addLook(const Record& record, const TopoDS_Shape& part) {
    try {
      if (const PartAppearance look = lookOf(record); !(look == PartAppearance())) looks_.push_back({part, look});
    } catch (const Standard_Failure&) {  // keep the part without its look
    }
  }
  PartAppearance lookOf(const Record& record) const {
    PartAppearance look;
    Words owner{&record};
    int next = owner.link();
    // A chain can't have more members than there are records, so the limit ends circular ones.
    for (size_t steps = 0; next >= 0 && steps <= records_.size(); ++steps) {
      Words words{&recordAt(next)};
      const std::string& type = words.record->front();
      // After this link and, from 700 on, some words that aren't links, an attribute has three
      // links, the first to the next attribute; then its content follows. If several set the same
      // property, the last one wins.
      words.link();
      while (version_ >= 700 && words.at < words.record->size() && (*words.record)[words.at][0] != '$') ++words.at;
      next = words.link();
      words.link();
      words.link();
      if (type == "color-adesk-attrib") {
        look.color = OdCmEntityColor::fromIndex(std::clamp(words.whole(), 0, 257));
      } else if (type == "truecolor-adesk-attrib") {
        // Three bytes in one number: 16744448 is FF8000 in hexadecimal and gives 255, 128, 0. The
        // way through int64_t admits negative numbers, whose direct conversion to an unsigned type
        // is undefined.
        const auto packed = uint32_t(int64_t(words.number()));
        look.color = OdCmEntityColor(uint8_t(packed >> 16), uint8_t(packed >> 8), uint8_t(packed));
      } else if (type == "rgb_color-st-attrib") {
        // Scales parts from 0 to 1: 0.5 becomes 127.5 and is rounded to 128.
        const gp_XYZ parts = words.triple() * 255;
        const auto part = [&](int i) { return uint8_t(std::clamp(std::lround(parts.Coord(i)), 0L, 255L)); };
        look.color = OdCmEntityColor(part(1), part(2), part(3));
      } else if (type == materialRecord) {
        look.material = handleIn(words.next());
      }
    }
    return look;
  }

  static bool isBody(const Record& record) { return !record.empty() && record[0] == "body"; }

  // The rest of the program assumes that faces have surfaces, and edges curves and vertices.
  static void requireWhole(const TopoDS_Shape& shape) {
    for (const TopoDS_Shape& face : pieces(shape, TopAbs_FACE))
      if (BRep_Tool::Surface(TopoDS::Face(face)).IsNull()) throw Standard_Failure("a face without a surface");
    for (const TopoDS_Shape& one : pieces(shape, TopAbs_EDGE)) {
      const TopoDS_Edge edge = TopoDS::Edge(one);
      double from, until;
      // Degenerated edges, as at the apex of a cone, have a curve in the surface parameters but
      // none in space, so only their vertices are required.
      if (TopExp::FirstVertex(edge).IsNull() || TopExp::LastVertex(edge).IsNull() ||
          (!BRep_Tool::Degenerated(edge) && BRep_Tool::Curve(edge, from, until).IsNull()))
        throw Standard_Failure("an edge without a curve or an end");
    }
  }

  // Returns the exact form if the records still describe the same body. Other programs may have changed them.
  TopoDS_Shape exactFormOf(size_t at) const {
    try {
      Words owner{&records_[at]};
      const int first = owner.link();
      // Considers only the first attribute of the body.
      if (first < 0 || recordAt(first).front() != exactFormRecord) return {};
      Words words{&recordAt(first)};
      words.link();
      while (version_ >= 700 && words.at < words.record->size() && (*words.record)[words.at][0] != '$') ++words.at;
      words.link();
      words.link();
      words.link();
      words.next();
      std::string letters;
      for (int parts = words.count(); parts > 0; --parts) letters += words.next();
      const TopoDS_Shape exact = fromExactForm(letters);
      requireWhole(exact);
      const BodyShape body = unpacked(exact);  // throws if the looks are damaged
      // Computed now because it is always needed; an endless loop is harmless in this process.
      boxOf(*body);
      Words links = begin(records_[at]);
      // Reads up to three links and stops at the first that leads somewhere. If none does, there
      // are no records of geometry to compare with the exact form.
      const bool hasRecords = links.link() >= 0 || links.link() >= 0 || links.link() >= 0;
      if (!hasRecords) return withoutMaterials(*body);
      return reproducesRecords(*body, at) ? exact : TopoDS_Shape();
    } catch (const Standard_Failure&) {
      // A failure counts as having no exact form, so that bodies() can still turn to the records.
      return {};
    } catch (const std::exception&) {
      return {};
    }
  }
  // Whether writing this body creates the same records as those in the file.
  bool reproducesRecords(const ModelBody& body, size_t at) const {
    BodyOutput out(version_ != 700);
    writeRecords(body, out);
    int version = 0;
    BodyRecords own;
    readBodyRecords(out.finish(), version, own);
    const size_t first = size_t(std::ranges::find_if(own, isBody) - own.begin());
    double largest = 1;  // largest number: the precision of recomputed directions and ends depends on it
    const auto isSame = [&](const std::string& word, const std::string& ownWord) {
      if (word.starts_with('$') && ownWord.starts_with('$')) {  // links are relative to the first record of all bodies
        const int target = linkIn(word), ownTarget = linkIn(ownWord);
        // With the body at 10 in the file and at 1 in the new records, $14 and $5 both lie four
        // records behind it and agree. Two negative links agree as well.
        return ownTarget < 0 ? target < 0 : target - int(at) == ownTarget - int(first);
      }
      if (word == ownWord) return true;
      const double value = numberIn(word), ownValue = numberIn(ownWord);
      constexpr double lastDigits = 1e-12;
      // With a largest number of 2000, values may differ by 2e-9. For differing words that aren't
      // numbers, NaN makes this false.
      return std::abs(value - ownValue) <= lastDigits * largest;
    };
    // std::equal reads as many records from the file as own has from its body on, so there must be
    // enough of them. Records after these aren't compared.
    return own.size() - first <= records_.size() - at &&
           std::equal(own.begin() + long(first), own.end(), records_.begin() + long(at),
                      [&](const Record& ownRecord, const Record& record) {
                        // Set before the words of a record are compared, since isSame refers to
                        // it. Words that aren't numbers give NaN, which is never larger.
                        largest = 1;
                        for (const std::string& word : ownRecord)
                          if (const double size = std::abs(numberIn(word)); size > largest) largest = size;
                        // Handles are hexadecimal: 1A and 1B both read as the number 1 and would
                        // pass as equal, so the handle of a material is also compared as text.
                        return std::ranges::equal(record, ownRecord, isSame) &&
                               (record[0] != materialRecord || record.back() == ownRecord.back());
                      });
  }

  // Removes materials: without records nothing keeps their handles up to date, and other objects may have reused these.
  static TopoDS_Shape withoutMaterials(const ModelBody& body) {
    std::vector<std::pair<TopoDS_Shape, PartAppearance>> looks;
    if (hasAppearance(body)) {
      for (size_t i = 0; i < body.faces.size(); ++i)
        looks.push_back({body.faces[i], {body.parts->faces[i].look.color}});
      for (size_t i = 0; i < body.edges.size(); ++i)
        looks.push_back({body.edges[i], {body.parts->edges[i].look.color}});
    }
    return packed(body.shape, looks);
  }

  // The record holds the images of the three axes, the movement and a scale. SetValues takes rows,
  // so x, y and z become columns. With x = (0, 1, 0) and s = 2, the point (1, 0, 0) goes to (0, 2,
  // 0) plus the movement.
  TopoDS_Shape placed(const TopoDS_Shape& shape, int index) {
    Words words{&recordAt(index)};
    words.link();
    if (version_ >= 700) words.next();
    const gp_XYZ x = words.triple(), y = words.triple(), z = words.triple(), move = words.triple();
    const double s = words.number();
    gp_Trsf place;
    place.SetValues(x.X() * s, y.X() * s, z.X() * s, move.X(), x.Y() * s, y.Y() * s, z.Y() * s, move.Y(), x.Z() * s,
                    y.Z() * s, z.Z() * s, move.Z());
    return BRepBuilderAPI_Transform(shape, place, true);
  }

  // Closed shells go into the solid of their lump, open ones directly into the compound. face()
  // clears isClosed when a face is double-sided, which makes its shell open.
  TopoDS_Shape lumps(int first) {
    TopoDS_Compound all;
    build_.MakeCompound(all);
    chain(first, "lump", [&](Words lump) {
      TopoDS_Solid solid;
      build_.MakeSolid(solid);
      bool isClosed = true;
      chain(lump.link(), "shell", [&](Words words) {
        TopoDS_Shell shell;
        build_.MakeShell(shell);
        words.link();  // subshell; newer versions have none
        chain(words.link(), "face", [&](Words words) {
          const TopoDS_Face face = this->face(words, isClosed);
          build_.Add(shell, face);
          addLook(*words.record, face);
        });
        shell.Closed(isClosed);
        build_.Add(isClosed ? static_cast<TopoDS_Shape&>(solid) : all, shell);
      });
      if (isClosed) build_.Add(all, solid);
    });
    return all;
  }

  // Whether the surface is closed, like a sphere or a torus, so that a face without loops is complete.
  static bool isClosedAllAround(const Handle(Geom_Surface) & surface) {
    double u1, u2, v1, v2;
    surface->Bounds(u1, u2, v1, v2);
    if (!surface->IsUClosed() || Precision::IsInfinite(v1) || Precision::IsInfinite(v2)) return false;
    // At a pole, all values of u give the same point. The ends of the range coincide on any
    // surface closed in u, so the middle and a quarter are tested instead.
    const auto isPole = [&](double v) {
      const gp_Pnt start = surface->Value(u1, v);
      return start.Distance(surface->Value((u1 + u2) / 2, v)) + start.Distance(surface->Value((3 * u1 + u2) / 4, v)) <
             closeBy;
    };
    return surface->IsVClosed() || (isPole(v1) && isPole(v2));
  }
  // Whether a loop passes through both poles. Then it may enclose half of the surface or more.
  static bool meetsBothPoles(const TopoDS_Wire& wire, const Handle(Geom_Surface) & surface) {
    double u1, u2, v1, v2;
    surface->Bounds(u1, u2, v1, v2);
    const auto isMet = [&](double v) {
      const gp_Pnt pole = surface->Value(u1, v);
      return std::ranges::any_of(pieces(wire, TopAbs_VERTEX), [&](const TopoDS_Shape& corner) {
        return BRep_Tool::Pnt(TopoDS::Vertex(corner)).Distance(pole) < closeBy;
      });
    };
    return !surface->IsVClosed() && isMet(v1) && isMet(v2);
  }
  // Signed area of a loop in the parameters of a closed surface, negative if clockwise; 0 if it leads around the
  // surface or a pole. Also returns its bounding box, and the area that it encloses on a torus.
  static double areaWithin(const TopoDS_Wire& wire, const Handle(Geom_Surface) & surface, Bnd_Box2d* covered = nullptr,
                           double* skin = nullptr) {
    constexpr int steps = 32;
    double u1, u2, v1, v2;
    surface->Bounds(u1, u2, v1, v2);
    // Length of one turn in u and v. A v that isn't closed gets 0, which exempts it from the
    // shifts below.
    const double around[] = {u2 - u1, surface->IsVClosed() ? v2 - v1 : 0};
    // Adds whole turns until the point is nearest to the one before, so that an outline across the
    // seam stays connected: after 6.2, the value 0.1 becomes 6.383.
    const auto nearTo = [&](const gp_Pnt2d& before, gp_Pnt2d point) {
      for (int i : {0, 1}) {
        const double by = before.Coord(i + 1) - point.Coord(i + 1);
        if (around[i] > 0) point.SetCoord(i + 1, point.Coord(i + 1) + around[i] * std::round(by / around[i]));
      }
      return point;
    };
    ShapeAnalysis_Surface plane(surface);
    std::vector<gp_Pnt2d> outline;
    for (TopoDS_Iterator e(wire); e.More(); e.Next()) {
      double from, until;
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(e.Value()), from, until);
      if (e.Value().Orientation() == TopAbs_REVERSED) std::swap(from, until);
      // The end of each edge is left out because the next edge begins there.
      for (int i = 0; i < steps; ++i) {
        const gp_Pnt2d point = plane.ValueOfUV(curve->Value(from + (until - from) * i / steps), closeBy);
        outline.push_back(outline.empty() ? point : nearTo(outline.back(), point));
      }
    }
    // A loop around the surface ends a whole turn away from its start, so it encloses no definite
    // area.
    if (nearTo(outline.back(), outline.front()).Distance(outline.front()) > closeBy) return 0;
    double area = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
      // Adds up to twice the area. That is enough, as the callers use its sign or whether it is 0.
      area += outline[i].XY().Crossed(outline[(i + 1) % outline.size()].XY());
      if (covered) covered->Add(outline[i]);
      // On a torus with the radii R and r, a patch has the area r(R + r cos v) du dv. Each side of
      // the outline adds its mean u times r times the integral of R + r cos v; a full turn both
      // ways gives 4π²Rr.
      if (const auto ring = Handle(Geom_ToroidalSurface)::DownCast(surface); skin && !ring.IsNull()) {
        const gp_Pnt2d &a = outline[i], &b = outline[(i + 1) % outline.size()];
        const double rise =
            ring->MajorRadius() * (b.Y() - a.Y()) + ring->MinorRadius() * (std::sin(b.Y()) - std::sin(a.Y()));
        *skin += (a.X() + b.X()) / 2 * ring->MinorRadius() * rise;
      }
    }
    return area;
  }
  // Finds a line of constant u or v (by `direction`) that crosses the fewest holes and is furthest from them.
  static double beside(const std::vector<Bnd_Box2d>& holes, int direction, double turn = 2 * M_PI) {
    const double narrow = 1e-3 * turn;
    const auto within = [turn](double at) { return at - turn * std::floor(at / turn); };
    std::vector<std::pair<double, double>> taken;
    std::vector<double> ends;
    for (const Bnd_Box2d& hole : holes) {
      double low[2], high[2];
      hole.Get(low[0], low[1], high[0], high[1]);
      taken.push_back({low[direction], high[direction]});
      ends.push_back(within(low[direction]));
      ends.push_back(within(high[direction]));
    }
    // Sorts the borders of all holes on one turn and repeats the first a turn later, which closes
    // the circle. There must be at least one hole.
    std::ranges::sort(ends);
    ends.push_back(ends[0] + turn);
    double best = 0, widest = 0;
    auto fewest = std::ssize(holes) + 1;
    // Tries the middle between neighbouring borders. For one hole from 1 to 2 on a turn of 2π, 1.5
    // crosses the hole, while the gap from 2 to 7.283 crosses none and gives 4.64. Gaps under a
    // thousandth of a turn are skipped.
    for (size_t i = 1; i < ends.size(); ++i) {
      const double width = ends[i] - ends[i - 1], middle = ends[i - 1] + width / 2;
      // Measured around the circle from the lower border, so that holes across the seam count too:
      // for a hole from 6 to 7 and a middle of 0.3, the distance is 0.583, less than the width of
      // 1.
      const auto crossed = std::ranges::count_if(
          taken, [&](const auto& hole) { return within(middle - hole.first) < hole.second - hole.first; });
      if (width < narrow || crossed > fewest || (crossed == fewest && width <= widest)) continue;
      best = middle;
      widest = width;
      fewest = crossed;
    }
    return best;
  }
  // Moves the seam of each periodic direction to a line beside the holes, changing the surface in
  // place.
  static void turnSeams(const Handle(Geom_BSplineSurface) & spline, const std::vector<Bnd_Box2d>& holes) {
    for (int direction : {0, 1}) {
      if (spline->IsUPeriodic()) {
        double low, high, v1, v2;
        spline->Bounds(low, high, v1, v2);
        const double turn = high - low, near = 1e-9 * turn;
        double at = beside(holes, direction, turn);
        at -= turn * std::floor((at - low) / turn);
        // The origin of a periodic spline must be at a knot. Inserting one there leaves the shape
        // as it is.
        spline->InsertUKnot(at, 1, near);
        int knot = spline->FirstUKnotIndex();
        while (knot < spline->LastUKnotIndex() && spline->UKnot(knot) < at - near) ++knot;
        if (knot > spline->FirstUKnotIndex() && knot < spline->LastUKnotIndex()) spline->SetUOrigin(knot);
      }
      spline->ExchangeUV();  // swap u and v: handles v next, then restores the order
    }
  }
  // The complete surface as a face, with its seams beside the holes: if a seam crosses several holes, the kernel loses
  // some of them.
  TopoDS_Face wholeFace(const Handle(Geom_Surface) & surface, const std::vector<TopoDS_Wire>& holes) {
    if (holes.empty()) return BRepBuilderAPI_MakeFace(surface, closeBy);
    std::vector<Bnd_Box2d> boxes(holes.size());
    for (size_t i = 0; i < holes.size(); ++i) areaWithin(holes[i], surface, &boxes[i]);
    if (const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface); !spline.IsNull()) {
      turnSeams(spline, boxes);
      return BRepBuilderAPI_MakeFace(surface, closeBy);
    }
    // Holes are passed only for surfaces closed all around, so one that isn't a spline is a sphere
    // or a torus.
    const auto round = Handle(Geom_ElementarySurface)::DownCast(surface);
    const double u = beside(boxes, 0);
    gp_Ax3 frame = round->Position();
    // Turns the seam at u = 0 to the chosen angle. In a left-handed frame, u runs the other way
    // round.
    frame.Rotate(frame.Axis(), frame.Direct() ? u : -u);
    round->SetPosition(frame);
    return surface->IsVClosed() ? ring(surface, beside(boxes, 1)) : BRepBuilderAPI_MakeFace(surface, closeBy).Face();
  }
  // Whether the kernel finds the seams of this torus by itself, as it does for most. Checks the area that remains
  // beside the holes.
  bool closesItself(const Handle(Geom_ToroidalSurface) & ring, const std::vector<TopoDS_Wire>& holes, bool isTurned) {
    TopoDS_Face face;
    build_.MakeFace(face, ring, closeBy);
    // For the radii 10 and 2, this is 789.6, so the repaired face may be off by 0.79.
    const double whole = 4 * M_PI * M_PI * ring->MajorRadius() * ring->MinorRadius();
    double expected = whole;
    for (const TopoDS_Wire& hole : holes) {
      double skin = 0;
      areaWithin(hole, ring, nullptr, &skin);
      expected -= std::abs(skin);
      build_.Add(face, isTurned ? hole.Reversed() : TopoDS_Shape(hole));
    }
    // Repairs a copy, since the trial could otherwise change the edges that the final face uses.
    ShapeFix_Shape fix(BRepBuilderAPI_Copy(face).Shape());
    fix.FixWireTool()->FixSelfIntersectionMode() = 0;
    fix.Perform();
    GProp_GProps found;
    BRepGProp::SurfaceProperties(fix.Shape(), found);
    return std::abs(std::abs(found.Mass()) - expected) < 1e-3 * whole;
  }
  // A complete torus whose seam around the axis is at this v.
  TopoDS_Face ring(const Handle(Geom_Surface) & surface, double v) {
    constexpr double turn = 2 * M_PI;
    TopoDS_Face face;
    build_.MakeFace(face, surface, closeBy);
    TopoDS_Vertex corner;
    build_.MakeVertex(corner, surface->Value(0, v), closeBy);
    // A seam lies on two opposite sides of the parameter square, so it gets two parameter lines:
    // ahead for its forward use and back for its reversed use.
    const auto seam = [&](const Handle(Geom_Curve) & curve, double from, const gp_Dir2d& along, const gp_Pnt2d& ahead,
                          const gp_Pnt2d& back) {
      TopoDS_Edge edge;
      build_.MakeEdge(edge, curve, closeBy);
      build_.UpdateEdge(edge, new Geom2d_Line(ahead, along), new Geom2d_Line(back, along), face, closeBy);
      build_.Add(edge, corner.Oriented(TopAbs_FORWARD));
      build_.Add(edge, corner.Oriented(TopAbs_REVERSED));
      build_.Range(edge, from, from + turn);
      return edge;
    };
    const TopoDS_Edge around = seam(surface->VIso(v), 0, gp::DX2d(), {0, v}, {0, v + turn});
    const TopoDS_Edge across = seam(surface->UIso(0), v, gp::DY2d(), {turn, 0}, {0, 0});
    TopoDS_Wire wire;
    build_.MakeWire(wire);
    // Runs counterclockwise around the parameter square: along the lower side, up at u = 2π, back
    // along the upper side and down at u = 0.
    for (const TopoDS_Shape& edge : {TopoDS_Shape(around), TopoDS_Shape(across), around.Reversed(), across.Reversed()})
      build_.Add(wire, edge);
    wire.Closed(true);
    build_.Add(face, wire);
    return face;
  }

  // Smallest distance between the edges and the poles that a sphere with this axis has.
  static double nearestToPoles(const std::vector<TopoDS_Wire>& wires, const gp_Sphere& ball, const gp_Dir& axis) {
    double nearest = 2 * ball.Radius();
    for (const TopoDS_Wire& wire : wires) {
      for (TopoDS_Iterator e(wire); e.More(); e.Next()) {
        double from, until;
        const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(e.Value()), from, until);
        for (int side : {-1, 1}) {
          const gp_Pnt pole = ball.Location().Translated(gp_Vec(axis) * side * ball.Radius());
          // A projection finds points where the way to the pole is perpendicular to the edge, so
          // the ends are tested separately.
          nearest = std::min({nearest, pole.Distance(curve->Value(from)), pole.Distance(curve->Value(until))});
          if (GeomAPI_ProjectPointOnCurve foot(pole, curve, from, until); foot.NbPoints())
            nearest = std::min(nearest, foot.LowerDistance());
        }
      }
    }
    return nearest;
  }
  // Moves the poles of a sphere away from the edges. Near a pole, an edge turns too sharply in the surface parameters;
  // and an edge through a pole doesn't define which part of the sphere is inside.
  static void movePolesAway(const Handle(Geom_Surface) & surface, const std::vector<TopoDS_Wire>& wires) {
    const auto round = Handle(Geom_SphericalSurface)::DownCast(surface);
    if (round.IsNull()) return;
    const gp_Sphere ball = round->Sphere();
    const gp_Ax3 old = ball.Position();
    double farthest = nearestToPoles(wires, ball, old.Direction());
    // Keeps the axis if the edges stay more than half a radius away from the poles, so more than 5
    // for a radius of 10.
    if (farthest > 0.5 * ball.Radius()) return;
    std::vector<gp_Dir> axes{old.XDirection(), old.YDirection(), gp_Dir(1, 2, 3), gp_Dir(-3, 1, 2)};
    for (const TopoDS_Wire& wire : wires) {
      for (TopoDS_Iterator e(wire); e.More(); e.Next()) {
        double from, until;
        const auto circle = Handle(Geom_Circle)::DownCast(BRep_Tool::Curve(TopoDS::Edge(e.Value()), from, until));
        // A circular edge keeps a constant distance from each pole on its own axis, so this axis
        // is worth trying.
        if (!circle.IsNull()) axes.push_back(circle->Axis().Direction());
      }
    }
    for (const gp_Dir& axis : axes) {
      const double distance = nearestToPoles(wires, ball, axis);
      if (distance <= farthest + closeBy) continue;
      farthest = distance;
      // Changes the surface that the face already refers to. The edges are curves in space and
      // stay where they are.
      round->SetPosition(gp_Ax3(ball.Location(), axis));
    }
  }

  // Adds the apex of a cone. If the face has holes, the kernel doesn't notice that it extends to the apex.
  void addTip(TopoDS_Face& face, const Handle(Geom_Surface) & surface, const std::vector<TopoDS_Wire>& wires) {
    const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface);
    const auto leadsAround = [&](const TopoDS_Wire& wire) { return areaWithin(wire, surface) == 0; };
    // A band between two rims doesn't reach the apex, so exactly one loop has to lead around the
    // cone.
    if (cone.IsNull() || std::ranges::count_if(wires, leadsAround) != 1) return;
    const TopoDS_Wire& rim = *std::ranges::find_if(wires, leadsAround);
    TopoDS_Vertex tip;
    build_.MakeVertex(tip, cone->Apex(), closeBy);
    // The radius changes by the sine of the angle per unit of v and is 0 at the apex: a radius of
    // 5 at v = 0 and an angle of 30° give v = -10.
    const double v = -cone->RefRadius() / std::sin(cone->SemiAngle());
    const gp_Pnt onRim = BRep_Tool::Pnt(TopoDS::Vertex(TopExp_Explorer(rim, TopAbs_VERTEX).Current()));
    const bool isAbove = v > ShapeAnalysis_Surface(surface).ValueOfUV(onRim, closeBy).Y();
    TopoDS_Edge edge;
    // The apex becomes an edge without a curve in space. In the parameters, it is a line from u =
    // 0 to 2π that closes the face there.
    build_.MakeEdge(edge);
    build_.UpdateEdge(edge, new Geom2d_Line(gp_Pnt2d(0, v), gp_Dir2d(1, 0)), face, closeBy);
    build_.Add(edge, tip.Oriented(TopAbs_FORWARD));
    build_.Add(edge, tip.Oriented(TopAbs_REVERSED));
    build_.Range(edge, 0, 2 * M_PI);
    build_.Degenerated(edge, true);
    TopoDS_Wire wire;
    build_.MakeWire(wire);
    // In a counterclockwise outline, the upper border runs towards smaller u and the lower one
    // towards larger u.
    build_.Add(wire, isAbove ? edge.Reversed() : TopoDS_Shape(edge));
    wire.Closed(true);
    build_.Add(face, wire);
  }

  // Builds a face from its surface and loops, and clears isClosed if the face is double-sided. The
  // wires are collected before they are added, because they decide where the poles and seams of
  // the surface go.
  TopoDS_Face face(Words words, bool& isClosed) {
    const int loop = words.link();
    words.link();
    words.link();  // shell, subshell
    Words geometry = begin(words.link(), "-surface");
    const bool isReversed = words.reversed();
    if (const std::string& sides = words.next(); sides == "double" || sides == "1") isClosed = false;
    bool isInward = false;
    const Handle(Geom_Surface) surface = this->surface(geometry, geometry.record->front(), isInward);
    // Two reversals cancel out: a reversed face on a sphere with a negative radius isn't turned.
    const bool isTurned = isReversed != isInward;  // the kernel's surface normals point outwards
    TopoDS_Face face;
    build_.MakeFace(face, surface, closeBy);
    std::vector<TopoDS_Wire> wires;
    chain(loop, "loop", [&](Words loop) {
      TopoDS_Wire wire;
      build_.MakeWire(wire);
      const int first = loop.link();
      std::set<int> seen;
      int edges = 0;
      // Coedges may form a ring, so the loop ends at an index already seen, or where there is no
      // next one.
      for (int next = first; next >= 0 && seen.insert(next).second;) {
        Words coedge = begin(next, "coedge");
        next = coedge.link();
        coedge.link();
        coedge.link();
        const TopoDS_Edge edge = this->edge(coedge.link());
        if (edge.IsNull()) continue;  // a single point, for example the apex of a cone
        build_.Add(wire, coedge.reversed() ? edge.Reversed() : TopoDS_Shape(edge));
        ++edges;
      }
      wire.Closed(true);
      if (edges) wires.push_back(wire);
    });
    // Has to come before the tests below, since they work in the parameters of the surface.
    movePolesAway(surface, wires);
    // Holes run clockwise around the normal. A turned face is seen from the other side, so the
    // sign swaps. A loop with an area of 0 leads around the surface and is no hole.
    const auto isHole = [&](const TopoDS_Wire& wire) {
      if (meetsBothPoles(wire, surface)) return false;
      const double area = areaWithin(wire, surface);
      return isTurned ? area > 0 : area < 0;
    };
    // A closed surface may have holes but no outer loop; then the complete surface supplies the
    // border. For a torus with holes, this is done only if the kernel doesn't find the seams
    // itself.
    if (wires.empty() || (isClosedAllAround(surface) && std::ranges::all_of(wires, isHole))) {
      const auto ring = Handle(Geom_ToroidalSurface)::DownCast(surface);
      if (wires.empty() || ring.IsNull() || !closesItself(ring, wires, isTurned)) face = wholeFace(surface, wires);
    }
    // Reversed here because turning the face at the end reverses its wires once more.
    for (const TopoDS_Wire& wire : wires) build_.Add(face, isTurned ? wire.Reversed() : TopoDS_Shape(wire));
    addTip(face, surface, wires);
    return isTurned ? TopoDS::Face(face.Reversed()) : face;
  }

  // Edges are connected only if they share the vertex object, so each record is built once and
  // then reused.
  TopoDS_Vertex vertex(int index) {
    TopoDS_Vertex& vertex = vertices_[index];
    if (!vertex.IsNull()) return vertex;
    Words words = begin(index, "vertex");
    words.link();
    if (words.at < words.record->size() && (*words.record)[words.at][0] != '$') words.next();
    build_.MakeVertex(vertex, begin(words.link(), "point").triple(), closeBy);
    return vertex;
  }

  // Returns the same edge to the faces on both sides, which connects them. A null edge is
  // remembered too and stands for a record without a curve.
  TopoDS_Edge edge(int index) {
    if (const auto known = edges_.find(index); known != edges_.end()) return known->second;
    Words words = begin(index, "edge");
    TopoDS_Vertex start = vertex(words.link());
    // From 500 on, a number follows each vertex. It is skipped, as the ends are computed from the
    // curve.
    if (version_ >= 500) words.number();
    TopoDS_Vertex end = vertex(words.link());
    if (version_ >= 500) words.number();
    words.link();
    const int geometry = words.link();
    if (geometry < 0) return edges_[index] = {};
    const bool isReversed = words.reversed();
    Words shape = begin(geometry, "-curve");
    const Handle(Geom_Curve) curve = this->curve(shape, shape.record->front());
    // The edge is built along its curve; the Reverse() at the end restores the direction of the
    // record.
    if (isReversed) std::swap(start, end);
    const auto parameter = [&](const TopoDS_Vertex& vertex) {
      GeomAPI_ProjectPointOnCurve foot(BRep_Tool::Pnt(vertex), curve);
      const double lower = curve->FirstParameter(), upper = curve->LastParameter();
      const auto miss = [&](double t) { return curve->Value(t).Distance(BRep_Tool::Pnt(vertex)); };
      double best = foot.NbPoints() ? foot.LowerDistanceParameter() : lower;
      // On a closed curve, both ends are equally near. The lower one wins such a tie, and the
      // upper one must be clearly nearer to replace it.
      if (!Precision::IsInfinite(lower) && miss(lower) <= miss(best) + closeBy) best = lower;
      if (!Precision::IsInfinite(upper) && miss(upper) < miss(best) - closeBy) best = upper;
      // Widens the tolerance of the vertex until it covers the gap to the curve.
      build_.UpdateVertex(vertex, miss(best) + closeBy);
      return best;
    };
    double from = parameter(start), until = parameter(end);
    // The end has to lie behind the start: on a circle, 3 to 1 becomes 3 to 7.283, and 0 to 0
    // becomes a full turn. On a curve that isn't periodic, the end moves to the last parameter.
    if (until <= from + 1e-9) until += curve->IsPeriodic() ? curve->Period() : curve->LastParameter() - until;
    TopoDS_Edge edge;
    build_.MakeEdge(edge, curve, closeBy);
    build_.Add(edge, start.Oriented(TopAbs_FORWARD));
    build_.Add(edge, end.Oriented(TopAbs_REVERSED));
    build_.Range(edge, from, until);
    if (isReversed) edge.Reverse();
    addLook(*words.record, edge);
    return edges_[index] = edge;
  }

  Handle(Geom_Curve) curve(Words words, const std::string& type) {
    if (type == "straight-curve") {
      const gp_XYZ origin = words.triple();
      return new Geom_Line(gp_Pnt(origin), gp_Dir(words.triple()));
    }
    if (type == "ellipse-curve") {
      const gp_XYZ center = words.triple(), normal = words.triple(), major = words.triple();
      // A major axis of (4, 0, 0) and a ratio of 0.5 give the radii 4 and 2.
      const double ratio = words.number(), radius = major.Modulus();
      if (ratio < 1e-6) throw Standard_Failure("flat ellipse");  // the kernel would loop forever
      const gp_Ax2 frame(center, normal, major);
      if (std::abs(ratio - 1) < 1e-12) return new Geom_Circle(frame, radius);
      return new Geom_Ellipse(frame, radius, radius * ratio);
    }
    if (type != "intcurve-curve") throw Standard_Failure(("curve not known: " + type).c_str());
    const bool isReversed = words.reversed();
    Words form = this->form(words);  // each form begins with a B-spline
    while (!form.isNext("nubs") && !form.isNext("nurbs")) form.next();
    const bool isRational = form.next() == "nurbs";
    const int degree = form.count();
    form.next();  // open, closed or periodic
    const auto [knots, times, poles] = knotsOf(form, form.count(), degree);
    form.expect(3 * size_t(poles));
    TColgp_Array1OfPnt points(1, poles);
    TColStd_Array1OfReal weights(1, poles);
    for (int i = 1; i <= poles; ++i) {
      points(i) = form.triple();
      weights(i) = isRational ? form.number() : 1;
    }
    Handle(Geom_BSplineCurve) curve = new Geom_BSplineCurve(points, weights, knots, times, degree);
    if (isReversed) curve->Reverse();
    return curve;
  }

  struct Knots {
    TColStd_Array1OfReal values;
    TColStd_Array1OfInteger times;
    int poles;
  };
  // The file stores the end knots one time less than the kernel.
  static Knots knotsOf(Words& words, int count, int degree) {
    // 25 is the highest degree of the kernel's splines.
    if (count < 2 || degree < 1 || degree > 25) throw Standard_Failure("impossible spline");
    // The number of poles is the sum of the multiplicities less degree + 1. A cubic with two knots
    // stored three times each gets 4 + 4 - 4 = 4 poles.
    Knots knots{{1, count}, {1, count}, -degree - 1};
    for (int i = 1; i <= count; ++i) {
      knots.values(i) = words.number();
      knots.times(i) = words.count();
      if (i == 1 || i == count) knots.times(i) = degree + 1;
      knots.poles += knots.times(i);
    }
    if (knots.poles < 2) throw Standard_Failure("impossible spline");
    return knots;
  }

  Handle(Geom_Surface) surface(Words words, const std::string& type, bool& isInward) {
    if (type == "spline-surface") return splineSurface(words, isInward);
    const gp_XYZ center = words.triple();
    if (type == "sphere-surface") {
      const double radius = words.number();
      const gp_XYZ x = words.triple();
      // A negative radius means that the normal points to the centre. The kernel gets the absolute
      // value, and the caller learns the direction.
      isInward = radius < 0;
      return new Geom_SphericalSurface(gp_Ax3(center, words.triple(), x), std::abs(radius));
    }
    const gp_XYZ axis = words.triple();
    if (type == "plane-surface") return new Geom_Plane(gp_Ax3(center, axis, words.triple()));
    if (type == "torus-surface") {
      const double major = words.number(), minor = words.number();
      isInward = minor < 0;
      return new Geom_ToroidalSurface(gp_Ax3(center, axis, words.triple()), major, std::abs(minor));
    }
    if (type != "cone-surface") throw Standard_Failure(("surface not known: " + type).c_str());
    const gp_XYZ major = words.triple();
    const double ratio = words.number();
    // From 200 on, a range is expected here; in older records, it is recognised by its first word.
    if (version_ >= 200 || words.isNext("I") || words.isNext("F")) words.range();
    const double sine = words.number(), cosine = words.number();
    isInward = cosine < 0;
    const gp_Ax3 frame(center, axis, major);
    // A ratio other than 1 is accepted for cylinders only, which are built by extruding the
    // ellipse.
    if (std::abs(ratio - 1) > 1e-9) {
      if (std::abs(sine) > 1e-12) throw Standard_Failure("elliptic cone");
      const double radius = major.Modulus();
      const Handle(Geom_Ellipse) outline = new Geom_Ellipse(frame.Ax2(), radius, ratio * radius);
      return new Geom_SurfaceOfLinearExtrusion(outline, axis);
    }
    if (std::abs(sine) < 1e-12) return new Geom_CylindricalSurface(frame, major.Modulus());
    // The quotient keeps the angle between -90° and 90°: a sine of 0.5 gives 30° with a cosine of
    // 0.866 and -30° with -0.866, while isInward keeps the sign of the cosine.
    return new Geom_ConicalSurface(frame, std::atan(sine / cosine), major.Modulus());
  }

  Handle(Geom_Surface) splineSurface(Words words, bool& isInward) {
    isInward = words.reversed();
    Words form = this->form(words);
    if (!form.next().starts_with("exact")) throw Standard_Failure("surface made by a rule");
    while (!form.isNext("nubs") && !form.isNext("nurbs")) form.next();
    const bool isRational = form.next() == "nurbs";
    const int degreeU = form.count(), degreeV = form.count();
    if (isRational) form.next();              // rational in u, in v or in both
    for (int i = 0; i < 4; ++i) form.next();  // closed and singular flags
    const int countU = form.count(), countV = form.count();
    const Knots u = knotsOf(form, countU, degreeU), v = knotsOf(form, countV, degreeV);
    // Multiplied as size_t, so that the product of two large pole counts doesn't overflow int.
    form.expect(3 * size_t(u.poles) * size_t(v.poles));
    TColgp_Array2OfPnt points(1, u.poles, 1, v.poles);
    TColStd_Array2OfReal weights(1, u.poles, 1, v.poles);
    // In the file, u varies fastest, so v is the outer loop.
    for (int j = 1; j <= v.poles; ++j) {
      for (int i = 1; i <= u.poles; ++i) {
        points(i, j) = form.triple();
        weights(i, j) = isRational ? form.number() : 1;
      }
    }
    Handle(Geom_BSplineSurface) surface =
        new Geom_BSplineSurface(points, weights, u.values, v.values, u.times, v.times, degreeU, degreeV);
    if (surface->IsUClosed()) surface->SetUPeriodic();  // otherwise the kernel finds no seam
    if (surface->IsVClosed()) surface->SetVPeriodic();
    return surface;
  }

  // In hundreds: 700 stands for version 7.
  const int version_;
  const BodyRecords& records_;
  std::vector<Words> forms_;
  // Vertices and edges by the index of their record, so that neighbours share them.
  std::map<int, TopoDS_Vertex> vertices_;
  std::map<int, TopoDS_Edge> edges_;
  // Lumps, shells, faces and loops read so far; each may have only one owner.
  std::set<int> owned_;
  std::vector<std::pair<TopoDS_Shape, PartAppearance>> looks_;  // of the current body
  BRep_Builder build_;
};

}  // namespace

// Failures while rebuilding a body aren't caught here: the exception reaches the caller, and no
// partial list is returned.
std::vector<TopoDS_Shape> readBodies(int version, const BodyRecords& records) {
  // Restrict this process before it parses untrusted files.
  static const AtStart confinement([] {
    // 4 GiB. The cast keeps the shift from overflowing int.
    limitResources(size_t(4) << 30);
    enterSandbox({});
  });
  return Reader(version, records).bodies();
}
