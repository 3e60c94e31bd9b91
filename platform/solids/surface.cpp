#include "solids/surface.h"

#include "database/filer.h"

ODRX_DEFINE(OdDbSurface, OdDbBody, L"SURFACE")

static constexpr wchar_t planarSurface[] = L"PLANESURFACE";

// The last marker of a surface tells the kind: that of an AcDbExtrudedSurface is called EXTRUDEDSURFACE. Other programs
// add markers of their own.
static OdString kindOf(const OdResBufList& groups) {
  OdString kind = L"SURFACE";
  for (const OdResBuf& item : groups) {
    if (item.type == 100 && item.text().starts_with(L"AcDb") && item.text().ends_with(L"Surface"))
      kind = OdString(item.text().mid(4)).upper();
  }
  return kind;
}

OdResult OdDbSurface::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbBody::dxfOutFields(filer)) return result;
  proxyContent().write(filer);
  return eOk;
}

OdResult OdDbSurface::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbBody::dxfInFields(filer)) return result;
  proxyContent().read(filer);
  // Not every file marks that there is nothing more to tell.
  const bool isPlanar = proxyContent().dxfName == planarSurface;
  const OdString kind = kindOf(proxyContent().groups);
  proxyContent().dxfName = isPlanar && kind == L"SURFACE" ? OdString(planarSurface) : kind;
  return eOk;
}

// What is left are the numbers of lines that show it. A planar surface tells no more of its making.
void OdDbSurface::shapeChanged() {
  const bool wasPlanar = proxyContent().dxfName == planarSurface;
  if (wasPlanar && shape() && std::ranges::all_of(modeller().parts(shape()).faces, &BodyParts::Face::isPlanar)) return;
  OdResBufList& groups = proxyContent().groups;
  const auto isMaking = [](const OdResBuf& item) { return item.type == 100 && item.text() != L"AcDbSurface"; };
  groups.erase(std::ranges::find_if(groups, isMaking), groups.end());
  proxyContent().dxfName = L"SURFACE";
}
