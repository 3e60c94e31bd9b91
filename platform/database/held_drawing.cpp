#include "database/held_drawing.h"

#include <unordered_set>

#include "database/database.h"
#include "database/filer.h"
#include "database/symbol_tables.h"

namespace {

uint64_t mixed(uint64_t value, int64_t more) {
  value = (value ^ uint64_t(more)) * 0x9e3779b97f4a7c15;
  return value ^ value >> 29;
}

// What an object is and where it lies, in a number that the next version of the file gives again, also where a curve
// was drawn the other way round.
class Mark final : public OdDbDxfFiler {
 public:
  explicit Mark(const OdDbObject& object) {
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
  static int64_t steps(double value) {  // other forms of the file may hold it less exactly
    constexpr double farthest = 1e14;
    return std::llround(std::clamp(value, -farthest, farthest) * 1e4);
  }
  void writeDouble(int group, double value) override {
    if (group == 40) sum_ += mixed(1, steps(value));  // radius, height
  }
  void writePoint3d(int group, const OdGePoint3d& point) override {
    if (group >= 10 && group <= 16) sum_ += mixed(mixed(mixed(2, steps(point.x)), steps(point.y)), steps(point.z));
  }
  void writePart(const OdDbObject& part) override { part.dxfOutFields(*this); }

  uint64_t sum_ = 0, kind_ = 0;
};

uint64_t markOf(OdDbObjectId id) {
  const auto object = open<OdDbObject>(id);
  return object ? Mark(*object).value() : 0;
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

HeldDrawing compare(const OdResBufList& note, OdDbDatabase& file) {
  if (note.size() < 2) return HeldDrawing::kUnknown;
  constexpr double same = 1e-8;  // days
  const bool isAsOld = std::abs(note[1].real() - file.tdcreate().days) < same;
  std::unordered_set<uint64_t> moved;
  size_t count = 0, inPlace = 0;
  for (size_t i = 2; i < note.size(); ++i) {
    const OdString text = note[i].text();
    const size_t space = text.find(L' ');
    if (space == text.npos) continue;
    const uint64_t before(OdDbHandle(OdString(text.substr(space + 1))));
    const uint64_t now = markOf(file.getOdDbObjectId(OdDbHandle(OdString(text.substr(0, space)))));
    if (now && !Mark::areOneKind(before, now)) return HeldDrawing::kOther;  // two drawings have gone on from one
    ++count, now == before ? void(++inPlace) : void(moved.insert(before));
  }
  const bool wasSaved =
      note.back().type != 1040 || note.size() < 3 || std::abs(note.back().real() - file.tdupdate().days) >= same;
  if (isAsOld && wasSaved) return HeldDrawing::kSame;
  const auto isRenumbered = [&] {
    return !moved.empty() &&
           std::ranges::any_of(contentsOf(file), [&](OdDbObjectId id) { return moved.contains(markOf(id)); });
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
  const HeldDrawing held = compare(before, file);
  if (before == now) return held;
  registerApplication(reference.database(), application);
  reference.setXData(now);
  return held;
}
