// Palette properties of surfaces, some of which store how they were created.
#include "objects/object_access.h"
#include "solids/solid3d.h"
#include "solids/surface_construction.h"

namespace {

using S = OdDbBody;

template <class V, class Get>
auto whenMade(SurfaceConstruction::Kind kind, Get get) {
  return [kind, get](const S& surface) {
    const auto making = constructionOf(surface);
    return making && making->kind == kind ? std::optional<V>(get(*making)) : std::nullopt;
  };
}
double angleOf(const SurfaceConstruction& making) { return making.angle; }

// Multiples of a full turn become one full turn; 0 changes nothing.
OdResult setRevolution(S& surface, double angle) {
  if (angle == 0) return eOk;
  double turned = std::fmod(angle, Oda2PI);
  if (turned == 0) turned = angle < 0 ? -Oda2PI : Oda2PI;
  return changeConstructionAngle(surface, turned) ? eOk : eInvalidInput;
}
OdResult setTaper(S& surface, double angle) {
  if (!(std::abs(angle) < OdaPI / 2)) return eOutOfRange;
  return changeConstructionAngle(surface, angle) ? eOk : eInvalidInput;
}

constexpr auto extruded = SurfaceConstruction::kExtruded, revolved = SurfaceConstruction::kRevolved;
const Rows<S> surface{
    {L"SurfaceArea",
     [](const S& s) { return s.shape() ? std::optional(modeller().measure(s.shape()).area) : std::nullopt; }},
    {L"Height", whenMade<double>(extruded, [](const SurfaceConstruction& m) { return m.along.length(); })},
    {L"Direction", whenMade<OdGeVector3d>(extruded, [](const SurfaceConstruction& m) { return m.along.normal(); })},
    {L"TaperAngle", whenMade<double>(extruded, angleOf), setTaper},
    {L"AxisPosition", whenMade<OdGePoint3d>(revolved, [](const SurfaceConstruction& m) { return m.base; })},
    {L"AxisDirection", whenMade<OdGeVector3d>(revolved, [](const SurfaceConstruction& m) { return m.along.normal(); })},
    {L"RevolutionAngle", whenMade<double>(revolved, angleOf), setRevolution}};

}  // namespace
