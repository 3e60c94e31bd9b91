#include "solids/solid3d.h"

#include "core/units.h"
#include "database/extended_data.h"
#include "database/filer.h"
#include "database/symbol_tables.h"
#include "entities/facts.h"
#include "entities/spatial_index.h"

ODRX_DEFINE(OdDb3dSolid, OdDbEntity, L"3DSOLID")
ODRX_DEFINE(OdDbBody, OdDbEntity, L"BODY")

bool OdDb3dSolid::isNull() const { return !shape() || modeller().parts(shape()).solids == 0; }

std::unique_ptr<BodyEntity> bodyFrom(const BodyShape& shape, bool isSolid) {
  std::unique_ptr<BodyEntity> body;
  if (isSolid) {
    body = std::make_unique<OdDb3dSolid>();
  } else {
    body = std::make_unique<OdDbBody>();
  }
  if (!shape || body->setShape(shape) != eOk || body->isNull()) return nullptr;
  return body;
}
std::unique_ptr<BodyEntity> bodyFrom(const BodyShape& shape) {
  return bodyFrom(shape, shape && modeller().parts(shape).solids > 0);
}

std::unique_ptr<OdDb3dSolid> OdDb3dSolid::another(const BodyShape& body) const {
  auto solid = std::make_unique<OdDb3dSolid>();
  solid->setPropertiesFrom(this);
  solid->setShape(body);
  return solid;
}

OdResult OdDb3dSolid::booleanOper(OdDb::BoolOperType operation, OdDb3dSolid& other) {
  if (&other == this) return eInvalidInput;
  if (isEmpty() || other.isEmpty()) {
    if (operation == OdDb::kBoolUnite && isNull()) setShape(other.shape());
    if (operation == OdDb::kBoolIntersect) setShape(nullptr);
    return other.setShape(nullptr);
  }
  if (isNull() || other.isNull()) return eInvalidInput;  // their volume is unknown
  constexpr BodyOperation operations[] = {BodyOperation::kUnite, BodyOperation::kIntersect, BodyOperation::kSubtract};
  const BodyShape made = modeller().combine(shape(), {other.shape()}, operations[operation]);
  if (!made) return eInvalidInput;
  setShape(modeller().parts(made).solids ? made : nullptr);
  return other.setShape(nullptr);
}

OdResult OdDb3dSolid::checkInterference(const OdDb3dSolid& other, bool createNewSolid, bool& interfere,
                                        std::unique_ptr<OdDb3dSolid>& common) const {
  interfere = false;
  OdGeExtents3d own, others;
  if (isNull() || other.isNull() || getGeomExtents(own) || other.getGeomExtents(others)) return eInvalidInput;
  if (areApart(own, others)) return eOk;
  const BodyShape both = modeller().combine(shape(), {other.shape()}, BodyOperation::kIntersect);
  if (!both) return eInvalidInput;
  interfere = modeller().parts(both).solids > 0 && modeller().measure(both).volume > 1e-9;
  if (interfere && createNewSolid) common = another(both);
  return eOk;
}

OdResult OdDb3dSolid::getSlice(const OdGePlane& plane, bool getNegHalfToo, std::unique_ptr<OdDb3dSolid>& negHalf) {
  BodyShape front, back;
  if (isNull() || !modeller().slice(shape(), plane, front, back)) return eInvalidInput;
  if (!front || !back) return eNoIntersections;
  if (getNegHalfToo) negHalf = another(back);
  return setShape(front);
}

OdResult OdDb3dSolid::getSection(const OdGePlane& plane, std::unique_ptr<OdDbRegion>& region) const {
  region.reset();
  if (isNull()) return eInvalidInput;
  const BodyShape cut = modeller().section(shape(), plane);
  if (!cut) return eOk;
  const BodyParts& parts = modeller().parts(cut);
  for (size_t i = 0; i < parts.faces.size(); ++i) {
    auto face = regionOfFace(parts, int(i));
    if (region) {
      region->booleanOper(OdDb::kBoolUnite, *face);
    } else {
      region = std::move(face);
    }
  }
  return eOk;
}

OdResult OdDb3dSolid::getArea(double& area) const {
  if (isNull()) return eInvalidInput;
  area = modeller().measure(shape()).area;
  return eOk;
}

OdResult OdDb3dSolid::getMassProp(BodyMeasures& measures) const {
  if (isNull()) return eInvalidInput;
  measures = modeller().measure(shape());
  return measures.volume > 1e-18 ? eOk : eInvalidInput;
}

OdResult OdDb3dSolid::separateBody(OdArray<std::unique_ptr<OdDb3dSolid>>& newSolids) {
  if (isNull()) return eInvalidInput;
  const std::vector<BodyShape> pieces = modeller().separate(shape());
  if (pieces.size() < 2) return eOk;
  for (size_t i = 1; i < pieces.size(); ++i) newSolids.append(another(pieces[i]));
  return setShape(pieces[0]);
}

OdResult OdDb3dSolid::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = BodyEntity::dxfOutFields(filer)) return result;
  if (filer.dwgVersion() < OdDb::k2007) return eOk;
  filer.wrSubclassMarker(L"AcDb3dSolid");
  filer.wrObjectId(350, {});  // no history object
  return eOk;
}

OdResult OdDb3dSolid::dxfInFields(OdDbDxfFiler& filer) {
  const OdResult result = BodyEntity::dxfInFields(filer);
  filer.atSubclassData(L"AcDb3dSolid");  // ignore the history that another program has stored
  return result;
}

constexpr wchar_t historyData[] = L"TARN_SOLIDHIST";  // bits: 1 record, 2 show

OdResBufList OdDb3dSolid::xData(const OdString& application) const {
  OdResBufList data = BodyEntity::xData(application);
  if ((recordHistory_ || showHistory_) && (application.empty() || equalNoCase(application, historyData)))
    data.insert(data.end(), {{1001, historyData}, {1070, recordHistory_ | showHistory_ << 1}});
  return data;
}

OdResult OdDb3dSolid::setXData(const OdResBufList& data) {
  assertWriteEnabled();
  OdResBufList others = data;
  const OdResBufList own = takeApplication(others, historyData);
  const int64_t marks = own.size() > 1 ? own[1].integer() : 0;
  if (!own.empty()) {
    recordHistory_ = marks & 1;
    showHistory_ = marks & 2;
  }
  return BodyEntity::setXData(others);
}

void OdDb3dSolid::subClose() {
  BodyEntity::subClose();
  if (database() && (recordHistory_ || showHistory_)) registerApplication(database(), historyData);
}

void OdDb3dSolid::describe(Facts& facts) const {
  BodyMeasures measures;
  OdGeExtents3d box;
  if (getMassProp(measures) || getGeomExtents(box)) return;
  facts.append({L"volume", kvdbRToS(measures.volume, kDecimal)});
  facts.append({L"area", kvdbRToS(measures.area, kDecimal)});
  facts.append({L"from", pointText(box.minPoint)});
  facts.append({L"to", pointText(box.maxPoint)});
}

void OdDbBody::describe(Facts& facts) const {
  if (!isNull()) facts.append({L"area", kvdbRToS(modeller().measure(shape()).area, kDecimal)});
}
