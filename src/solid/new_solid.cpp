#include "solid/new_solid.h"

#include "app/command_services.h"
#include "core/translation.h"
#include "editor/refusal.h"
#include "solids/solid3d.h"

static std::unique_ptr<OdDbEntity> solidOf(const BodyShape& shape) {
  auto solid = std::make_unique<OdDb3dSolid>();
  if (!shape || solid->setShape(shape) != eOk) return nullptr;
  return solid;
}
std::unique_ptr<OdDbEntity> PrimitiveFactory::box(double x, double y, double z) const {
  return solidOf(modeller().box(x, y, z));
}
std::unique_ptr<OdDbEntity> PrimitiveFactory::wedge(double x, double y, double z) const {
  return solidOf(modeller().wedge(x, y, z));
}
std::unique_ptr<OdDbEntity> PrimitiveFactory::frustum(double height, double xRadius, double yRadius, double top) const {
  return solidOf(modeller().frustum(height, xRadius, yRadius, top));
}
std::unique_ptr<OdDbEntity> PrimitiveFactory::sphere(double radius) const { return solidOf(modeller().sphere(radius)); }
std::unique_ptr<OdDbEntity> PrimitiveFactory::torus(double major, double minor) const {
  return solidOf(modeller().torus(major, minor));
}
std::unique_ptr<OdDbEntity> PrimitiveFactory::pyramid(double height, int sides, double radius, double top) const {
  return solidOf(modeller().pyramid(height, sides, radius, top));
}

static const PrimitiveFactory solids;
static const PrimitiveFactory* current = &solids;
const PrimitiveFactory& primitives() { return *current; }
ScopedPrimitiveFactory::ScopedPrimitiveFactory(const PrimitiveFactory& maker)
    : before_(std::exchange(current, &maker)) {}
ScopedPrimitiveFactory::~ScopedPrimitiveFactory() { current = before_; }

std::unique_ptr<OdDbEntity> placed(std::unique_ptr<OdDbEntity> body, const OdGePoint3d& center, const OdGeVector3d& x,
                                   const OdGeVector3d& z) {
  if (!body) return nullptr;
  const OdGeVector3d up = z.normal(), ahead = up.crossProduct(x).normal();
  if (body->transformBy(OdGeMatrix3d::coordSystem(center, ahead.crossProduct(up), ahead, up)) != eOk) return nullptr;
  return body;
}

double distanceFromAxis(const OdGePoint3d& point, const OdGePoint3d& onAxis, const OdGeVector3d& axis) {
  return (point - onAxis).crossProduct(axis).length();
}

OdGeVector3d tilted(const OdGeVector3d& across, const OdGeVector3d& from, const OdGeVector3d& to) {
  const double share = 1 + from.dotProduct(to);
  // Opposite directions: the rotation axis is undefined.
  return share > 1e-12 ? across - (from + to) * (across.dotProduct(to) / share) : across;
}

HostStatus addBody(std::unique_ptr<OdDbEntity> body, bool recordsHistory) {
  if (!body) return refuse(Text{0, L"\nA solid of this size cannot be created."});
  body->setDatabaseDefaults();
  if (auto* solid = castTo<OdDb3dSolid>(body.get())) solid->setRecordHistory(recordsHistory);
  if (appendEntityToCurrentSpace(std::move(body)).isNull()) return RTERROR;
  primitives().made();
  return RTNORM;
}
