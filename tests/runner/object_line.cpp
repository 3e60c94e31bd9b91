/*
 * Describes a drawing object as one line of readable text for tests, and compares such lines. The
 * object writes its DXF groups to a LineWriter, which looks up each group under the current
 * subclass and prints a name, a word or nothing. valuesLine joins this with the measures of a
 * solid, the extended data and the annotation scales. entityLines does so for the entities of a
 * block or of the layouts, and isSameLine compares with tolerance for rounding and "..." as a
 * wildcard.
 */
#include "object_line.h"

#include "annotation/annotative.h"
#include "core/color.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/layout.h"
#include "database/styles/dimension_settings.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/entity.h"
#include "solids/solid3d.h"

namespace {

// Tells how one group of one subclass is printed; the first character of the name selects the
// treatment. Lists of bits or values are taken apart in writeInteger alone, so such a name suits
// only groups that are written as integers.
struct GroupName {
  const wchar_t* subclass;
  int group;
  // Printed before the value. "" prints only the value, "!" omits the group. "1 closed|8 fitted" names the bits of a
  // number, "=0 left|1 center" its values.
  const char* name;
  // Compared with the finished text and not with the number, so it must be spelled as the writer
  // prints it: "6.283185" with six decimals, angles in degrees, and "\"Model\"" with the quotes
  // that writeString adds.
  const char* usual = nullptr;  // default value, which isn't printed
};

// A hatch uses the same group code for its elevation and its boundary points.
constexpr int hatchElevation = -10;

// Groups that aren't listed are printed as NUMBER=VALUE. Add entries if they make tests easier to read.
const GroupName groupNames[] = {
    {L"AcDbEntity", 67, "!"},
    {L"AcDbEntity", 410, "in", "\"Model\""},
    {L"AcDbEntity", 8, "layer", "0"},
    {L"AcDbEntity", 6, "linetype", "ByLayer"},
    {L"AcDbEntity", 62, "color"},
    {L"AcDbEntity", 430, "colorname"},
    {L"AcDbEntity", 370, "lineweight"},
    {L"AcDbEntity", 48, "ltscale"},
    {L"AcDbEntity", 60, "1 invisible"},
    {L"AcDbEntity", 347, "material"},
    {L"AcDbEntity", 348, "visualstyle"},
    {L"AcDbEntity", 390, "plotstyle"},
    {L"AcDbEntity", 284, "shadows"},

    {L"", 102, "!"},
    {L"", 210, "normal", "(0,0,1)"},
    {L"", 39, "thickness"},
    {L"", 102, "!"},
    {L"", 38, "elevation"},

    {L"AcDbScale", 70, "1 temporary"},
    {L"AcDbScale", 300, "!"},
    {L"AcDbScale", 140, "paper"},
    {L"AcDbScale", 141, "drawing"},
    {L"AcDbScale", 290, "!"},

    {L"AcDbLine", 10, ""},
    {L"AcDbLine", 11, ""},
    {L"AcDbRasterImage", 90, "!"},
    {L"AcDbRasterImage", 10, ""},
    {L"AcDbRasterImage", 11, "u"},
    {L"AcDbRasterImage", 12, "v"},
    {L"AcDbRasterImage", 13, "!"},
    {L"AcDbRasterImage", 340, "file"},
    {L"AcDbRasterImage", 70, "1 shown|2 unaligned|4 clipped|8 transparent"},
    {L"AcDbRasterImage", 280, "1 clip"},
    {L"AcDbRasterImage", 281, "brightness", "50"},
    {L"AcDbRasterImage", 282, "contrast", "50"},
    {L"AcDbRasterImage", 283, "fade", "0"},
    {L"AcDbRasterImage", 360, "!"},
    {L"AcDbRasterImage", 71, "=1 rectangle|2 polygon"},
    {L"AcDbRasterImage", 91, "!"},
    {L"AcDbRasterImage", 14, ""},
    {L"AcDbRasterImage", 290, "inverted"},
    {L"AcDbUnderlayReference", 340, "page"},
    {L"AcDbUnderlayReference", 10, ""},
    {L"AcDbUnderlayReference", 41, "scale", "1"},
    {L"AcDbUnderlayReference", 42, "!"},
    {L"AcDbUnderlayReference", 43, "!"},
    {L"AcDbUnderlayReference", 50, "rotation", "0"},
    {L"AcDbUnderlayReference", 280, "1 clip|2 shown|4 monochrome|8 adjusted|16 inverted"},
    {L"AcDbUnderlayReference", 281, "contrast", "100"},
    {L"AcDbUnderlayReference", 282, "fade", "0"},
    {L"AcDbUnderlayReference", 11, ""},
    {L"AcDbPoint", 10, ""},
    {L"AcDbPoint", 50, "angle", "0"},
    {L"AcDbCircle", 10, ""},
    {L"AcDbCircle", 40, ""},
    {L"AcDbArc", 50, ""},
    {L"AcDbArc", 51, ""},
    {L"AcDbRay", 10, ""},
    {L"AcDbRay", 11, ""},
    {L"AcDbXline", 10, ""},
    {L"AcDbXline", 11, ""},
    {L"AcDbEllipse", 10, ""},
    {L"AcDbEllipse", 11, ""},
    {L"AcDbEllipse", 40, "ratio"},
    {L"AcDbEllipse", 41, "from", "0"},
    {L"AcDbEllipse", 42, "to", "6.283185"},
    {L"AcDbPolyline", 90, "!"},
    {L"AcDbPolyline", 70, "1 closed|128 plinegen"},
    {L"AcDbPolyline", 43, "width", "0"},
    {L"AcDbPolyline", 10, ""},
    {L"AcDbPolyline", 40, "startwidth", "0"},
    {L"AcDbPolyline", 41, "endwidth", "0"},
    {L"AcDbPolyline", 42, "bulge", "0"},
    {L"AcDbPolyline", 91, "!"},
    {L"AcDb2dPolyline", 66, "!"},
    {L"AcDb2dPolyline", 10, "!"},
    {L"AcDb2dPolyline", 70, "1 closed|2 curvefit|4 splinefit|128 plinegen"},
    {L"AcDb2dPolyline", 40, "startwidth", "0"},
    {L"AcDb2dPolyline", 41, "endwidth", "0"},
    {L"AcDb2dPolyline", 75, "=5 quadratic|6 cubic", "0"},
    {L"AcDb3dPolyline", 66, "!"},
    {L"AcDb3dPolyline", 10, "!"},
    {L"AcDb3dPolyline", 70, "1 closed|4 splinefit|8 "},
    {L"AcDb3dPolyline", 75, "=5 quadratic|6 cubic", "0"},
    {L"AcDb2dVertex", 10, ""},
    {L"AcDb2dVertex", 40, "startwidth", "0"},
    {L"AcDb2dVertex", 41, "endwidth", "0"},
    {L"AcDb2dVertex", 42, "bulge", "0"},
    {L"AcDb2dVertex", 50, "tangent"},
    {L"AcDb2dVertex", 70, "1 extra|2 tangent|8 spline|16 frame", "0"},
    {L"AcDb2dVertex", 91, "!"},
    {L"AcDb3dPolylineVertex", 10, ""},
    {L"AcDb3dPolylineVertex", 70, "8 spline|16 frame|32 "},
    {L"AcDbSpline", 70, "1 closed|2 periodic|4 |8 |16 "},
    {L"AcDbSpline", 71, "degree", "3"},
    {L"AcDbSpline", 72, "!"},
    {L"AcDbSpline", 73, "!"},
    {L"AcDbSpline", 74, "!"},
    {L"AcDbSpline", 42, "!"},
    {L"AcDbSpline", 43, "!"},
    {L"AcDbSpline", 44, "!"},
    {L"AcDbSpline", 12, "starttangent"},
    {L"AcDbSpline", 13, "endtangent"},
    {L"AcDbSpline", 40, "knots"},
    {L"AcDbSpline", 41, "weights"},
    {L"AcDbSpline", 10, ""},
    {L"AcDbSpline", 11, "fit"},
    {L"AcDbTrace", 10, ""},
    {L"AcDbTrace", 11, ""},
    {L"AcDbTrace", 12, ""},
    {L"AcDbTrace", 13, ""},
    {L"AcDbFace", 10, ""},
    {L"AcDbFace", 11, ""},
    {L"AcDbFace", 12, ""},
    {L"AcDbFace", 13, ""},
    {L"AcDbFace", 70, "hidden", "0"},

    {L"AcDbModelerGeometry", 1, "!"},  // bodies are described by their size
    {L"AcDbModelerGeometry", 3, "!"},
    {L"AcDbModelerGeometry", 70, "!"},

    {L"AcDbText", 1, ""},
    {L"AcDbText", 10, ""},
    {L"AcDbText", 40, "height"},
    {L"AcDbText", 50, "rotation", "0"},
    {L"AcDbText", 51, "oblique", "0"},
    {L"AcDbText", 7, "style", "Standard"},
    {L"AcDbText", 41, "width", "1"},
    {L"AcDbText", 71, "2 backwards|4 upsidedown"},
    {L"AcDbText", 72, "=1 center|2 right|3 aligned|4 middle|5 fit", "0"},
    {L"AcDbText", 73, "=1 bottom|2 middle|3 top", "0"},
    {L"AcDbText", 11, "at"},
    {L"AcDbMText", 1, ""},
    {L"AcDbMText", 3, ""},
    {L"AcDbMText", 10, ""},
    {L"AcDbMText", 40, "height"},
    {L"AcDbMText", 41, "width", "0"},
    {L"AcDbMText", 7, "style", "Standard"},
    {L"AcDbMText", 50, "rotation", "0"},
    {L"AcDbMText", 11, "direction", "(1,0)"},
    {L"AcDbMText", 71,
     "=2 topcenter|3 topright|4 middleleft|5 middlecenter|6 middleright|7 bottomleft|8 bottomcenter|9 bottomright",
     "1"},
    {L"AcDbMText", 72, "flow", "1"},
    {L"AcDbMText", 73, "=2 exactspacing", "1"},
    {L"AcDbMText", 44, "linespacing", "1"},
    {L"AcDbMText", 42, "!"},
    {L"AcDbMText", 43, "!"},
    {L"AcDbAttribute", 2, "tag"},
    {L"AcDbAttribute", 70, "1 hidden|2 constant|4 verify|8 preset"},
    {L"AcDbAttribute", 74, "=1 bottom|2 middle|3 top", "0"},
    {L"AcDbAttribute", 280, "!"},
    {L"AcDbAttributeDefinition", 2, "tag"},
    {L"AcDbAttributeDefinition", 3, "prompt"},
    {L"AcDbAttributeDefinition", 70, "1 hidden|2 constant|4 verify|8 preset"},
    {L"AcDbAttributeDefinition", 74, "=1 bottom|2 middle|3 top", "0"},
    {L"AcDbAttributeDefinition", 280, "!"},

    {L"AcDbHatch", hatchElevation, "elevation", "(0,0)"},
    {L"AcDbHatch", 2, ""},
    {L"AcDbHatch", 70, "1 "},
    {L"AcDbHatch", 71, "1 associative"},
    {L"AcDbHatch", 91, "loops"},
    {L"AcDbHatch", 92, "type"},
    {L"AcDbHatch", 72, "!"},
    {L"AcDbHatch", 73, "!"},
    {L"AcDbHatch", 93, "!"},
    {L"AcDbHatch", 97, "!"},
    {L"AcDbHatch", 10, ""},
    {L"AcDbHatch", 11, ""},
    {L"AcDbHatch", 42, "bulge", "0"},
    {L"AcDbHatch", 40, ""},
    {L"AcDbHatch", 50, ""},
    {L"AcDbHatch", 51, ""},
    {L"AcDbHatch", 75, "=1 outer|2 ignore", "0"},
    {L"AcDbHatch", 76, "=0 user|2 custom", "1"},
    {L"AcDbHatch", 52, "angle", "0"},
    {L"AcDbHatch", 41, "scale", "1"},
    {L"AcDbHatch", 77, "1 double"},
    {L"AcDbHatch", 47, "!"},
    {L"AcDbHatch", 78, "!"},  // the pattern lines follow from the pattern name
    {L"AcDbHatch", 53, "!"},
    {L"AcDbHatch", 43, "!"},
    {L"AcDbHatch", 44, "!"},
    {L"AcDbHatch", 45, "!"},
    {L"AcDbHatch", 46, "!"},
    {L"AcDbHatch", 79, "!"},
    {L"AcDbHatch", 49, "!"},
    {L"AcDbHatch", 98, "!"},

    {L"AcDbLeader", 3, "!"},
    {L"AcDbLeader", 71, "=0 noarrow", "1"},
    {L"AcDbLeader", 72, "=1 spline", "0"},
    {L"AcDbLeader", 73, "!"},
    {L"AcDbLeader", 74, "!"},
    {L"AcDbLeader", 75, "!"},
    {L"AcDbLeader", 40, "!"},
    {L"AcDbLeader", 41, "!"},
    {L"AcDbLeader", 76, "!"},
    {L"AcDbLeader", 10, ""},
    {L"AcDbLeader", 77, "!"},
    {L"AcDbLeader", 340, "to"},
    {L"AcDbLeader", 211, "!"},
    {L"AcDbLeader", 212, "!"},
    {L"AcDbLeader", 213, "!"},
    // Prints the text, the landing of each leader, and the points of its lines.
    {L"AcDbMLeader", 304, ""},
    {L"AcDbMLeader", 10, ""},
    {L"AcDbMLeader", 12, "text"},
    {L"AcDbMLeader", 15, "block"},
    {L"AcDbMLeader", 340, "style", "Standard"},
    {L"AcDbMLeader", 344, "of"},
    {L"AcDbMLeader", 270, "!"},
    {L"AcDbMLeader", 14, "!"},
    {L"AcDbMLeader", 16, "!"},
    {L"AcDbMLeader", 46, "!"},
    {L"AcDbMLeader", 47, "!"},
    {L"AcDbMLeader", 300, "!"},
    {L"AcDbMLeader", 40, "!"},
    {L"AcDbMLeader", 41, "!"},
    {L"AcDbMLeader", 140, "!"},
    {L"AcDbMLeader", 145, "!"},
    {L"AcDbMLeader", 174, "!"},
    {L"AcDbMLeader", 175, "!"},
    {L"AcDbMLeader", 176, "!"},
    {L"AcDbMLeader", 177, "!"},
    {L"AcDbMLeader", 290, "!"},
    {L"AcDbMLeader", 11, "!"},
    {L"AcDbMLeader", 13, "!"},
    {L"AcDbMLeader", 42, "!"},
    {L"AcDbMLeader", 43, "!"},
    {L"AcDbMLeader", 44, "!"},
    {L"AcDbMLeader", 45, "!"},
    {L"AcDbMLeader", 170, "!"},
    {L"AcDbMLeader", 90, "!"},
    {L"AcDbMLeader", 171, "!"},
    {L"AcDbMLeader", 91, "!"},
    {L"AcDbMLeader", 141, "!"},
    {L"AcDbMLeader", 92, "!"},
    {L"AcDbMLeader", 291, "!"},
    {L"AcDbMLeader", 292, "!"},
    {L"AcDbMLeader", 293, "!"},
    {L"AcDbMLeader", 294, "!"},
    {L"AcDbMLeader", 295, "!"},
    {L"AcDbMLeader", 142, "!"},
    {L"AcDbMLeader", 143, "!"},
    {L"AcDbMLeader", 173, "!"},
    {L"AcDbMLeader", 296, "!"},
    {L"AcDbMLeader", 110, "!"},
    {L"AcDbMLeader", 111, "!"},
    {L"AcDbMLeader", 112, "!"},
    {L"AcDbMLeader", 297, "!"},
    {L"AcDbMLeader", 302, "!"},
    {L"AcDbMLeader", 305, "!"},
    {L"AcDbMLeader", 271, "!"},
    {L"AcDbMLeader", 272, "!"},
    {L"AcDbMLeader", 273, "!"},
    {L"AcDbMLeader", 303, "!"},
    {L"AcDbMLeader", 301, "!"},
    {L"AcDbMLeader", 341, "!"},
    {L"AcDbMLeader", 343, "!"},
    {L"AcDbMLeader", 172, "!"},
    {L"AcDbMLeader", 95, "!"},
    {L"AcDbMLeader", 93, "!"},
    {L"AcDbMLeader", 178, "!"},
    {L"AcDbMLeader", 179, "!"},
    {L"AcDbFcf", 3, "!"},
    {L"AcDbFcf", 10, ""},
    {L"AcDbFcf", 1, ""},
    {L"AcDbFcf", 11, "direction", "(1,0)"},

    {L"AcDbDimension", 280, "!"},
    {L"AcDbDimension", 2, "!"},
    {L"AcDbDimension", 10, ""},
    {L"AcDbDimension", 11, "text"},
    {L"AcDbDimension", 70, "1 |2 |4 |8 |32 |64 x|128 placed"},
    {L"AcDbDimension", 1, "says"},
    {L"AcDbDimension", 71, "!"},
    {L"AcDbDimension", 42, "measures"},
    {L"AcDbDimension", 73, "!"},
    {L"AcDbDimension", 74, "1 firstflipped"},
    {L"AcDbDimension", 75, "1 secondflipped"},
    {L"AcDbDimension", 53, "textrotation"},
    {L"AcDbDimension", 51, "horizontal"},
    {L"AcDbDimension", 3, "style", "Standard"},
    {L"AcDbAlignedDimension", 13, "from"},
    {L"AcDbAlignedDimension", 14, "to"},
    {L"AcDbAlignedDimension", 50, "rotation"},
    {L"AcDbAlignedDimension", 52, "oblique"},

    {L"AcDbBlockReference", 66, "!"},
    {L"AcDbBlockReference", 2, ""},
    {L"AcDbBlockReference", 10, ""},
    {L"AcDbBlockReference", 41, "xscale", "1"},
    {L"AcDbBlockReference", 42, "yscale", "1"},
    {L"AcDbBlockReference", 43, "zscale", "1"},
    {L"AcDbBlockReference", 50, "rotation", "0"},
    {L"AcDbBlockReference", 70, "columns", "1"},
    {L"AcDbBlockReference", 71, "rows", "1"},
    {L"AcDbBlockReference", 44, "columnspacing", "0"},
    {L"AcDbBlockReference", 45, "rowspacing", "0"},

    {L"AcDbMline", 2, "style", "Standard"},
    {L"AcDbMline", 340, "!"},
    {L"AcDbMline", 40, "scale", "1"},
    {L"AcDbMline", 70, "=0 top|1 zero|2 bottom"},
    {L"AcDbMline", 71, "1 |2 closed|4 nostartcaps|8 noendcaps"},
    {L"AcDbMline", 72, "!"},
    {L"AcDbMline", 73, "!"},
    {L"AcDbMline", 10, "!"},
    {L"AcDbMline", 11, ""},
    {L"AcDbMline", 12, "!"},
    {L"AcDbMline", 13, "!"},
    {L"AcDbMline", 74, "element"},  // followed by its offset, and start and end of its segments
    {L"AcDbMline", 41, ""},
    {L"AcDbMline", 75, "!"},

    {L"AcDbLayerTableRecord", 2, "!"},
    {L"AcDbLayerTableRecord", 70, "1 frozen|2 newfrozen|4 locked"},
    {L"AcDbLayerTableRecord", 62, "color"},
    {L"AcDbLayerTableRecord", 6, "linetype", "Continuous"},
    {L"AcDbLayerTableRecord", 290, "=0 noplot", "1"},
    {L"AcDbLayerTableRecord", 370, "lineweight", "-3"},
    {L"AcDbLayerTableRecord", 390, "plotstyle", "Normal"},
    {L"AcDbLayerTableRecord", 347, "material", "Global"},
    {L"AcDbDimStyleTableRecord", 2, "!"},
    {L"AcDbDimStyleTableRecord", 70, "!"},
    {L"AcDbTextStyleTableRecord", 2, "!"},
    {L"AcDbTextStyleTableRecord", 70, "1 shapes|4 vertical"},
    {L"AcDbTextStyleTableRecord", 40, "height", "0"},
    {L"AcDbTextStyleTableRecord", 41, "width", "1"},
    {L"AcDbTextStyleTableRecord", 42, "!"},
    {L"AcDbTextStyleTableRecord", 50, "oblique", "0"},
    {L"AcDbTextStyleTableRecord", 71, "2 backwards|4 upsidedown"},
    {L"AcDbTextStyleTableRecord", 3, "font"},
    {L"AcDbTextStyleTableRecord", 4, "bigfont", "\"\""},
    {L"AcDbLinetypeTableRecord", 2, "!"},
    {L"AcDbLinetypeTableRecord", 70, "!"},
    {L"AcDbLinetypeTableRecord", 3, ""},
    {L"AcDbLinetypeTableRecord", 72, "!"},
    {L"AcDbLinetypeTableRecord", 73, "!"},
    {L"AcDbLinetypeTableRecord", 40, "length"},
    {L"AcDbLinetypeTableRecord", 49, ""},
    {L"AcDbLinetypeTableRecord", 74, "!"},
    {L"AcDbUCSTableRecord", 2, "!"},
    {L"AcDbUCSTableRecord", 70, "!"},
    {L"AcDbUCSTableRecord", 10, ""},
    {L"AcDbUCSTableRecord", 11, "x"},
    {L"AcDbUCSTableRecord", 12, "y"},
};

// Names the groups of dimension styles after their variables. Omits values that equal those of a new drawing.
std::vector<GroupName> dimensionVariables() {
  // Owns the texts that the returned entries point to, so it has to outlive this function. The
  // function is meant to run once, as lookUp does it: another call would append to the vector and
  // could move strings that are already pointed to.
  static std::vector<std::string> usual;
  std::vector<GroupName> names;
// The variable's name becomes a string literal, so this pointer stays valid without being stored
// anywhere.
#define NAME(getter, setter, variable, code, kind) names.push_back({L"AcDbDimStyleTableRecord", code, #variable});
  DIMENSION_VARIABLES(NAME)
#undef NAME
  for (const GroupName& name : names) {
    const SystemVariable* variable = findVariable(fromUtf8(name.name));
    OdResBuf initial = variable ? variable->initialValue() : OdResBuf();
    // Makes variableValue convert the default to degrees, as writeAngle does with the value of the
    // style. Otherwise radians would be compared with degrees.
    if (name.group == 50) initial.type = RTANG;  // the only angle
    usual.push_back(variableValue(initial));
  }
  // The pointers are taken after the last push_back. A growing vector moves its strings, and short
  // strings keep their characters inside the object, so pointers taken earlier would dangle.
  for (size_t i = 0; i < names.size(); ++i) names[i].usual = usual[i].c_str();
  return names;
}

// Looks for the exact subclass first and then for an entry with an empty subclass, which serves as
// the fallback. Group 210 of a line isn't listed under AcDbLine, so it is found as "normal". A
// null result makes the writer print the bare group number.
const GroupName* lookUp(std::wstring_view subclass, int group) {
  // Static because the map below keeps pointers to these entries. It has to be initialized before
  // the map, whose initializer reads it.
  static const std::vector<GroupName> dimensions = dimensionVariables();
  static const auto names = [] {
    std::map<std::pair<std::wstring_view, int>, const GroupName*> all;
    // A later entry with the same key replaces an earlier one. Repeating an entry does no harm,
    // and a dimension variable wins over a listed entry for the same group.
    for (const GroupName& name : groupNames) all[{name.subclass, name.group}] = &name;
    for (const GroupName& name : dimensions) all[{name.subclass, name.group}] = &name;
    return all;
  }();
  auto at = names.find({subclass, group});
  if (at == names.end()) at = names.find({L"", group});
  return at == names.end() ? nullptr : at->second;
}

// Prints up to six decimals without trailing zeros: 2.500000 becomes "2.5". For 10.000000 the
// erasing stops at the point, which is then removed as well, so "10" keeps its zero. A tiny
// negative value such as -0.0000001 ends up as "-0" and is printed as "0", so that noise around
// zero doesn't change a line.
std::string numberText(double value) {
  char text[64];
  snprintf(text, sizeof text, "%.6f", value);
  std::string plain = text;
  plain.erase(plain.find_last_not_of('0') + 1);
  if (plain.back() == '.') plain.pop_back();
  return plain == "-0" ? "0" : plain;
}

// Leaves out a z that rounds to zero, so flat points read "(1,2)". Defaults in the table have to
// follow this form, as "(1,0)" and "(0,0,1)" do.
std::string pointText(const OdGePoint3d& p) {
  std::string text = "(" + numberText(p.x) + "," + numberText(p.y);
  if (const std::string z = numberText(p.z); z != "0") text += "," + z;
  return text + ")";
}

// Quotes a name that is empty or contains a space, so that it can still be told apart from the
// words around it.
std::string nameText(std::wstring_view name) {
  const bool plain = !name.empty() && name.find(L' ') == name.npos;
  return plain ? utf8(name) : "\"" + utf8(name) + "\"";
}

// For names such as "1 closed|8 fitted", returns the names of all set bits. The sum of unnamed bits is added as a
// number.
std::string bitWords(std::string_view names, int64_t value) {
  // Each named bit that is found is cleared from the value, and what remains at the end is
  // unnamed. With "1 closed|8 fitted" the value 13 gives " closed fitted flags 4", and 0 gives an
  // empty text.
  std::string words;
  while (!names.empty()) {
    const std::string_view entry = names.substr(0, names.find('|'));
    // The last entry has no separator behind it. The minimum keeps the prefix from exceeding the
    // text, which would be undefined.
    names.remove_prefix(std::min(entry.size() + 1, names.size()));
    // Reads the digits up to the space. The view has no terminator of its own, but it points into
    // a string literal, which has one.
    const int64_t bit = atoi(entry.data());
    if (!(value & bit)) continue;
    value &= ~bit;
    const std::string_view word = entry.substr(entry.find(' ') + 1);
    // An entry without a word, such as "4 ", accepts the bit silently: it is cleared above and so
    // doesn't show up among the flags.
    if (!word.empty()) words += " " + std::string(word);
  }
  return value ? words + " flags " + std::to_string(value) : words;
}

// For names such as "=1 center|2 right", returns the name of the value.
std::string valueWord(std::string_view names, int64_t value) {
  // Skips the "=" that marks the list. From "=1 center|2 right" the value 2 gives " right", while
  // 7 isn't listed and gives " 7".
  names.remove_prefix(1);
  while (!names.empty()) {
    const std::string_view entry = names.substr(0, names.find('|'));
    names.remove_prefix(std::min(entry.size() + 1, names.size()));
    if (atoi(entry.data()) == value) return " " + std::string(entry.substr(entry.find(' ') + 1));
  }
  return " " + std::to_string(value);
}

// Shortens a class name for the line: AcDbCircle becomes "circle". The prefix goes first, since
// the comparisons expect names without it. Other functions here compare the result with
// "viewport", "sequenceend" and the ending "vertex", so a change of spelling must be made there
// too.
OdString className(const OdRxClass* type) {
  OdString name = type->name();
  if (name.starts_with(L"AcDb")) name = name.mid(4);
  if (name == L"BlockReference") return L"insert";
  if (name == L"MInsertBlock") return L"minsert";
  if (name == L"Face") return L"3dface";
  if (name == L"Fcf") return L"tolerance";
  if (name == L"AttributeDefinition") return L"attdef";
  return name.makeLower();
}

// Symbol table records know their own name, while other objects are looked up in the dictionary
// that owns them. Erased objects are opened too, so that a reference to one can still be named.
// The result is empty for an object with another kind of owner, such as an entity in a block;
// writeObjectId then prints the class instead.
OdString objectName(OdDbObjectId id) {
  if (auto record = open<OdDbSymbolTableRecord>(id)) return record->getName();
  auto object = open<OdDbObject>(id, OdDb::kForRead, kOpenErased);
  if (!object) return L"";
  auto dictionary = open<OdDbDictionary>(object->ownerId());
  return dictionary ? dictionary->nameAt(id) : OdString();
}

// Collects the groups of one object in three texts. Values of the AcDbEntity subclass, such as the
// layer, go to common_ and come last in the line, after the object's own values and its parts. The
// current subclass decides which table entries apply, and last_ remembers the entry of the
// previous value so that a run of values gets one name. A writer is meant for one object, because
// nothing is reset.
class LineWriter final : public OdDbDxfFiler {
 public:
  explicit LineWriter(OdDbDatabase* database) : database_(database) {}
  OdDbDatabase* database() const override { return database_; }
  OdDb::FilerType filerType() const override { return OdDb::kListFiler; }
  std::string text() const { return own_ + parts_ + common_; }

