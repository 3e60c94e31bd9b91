// Solids: closed bodies with a volume.
#pragma once
#include "solids/body_entity.h"
#include "solids/region.h"

class OdDb3dSolid : public BodyEntity {
  ODRX_CLASS(OdDb3dSolid, OdDbEntity)
 public:
  bool isNull() const override;

  // Whether to record and show how the solid was made. Only stored for other programs; no history is recorded.
  bool recordHistory() const { return recordHistory_; }
  OdResult setRecordHistory(bool on) {
    assertWriteEnabled();
    recordHistory_ = on;
    return eOk;
  }
  bool showHistory() const { return showHistory_; }

  // These functions replace the body by a primitive. Position and parameters: modeller.h.
  OdResult createBox(double x, double y, double z) { return take(modeller().box(x, y, z)); }
  OdResult createFrustum(double height, double xRadius, double yRadius, double topXRadius) {
    return take(modeller().frustum(height, xRadius, yRadius, topXRadius));
  }
  OdResult createSphere(double radius) { return take(modeller().sphere(radius)); }
  OdResult createPyramid(double height, int sides, double radius, double topRadius = 0) {
    return take(modeller().pyramid(height, sides, radius, topRadius));
  }

  // Stores the result in this solid and empties the other one. If it fails, nothing changes.
  OdResult booleanOper(OdDb::BoolOperType operation, OdDb3dSolid& other);
  // `interfere` is only set if the solids share a volume; touching isn't enough. Returns an error if that can't be
  // determined.
  OdResult checkInterference(const OdDb3dSolid& other, bool createNewSolid, bool& interfere,
                             std::unique_ptr<OdDb3dSolid>& common) const;
  // This solid keeps the part on the side of the normal. Returns eNoIntersections, and changes nothing, if the plane
  // misses the solid.
  OdResult getSlice(const OdGePlane& plane, bool getNegHalfToo, std::unique_ptr<OdDb3dSolid>& negHalf);
  // Null if the plane misses the solid.
  OdResult getSection(const OdGePlane& plane, std::unique_ptr<OdDbRegion>& region) const;

  OdResult getArea(double& area) const;
  OdResult getMassProp(BodyMeasures& measures) const;               // relative to the world origin and axes, density 1
  OdResult cleanBody() { return take(modeller().clean(shape())); }  // removes edges and faces that aren't needed
  // This solid keeps one piece; the others are returned.
  OdResult separateBody(OdArray<std::unique_ptr<OdDb3dSolid>>& newSolids);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResBufList xData(const OdString& application = {}) const override;  // includes the history flags
  OdResult setXData(const OdResBufList& data) override;

 protected:
  void describe(Facts& facts) const override;
  void subClose() override;

 private:
  OdResult take(const BodyShape& made) { return made ? setShape(made) : eInvalidInput; }
  std::unique_ptr<OdDb3dSolid> another(const BodyShape& body) const;

  bool recordHistory_ = false, showHistory_ = false;
};

// A body that is neither a solid nor a surface, such as loose faces from other programs.
class OdDbBody : public BodyEntity {
  ODRX_CLASS(OdDbBody, OdDbEntity)

 protected:
  void describe(Facts& facts) const override;
};

// Creates an entity for a shape. Null if there is no shape, or if isSolid is set and the shape has no volume.
std::unique_ptr<BodyEntity> bodyFrom(const BodyShape& shape, bool isSolid);
std::unique_ptr<BodyEntity> bodyFrom(const BodyShape& shape);  // a solid if it has a volume
