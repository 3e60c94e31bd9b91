// MPOLYGON entities, the filled polygons of maps: a hatch with a visible outline in the colour of the entity.
#pragma once
#include "annotation/hatch.h"

class OdDbPolyline;

class OdDbMPolygon final : public OdDbHatch {
  ODRX_CLASS(OdDbMPolygon, OdDbHatch)
 public:
  void matchProperties(const OdDbEntity& source, uint32_t flags) override;  // files store no gradient or hatch style
  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  const wchar_t* storedClass() const override { return L"AcDbMPolygon"; }
  bool readOwn(OdDbDxfFiler& filer, int group) override;

 private:
  std::vector<std::unique_ptr<OdDbPolyline>> outline() const;

  OdCmColor fill_;
  OdGePoint2d offset_;  // offset of the boundary
};
