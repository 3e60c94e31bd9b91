#include "database/held_drawing.h"

#include <ranges>
#include <unordered_set>

#include "database/changed_unit.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/symbol_tables.h"

namespace {

uint64_t mixed(uint64_t value, int64_t more) {
  value = (value ^ uint64_t(more)) * 0x9e3779b97f4a7c15;
  return value ^ value >> 29;
}

// What an object is, where it lies and what shape it has, in numbers that the next version of the file gives again,
// also where a curve was drawn the other way round, or all has become larger by a factor.
class Mark final : public OdDbDxfFiler {
 public:
  Mark(const OdDbObject& object, double enlargement) : enlargement_(enlargement) {
    static const OdRxClass* const curve = OdRxClass::find(L"AcDbCurve");
    const OdString& name = object.isA()->name();
    if (object.isA()->isDerivedFrom(curve)) {
      kind_ = name == L"AcDbLine" ? kLine : name == L"AcDbArc" || name == L"AcDbCircle" ? kRound : kOtherCurve;
    } else {
      for (wchar_t letter : name) kind_ = mixed(kind_, letter);
      kind_ = kOthers + kind_ % (0x100 - kOthers);
    }
    object.dxfOutFields(*this);
  }
  uint64_t place() const { return (place_ & 0xffffffffff) << 8 | kind_; }
  uint64_t shape() const { return (shape_ & 0xffffffffff) << 8 | kind_; }  // stays when it is moved, turned or mirrored
  const OdGePoint3d& first() const { return first_; }
  // Lines and arcs that become polylines keep their handles.
  static bool isCurve(uint64_t mark) { return (mark & 0xff) < kOthers; }
  static bool areOneKind(uint64_t mark, uint64_t other) {
    const uint64_t a = mark & 0xff, b = other & 0xff;
    return a == b || (std::max(a, b) == kOtherCurve);
  }

 private:
  enum : uint64_t { kLine = 1, kRound, kOtherCurve, kOthers };
  int64_t steps(double value) const {  // other forms of the file may hold it less exactly
    constexpr double farthest = 1e14;
    return std::llround(std::clamp(value / enlargement_, -farthest, farthest) * 1e4);
  }
  void addPlace(const OdGePoint3d& point) {
    place_ += mixed(mixed(mixed(2, steps(point.x)), steps(point.y)), steps(point.z));
  }
  void writeString(int group, std::wstring_view value) override {
    if ((group != 1 && group != 2) || value.starts_with(L'*')) return;  // a text, the name of a block
    uint64_t text = 3;
    for (wchar_t letter : value) text = mixed(text, letter);
    shape_ += text;
  }
  void writeDouble(int group, double value) override {
    if (group != 40) return;  // radius, height
    place_ += mixed(1, steps(value)), shape_ += mixed(1, steps(value));
  }
  void writePoint3d(int group, const OdGePoint3d& point) override {
    if (group < 10 || group > 16) return;
    addPlace(point);
    if (!last_) first_ = {point.x / enlargement_, point.y / enlargement_, point.z / enlargement_};
    if (last_ && kind_ < kOthers) shape_ += mixed(2, steps(last_->distanceTo(point)));
    last_ = point;
  }
  void writeVector3d(int group, const OdGeVector3d& vector) override {
    if (group < 10 || group > 16) return;
    const bool isDirection = kind_ >= kOthers;  // of a text
    addPlace((isDirection ? vector * enlargement_ : vector).asPoint());
    if (!isDirection) shape_ += mixed(4, steps(vector.length()));
  }
  void writePart(const OdDbObject& part) override {
    if (!std::exchange(hasParts_, true)) last_.reset();  // a polyline itself tells its height only
    part.dxfOutFields(*this);
  }

  const double enlargement_;
  uint64_t place_ = 0, shape_ = 0, kind_ = 0;
  std::optional<OdGePoint3d> last_;
  OdGePoint3d first_;
  bool hasParts_ = false;
};

uint64_t markOf(OdDbObjectId id, double enlargement, uint64_t (Mark::*kind)() const = &Mark::place) {
  const auto object = open<OdDbObject>(id);
  return object ? (Mark(*object, enlargement).*kind)() : 0;
}

OdDbObjectIdArray contentsOf(const OdDbDatabase& file) {
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(file.getModelSpaceId())->newIterator()) ids.append(id);
  return ids;
}

constexpr wchar_t application[] = L"TARN_REFERENCE_MADE";
constexpr size_t mostNoted = 40;

struct Noted {
  OdDbHandle handle;
  uint64_t place, shape;
  OdGePoint3d first;
};