 protected:
  void writeString(int group, std::wstring_view value) override {
    // Group 100 announces the subclass of the groups that follow; it changes the lookup and isn't
    // printed. Groups 5 and 105 carry the object's handle, which depends on what was created
    // before and would make lines hard to compare.
    if (group == 100) {
      subclass_ = value;
    } else if (group != 5 && group != 105) {
      add(group, "\"" + utf8(value) + "\"");
    }
  }
  void writeInteger(int group, int64_t value) override {
    // The form of the name is tested before the special groups, so a table entry with a list takes
    // precedence over them. Words from lists are appended directly and not through add(), which
    // leaves last_ as it was.
    const GroupName* name = lookUp(subclass_, group);
    if (name && name->name[0] == '=') {
      if (!isUsual(*name, std::to_string(value))) line() += valueWord(name->name, value);
    } else if (name && isdigit(name->name[0])) {
      // Colour number of a layer that is off: it is stored as negative, so -3 is printed as " off
      // color 3".
      line() += bitWords(name->name, value);
    } else if (subclass_ == L"AcDbLayerTableRecord" && group == 62 && value < 0) {
      line() += " off";
      add(group, std::to_string(-value));
    } else if (group == 420) {
      // The group holds red, green and blue in its lower three bytes, and the bits added on top
      // complete the colour value. 0x0A141E is printed as " color 10,20,30".
      const OdCmEntityColor color(uint32_t(value) | 0xC2000000u);
      line() += formatRgb(color);
    } else if (group == 440) {
      const OdCmTransparency transparency{uint32_t(value)};
      line() += " transparency " + (transparency.isByBlock() ? "ByBlock" : std::to_string(transparency.percent()));
    } else {
      add(group, std::to_string(value));
    }
  }
  void writeDouble(int group, double value) override { add(group, numberText(value)); }
  // Angles appear in degrees throughout the lines, so a quarter turn is "90". The parameters of an
  // ellipse stay in radians if they are written as plain numbers, which is how their default is
  // listed.
  void writeAngle(int group, double radians) override { add(group, numberText(radians * 180 / OdaPI)); }
  void writePoint3d(int group, const OdGePoint3d& value) override {
    // A hatch writes its elevation before anything else of its own, when own_ is still empty. The
    // pattern name that follows is printed without exception and fills own_, so later points count
    // as boundary points, even if the elevation was the usual one and left no text.
    const bool isElevation = group == 10 && own_.empty() && subclass_ == L"AcDbHatch";
    add(isElevation ? hatchElevation : group, pointText(value));
  }
  void writeBytes(int group, std::span<const uint8_t> value) override {
    add(group, "<" + std::to_string(value.size()) + " bytes>");
  }
  void writeHandle(int, OdDbHandle) override {}
  void writeName(int group, OdDbObjectId value) override { add(group, nameText(objectName(value))); }
  void writeObjectId(int group, OdDbObjectId value) override {
    // Null references are dropped, and groups 330 and 360 as well, whatever the table says about
    // them.
    if (!value || group == 330 || group == 360) return;
    const OdString name = objectName(value);
    // An object without a name is described by its class: a leader whose annotation is a multiline
    // text gets " to mtext".
    add(group, name.empty() ? utf8(className(value.objectClass())) : nameText(name));
  }
  // Parts such as vertices and attributes get a writer of their own, so that their subclasses and
  // last name don't mix with those of the owner. Of a vertex just its own values are added,
  // without the layer and other common values. Other parts are put in brackets with everything
  // they have, after their class name.
  void writePart(const OdDbObject& part) override {
    const OdString name = className(part.isA());
    if (part.isErased() || name == L"sequenceend") return;
    LineWriter line(database_);
    part.dxfOutFields(line);
    parts_ += name.ends_with(L"vertex") ? line.own_ : " [" + utf8(name) + line.text() + "]";
  }

