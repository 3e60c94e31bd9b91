// Solids: closed bodies with a volume.
#pragma once
#include "solids/body_entity.h"
#include "solids/region.h"

class OdDb3dSolid : public BodyEntity {
  ODRX_CLASS(OdDb3dSolid, OdDbEntity)
 public:
  bool isNull() const override;

  // Whether its making is to be remembered: kept and stored, nothing more.
  bool recordHistory() const { return recordHistory_; }
  OdResult setRecordHistory(bool on) { return assertWriteEnabled(), recordHistory_ = on, eOk; }
  bool showHistory() const { return showHistory_; }

  // Each replaces the whole body. Around the origin, with the axis along Z: modeller.h.
  OdResult createBox(double x, double y, double z) { return take(modeller().box(x, y, z)); }
  OdResult createFrustum(double height, double xRadius, double yRadius, double topXRadius) {
    return take(modeller().frustum(height, xRadius, yRadius, topXRadius));
  }
  OdResult createSphere(double radius) { return take(modeller().sphere(radius)); }
  OdResult createPyramid(double height, int sides, double radius, double topRadius = 0) {
    return take(modeller().pyramid(height, sides, radius, topRadius));
  }

  // Changes this solid and empties the other one. Nothing changes when it fails.
  OdResult booleanOper(OdDb::BoolOperType operation, OdDb3dSolid& other);
  // Only a common volume counts, not contact. An error: nobody knows.
  OdResult checkInterference(const OdDb3dSolid& other, bool createNewSolid, bool& interfere,
                             std::unique_ptr<OdDb3dSolid>& common) const;
  // This solid becomes the part on the side of the normal. eNoIntersections, and nothing changes, where the plane
  // passes by.
  OdResult getSlice(const OdGePlane& plane, bool getNegHalfToo, std::unique_ptr<OdDb3dSolid>& negHalf);
  OdResult getSection(const OdGePlane& plane, std::unique_ptr<OdDbRegion>& region) const;  // null: the plane misses it

  OdResult getArea(double& area) const;
  OdResult getMassProp(BodyMeasures& measures) const;  // about the world's origin and axes, density 1
  // This one keeps a piece, the others come back.
  OdResult separateBody(OdArray<std::unique_ptr<OdDb3dSolid>>& newSolids);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResBufList xData(const OdString& application = {}) const override;  // with what is said of its making
  OdResult setXData(const OdResBufList& data) override;

 protected:
  void describe(Facts& facts) const override;
  void subClose() override;

 private:
  OdResult take(const BodyShape& made) { return made ? setShape(made) : eInvalidInput; }
  std::unique_ptr<OdDb3dSolid> another(const BodyShape& body) const;

  bool recordHistory_ = false, showHistory_ = false;
};

// A body that is neither: loose faces, as other programs write them.
class OdDbBody : public BodyEntity {
  ODRX_CLASS(OdDbBody, OdDbEntity)

 protected:
  void describe(Facts& facts) const override;
};

// The entity of a shape. Null where there is none, or no volume for a solid.
std::unique_ptr<BodyEntity> bodyFrom(const BodyShape& shape, bool isSolid);
std::unique_ptr<BodyEntity> bodyFrom(const BodyShape& shape);  // a solid if it has a volume
