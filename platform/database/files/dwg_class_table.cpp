/*
 * Ties DXF type names to the functions that read and write their objects in .dwg files, and
 * decides from this which types a file version can hold. The two constant tables state all of it
 * except the numbers that depend on the version, which dwgTypeNumber adds. isDwgClass asks whether
 * a type has an encoding of its own at all, with little regard to the version. typesOfDwg checks
 * the version ranges of the rows and falls back to isDwgClass for a type that it doesn't find
 * there, so a type whose encoding the version lacks is refused.
 */
#include "database/files/dwg_class_table.h"

#include "database/files/dwg_annotations.h"
#include "database/files/dwg_definitions.h"
#include "database/files/dwg_entities.h"
#include "database/files/dwg_hatches.h"
#include "database/files/dwg_records.h"
#include "database/files/dwg_scales.h"
#include "database/files/dwg_solids.h"
#include "database/files/dwg_tables.h"

namespace dwg {

// The range starts and ends at INT_MAX, so has() is false for every version. The rows that use it
// have no function for writing either, which keeps isIn from accepting them when the original file
// lists the class.
constexpr ClassVersions isOnlyRead{INT_MAX};  // written as objects of other classes
// A row names its function twice because the types of the two fields choose the overload or
// template instance, one for DwgReader and one for DwgWriter. Rows that share a type differ in the
// class name. Where one of them has none, as with INSERT, POLYLINE and VERTEX, it stands last, so
// that a search from the top meets the special classes first; keep that order when adding rows. A
// row without a range covers all versions, and {OdDb::k2007} covers 2007 and later.
static constexpr DwgClass entities[] = {
    {"LINE", "", 19, line, line},
    {"POINT", "", 27, point, point},
    {"CIRCLE", "", 18, circle, circle},
    {"ARC", "", 17, arc, arc},
    {"ELLIPSE", "", 35, ellipse, ellipse},
    {"RAY", "", 40, ray, ray},
    {"XLINE", "", 41, ray, ray},
    {"SOLID", "", 31, solid, solid},
    {"TRACE", "", 32, solid, solid},
    {"3DFACE", "", 28, face, face},
    {"TEXT", "", 1, text, text},
    {"ATTRIB", "", 2, attribute, attribute},
    {"ATTDEF", "", 3, attributeDefinition, attributeDefinition},
    {"MTEXT", "", 44, multilineText, multilineText},
    {"BLOCK", "", 4, block, block},
    {"ENDBLK", "", 5, endOfBlock, endOfBlock},
    {"SEQEND", "", 6, endOfParts, endOfParts},
    {"INSERT", "AcDbMInsertBlock", 8, insertInRows, insertInRows},
    {"INSERT", "", 7, insert, insert},
    {"LWPOLYLINE", "", 77, lightPolyline, lightPolyline},
    {"POLYLINE", "AcDb3dPolyline", 16, curvePolyline, curvePolyline},
    {"POLYLINE", "AcDbPolyFaceMesh", 29, facesPolyline, facesPolyline},
    {"POLYLINE", "AcDbPolygonMesh", 30, meshPolyline, meshPolyline},
    {"POLYLINE", "", 15, polyline, polyline},
    {"VERTEX", "AcDb3dPolylineVertex", 11, curveVertex, curveVertex},
    {"VERTEX", "AcDbPolygonMeshVertex", 12, meshVertex, meshVertex},
    {"VERTEX", "AcDbPolyFaceMeshVertex", 13, facesVertex, facesVertex},
    {"VERTEX", "AcDbFaceRecord", 14, faceRecord, faceRecord},
    {"VERTEX", "", 10, vertex, vertex},
    {"SPLINE", "", 36, spline, spline},
    {"HATCH", "", 78, hatch, hatch},
    {"MLINE", "", 47, multiline, multiline},
    {"LEADER", "", 45, leader, leader},
    {"TOLERANCE", "", 46, tolerance, tolerance},
    {"DIMENSION", "AcDbOrdinateDimension", 20, ordinateDimension, ordinateDimension},
    {"DIMENSION", "AcDbRotatedDimension", 21, rotatedDimension, rotatedDimension},
    {"DIMENSION", "AcDbAlignedDimension", 22, alignedDimension, alignedDimension},
    {"DIMENSION", "AcDb3PointAngularDimension", 23, angularDimensionByPoints, angularDimensionByPoints},
    {"DIMENSION", "AcDb2LineAngularDimension", 24, angularDimension, angularDimension},
    {"DIMENSION", "AcDbRadialDimension", 25, radialDimension, radialDimension},
    {"DIMENSION", "AcDbDiametricDimension", 26, diametricDimension, diametricDimension},
    {"VIEWPORT", "", 34, viewport, viewport},
    {"REGION", "", 37, region, region},
    {"3DSOLID", "", 38, solid3d, solid3d},
    {"BODY", "", 39, region, region},
    {"SURFACE", "", 0, surface, surface, {OdDb::k2007}},
    {"PLANESURFACE", "", 0, surface, surface, {OdDb::k2007}},
    {"EXTRUDEDSURFACE", "", 0, extrudedSurface, nullptr, isOnlyRead},
    {"LOFTEDSURFACE", "", 0, loftedSurface, nullptr, isOnlyRead},
    {"REVOLVEDSURFACE", "", 0, revolvedSurface, nullptr, isOnlyRead},
    {"SWEPTSURFACE", "", 0, sweptSurface, nullptr, isOnlyRead},
    {"NURBSURFACE", "", 0, nurbSurface, nullptr, isOnlyRead},
    {"IMAGE", "", 0, image, image},
    {"WIPEOUT", "", 0, image, image},
    {"SHAPE", "", 33, shape, shape},
    {"OLE2FRAME", "", 74, embeddedDocument, embeddedDocument},
    {"ACAD_TABLE", "", 0, table, table, {OdDb::k2004}},
    {"ARC_DIMENSION", "", 0, arcDimension, arcDimension, {OdDb::k2004}},
    {"LARGE_RADIAL_DIMENSION", "", 0, joggedDimension, joggedDimension, {OdDb::k2004}},
    {"HELIX", "", 0, helix, helix, {OdDb::k2007}},
    {"MULTILEADER", "", 0, multileader, multileader, {OdDb::k2007}},
    {"LIGHT", "", 0, light, light, {OdDb::k2007}},
    {"MESH", "", 0, mesh, mesh, {OdDb::k2010}},
    {"SECTIONOBJECT", "", 0, section, section, {OdDb::k2007}},
    {"MPOLYGON", "", 0, filledPolygon, filledPolygon},
    {"ARCALIGNEDTEXT", "", 0, textOnArc, textOnArc},
    {"RTEXT", "", 0, remoteText, remoteText},
    {"PDFUNDERLAY", "", 0, underlay, underlay},
    {"DWFUNDERLAY", "", 0, underlay, underlay},
    {"DGNUNDERLAY", "", 0, underlay, underlay},
};
// In the rows of TABLE the second text is the type of the table's records. The end of a range is
// exclusive: {OdDb::k2007, OdDb::k2010} leaves out 2010 itself. Classes listed in the original
// file extend a range only towards older versions, so TABLECONTENT gets into a 2004 file that
// lists it, but not into one of 2010, and VX doesn't get into one of 2004.
static constexpr DwgClass others[] = {
    // Tables and their records.
    {"TABLE", "BLOCK_RECORD", 48, symbolTable, symbolTable},
    {"TABLE", "LAYER", 50, symbolTable, symbolTable},
    {"TABLE", "STYLE", 52, symbolTable, symbolTable},
    {"TABLE", "LTYPE", 56, symbolTable, symbolTable},
    {"TABLE", "VIEW", 60, symbolTable, symbolTable},
    {"TABLE", "UCS", 62, symbolTable, symbolTable},
    {"TABLE", "VPORT", 64, symbolTable, symbolTable},
    {"TABLE", "APPID", 66, symbolTable, symbolTable},
    {"TABLE", "DIMSTYLE", 68, symbolTable, symbolTable},
    {"TABLE", "VX", 70, symbolTable, symbolTable, {0, OdDb::k2004}},
    {"BLOCK_RECORD", "", 49, blockRecord, blockRecord},
    {"LAYER", "", 51, layer, layer},
    {"STYLE", "", 53, textStyle, textStyle},
    {"LTYPE", "", 57, linetype, linetype},
    {"VIEW", "", 61, view, view},
    {"UCS", "", 63, coordinateSystem, coordinateSystem},
    {"VPORT", "", 65, modelView, modelView},
    {"APPID", "", 67, application, application},
    {"VX", "", 71, viewportRecord, viewportRecord, {0, OdDb::k2004}},
    {"DIMSTYLE", "", 69, dimensionStyle, dimensionStyle},
    // Other objects.
    {"DICTIONARY", "", 42, dictionary, dictionary},
    {"ACDBDICTIONARYWDFLT", "", 0, dictionaryWithDefault, dictionaryWithDefault},
    {"ACDBPLACEHOLDER", "", 0, placeholder, placeholder},
    {"DICTIONARYVAR", "", 0, dictionaryVariable, dictionaryVariable},
    {"XRECORD", "", 79, extensionRecord, extensionRecord},
    {"GROUP", "", 72, group, group},
    {"MLINESTYLE", "", 73, multilineStyle, multilineStyle},
    {"PLOTSETTINGS", "", 0, plotSettings, plotSettings},
    {"LAYOUT", "", 0, layout, layout},
    {"IMAGEDEF", "", 0, imageDefinition, imageDefinition},
    {"IMAGEDEF_REACTOR", "", 0, imageReactor, imageReactor},
    {"PDFDEFINITION", "", 0, underlayDefinition, underlayDefinition},
    {"DWFDEFINITION", "", 0, underlayDefinition, underlayDefinition},
    {"DGNDEFINITION", "", 0, underlayDefinition, underlayDefinition},
    {"DBCOLOR", "", 0, colorOfBook, colorOfBook, {OdDb::k2004}},
    {"RASTERVARIABLES", "", 0, imageSettings, imageSettings},
    {"WIPEOUTVARIABLES", "", 0, wipeoutSettings, wipeoutSettings},
    {"SORTENTSTABLE", "", 0, drawOrder, drawOrder},
    {"IDBUFFER", "", 0, idBuffer, idBuffer},
    {"DIMASSOC", "", 0, dimensionAssociation, dimensionAssociation},
    {"SPATIAL_FILTER", "", 0, spatialFilter, spatialFilter},
    {"SCALE", "", 0, scale, scale},
    {"TABLESTYLE", "", 0, tableStyle, tableStyle},
    // Since 2010 tables and their styles contain these.
    {"TABLECONTENT", "", 0, tableContent, tableContent, {OdDb::k2007, OdDb::k2010}},
    {"TABLEGEOMETRY", "", 0, tableGeometry, tableGeometry, {OdDb::k2007, OdDb::k2010}},
    {"CELLSTYLEMAP", "", 0, cellStyles, cellStyles, {OdDb::k2007, OdDb::k2010}},
    {"FIELD", "", 0, field, field, {OdDb::k2007}},
    {"FIELDLIST", "", 0, fieldList, fieldList, {OdDb::k2007}},
    {"MATERIAL", "", 0, material, material},
    {"ACDB_TEXTOBJECTCONTEXTDATA_CLASS", "", 0, textAtScale, textAtScale, {OdDb::k2007}},
    {"ACDB_MTEXTOBJECTCONTEXTDATA_CLASS", "", 0, paragraphAtScale, paragraphAtScale, {OdDb::k2007}},
    {"ACDB_BLKREFOBJECTCONTEXTDATA_CLASS", "", 0, blockAtScale, blockAtScale, {OdDb::k2007}},
    {"ACDB_LEADEROBJECTCONTEXTDATA_CLASS", "", 0, leaderAtScale, leaderAtScale, {OdDb::k2007}},
    {"ACDB_FCFOBJECTCONTEXTDATA_CLASS", "", 0, toleranceAtScale, toleranceAtScale, {OdDb::k2007}},
    {"ACDB_ALDIMOBJECTCONTEXTDATA_CLASS", "", 0, alignedAtScale, alignedAtScale, {OdDb::k2007}},
    {"ACDB_ANGDIMOBJECTCONTEXTDATA_CLASS", "", 0, angularAtScale, angularAtScale, {OdDb::k2007}},
    {"ACDB_RADIMOBJECTCONTEXTDATA_CLASS", "", 0, radialAtScale, radialAtScale, {OdDb::k2007}},
    {"ACDB_ORDDIMOBJECTCONTEXTDATA_CLASS", "", 0, ordinateAtScale, ordinateAtScale, {OdDb::k2007}},
    {"ACDB_DMDIMOBJECTCONTEXTDATA_CLASS", "", 0, diametricAtScale, diametricAtScale, {OdDb::k2007}},
    {"ACDB_MTEXTATTRIBUTEOBJECTCONTEXTDATA_CLASS", "", 0, attributeAtScale, attributeAtScale, {OdDb::k2007}},
    {"ACDB_RADIMLRGOBJECTCONTEXTDATA_CLASS", "", 0, joggedAtScale, joggedAtScale, {OdDb::k2007}},
    {"ACDB_MLEADEROBJECTCONTEXTDATA_CLASS", "", 0, multileaderAtScale, multileaderAtScale, {OdDb::k2007}},
    {"SECTION_MANAGER", "", 0, sectionManager, sectionManager, {OdDb::k2007}},
    {"SECTION_SETTINGS", "", 0, sectionSettings, sectionSettings, {OdDb::k2007}},
    {"GEODATA", "", 0, geodata, geodata, {OdDb::k2007}},
    {"VISUALSTYLE", "", 0, visualStyle, visualStyle},
    {"MLEADERSTYLE", "", 0, multileaderStyle, multileaderStyle},
    {"DATALINK", "", 0, dataLink, dataLink, {OdDb::k2007}},
    {"SUN", "", 0, sun, sun, {OdDb::k2007}},
};

}