 private:
  static std::string formatRgb(const OdCmEntityColor& color) {
    return " color " + std::to_string(color.red()) + "," + std::to_string(color.green()) + "," +
           std::to_string(color.blue());
  }
  static bool isUsual(const GroupName& name, const std::string& value) { return name.usual && value == name.usual; }
  // Depends on the subclass at the moment of the call, so the reference shouldn't be kept while
  // further groups are written.
  std::string& line() { return subclass_ == L"AcDbEntity" ? common_ : own_; }
  // An unlisted group is printed as " 99=5", so it stays visible in the tests. A group marked "!"
  // or with its usual value leaves no text, and an empty name prints the value alone.
  void add(int group, const std::string& value) {
    const GroupName* name = lookUp(subclass_, group);
    if (!name) {
      line() += " " + std::to_string(group) + "=" + value;
    } else if (name->name[0] != '!' && !isUsual(*name, value)) {
      const bool isNamed = name->name[0] && name != last_;  // consecutive values with the same name only print it once
      line() += (isNamed ? " " + std::string(name->name) : "") + " " + value;
    }
    // Also set for values that weren't printed, and to null for unlisted groups. Spline knots in a
    // row read " knots 0 0 1 1", but a startwidth is named again at the next vertex of a polyline,
    // because other groups came in between.
    last_ = name;
  }

