/*
 * Finds the runtime class for a DXF type name and its groups, and supplies the usual class record
 * of known types. classOfGroups() maps alternative type names first, then checks for block
 * reference arrays, tries the subclass markers from last to first, and finally relies on flags or
 * the type alone. ClassFinder::find() puts a small cache in front of it, which holds only results
 * named by the last marker. The class may be null and the record empty, so callers must expect
 * both.
 */
#include "database/files/dxf_classes.h"

// In old files, only the flags distinguish the classes of these types.
static const wchar_t* classByFlags(std::wstring_view type, int64_t flags) {
  // The order decides if several flags are set: 8 wins over 16, and 16 over 64. Without any of
  // them, the polyline is two-dimensional.
  if (type == L"POLYLINE") {
    if (flags & 8) return L"AcDb3dPolyline";
    if (flags & 16) return L"AcDbPolygonMesh";
    return flags & 64 ? L"AcDbPolyFaceMesh" : L"AcDb2dPolyline";
  }
  if (type == L"VERTEX") {
    if (flags & 32) return L"AcDb3dPolylineVertex";
    // 128 must be tested before 64, since both may be set: 192 (128 + 64) is a vertex of a
    // polyface mesh, 128 alone a face record, and 64 alone a vertex of a polygon mesh.
    if (flags & 128) return flags & 64 ? L"AcDbPolyFaceMeshVertex" : L"AcDbFaceRecord";
    return flags & 64 ? L"AcDbPolygonMeshVertex" : L"AcDb2dVertex";
  }
  // An empty name tells classOfGroups() that flags don't matter for this type.
  if (type != L"DIMENSION") return L"";
  constexpr const wchar_t* dimensions[] = {
      L"AcDbRotatedDimension", L"AcDbAlignedDimension",       L"AcDb2LineAngularDimension", L"AcDbDiametricDimension",
      L"AcDbRadialDimension",  L"AcDb3PointAngularDimension", L"AcDbOrdinateDimension",     L""};
  // The lowest three bits hold the kind, the others are separate flags: 162 (128 + 32 + 2) gives
  // index 2, an angular dimension between two lines. The empty last entry keeps index 7 inside the
  // table.
  return dimensions[flags & 7];
}

// Accepts a class only if its DXF name is the type, ignoring case. This rejects markers of base
// classes that have another DXF name.
static const OdRxClass* classNamed(std::wstring_view name, std::wstring_view type) {
  const OdRxClass* found = OdRxClass::find(name);
  return found && equalNoCase(found->dxfName(), type) ? found : nullptr;
}

// Looks only at the first group with that number. A missing group and one that is no integer both
// count as 0, which means no flags and no array to the callers.
static int64_t integerIn(std::span<const DxfItem> groups, int number) {
  auto at = std::find_if(groups.begin(), groups.end(), [&](const DxfItem& item) { return item.group == number; });
  return at != groups.end() && at->kind == DxfItem::kInteger ? at->integer : 0;
}

// Returns the groups behind the first marker whose class fits the type, up to the next marker or
// the extended data. The result is a view into `groups`, which must outlive it.
std::span<const DxfItem> ownGroups(std::wstring_view type, std::span<const DxfItem> groups) {
  const auto own = std::ranges::find_if(groups, [&](const DxfItem& item) {
    return item.group == 100 && item.kind == DxfItem::kText && classNamed(fromUtf8({item.text, item.length}), type);
  });
  const bool isMarked = own != groups.end();
  // Without a fitting marker, the groups can't be divided, so everything from the start up to the
  // extended data counts, even across other markers.
  const auto begin = isMarked ? own + 1 : groups.begin();
  return {begin, std::find_if(begin, groups.end(), [&](const DxfItem& item) {
            return item.group >= 1000 || (isMarked && item.group == 100);
          })};
}

