#include "entities/vertex.h"

#include "database/filer.h"
#include "entities/owned_entities.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"

ODRX_DEFINE_ABSTRACT(OdDbVertex, OdDbEntity)
ODRX_DEFINE(OdDb2dVertex, OdDbVertex, L"VERTEX")
ODRX_DEFINE(OdDb3dPolylineVertex, OdDbVertex, L"VERTEX")

namespace {
// Bits of DXF group 70.
enum VertexFlags { kMadeByCurveFit = 1, kHasTangent = 2, kMadeBySpline = 8, kControlPoint = 16 };
}  // namespace

OdResult OdDbVertex::setPosition(const OdGePoint3d& position) { return change(position_, position); }

OdResult OdDbVertex::getGripPoints(OdGePoint3dArray& points) const {
  points.append(position_);
  return eOk;
}

void OdDbVertex::subClose() { notifyOwner(*this); }
void OdDbVertex::subErase(bool) { notifyOwner(*this); }

OdResult OdDbVertex::subTransformBy(const OdGeMatrix3d& matrix) {
  position_.transformBy(matrix);
  return eOk;
}

OdDb2dVertex::OdDb2dVertex(const OdGePoint3d& position, double bulge, double startWidth, double endWidth,
                           double tangent, int identifier)
    : OdDbVertex(position),
      bulge_(bulge),
      startWidth_(startWidth),
      endWidth_(endWidth),
      tangent_(tangent),
      identifier_(identifier) {}

OdResult OdDb2dVertex::setBulge(double bulge) { return change(bulge_, bulge); }

OdResult OdDb2dVertex::setStartWidth(double width) {
  if (!(width >= 0)) return eInvalidInput;
  return change(startWidth_, width);
}

OdResult OdDb2dVertex::setEndWidth(double width) {
  if (!(width >= 0)) return eInvalidInput;
  return change(endWidth_, width);
}

OdResult OdDb2dVertex::setTangent(double angle) {
  assertWriteEnabled();
  tangent_ = angle;
  tangentUsed_ = true;
  return eOk;
}

OdResult OdDb2dVertex::useTangent(bool use) { return change(tangentUsed_, use); }

OdResult OdDb2dVertex::setVertexType(OdDb::Vertex2dType type) { return change(type_, type); }

OdResult OdDb2dVertex::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbVertex::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbVertex");
  filer.wrSubclassMarker(L"AcDb2dVertex");
  filer.wrPoint3d(10, position_);
  filer.wrDouble(40, startWidth_);  // always written: if missing, the polyline's default width applies
  filer.wrDouble(41, endWidth_);
  filer.wrDouble(42, bulge_, 0);
  const int typeFlags[] = {0, kControlPoint, kMadeBySpline, kMadeByCurveFit};
  filer.wrInt16(70, int16_t(typeFlags[type_] | (tangentUsed_ ? kHasTangent : 0)), 0);
  if (tangentUsed_) filer.wrAngle(50, tangent_);
  filer.wrInt32(91, identifier_, 0);
  return eOk;
}

OdResult OdDb2dVertex::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbVertex::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbVertex")) return eBadDxfSequence;
  const auto read = [&] {
    while (int group = filer.nextItem()) {
      switch (group) {
        case 10:
          position_ = filer.rdPoint3d();
          break;
        case 40:
          startWidth_ = std::abs(filer.rdDouble());
          break;
        case 41:
          endWidth_ = std::abs(filer.rdDouble());
          break;
        case 42:
          bulge_ = filer.rdDouble();
          break;
        case 50:
          tangent_ = filer.rdAngle();
          break;
        case 91:
          identifier_ = filer.rdInt32();
          break;
        case 70: {
          const int flags = filer.rdInt16();
          tangentUsed_ = flags & kHasTangent;
          type_ = flags & kControlPoint     ? OdDb::k2dControlVertex
                  : flags & kMadeBySpline   ? OdDb::k2dSplineVertex
                  : flags & kMadeByCurveFit ? OdDb::k2dCurveFitVertex
                                            : OdDb::k2dSimpleVertex;
          break;
        }
      }
    }
  };
  read();  // some programs write all groups into the first subclass
  if (filer.atSubclassData(L"AcDb2dVertex")) read();
  return eOk;
}

OdResult SpaceVertex::setVertexType(OdDb::Vertex3dType type) { return change(type_, type); }

OdResult SpaceVertex::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbVertex::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbVertex");
  filer.wrSubclassMarker(isA()->name());
  filer.wrPoint3d(10, position_);
  const int typeFlags[] = {0, kControlPoint, kMadeBySpline};
  filer.wrInt16(70, int16_t(ownerFlag() | typeFlags[type_]));
  return eOk;
}

OdResult SpaceVertex::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbVertex::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbVertex")) return eBadDxfSequence;
  const auto read = [&] {
    while (int group = filer.nextItem()) {
      if (group == 10) position_ = filer.rdPoint3d();
      if (group != 70) continue;
      const int flags = filer.rdInt16();
      type_ = flags & kControlPoint   ? OdDb::k3dControlVertex
              : flags & kMadeBySpline ? OdDb::k3dSplineVertex
                                      : OdDb::k3dSimpleVertex;
    }
  };
  read();
  if (filer.atSubclassData(isA()->name())) read();
  return eOk;
}

OdDbObjectIdArray vertexIdsOf(const OdDbEntity& polyline) {
  OdDbObjectIdArray ids;
  if (const auto* flat = castTo<OdDb2dPolyline>(&polyline))
    for (const auto* vertex : flat->vertices()) ids.append(vertex->objectId());
  if (const auto* free = castTo<OdDb3dPolyline>(&polyline))
    for (const auto* vertex : free->vertices()) ids.append(vertex->objectId());
  return ids;
}