// When the drawing was made, which it keeps through all that is done to it, marks of some of its objects, and when it
// was saved.
OdResBufList noteOf(const OdDbDatabase& file) {
  OdResBufList note{{1001, application}, {1040, file.tdcreate().days}};
  const OdDbObjectIdArray ids = contentsOf(file);
  const size_t count = std::min(mostNoted, ids.size());
  for (size_t i = 0; i < count; ++i) {
    const auto object = open<OdDbObject>(ids[(i + 1) * ids.size() / count - 1]);
    const Mark mark(*object, 1);
    note.emplace_back(1000, formatText(L"%s %s %s", object->objectId().handle().ascii(),
                                       OdDbHandle(mark.place()).ascii(), OdDbHandle(mark.shape()).ascii()));
    note.push_back({1010, mark.first()});
  }
  note.push_back({1040, file.tdupdate().days});
  return note;
}

std::vector<Noted> notedObjects(const OdResBufList& note) {
  std::vector<Noted> objects;
  for (size_t i = 0; i + 1 < note.size(); ++i) {
    if (note[i].type != 1000 || note[i + 1].type != 1010) continue;
    const OdString text = note[i].text();
    wchar_t* rest = nullptr;
    const uint64_t handle = std::wcstoull(text.c_str(), &rest, 16), place = std::wcstoull(rest, &rest, 16);
    objects.push_back({handle, place, std::wcstoull(rest, &rest, 16), note[i + 1].point()});
  }
  return objects;
}

// Their places, or the shapes of curves. Older notes hold only places.
std::vector<uint64_t> notedMarks(const OdResBufList& note, bool ofShapes) {
  std::vector<uint64_t> marks;
  for (const OdResBuf& entry : note) {
    if (entry.type != 1000) continue;
    const OdString text = entry.text();
    wchar_t* rest = nullptr;
    std::wcstoull(text.c_str(), &rest, 16);
    const uint64_t place = std::wcstoull(rest, &rest, 16), shape = std::wcstoull(rest, &rest, 16);
    if (!ofShapes || (shape && Mark::isCurve(shape))) marks.push_back(ofShapes ? shape : place);
  }
  return marks;
}

// What has become of the objects that were noted, by their handles.
struct Fates {
  size_t all = 0, inPlace = 0, gone = 0;
  size_t moved = 0, known = 0;    // in the same shape, and those that can't be taken for another one
  size_t vacated = 0, taken = 0;  // places: others lie in these now
  size_t swapped = 0;        // of them those whose former object is there in another shape; 3 for each that is sure
  size_t inOthersShape = 0;  // not in their own, and nothing was stretched like that
  bool isOneWay = false;     // that of most that aren't in place
  bool hasGaps = false;      // later objects are there still: somebody has erased some
  bool isOtherKind = false;  // two drawings have gone on from one

  bool wentTogether() const {
    return isOneWay && moved > 1 && 2 * moved > all - inPlace && vacated && (!gone || hasGaps);
  }
  // What isn't in place was moved, turned or mirrored.
  bool keptShapes() const {
    const size_t changed = all - inPlace;
    const bool isSure = 2 * inPlace >= all || wentTogether() || 2 * known >= changed;
    return changed && isSure && 4 * moved >= 3 * changed && !inOthersShape && (!taken || wentTogether());
  }
  // In a drawing that somebody works on few objects come to lie exactly where others were.
  bool areSorted() const {
    const bool isWhole = all < mostNoted;
    if (wentTogether()) return false;
    if (swapped > 2 || 3 * inOthersShape > all) return true;
    return taken && (4 * taken > all || (isWhole && !vacated));
  }
};

