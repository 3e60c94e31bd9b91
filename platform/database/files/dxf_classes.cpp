#include "database/files/dxf_classes.h"

// Old files tell the kinds of these types by their flags alone.
static const wchar_t* classByFlags(std::wstring_view type, int64_t flags) {
  if (type == L"POLYLINE") {
    if (flags & 8) return L"AcDb3dPolyline";
    if (flags & 16) return L"AcDbPolygonMesh";
    return flags & 64 ? L"AcDbPolyFaceMesh" : L"AcDb2dPolyline";
  }
  if (type == L"VERTEX") {
    if (flags & 32) return L"AcDb3dPolylineVertex";
    if (flags & 128) return flags & 64 ? L"AcDbPolyFaceMeshVertex" : L"AcDbFaceRecord";
    return flags & 64 ? L"AcDbPolygonMeshVertex" : L"AcDb2dVertex";
  }
  if (type != L"DIMENSION") return L"";
  constexpr const wchar_t* dimensions[] = {
      L"AcDbRotatedDimension", L"AcDbAlignedDimension",       L"AcDb2LineAngularDimension", L"AcDbDiametricDimension",
      L"AcDbRadialDimension",  L"AcDb3PointAngularDimension", L"AcDbOrdinateDimension",     L""};
  return dimensions[flags & 7];
}

static const OdRxClass* classNamed(std::wstring_view name, std::wstring_view type) {
  const OdRxClass* found = OdRxClass::find(name);
  return found && equalNoCase(found->dxfName(), type) ? found : nullptr;
}

static int64_t integerIn(std::span<const DxfItem> groups, int number) {
  auto at = std::find_if(groups.begin(), groups.end(), [&](const DxfItem& item) { return item.group == number; });
  return at != groups.end() && at->kind == DxfItem::kInteger ? at->integer : 0;
}

const OdRxClass* classOfGroups(std::wstring_view type, std::span<const DxfItem> groups) {
  if (type == L"MLEADER") return classOfGroups(L"MULTILEADER", groups);  // some programs call it so
  // Not every program names the class of an array of inserts.
  if (type == L"INSERT" && (integerIn(groups, 70) > 1 || integerIn(groups, 71) > 1)) {
    if (const OdRxClass* array = classNamed(L"AcDbMInsertBlock", type)) return array;
  }
  for (size_t i = groups.size(); i--;) {
    if (groups[i].group != 100 || groups[i].kind != DxfItem::kText) continue;
    if (const OdRxClass* found = classNamed(fromUtf8({groups[i].text, groups[i].length}), type)) return found;
  }
  const std::wstring_view name = classByFlags(type, integerIn(groups, 70));
  return name.empty() ? OdRxClass::findDxf(type) : classNamed(name, type);
}