// Alternative names must be replaced before anything else, since classNamed() compares the type
// with the DXF name of the class and would reject them.
const OdRxClass* classOfGroups(std::wstring_view type, std::span<const DxfItem> groups) {
  // Alternative type names used by some programs.
  if (type == L"MLEADER") return classOfGroups(L"MULTILEADER", groups);
  if (type == L"3DLINE") return classOfGroups(L"LINE", groups);
  for (std::wstring_view kind : {L"PDF", L"DWF", L"DGN"}) {
    // PDFREFERENCE becomes PDFUNDERLAY. substr(3) relies on all kinds having three letters.
    if (type.starts_with(kind) && type.substr(3) == L"REFERENCE")
      return OdRxClass::findDxf(OdString(kind) + L"UNDERLAY");
  }
  // Returns before the markers are examined, so EXTRUDEDSURFACE gives the class of SURFACE
  // whatever its markers say.
  if (type.ends_with(L"SURFACE")) return OdRxClass::findDxf(L"SURFACE");  // all kinds: extruded, revolved and so on
  // Some programs omit the class marker of block reference arrays.
  const auto own = type == L"INSERT" ? ownGroups(type, groups) : std::span<const DxfItem>();
  // In an INSERT, 70 and 71 are the numbers of columns and rows, so 3 and 1 make an array. For
  // other types `own` is empty, both numbers are 0 and the test fails.
  if (integerIn(own, 70) > 1 || integerIn(own, 71) > 1) {
    // If the array class isn't found, the search goes on with the markers.
    if (const OdRxClass* array = classNamed(L"AcDbMInsertBlock", type)) return array;
  }
  // Runs backwards, because markers go from base class to derived class. A rotated dimension has
  // AcDbAlignedDimension before AcDbRotatedDimension, and both fit the type DIMENSION, so the
  // first match from the front would be the wrong one.
  for (size_t i = groups.size(); i--;) {
    if (groups[i].group != 100 || groups[i].kind != DxfItem::kText) continue;
    if (const OdRxClass* found = classNamed(fromUtf8({groups[i].text, groups[i].length}), type)) return found;
  }
  // Reached only if no marker fits, as in old files without markers.
  const std::wstring_view name = classByFlags(type, integerIn(groups, 70));
  return name.empty() ? OdRxClass::findDxf(type) : classNamed(name, type);
}

const OdRxClass* ClassFinder::find(std::string_view type, std::span<const DxfItem> groups) {
  // Mostly the last marker determines the class. Otherwise flags may do so, as for arrays of block references.
  const auto last = std::find_if(groups.rbegin(), groups.rend(), [](const DxfItem& item) { return item.group == 100; });
  const bool isMarked = last != groups.rend() && last->kind == DxfItem::kText;
  const std::string_view marker = isMarked ? std::string_view(last->text, last->length) : std::string_view();
  // Arrays bypass the cache. Otherwise, a single INSERT with the marker AcDbBlockReference would
  // pass its class on to a later array with the same marker.
  const bool isArray = type == "INSERT" && (integerIn(groups, 70) > 1 || integerIn(groups, 71) > 1);
  for (const Known& known : known_) {
    if (!isArray && known.marker == marker && known.type == type) return known.found;
  }
  const OdRxClass* found = classOfGroups(fromUtf8(type), groups);
  // The cache knows only type and marker, so it must not keep a class found in another way. If an
  // old POLYLINE without markers and with flag 8 were stored, the next one with flag 16 would
  // become a 3D polyline too.
  if (!found || found->name() != fromUtf8(marker)) return found;
  constexpr size_t most = 64;  // limits the cache if a file contains ever new spellings
  // Dropping all entries only costs new searches. With at most 64 of them, the linear search above
  // stays short.
  if (known_.size() == most) known_.clear();
  // Stores copies of the texts, as `marker` is merely a view into the groups of the current
  // object.
  known_.push_back({std::string(type), std::string(marker), found});
  return found;
}