std::span<const DwgClass> dwgClasses(bool ofEntities) {
  // The arrays have different lengths and thus different types, so one branch has to name the span
  // to give the conditional a common type. The span refers to static data and stays valid.
  return ofEntities ? std::span<const DwgClass>(dwg::entities) : dwg::others;
}

// True doesn't mean that the version can store the type: SUN gives true for 2000, too, although
// its row begins with 2007. False means that objects of the type become lists of groups.
bool isDwgClass(std::string_view type, OdDb::DwgVersion version, const DwgClassNames& known) {
  // Built once, by the first call, from both tables. The views point to literals, so they stay
  // valid.
  static const std::set<std::string_view> types = [] {
    // Proxies have no row in the tables. Without these two names they would count as unknown types
    // and become lists of groups.
    std::set<std::string_view> all{"ACAD_PROXY_ENTITY", "ACAD_PROXY_OBJECT"};  // proxies keep their original data
    for (bool ofEntities : {true, false})
      for (const DwgClass& row : dwgClasses(ofEntities)) all.insert(row.type);
    return all;
  }();
  // Older versions have no encoding for scale representations, so these are stored as lists of groups. Multileaders are
  // replaced with other objects there.
  if (version < OdDb::k2007 && type.ends_with("CONTEXTDATA_CLASS") && !known.contains(type))
    return type.find("MLEADER") != type.npos;
  // Surfaces count even without a row, so that typesOfDwg refuses such a type instead of passing
  // it as a list of groups.
  return types.contains(type) || type.ends_with("SURFACE");
}