  OdDbDatabase* database_;
  OdString subclass_;
  const GroupName* last_ = nullptr;
  std::string own_, parts_, common_;
};

}  // namespace

static std::string dataText(const OdResBuf& item) {
  // Group 1001 starts the data of an application. It holds a string too, so it has to be tested
  // before the general case for strings, which are quoted to tell the text "1" from the number 1.
  if (item.type == 1001) return "xdata " + nameText(item.text());
  if (std::holds_alternative<OdString>(item.value)) return "\"" + utf8(item.text()) + "\"";
  if (std::holds_alternative<OdGePoint3d>(item.value)) return pointText(item.point());
  return numberText(item.real());
}

// Formats a system variable without quotes or parentheses. The angle is tested first, because by
// its stored value it is an ordinary number. The type of a point decides how many coordinates
// appear, so a 3D point keeps its z even if that is 0, unlike in pointText. dimensionVariables
// uses this text for the defaults of dimension styles.
std::string variableValue(const OdResBuf& value) {
  if (value.type == RTANG) return numberText(value.real() * 180 / OdaPI);
  if (value.type != RTPOINT && value.type != RT3DPOINT) {
    return std::holds_alternative<OdString>(value.value) ? utf8(value.text()) : numberText(value.real());
  }
  const OdGePoint3d p = value.point();
  return numberText(p.x) + "," + numberText(p.y) + (value.type == RT3DPOINT ? "," + numberText(p.z) : "");
}

