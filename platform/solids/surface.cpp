#include "solids/surface.h"

#include "database/filer.h"

ODRX_DEFINE(OdDbSurface, OdDbBody, L"SURFACE")

static constexpr wchar_t planarSurface[] = L"PLANESURFACE";

// The last class marker of a surface determines its type: AcDbExtrudedSurface is an EXTRUDEDSURFACE. Other programs add
// their own markers.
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
  // Some files don't mark the end of the data.
  const bool isPlanar = proxyContent().dxfName == planarSurface;
  const OdString kind = kindOf(proxyContent().groups);
  proxyContent().dxfName = isPlanar && kind == L"SURFACE" ? OdString(planarSurface) : kind;
  return eOk;
}

// Removes the data about the surface's construction, because they no longer apply; the numbers of isolines stay. A
// planar surface that is still planar keeps its type.
void OdDbSurface::shapeChanged() {
  const bool wasPlanar = proxyContent().dxfName == planarSurface;
  if (wasPlanar && shape() && std::ranges::all_of(modeller().parts(shape()).faces, &BodyParts::Face::isPlanar)) return;
  proxyContent().becomePlainSurface();
}
