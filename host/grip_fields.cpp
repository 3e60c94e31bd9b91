#include "grip_fields.h"

#include "core/units.h"
#include "core/variables.h"
#include "editor/coordinates.h"

namespace {

struct Ends {
  explicit Ends(const StretchedEnd& end)
      : other(kvdbWcs2Ucs(end.other)),
        before((kvdbWcs2Ucs(end.before) - other).convert2d()),
        now((kvdbWcs2Ucs(end.now) - other).convert2d()) {}
  OdGePoint3d other;
  OdGeVector2d before, now;
};

}  // namespace

std::vector<GripField> gripFields(const StretchedEnd& end) {
  enum { kOnlyChange, kChangeAndLength, kChosen };  // values of DYNDIVIS
  const Ends ends(end);
  const OdString texts[] = {kvdbRToS(ends.now.length()), kvdbRToS(ends.now.length() - ends.before.length()),
                            kvdbAngToS(ends.now.angle()), kvdbAngToS(ends.now.angle() - ends.before.angle()),
                            kvdbRToS(end.radius)};
  const int shown = shortVariable(L"DYNDIVIS");
  const int chosen = shown == kChosen ? shortVariable(L"DYNDIGRIP") : shown == kOnlyChange ? 2 : 3;
  std::vector<GripField> fields;
  for (int kind = 0; kind < int(std::size(texts)); ++kind) {
    const bool exists = kind != GripField::kRadius || end.radius > 0;
    if (chosen & 1 << kind && exists) fields.push_back({GripField::Kind(kind), texts[kind]});
  }
  return fields;
}

void GripAnswers::set(GripField::Kind kind, const OdString& text) {
  if (kind < GripField::kRadius) texts_[size_t(kind) ^ 1].clear();
  texts_[kind] = text;
}

bool GripAnswers::any() const {
  return std::ranges::any_of(texts_, [](const OdString& text) { return !text.empty(); });
}

std::optional<OdGePoint3d> GripAnswers::placeFor(const StretchedEnd& end) const {
  const Ends ends(end);
  double length = ends.now.length(), angle = ends.now.angle();
  for (int kind = 0; kind < GripField::kKinds; ++kind) {
    const OdString& typed = texts_[size_t(kind)];
    if (typed.empty()) continue;
    const bool isAngle = kind == GripField::kAngle || kind == GripField::kAngleChange;
    double value;
    const bool isRead = isAngle ? kvdbRawAngToF(typed, -1, value) == RTNORM : distanceFromText(typed, value);
    if (!isRead || kind == GripField::kRadius) return {};
    if (kind == GripField::kLength) length = value;
    if (kind == GripField::kLengthChange) length = ends.before.length() + value;
    if (kind == GripField::kAngle) kvdbAngToF(typed, -1, angle);
    if (kind == GripField::kAngleChange) angle = ends.before.angle() + value;
  }
  return OdGePoint3d(ends.other.x + length * std::cos(angle), ends.other.y + length * std::sin(angle),
                     kvdbWcs2Ucs(end.now).z);
}