// Needs the exact DXF name in capitals. Names that classOfGroups() would replace, such as MLEADER,
// aren't known here and give an empty record, like any other unknown type.
ClassRecord usualClassRecord(std::wstring_view dxfName) {
  static constexpr struct {
    int flags;
    std::wstring_view dxfName, className, application;
  } known[] = {
      {1152, L"TABLECONTENT", L"AcDbTableContent", L"ObjectDBX Classes"},
      {1152, L"TABLEGEOMETRY", L"AcDbTableGeometry", L"ObjectDBX Classes"},
      {1152, L"CELLSTYLEMAP", L"AcDbCellStyleMap", L"ObjectDBX Classes"},
      {1152, L"FIELD", L"AcDbField", L"ObjectDBX Classes"},
      {1152, L"FIELDLIST", L"AcDbFieldList", L"ObjectDBX Classes"},
      {1152, L"DATALINK", L"AcDbDataLink", L"ObjectDBX Classes"},
      {1153, L"SCALE", L"AcDbScale", L"ObjectDBX Classes"},
      {1153, L"DBCOLOR", L"AcDbColor", L"ObjectDBX Classes"},
      {1153, L"MATERIAL", L"AcDbMaterial", L"ObjectDBX Classes"},
      {1153, L"SUN", L"AcDbSun", L"SCENEOE"},
      {1153, L"PDFDEFINITION", L"AcDbPdfDefinition", L"ObjectDBX Classes"},
      {1153, L"DWFDEFINITION", L"AcDbDwfDefinition", L"ObjectDBX Classes"},
      {1153, L"DGNDEFINITION", L"AcDbDgnDefinition", L"ObjectDBX Classes"},
      {1153, L"ACAD_EVALUATION_GRAPH", L"AcDbEvalGraph", L"ObjectDBX Classes"},
      {1153, L"ACDB_BLOCKREPRESENTATION_DATA", L"AcDbBlockRepresentationData", L"ObjectDBX Classes"},
      {1153, L"ACDB_DYNAMICBLOCKPURGEPREVENTER_VERSION", L"AcDbDynamicBlockPurgePreventer", L"ObjectDBX Classes"},
      {1153, L"BREAKDATA", L"AcDbBreakData", L"ObjectDBX Classes"},
      {1153, L"ACDB_TEXTOBJECTCONTEXTDATA_CLASS", L"AcDbTextObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_MTEXTOBJECTCONTEXTDATA_CLASS", L"AcDbMTextObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_MTEXTATTRIBUTEOBJECTCONTEXTDATA_CLASS", L"AcDbMTextAttributeObjectContextData",
       L"ObjectDBX Classes"},
      {1153, L"ACDB_BLKREFOBJECTCONTEXTDATA_CLASS", L"AcDbBlkRefObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_LEADEROBJECTCONTEXTDATA_CLASS", L"AcDbLeaderObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_MLEADEROBJECTCONTEXTDATA_CLASS", L"AcDbMLeaderObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_FCFOBJECTCONTEXTDATA_CLASS", L"AcDbFcfObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_HATCHSCALECONTEXTDATA_CLASS", L"AcDbHatchScaleContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_HATCHVIEWCONTEXTDATA_CLASS", L"AcDbHatchViewContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_ALDIMOBJECTCONTEXTDATA_CLASS", L"AcDbAlignedDimensionObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_ANGDIMOBJECTCONTEXTDATA_CLASS", L"AcDbAngularDimensionObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_RADIMOBJECTCONTEXTDATA_CLASS", L"AcDbRadialDimensionObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_DMDIMOBJECTCONTEXTDATA_CLASS", L"AcDbDiametricDimensionObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_ORDDIMOBJECTCONTEXTDATA_CLASS", L"AcDbOrdinateDimensionObjectContextData", L"ObjectDBX Classes"},
      {1153, L"ACDB_RADIMLRGOBJECTCONTEXTDATA_CLASS", L"AcDbRadialDimensionLargeObjectContextData",
       L"ObjectDBX Classes"},
      {1025, L"ACAD_TABLE", L"AcDbTable", L"ObjectDBX Classes"},
      {1025, L"ARC_DIMENSION", L"AcDbArcDimension", L"ObjectDBX Classes"},
      {1025, L"LARGE_RADIAL_DIMENSION", L"AcDbRadialDimensionLarge", L"ObjectDBX Classes"},
      {1025, L"MULTILEADER", L"AcDbMLeader", L"ACDB_MLEADER_CLASS"},
      {1025, L"LIGHT", L"AcDbLight", L"SCENEOE"},
      {1025, L"SECTIONOBJECT", L"AcDbSection", L"ObjectDBX Classes"},
      {1025, L"SECTION_SETTINGS", L"AcDbSectionSettings", L"ObjectDBX Classes"},
      {1025, L"LIGHTLIST", L"AcDbLightList", L"SCENEOE"},
      {1024, L"SECTION_MANAGER", L"AcDbSectionManager", L"ObjectDBX Classes"},
      {4095, L"TABLESTYLE", L"AcDbTableStyle", L"ObjectDBX Classes"},
      {4095, L"MLEADERSTYLE", L"AcDbMLeaderStyle", L"ACDB_MLEADERSTYLE_CLASS"},
      {4095, L"GEODATA", L"AcDbGeoData", L"ObjectDBX Classes"},
      {4095, L"VISUALSTYLE", L"AcDbVisualStyle", L"ObjectDBX Classes"},
      {4095, L"PDFUNDERLAY", L"AcDbPdfReference", L"ObjectDBX Classes"},
      {4095, L"DWFUNDERLAY", L"AcDbDwfReference", L"ObjectDBX Classes"},
      {4095, L"DGNUNDERLAY", L"AcDbDgnReference", L"ObjectDBX Classes"},
      {4095, L"SURFACE", L"AcDbSurface", L"ObjectDBX Classes"},
      {4095, L"EXTRUDEDSURFACE", L"AcDbExtrudedSurface", L"ObjectDBX Classes"},
      {4095, L"PLANESURFACE", L"AcDbPlaneSurface", L"ObjectDBX Classes"},
      {4095, L"NURBSURFACE", L"AcDbNurbSurface", L"ObjectDBX Classes"},
      {4095, L"HELIX", L"AcDbHelix", L"ObjectDBX Classes"},
      {0, L"SPATIAL_FILTER", L"AcDbSpatialFilter", L"ObjectDBX Classes"},
      {0, L"DIMASSOC", L"AcDbDimAssoc", L"AcDbDimAssoc"},
      {0, L"SORTENTSTABLE", L"AcDbSortentsTable", L"ObjectDBX Classes"},
      {0, L"LAYER_INDEX", L"AcDbLayerIndex", L"ObjectDBX Classes"},
      {0, L"IDBUFFER", L"AcDbIdBuffer", L"ObjectDBX Classes"},
      {0, L"DICTIONARYVAR", L"AcDbDictionaryVar", L"ObjectDBX Classes"},
      {0, L"LAYOUT", L"AcDbLayout", L"ObjectDBX Classes"},
      {0, L"LOFTEDSURFACE", L"AcDbLoftedSurface", L"ObjectDBX Classes"},
      {0, L"REVOLVEDSURFACE", L"AcDbRevolvedSurface", L"ObjectDBX Classes"},
      {0, L"SWEPTSURFACE", L"AcDbSweptSurface", L"ObjectDBX Classes"},
      {0, L"MESH", L"AcDbSubDMesh", L"ObjectDBX Classes"},
  };
  // Each DXF name occurs once in the table, so the order of the rows has no influence on the
  // result.
  for (const auto& row : known) {
    // The record takes its values in another order than the rows, with the flags last.
    if (row.dxfName == dxfName) return {row.className, row.application, row.flags};
  }
  return {};
}