// A type passes if one of its rows is in the version, or if it has no encoding of its own, since
// lists of groups are accepted for every version. For 2004 without listed classes, LINE passes by
// its row, an unknown type passes as a list, and SUN fails. Scale data of texts passes because
// isDwgClass gives false for it, while that of multileaders fails.
IsTypeHeld typesOfDwg(OdDb::DwgVersion version, bool ofEntities, const DwgClassNames& known) {
  // Rows that share a type, such as those of DIMENSION, become one entry, and one row in range is
  // enough. The transparent comparison finds a std::wstring_view without making an OdString of it.
  std::set<OdString, std::less<>> types;
  for (const DwgClass& row : dwgClasses(ofEntities)) {
    if (row.isIn(version, known)) types.insert(fromUtf8(row.type));
  }
  // The result outlives this call, so it takes the set and a copy of `known` with it; a reference
  // to `known` could dangle.
  return [types = std::move(types), version, known](std::wstring_view type) {
    return types.contains(type) || !isDwgClass(utf8(type), version, known);
  };
}

// Some classes became built-in types later.
int dwgTypeNumber(std::string_view type, int number, OdDb::DwgVersion version) {
  // These have fixed numbers in the tables, but not before version 2000: HATCH gives 78 for 2000
  // and 0 for R14, where the file has to list it.
  const bool isNewer = type == "LWPOLYLINE" || type == "HATCH" || type == "XRECORD";
  if (version < OdDb::k2000 && isNewer) return 0;
  // The rows of LAYOUT and ACDBPLACEHOLDER have the number 0, which stays until 2000 and makes the
  // file list them. Their fixed numbers begin with 2004, which a row can't express because it has
  // one number for all versions.
  if (version < OdDb::k2004) return number;
  return type == "LAYOUT" ? 82 : type == "ACDBPLACEHOLDER" ? 80 : number;
}