static std::string bodyText(const OdDbObject& object) {
  // The table omits the modeler data of a solid, so volume and extents stand in for it. Objects
  // that aren't solids, and solids that can't be measured, give an empty text.
  const auto* solid = castTo<OdDb3dSolid>(&object);
  BodyMeasures measures;
  OdGeExtents3d box;
  if (!solid || solid->getMassProp(measures) != eOk || solid->getGeomExtents(box) != eOk) return "";
  return " volume " + numberText(measures.volume) + " from " + pointText(box.minPoint) + " to " +
         pointText(box.maxPoint);
}

// Annotation scales of an entity, starting with the one that its values refer to.
static std::string scalesText(const OdDbObject& object) {
  // The current scale is printed first and then skipped by name in the loop, so it doesn't appear
  // twice. An empty text means that there is no current scale, and valuesLine relies on that.
  const auto shown = getObjectCurrentAnnotataiveScale(&object);
  if (!shown) return "";
  std::string text = " annotative " + nameText(shown->getName());
  for (const OdDbAnnotationScale& scale : getObjectAnnotationScales(&object)) {
    if (scale.getName() != shown->getName()) text += " " + nameText(scale.getName());
  }
  return text;
}

// Returns an empty text if the object can't be opened. The sections are joined in a fixed order:
// solid, groups, extended data, scales. Each section that isn't empty brings its own leading
// space, and the first of these is cut off at the end.
std::string valuesLine(OdDbObjectId id) {
  auto object = open<OdDbObject>(id);
  if (!object) return "";
  LineWriter writer(object->database());
  object->dxfOutFields(writer);
  std::string line = bodyText(*object) + writer.text();
  const std::string scales = scalesText(*object);
  // Holds from one 1001 item to the next, so it hides the application name together with the data
  // behind it.
  bool isMark = false;
  for (const OdResBuf& item : object->xData()) {
    const bool isStart = item.type == 1001;
    // The data of annotative objects is left out only if the scales are printed, since they
    // already say it. Without scales it stays visible. This assignment also ends the skipping of
    // the previous application, so it must come before the further tests, which can only add to
    // it.
    if (isStart) isMark = !scales.empty() && item.text() == L"AcadAnnotative";
    if (isStart)
      isMark |= item.text() == L"TARN_SOLIDHIST" ||  // all solids created by the program have this data
                item.text() == L"TARN_LAYER_CAME";   // all layers of external references have this data
    if (!isMark) line += " " + dataText(item);
  }
  line += scales;
  return line.empty() ? line : line.substr(1);
}