Fates fatesOf(const std::vector<Noted>& noted, OdDbDatabase& file, double enlargement) {
  Fates fates{noted.size()};
  std::unordered_map<uint64_t, int> shapes;
  for (const Noted& one : noted) ++shapes[one.shape];
  std::unordered_map<uint64_t, bool> left;  // places; true: the object is there in another shape
  std::vector<OdGeVector3d> ways, ofOtherShapes;
  const auto isWay = [](const OdGeVector3d& way) {
    return [&](const OdGeVector3d& other) { return way.isEqualTo(other, OdGeTol(1e-3)); };
  };
  for (const Noted& one : noted) {
    const auto object = open<OdDbObject>(file.getOdDbObjectId(one.handle));
    if (!object) {
      ++fates.gone, left.emplace(one.place, false);
      continue;
    }
    fates.hasGaps |= fates.gone > 0;
    const Mark now(*object, enlargement);
    fates.isOtherKind |= !Mark::areOneKind(one.place, now.place());
    if (now.place() == one.place) {
      ++fates.inPlace;
      continue;
    }
    const bool hasShape = now.shape() == one.shape;
    left.emplace(one.place, !hasShape);
    const OdGeVector3d went = now.first() - one.first;
    if (!hasShape && shapes.contains(now.shape())) ofOtherShapes.push_back(went);
    if (hasShape) ++fates.moved, fates.known += shapes[one.shape] == 1;
    ways.push_back(went);
  }
  fates.isOneWay = std::ranges::any_of(
      ways, [&](const OdGeVector3d& way) { return 2 * size_t(std::ranges::count_if(ways, isWay(way))) > ways.size(); });
  fates.inOthersShape = size_t(std::ranges::count_if(ofOtherShapes, [&](const OdGeVector3d& way) {
    return !way.isZeroLength(OdGeTol(1e-3)) && std::ranges::count_if(ways, isWay(way)) == 1;
  }));
  fates.vacated = left.size();
  for (OdDbObjectId id : left.empty() ? OdDbObjectIdArray() : contentsOf(file)) {
    const auto place = left.find(markOf(id, enlargement));
    if (place == left.end()) continue;
    const auto before = std::ranges::find(noted, id.handle(), &Noted::handle);
    if (before != noted.end() && before->place == place->first) continue;  // it was there already, in the same place
    ++fates.taken, --fates.vacated;
    const bool isNew = before == noted.end();  // or it wasn't noted
    if (place->second) fates.swapped += !isNew ? 3 : noted.size() == mostNoted;
    left.erase(place);
  }
  return fates;
}

HeldDrawing compare(const OdResBufList& note, OdDbDatabase& file, double enlargement) {
  if (note.size() < 2) return HeldDrawing::kUnknown;
  const Fates fates = fatesOf(notedObjects(note), file, enlargement);
  if (fates.isOtherKind) return HeldDrawing::kOther;
  constexpr double same = 1e-8;  // days
  const bool wasSaved = note.back().type != 1040 || std::abs(note.back().real() - file.tdupdate().days) >= same;
  // Some programs write one and the same date into all their files, or take the first one from a template.
  if (std::abs(note[1].real() - file.tdcreate().days) < same)
    return (wasSaved ? fates.areSorted() : fates.taken > 0) ? HeldDrawing::kOther : HeldDrawing::kSame;
  // Others make the whole file anew, but in the same order.
  if (!fates.all) return HeldDrawing::kUnknown;
  if (fates.keptShapes()) return HeldDrawing::kSame;
  return fates.taken || 2 * fates.inPlace < fates.all ? HeldDrawing::kOther : HeldDrawing::kRepeated;
}

}  // namespace

HeldDrawing noteHeldDrawing(OdDbBlockTableRecord& reference, OdDbDatabase& file, double enlargement) {
  const OdResBufList before = reference.xData(application), now = noteOf(file);
  const HeldDrawing held = compare(before, file, enlargement);
  if (before == now) return held;
  registerApplication(reference.database(), application);
  reference.setXData(now);
  return held;
}

ChangedUnit changedUnit(const OdDbBlockTableRecord& reference, const OdDbDatabase& file) {
  ChangedUnit changed{reference.blockInsertUnits(), file.insunits()};
  const OdResBufList note = reference.xData(application);
  changed.isSizeKnown = !note.empty();
  if (note.empty() || changed.before == changed.now) return changed;  // other programs may have told any unit
  // Usually everything was scaled along. But only the setting may be another, and some programs know no units: the
  // objects tell.
  std::vector<double> factors{oddbGetUnitsConversion(changed.before, changed.now), 1};
  for (const OdDb::UnitsValue unit :
       {OdDb::kUnitsMillimeters, OdDb::kUnitsCentimeters, OdDb::kUnitsMeters, OdDb::kUnitsInches, OdDb::kUnitsFeet})
    factors.push_back(changed.before ? oddbGetUnitsConversion(changed.before, unit)
                                     : oddbGetUnitsConversion(unit, changed.now));
  const OdDbObjectIdArray contents = contentsOf(file);
  changed.enlargement = factors[0];
  // Where all was moved or turned, too, nothing is in its place, but the shapes are the same.
  for (const bool ofShapes : {false, true}) {
    const std::vector<uint64_t> marks = notedMarks(note, ofShapes);
    const auto countAt = [&](double factor) {
      std::unordered_set<uint64_t> there;
      for (OdDbObjectId id : contents) there.insert(markOf(id, factor, ofShapes ? &Mark::shape : &Mark::place));
      return size_t(std::ranges::count_if(marks, [&](uint64_t mark) { return there.contains(mark); }));
    };
    size_t most = countAt(factors[0]);
    for (const double factor : factors | std::views::drop(1)) {
      if (2 * most >= marks.size()) break;
      const size_t found = countAt(factor);
      if (found > most && 4 * found >= marks.size()) most = found, changed.enlargement = factor;
    }
    if (4 * most >= marks.size() && !marks.empty()) break;
  }
  return changed;
}
