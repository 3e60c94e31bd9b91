#include "tests/database/dot.h"

ODRX_DEFINE(Dot, OdDbObject, L"DOT")

OdResult Dot::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"Dot");
  filer.wrDouble(40, x);
  filer.wrName(8, layer);
  if (partner) filer.wrObjectId(330, partner);
  return eOk;
}

OdResult Dot::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"Dot")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 40) x = filer.rdDouble();
    if (group == 8) layer = filer.rdName(NameOf::kLayer);
    if (group == 330) partner = filer.rdObjectId();
  }
  return eOk;
}

void Dot::modified(const OdDbObject* notifier) { heard.push_back(L"modified " + notifier->handle().ascii()); }
void Dot::erased(const OdDbObject* notifier, bool erasing) {
  heard.push_back((erasing ? L"erased " : L"back ") + notifier->handle().ascii());
}

OdDbObjectId addDot(OdDbDatabase& drawing, double x) {
  auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  return space->appendOdDbEntity(std::make_unique<Dot>(x))->objectId();
}
double placeOf(OdDbObjectId dot) { return open<Dot>(dot, OdDb::kForRead, kOpenErased)->x; }
void moveDot(OdDbObjectId dot, double x) { open<Dot>(dot, OdDb::kForWrite)->moveTo(x); }

std::vector<double> dotsOf(const OdDbDatabase& drawing) {
  std::vector<double> places;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing.getModelSpaceId())->newIterator()) {
    places.push_back(placeOf(id));
  }
  return places;
}