// Takes the class from the id without opening the object. If there are no values to print, the
// class name and a space remain.
std::string objectLine(OdDbObjectId id) { return utf8(className(id.objectClass())) + " " + valuesLine(id); }

static OdDbObjectIdArray inDrawOrder(OdDbBlockTableRecord& block) {
  // A table of the draw order takes precedence over the order in the block, so the lines show what
  // lies on top of what. Without such a table the order of the block is used.
  if (auto order = block.getSortentsTable()) return order->getFullDrawOrder();
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : block.newIterator()) ids.append(id);
  return ids;
}

// Lists the entities of the given block, whether or not it is a layout. If the id can't be opened
// as a block, the current drawing is listed instead: model space first, then the other layouts in
// the order of the block table, without ordinary blocks. With no drawing open the result is empty.
std::vector<std::string> entityLines(OdDbObjectId blockId) {
  std::vector<std::string> lines;
  auto append = [&](OdDbBlockTableRecord& block) {
    // Starts as true for ordinary blocks and model space, so their viewports are all listed. In
    // other layouts the first viewport met is skipped and later ones are printed.
    bool sheetSeen = !block.isLayout() || block.objectId() == block.database()->getModelSpaceId();
    for (OdDbObjectId id : inDrawOrder(block)) {
      const bool isSheet =
          !sheetSeen && className(id.objectClass()) == L"viewport";  // the first viewport is the layout itself
      sheetSeen |= isSheet;
      if (!isSheet) lines.push_back(objectLine(id));
    }
  };
  if (auto block = open<OdDbBlockTableRecord>(blockId)) {
    append(*block);
    return lines;
  }
  OdDbDatabase* drawing = curDatabase();
  if (!drawing) return lines;
  append(*open<OdDbBlockTableRecord>(drawing->getModelSpaceId()));
  for (OdDbObjectId id : drawing->getBlockTable()->newIterator()) {
    auto block = open<OdDbBlockTableRecord>(id);
    // Model space was appended before the loop and would otherwise be listed twice.
    if (block->isLayout() && id != drawing->getModelSpaceId()) append(*block);
  }
  return lines;
}

