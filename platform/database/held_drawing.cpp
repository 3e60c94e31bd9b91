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

// What an object is and where it lies, in a number that the next version of the file gives again, also where a curve
// was drawn the other way round, or all has become larger by a factor.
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
  uint64_t value() const { return (sum_ & 0xffffffffff) << 8 | kind_; }
  // Lines and arcs that become polylines keep their handles.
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
  void writeDouble(int group, double value) override {
    if (group == 40) sum_ += mixed(1, steps(value));  // radius, height
  }
  void writePoint3d(int group, const OdGePoint3d& point) override {
    if (group >= 10 && group <= 16) sum_ += mixed(mixed(mixed(2, steps(point.x)), steps(point.y)), steps(point.z));
  }
  void writePart(const OdDbObject& part) override { part.dxfOutFields(*this); }

  const double enlargement_;
  uint64_t sum_ = 0, kind_ = 0;
};

uint64_t markOf(OdDbObjectId id, double enlargement = 1) {
  const auto object = open<OdDbObject>(id);
  return object ? Mark(*object, enlargement).value() : 0;
}

OdDbObjectIdArray contentsOf(const OdDbDatabase& file) {
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(file.getModelSpaceId())->newIterator()) ids.append(id);
  return ids;
}

constexpr wchar_t application[] = L"TARN_REFERENCE_MADE";

// When the drawing was made, which it keeps through all that is done to it, marks of some of its objects, and when it
// was saved.
OdResBufList noteOf(const OdDbDatabase& file) {
  constexpr size_t most = 40;
  OdResBufList note{{1001, application}, {1040, file.tdcreate().days}};
  const OdDbObjectIdArray ids = contentsOf(file);
  const size_t count = std::min(most, ids.size());
  for (size_t i = 0; i < count; ++i) {
    const OdDbObjectId id = ids[(i + 1) * ids.size() / count - 1];
    note.emplace_back(1000, id.handle().ascii() + L" " + OdDbHandle(markOf(id)).ascii());
  }
  note.push_back({1040, file.tdupdate().days});
  return note;
}

// The handles of objects that were there, with their marks.
std::vector<std::pair<OdDbHandle, uint64_t>> notedObjects(const OdResBufList& note) {
  std::vector<std::pair<OdDbHandle, uint64_t>> objects;
  for (const OdResBuf& item : note) {
    const OdString text = item.type == 1000 ? item.text() : OdString();
    const size_t space = text.find(L' ');
    if (space == text.npos) continue;
    objects.emplace_back(OdString(text.substr(0, space)), uint64_t(OdDbHandle(OdString(text.substr(space + 1)))));
  }
  return objects;
}

HeldDrawing compare(const OdResBufList& note, OdDbDatabase& file, double enlargement) {
  if (note.size() < 2) return HeldDrawing::kUnknown;
  constexpr double same = 1e-8;  // days
  const bool isAsOld = std::abs(note[1].real() - file.tdcreate().days) < same;
  std::unordered_set<uint64_t> moved;
  size_t count = 0, inPlace = 0;
  for (const auto& [handle, before] : notedObjects(note)) {
    const uint64_t now = markOf(file.getOdDbObjectId(handle), enlargement);
    if (now && !Mark::areOneKind(before, now)) return HeldDrawing::kOther;  // two drawings have gone on from one
    ++count, now == before ? void(++inPlace) : void(moved.insert(before));
  }
  const bool wasSaved =
      note.back().type != 1040 || note.size() < 3 || std::abs(note.back().real() - file.tdupdate().days) >= same;
  if (isAsOld && wasSaved) return HeldDrawing::kSame;
  const auto isRenumbered = [&] {
    return !moved.empty() &&
           std::ranges::any_of(contentsOf(file), [&](OdDbObjectId id) { return moved.contains(markOf(id, enlargement)); });
  };
  // Unless it comes from a program that writes one and the same date into all its files.
  if (isAsOld) return isRenumbered() ? HeldDrawing::kOther : HeldDrawing::kSame;
  // Some programs make the whole file anew, but in the same order. Then most has stayed, and nothing that was there has
  // another handle.
  if (!count) return HeldDrawing::kUnknown;
  if (2 * inPlace < count) return HeldDrawing::kOther;
  return isRenumbered() ? HeldDrawing::kOther : HeldDrawing::kRepeated;
}

}  // namespace

HeldDrawing noteHeldDrawing(OdDbBlockTableRecord& reference, OdDbDatabase& file) {
  const OdResBufList before = reference.xData(application), now = noteOf(file);
  const HeldDrawing held = compare(before, file, changedUnit(reference, file).enlargement);
  if (before == now) return held;
  registerApplication(reference.database(), application);
  reference.setXData(now);
  return held;
}

ChangedUnit changedUnit(const OdDbBlockTableRecord& reference, const OdDbDatabase& file) {
  ChangedUnit changed{reference.blockInsertUnits(), file.insunits()};
  const OdResBufList note = reference.xData(application);
  if (note.empty() || changed.before == changed.now) return changed;  // other programs may have told any unit
  // Usually everything was scaled along. But only the setting may be another, and some programs know no units: the
  // objects tell.
  std::vector<double> factors{oddbGetUnitsConversion(changed.before, changed.now), 1};
  for (const OdDb::UnitsValue unit : {OdDb::kUnitsMillimeters, OdDb::kUnitsCentimeters, OdDb::kUnitsMeters,
                                      OdDb::kUnitsInches, OdDb::kUnitsFeet})
    factors.push_back(changed.before ? oddbGetUnitsConversion(changed.before, unit)
                                     : oddbGetUnitsConversion(unit, changed.now));
  const auto objects = notedObjects(note);
  const OdDbObjectIdArray contents = contentsOf(file);
  const auto countAt = [&](double factor) {
    std::unordered_set<uint64_t> there;
    for (OdDbObjectId id : contents) there.insert(markOf(id, factor));
    return size_t(std::ranges::count_if(objects, [&](const auto& object) { return there.contains(object.second); }));
  };
  changed.enlargement = factors[0];
  size_t most = countAt(factors[0]);
  for (const double factor : factors | std::views::drop(1)) {
    const size_t found = factor == factors[0] ? 0 : countAt(factor);
    if (found > most && 4 * found >= objects.size()) most = found, changed.enlargement = factor;
  }
  return changed;
}