// Returns the length of a number at the start of the text, and the number of its decimals.
static size_t numberLength(std::string_view text, int& decimals) {
  // For "-12.50x" the length is 6 with 2 decimals. A point counts only if a digit follows, so the
  // full stop in "5." is left over, while ".5" is a number of length 2. A minus sign alone gives
  // 0. The casts matter because isdigit is undefined for negative characters, which the bytes of
  // UTF-8 text can be.
  size_t i = text.starts_with('-') ? 1 : 0;
  const size_t digits = i;
  while (i < text.size() && isdigit(static_cast<unsigned char>(text[i]))) ++i;
  decimals = 0;
  if (i + 1 < text.size() && text[i] == '.' && isdigit(static_cast<unsigned char>(text[i + 1]))) {
    for (++i; i < text.size() && isdigit(static_cast<unsigned char>(text[i])); ++i) ++decimals;
  }
  return i == digits ? 0 : i;
}

// Compares from the left and consumes both texts in step, number by number or character by
// character. A wildcard tries its possible lengths by recursion, so many of them in one line can
// take long.
static bool matches(std::string_view expected, std::string_view got) {
  while (!expected.empty()) {
    if (expected.starts_with("...")) {
      const bool mayBeStop = expected.starts_with("....") && got.starts_with('.');  // "..." followed by a full stop
      // First reads four dots as a full stop followed by the wildcard, so "end...." accepts "end.
      // More". If that fails, the code below reads them as the wildcard followed by a full stop.
      if (mayBeStop && matches(expected.substr(1), got.substr(1))) return true;
      expected.remove_prefix(3);
      // Includes the position after the last character, so "..." may stand for nothing, and at the
      // end of the expected text it accepts whatever is left.
      for (size_t i = 0; i <= got.size(); ++i) {
        if (matches(expected, got.substr(i))) return true;
      }
      return false;
    }
    int decimals = 0, unused = 0;
    // Only the decimals of the expected number matter, because they set the tolerance. Both texts
    // must have a number here; otherwise they are compared as characters below.
    const size_t length = numberLength(expected, decimals), gotLength = numberLength(got, unused);
    if (length && gotLength) {
      const double difference =
          atof(std::string(expected.substr(0, length)).c_str()) - atof(std::string(got.substr(0, gotLength)).c_str());
      // With fewer than three decimals the numbers have to agree to a millionth, so 2.54 doesn't
      // accept 2.543. From three decimals on, the expected number counts as rounded and may be off
      // by half of its last place: 0.333 accepts 0.333333. The factor is slightly above one half
      // so that an exact half passes despite rounding errors, as with 0.063 for 0.0625.
      if (std::abs(difference) > (decimals < 3 ? 1e-6 : 0.5000001 * std::pow(10, -decimals))) return false;
      expected.remove_prefix(length);
      got.remove_prefix(gotLength);
      continue;
    }
    if (got.empty() || expected[0] != got[0]) return false;
    expected.remove_prefix(1);
    got.remove_prefix(1);
  }
  // The expected text is used up here, so anything left of the other one is a difference.
  return got.empty();
}

bool isSameLine(const std::string& expected, const std::string& got) { return matches(expected, got); }
