/*
 * Describes the palette properties of block references, arrays, hatches, images, viewports,
 * regions, solids and proxies as tables of rows, which pair a name with a getter and often a
 * setter and an edit condition. A getter returns an empty optional where the property doesn't
 * apply to the object, and a setter returns a result code. Many setters must keep dependent data
 * consistent: attributes move with their block reference, array parameters are balanced against
 * each other before the array's action is marked as changed, and image sides are scaled or turned
 * together. Values are converted between stored and shown form in the rows, for instance degrees
 * to radians or model to paper size.
 */
#include "annotation/annotative.h"
#include "annotation/hatch.h"
#include "annotation/metric_scales.h"
#include "annotation/mpolygon.h"
#include "blocks/associative_array.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "blocks/dynamic_block.h"
#include "blocks/minsert_block.h"
#include "blocks/proxy_entity.h"
#include "core/displayed_path.h"
#include "core/translation.h"
#include "core/units.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/styles/visual_style.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "entities/viewport.h"
#include "images/raster_definition.h"
#include "images/raster_image.h"
#include "objects/object_access.h"
#include "objects/visual_style_names.h"
#include "solids/polyface_mesh.h"
#include "solids/polygon_mesh.h"
#include "solids/region.h"
#include "solids/solid3d.h"

namespace {

// ---- Block references ----

// Moves the attributes together with their reference.
template <class V>
auto withAttributes(OdResult (OdDbBlockReference::*set)(V)) {
  // Wraps a setter of the reference. The transform is taken before and after the call, and the
  // difference is applied to the attributes, which are separate entities and wouldn't follow by
  // themselves.
  return [set](OdDbBlockReference& r, const std::decay_t<V>& value) {
    const OdGeMatrix3d before = r.blockTransform();
    // If the setter fails, the attributes stay where they are.
    if (OdResult result = (r.*set)(value)) return result;
    // Undoes the old transform, then applies the new one. If the X scale goes from 2 to 3, an
    // attribute 4 units from the insertion point along the block's X axis ends up at 6. The old
    // transform must be invertible, which is why a scale of 0 is refused below.
    const OdGeMatrix3d change = r.blockTransform() * before.inverse();
    for (const OdDbAttribute* attribute : r.attributes()) {
      // An attribute that can't be opened for writing is skipped, and the others still move.
      if (auto own = r.openAttribute(attribute->objectId(), OdDb::kForWrite)) own->transformBy(change);
    }
    return eOk;
  };
}

Row<OdDbBlockReference> scale(const wchar_t* name, double OdGeScale3d::*axis) {
  return {name, [axis](const OdDbBlockReference& r) { return r.scaleFactors().*axis; },
          [axis](OdDbBlockReference& r, double factor) {
            // A zero factor would flatten the block and leave a transform without an inverse, so
            // the next change couldn't be carried over to the attributes. Negative factors are
            // accepted and mirror the block.
            if (factor == 0) return eOutOfRange;
            OdGeScale3d factors = r.scaleFactors();
            const auto block = open<OdDbBlockTableRecord>(r.blockTableRecord());
            // A block that permits only uniform scaling gets the same factor on the three axes,
            // whichever one was edited.
            if (block && block->blockScaling() == 1) factors = {factor, factor, factor};
            factors.*axis = factor;
            return withAttributes(&OdDbBlockReference::setScaleFactors)(r, factors);
          }};
}

// A block that can't be opened gives the zero value of the enumeration.
OdDb::UnitsValue unitsOf(const OdDbBlockReference& reference) {
  const auto block = open<OdDbBlockTableRecord>(reference.blockTableRecord());
  return block ? block->blockInsertUnits() : OdDb::UnitsValue();
}

// Has a value only for external references, so ordinary blocks have no path.
std::optional<OdString> externalPath(const OdDbBlockReference& reference) {
  const auto block = open<OdDbBlockTableRecord>(reference.blockTableRecord());
  return block && block->isFromExternalReference() ? std::optional<OdString>(displayedSavedPath(block->pathName()))
                                                   : std::nullopt;
}

// Array parameters hold angles in degrees while the rows deliver radians. Passed as the unit of
// arrayRow, this converts both ways and also marks the row as an angle.
constexpr double degrees = OdaPI / 180;

// Estimates the total after a change of one count. With 4 items per row, 3 rows and 2 levels there
// are 24 items; raising the rows to 5 gives 24 / 3 * 5 = 40.
bool hasTooManyItems(const OdDbAssocArrayActionBody& body, const wchar_t* changedCount, double value) {
  const auto& array = static_cast<const OdDbAssocArrayCommonParameters&>(body.parameters());
  // At least 1, since it becomes a divisor.
  const double before = std::max(1.0, array.getValueParam(changedCount));
  // The first factor is converted to double so that the whole product is computed without integer
  // overflow.
  const double items = double(array.itemsPerRow()) * array.rowCount() * array.levelCount() / before * value;
  // The first limit concerns the single count and the second the total. Half an item of tolerance
  // keeps rounding in the division from refusing a total that is exactly at the limit.
  return value > 32767 || items > double(mostArrayObjects()) + 0.5;
}

// In polar arrays, item count, angle between items and fill angle depend on each other.
OdResult setPolar(OdDbAssocArrayPolarParameters& array, const OdString& changed, double value) {
  // Works in degrees; arrayRow has already converted the value. Each branch treats the changed
  // value as given and derives the one that depends on it.
  constexpr double turn = 360, same = 1e-8;
  // In a full circle the last item isn't at the position of the first one.
  const auto between = [](double fill, int items) {
    // For 6 items, a full circle has 6 gaps of 60 degrees, but a fill of 180 has 5 gaps of 36. The
    // maximum avoids a division by zero for a single item.
    return fill / (turn - fill < same ? items : std::max(items - 1, 1));
  };
  if (changed == L"AngleBetweenItems") {
    // The item count stays and the fill angle follows. With 6 items, 60 degrees gives a fill of
    // 300, while 72 gives 360 and is refused because the last item would land on the first.
    const double fill = value * std::max(array.itemCount() - 1, 1);
    if (value <= 0 || fill > turn - same) return eOutOfRange;  // otherwise items would overlap
    array.setAngleBetweenItems(value);
    array.setFillAngle(fill);
  } else if (changed == L"FillAngle") {
    // A negative angle selects clockwise and is then stored without its sign. A positive one
    // leaves the direction as it is.
    if (value < 0) array.setDirection(OdDbAssocArrayPolarParameters::kClockwise);
    // Whole turns are removed: 450 becomes 90. A multiple of 360 leaves no rest and is taken as a
    // full circle instead of an empty one.
    const double rest = std::fmod(std::abs(value), turn), fill = rest < same ? turn : rest;
    array.setFillAngle(fill);
    array.setAngleBetweenItems(between(fill, array.itemCount()));
  } else if (changed == L"ItemCount") {
    // The fill angle stays and the gaps adapt. Going from 5 to 10 items in a full circle changes
    // the angle between them from 72 to 36 degrees.
    array.setItemCount(int(value));
    array.setAngleBetweenItems(between(array.fillAngle(), int(value)));
  } else {
    // Parameters such as the direction or the row count don't affect the angles and are stored
    // directly.
    array.setValueParam(changed, value);
  }
  return eOk;
}

// In path arrays with the Divide method, the items share the length of the path. With a fixed spacing, the length
// limits their number.
OdResult setOnPath(OdDbAssocArrayPathParameters& array, const OdString& changed, double value) {
  const bool isDivided = array.method() == OdDbAssocArrayPathParameters::kDivide;
  // With the Divide method the spacing results from the path and the number of items, so it can't
  // be entered.
  if (changed == L"ItemSpacing" && (isDivided || value <= 0)) return eOutOfRange;
  // A count entered by the user must no longer be replaced by as many items as fill the path.
  if (changed == L"ItemCount") array.setFillPath(false);
  array.setValueParam(changed, value);
  array.fitToPath();
  // With a fixed spacing, a count that is too large is reduced to what the path can hold, without
  // an error. The test for a positive spacing comes first because the limit depends on it.
  if (!isDivided && array.itemSpacing() > 0) array.setItemCount(std::min(array.itemCount(), array.mostItems()));
  return eOk;
}

// A numeric property of an array, identified by its parameter name.
template <class V>
Row<OdDbBlockReference> arrayRow(const wchar_t* name, const wchar_t* parameter,
                                 std::initializer_list<std::wstring_view> kinds = {L"Rectangular", L"Polar", L"Path"},
                                 double unit = 1) {
  // The values of an initializer_list last only until the call is over, but the lambdas below live
  // as long as the row. They capture this copy instead; the views in it refer to string literals,
  // which stay valid.
  const std::vector<std::wstring_view> allowed(kinds);
  return {name,
          [=](const OdDbBlockReference& r) -> std::optional<V> {
            // Ordinary block references have no controlling body, so the array rows have no value
            // for them.
            const auto body = open<OdDbAssocArrayActionBody>(OdDbAssocArrayActionBody::getControllingActionBody(&r));
            if (!body) return std::nullopt;
            const OdDbAssocArrayParameters& parameters = body->parameters();
            // A parameter is offered only for the kinds of array listed with the row. ItemCount,
            // for example, applies to polar and path arrays but not to rectangular ones.
            if (std::find(allowed.begin(), allowed.end(), parameters.kind()) == allowed.end()) return std::nullopt;
            // The unit is multiplied here and divided out again in the setter: 90 degrees are read
            // as about 1.5708, and that value is written back as 90.
            return V(parameters.getValueParam(parameter) * unit);
          },
          [=](OdDbBlockReference& r, V value) {
            const auto body =
                open<OdDbAssocArrayActionBody>(OdDbAssocArrayActionBody::getControllingActionBody(&r), OdDb::kForWrite);
            if (!body) return eNotApplicable;
            // A zero angle is refused for both angle rows. Without this test, setPolar would take
            // a fill angle of 0 as a full circle.
            if (unit == degrees && std::abs(double(value)) < 1e-10) return eOutOfRange;
            // Counts are recognised by the end of the parameter name, so a new count parameter
            // needs a name of that form to be covered by this test and the next.
            if (std::is_same_v<V, int> && std::wstring_view(parameter).ends_with(L"Count") && int(value) < 1) {
              return eOutOfRange;
            }
            // Checked before changeParameters is called, so a refused count leaves the array as it
            // was.
            if (std::wstring_view(parameter).ends_with(L"Count") && hasTooManyItems(*body, parameter, double(value))) {
              return eOutOfRange;
            }
            // Polar and path arrays go through functions that adjust dependent parameters. A
            // rectangular array has none to adjust here and takes the value directly.
            OdDbAssocArrayParameters& parameters = body->changeParameters();
            if (auto* polar = dynamic_cast<OdDbAssocArrayPolarParameters*>(&parameters)) {
              if (const OdResult result = setPolar(*polar, parameter, double(value) / unit)) return result;
            } else if (auto* path = dynamic_cast<OdDbAssocArrayPathParameters*>(&parameters)) {
              if (const OdResult result = setOnPath(*path, parameter, double(value) / unit)) return result;
            } else {
              parameters.setValueParam(parameter, double(value) / unit);
            }
            // The array is updated when the command or the change in the palette ends.
            const auto action = open<OdDbAssocAction>(body->ownerId(), OdDb::kForWrite);
            if (!action) return eNotApplicable;
            // The status tells the associative network that this action needs evaluation. Setting
            // the parameters alone wouldn't rebuild the items.
            action->setStatus(kChangedDirectlyAssocStatus);
            return eOk;
          }};
}

// Position, rotation and the scale factors are set through withAttributes. A new row that changes
// the transform of the reference needs the same wrapper, or its attributes stay behind.
const Rows<OdDbBlockReference> reference{
    {L"InsertionPoint", &OdDbBlockReference::position, withAttributes(&OdDbBlockReference::setPosition)},
    scale(L"XScaleFactor", &OdGeScale3d::sx),
    scale(L"YScaleFactor", &OdGeScale3d::sy),
    scale(L"ZScaleFactor", &OdGeScale3d::sz),
    {L"EffectiveName", &OdDbBlockReference::blockName},
    {L"Rotation", &OdDbBlockReference::rotation, withAttributes(&OdDbBlockReference::setRotation)},
    {L"InsUnits", [](const OdDbBlockReference& r) { return translatedCaption(kvedGetUnitsValueString(unitsOf(r))); }},
    {L"InsUnitsFactor", [](const OdDbBlockReference& r) { return kvedGetUnitsConversion(unitsOf(r)); }},
    {L"Path", externalPath},
    arrayRow<int>(L"ArrayColumns", L"ColumnCount", {L"Rectangular"}),
    arrayRow<double>(L"ArrayColumnSpacing", L"ColumnSpacing", {L"Rectangular"}),
    arrayRow<int>(L"ArrayItems", L"ItemCount", {L"Polar", L"Path"}),
    arrayRow<double>(L"ArrayItemSpacing", L"ItemSpacing", {L"Path"}),
    arrayRow<double>(L"ArrayItemAngle", L"AngleBetweenItems", {L"Polar"}, degrees),
    arrayRow<double>(L"ArrayFillAngle", L"FillAngle", {L"Polar"}, degrees),
    arrayRow<int>(L"ArrayDirection", L"Direction", {L"Polar"}),
    arrayRow<bool>(L"ArrayRotateItems", L"RotateItems", {L"Polar"}),
    arrayRow<int>(L"ArrayMethod", L"Method", {L"Path"}),
    arrayRow<bool>(L"ArrayAlignItems", L"AlignItems", {L"Path"}),
    arrayRow<double>(L"ArrayStartOffset", L"StartOffset", {L"Path"}),
    arrayRow<double>(L"ArrayEndOffset", L"EndOffset", {L"Path"}),
    arrayRow<int>(L"ArrayRows", L"RowCount"),
    arrayRow<double>(L"ArrayRowSpacing", L"RowSpacing"),
    arrayRow<double>(L"ArrayRowElevation", L"RowElevation"),
    arrayRow<int>(L"ArrayLevels", L"LevelCount"),
    arrayRow<double>(L"ArrayLevelSpacing", L"LevelSpacing")};

// These rows have the same names as those of associative arrays, but the values are stored in the
// entity itself, so no action body or evaluation is involved.
const Rows<OdDbMInsertBlock> minsert{
    {L"ArrayColumns", &OdDbMInsertBlock::numColumns, &OdDbMInsertBlock::setNumColumns},
    {L"ArrayColumnSpacing", &OdDbMInsertBlock::columnSpacing, &OdDbMInsertBlock::setColumnSpacing},
    {L"ArrayRows", &OdDbMInsertBlock::numRows, &OdDbMInsertBlock::setNumRows},
    {L"ArrayRowSpacing", &OdDbMInsertBlock::rowSpacing, &OdDbMInsertBlock::setRowSpacing}};

// ---- Hatches ----

bool isPattern(const OdDbHatch& h) { return h.hatchObjectType() == OdDbHatch::kHatchObject; }
// These conditions divide the hatches: a hatch is either a pattern or a gradient, and a pattern is
// solid or has lines. Hatches with lines are user-defined or scaled, so a hatch shows either a
// spacing or a scale, not both.
bool hasLines(const OdDbHatch& h) { return isPattern(h) && !h.isSolidFill(); }
bool isOwnPattern(const OdDbHatch& h) { return hasLines(h) && h.patternType() == OdDbHatch::kUserDefined; }
bool isScaled(const OdDbHatch& h) { return hasLines(h) && h.patternType() != OdDbHatch::kUserDefined; }
bool isGradient(const OdDbHatch& h) { return !isPattern(h); }
// DXF has no group for the island style of MPolygons.
bool keepsStyle(const OdDbHatch& h) { return !castTo<OdDbMPolygon>(&h); }

// A row that applies only to some hatches.
template <class Get, class Set>
Row<OdDbHatch> hatchRow(const wchar_t* name, bool (*shown)(const OdDbHatch&), Get get, Set set) {
  using Value = std::decay_t<std::invoke_result_t<Get, const OdDbHatch&>>;
  // The getter runs only if the condition holds. std::invoke accepts member functions and lambdas
  // alike, and the decayed type stores a copy where a getter returns a reference.
  return {name, [=](const OdDbHatch& h) { return shown(h) ? std::optional<Value>(std::invoke(get, h)) : std::nullopt; },
          set};
}
Row<OdDbHatch> gradientColor(const wchar_t* name, int which) {
  return {name,
          [which](const OdDbHatch& h) -> std::optional<OdCmColor> {
            OdArray<OdCmColor> colors;
            OdGeDoubleArray positions;
            // In one-colour mode the second colour isn't a choice of its own, so its row has no
            // value.
            if (!isGradient(h) || (which && h.gradientOneColorMode())) return std::nullopt;
            if (h.getGradientColors(colors, positions) != eOk || colors.length() <= which) return std::nullopt;
            return colors[size_t(which)];
          },
          [which](OdDbHatch& h, const OdCmColor& color) {
            OdArray<OdCmColor> colors;
            OdGeDoubleArray positions;
            // Both arrays are read and written back as a whole, so the other colours and the
            // positions are preserved when one colour changes.
            h.getGradientColors(colors, positions);
            // Also keeps the index below valid if no colours were delivered.
            if (colors.length() <= which) return eInvalidIndex;
            colors[size_t(which)] = color;
            return h.setGradientColors(colors, positions);
          }};
}

const Rows<OdDbHatch> hatch{
    hatchRow(L"PatternType", isPattern, &OdDbHatch::patternType,
             [](OdDbHatch& h, OdDbHatch::PatternType type) { return h.setPattern(type, h.patternName()); }),
    hatchRow(
        L"PatternName", isPattern, [](const OdDbHatch& h) { return OdString(h.patternName()); },
        [](OdDbHatch& h, const OdString& name) {
          // A custom pattern stays custom under its new name. A user-defined one becomes
          // predefined, since its lines come from angle and spacing and not from a named pattern.
          const auto type = h.patternType() == OdDbHatch::kCustomDefined ? h.patternType() : OdDbHatch::kPreDefined;
          if (OdResult result = h.setPattern(type, name)) return result;
          // The lines of the hatch must be computed again for the new pattern, which happens only
          // if the pattern was accepted.
          return h.evaluateHatch();
        }),
    hatchRow(L"PatternAngle", hasLines, &OdDbHatch::patternAngle, &OdDbHatch::setPatternAngle),
    hatchRow(
        L"PatternScale", isScaled, [](const OdDbHatch& h) { return h.patternScale() / modelPerPaper(h); },
        [](OdDbHatch& h, double factor) {
          // The scale is shown as on paper and stored for the model. With 50 model units per paper
          // unit, a stored scale of 100 is shown as 2, and entering 3 stores 150.
          return factor > 0 ? h.setPatternScale(factor * modelPerPaper(h)) : eOutOfRange;
        }),
    hatchRow(
        L"PatternSpace", isOwnPattern, [](const OdDbHatch& h) { return h.patternSpace() / modelPerPaper(h); },
        [](OdDbHatch& h, double space) {
          // The spacing is a length and is converted in the same way. Zero is refused because the
          // lines would coincide.
          return space > 0 ? h.setPatternSpace(space * modelPerPaper(h)) : eOutOfRange;
        }),
    hatchRow(L"PatternDouble", isOwnPattern, &OdDbHatch::patternDouble, &OdDbHatch::setPatternDouble),
    hatchRow(
        L"Origin", hasLines,
        [](const OdDbHatch& h) {
          // The origin is stored as a 2D point in the plane of the hatch. The elevation supplies
          // the missing coordinate before the point is converted to world coordinates.
          const OdGePoint2d origin = h.originPoint();
          return kvdbEcs2Wcs(OdGePoint3d(origin.x, origin.y, h.elevation()), h.normal());
        },
        [](OdDbHatch& h, const OdGePoint3d& p) {
          // Only X and Y of the entered point in the user coordinate system are used. The second
          // point, at the elevation along the normal, fixes the plane in which the origin has to
          // lie.
          const OdGePoint3d wanted = kvdbWcs2Ucs(p),
                            onPlane = kvdbEcs2Wcs(OdGePoint3d(0, 0, h.elevation()), h.normal());
          const OdGePoint3d place = placeInPlane(wanted.x, wanted.y, onPlane, h.normal());
          // In the hatch's own coordinates the third value is just the elevation, so it can be
          // dropped.
          return h.setOriginPoint(kvdbWcs2Ecs(place, h.normal()).convert2d());
        }),
    hatchRow(L"BackgroundColor", isPattern, &OdDbHatch::backgroundColor, &OdDbHatch::setBackgroundColor),
    hatchRow(L"GradientName", isGradient, &OdDbHatch::gradientName,
             [](OdDbHatch& h, const OdString& name) { return h.setGradient(0, name); }),
    gradientColor(L"GradientColor1", 0),
    gradientColor(L"GradientColor2", 1),
    hatchRow(L"GradientAngle", isGradient, &OdDbHatch::gradientAngle, &OdDbHatch::setGradientAngle),
    hatchRow(
        L"GradientCentered", isGradient, [](const OdDbHatch& h) { return h.gradientShift() == 0; },
        [](OdDbHatch& h, bool centered) { return h.setGradientShift(centered ? 0 : 1); }),
    hatchRow(L"HatchStyle", keepsStyle, &OdDbHatch::hatchStyle, &OdDbHatch::setHatchStyle),
    {L"Elevation", &OdDbHatch::elevation, &OdDbHatch::setElevation},
    {L"Area",
     [](const OdDbHatch& h) {
       // If the area can't be computed, the row has no value instead of showing the initial 0.
       double area = 0;
       return h.getArea(area) == eOk ? std::optional(area) : std::nullopt;
     }},
    {L"Associative", &OdDbHatch::associative}};

// ---- Images ----

using Raster = OdDbRasterImage;
// A wipeout is a kind of raster image, so it would otherwise show rows such as brightness that
// imageRow hides for it.
bool isWipeout(const OdDbObject& image) { return image.isKindOf(OdDbWipeout::desc()); }
template <class Get, class Set>
Row<Raster> imageRow(const wchar_t* name, Get get, Set set) {
  using Value = std::decay_t<std::invoke_result_t<Get, const Raster&>>;
  return {name,
          [get](const Raster& image) {
            // The getter isn't called for a wipeout. The setter is passed on unchanged and doesn't
            // repeat the test.
            return isWipeout(image) ? std::nullopt : std::optional<Value>(std::invoke(get, image));
          },
          set};
}
// The placement of an image: its origin and the vectors along its two sides, whose lengths are its
// width and height. It is a copy, so a change reaches the image only through applyTo, which writes
// the three values together.
struct Frame {
  OdGePoint3d origin;
  OdGeVector3d u, v;
  explicit Frame(const Raster& image) { image.getOrientation(origin, u, v); }
  OdResult applyTo(Raster& image) const { return image.setOrientation(origin, u, v); }
};
// The default unit of imageSize, with which the row shows the length of the side itself.
double sideItself(const Raster&) { return 1; }
// The width that the image would have at a scale of 1, in the current unit. Used as the unit of
// imageSize, it turns the width into a scale factor.
double widthAtScaleOne(const Raster& image) {
  const auto definition = open<OdDbRasterImageDef>(image.imageDefId());
  // Without a definition the pixel size is passed as zero, and sizeAtScaleOne has to work from the
  // image size alone.
  const OdGePoint2d pixelSize = definition ? definition->resolutionMMPerPixel() : OdGePoint2d();
  return sizeAtScaleOne(image.imageSize(), pixelSize, lmutads::unitHere()).x;
}
// Measures one side in a given unit. For an image of 4 x 3 with a width of 2 at scale 1, the scale
// factor is 2; entering 3 gives a factor of 3 * 2 / 4 = 1.5 and sides of 6 x 4.5.
Row<Raster> imageSize(const wchar_t* name, OdGeVector3d Frame::*side, double (*unit)(const Raster&) = sideItself) {
  return imageRow(
      name, [=](const Raster& image) { return (Frame(image).*side).length() / unit(image); },
      [=](Raster& image, double length) {
        Frame frame(image);
        // Scales both sides to keep the proportions.
        const double factor = length * unit(image) / (frame.*side).length();
        // Refuses zero and negative lengths, and also the NaN that results from dividing zero by a
        // side without length.
        if (!(factor > 0)) return eOutOfRange;
        frame.u = frame.u * factor;
        frame.v = frame.v * factor;
        return frame.applyTo(image);
      });
}
// The display options are flags of the image, so one function serves them all and the flag is
// captured in both lambdas.
Row<Raster> option(const wchar_t* name, Raster::DisplayOption which) {
  return imageRow(
      name, [which](const Raster& image) { return image.isSetDisplayOpt(which); },
      [which](Raster& image, bool on) { return image.setDisplayOpt(which, on); });
}
const Rows<Raster> image{
    imageRow(L"Brightness", &Raster::brightness, &Raster::setBrightness),
    imageRow(L"Contrast", &Raster::contrast, &Raster::setContrast),
    imageRow(L"Fade", &Raster::fade, &Raster::setFade),
    {L"Origin", [](const Raster& i) { return Frame(i).origin; },
     [](Raster& i, const OdGePoint3d& point) {
       // Reads the current sides as well, because the orientation can only be written as a whole.
       Frame frame(i);
       frame.origin = point;
       return frame.applyTo(i);
     }},
    imageRow(
        L"Rotation", [](const Raster& i) { return kvdbWcs2Ucs(Frame(i).u).convert2d().angle(); },
        [](Raster& i, double angle) {
          Frame frame(i);
          // The angle is measured in the user coordinate system, so the image is turned by the
          // difference: from 30 to 90 degrees it turns by 60.
          double turn = angle - kvdbWcs2Ucs(frame.u).convert2d().angle();
          // The normal of the image, about which both sides are turned, so that their lengths and
          // the angle between them stay the same.
          const OdGeVector3d axis = frame.u.crossProduct(frame.v);
          // If the normal points away from the viewer, a positive turn about it looks clockwise,
          // so the 60 degrees of the example become -60.
          if (kvdbWcs2Ucs(axis).z < 0) turn = -turn;  // mirrored
          frame.u = frame.u.rotateBy(turn, axis);
          frame.v = frame.v.rotateBy(turn, axis);
          return frame.applyTo(i);
        }),
    imageSize(L"ImageWidth", &Frame::u),
    imageSize(L"ImageHeight", &Frame::v),
    imageSize(L"ScaleFactor", &Frame::u, widthAtScaleOne),
    {L"ImageName", [](const Raster& i) { return nameOfObject(i.imageDefId()); }},
    {L"ImageFile",
     [](const Raster& i) -> std::optional<OdString> {
       // An image whose definition can't be opened has no file to show.
       const auto definition = open<OdDbRasterImageDef>(i.imageDefId());
       return definition ? std::optional<OdString>(displayedSavedPath(definition->sourceFileName())) : std::nullopt;
     }},
    option(L"ShowImage", Raster::kShow),
    option(L"Clipped", Raster::kClip),
    option(L"Transparency", Raster::kTransparent)};

// ---- Viewports, areas, meshes, unknown objects ----

using View = OdDbViewport;
// The edit condition of the two scale rows: a locked viewport shows its scale but doesn't let it
// be changed.
bool isFree(const View& viewport) { return !viewport.isLocked(); }
OdString scaleNameOf(const View& viewport) {
  // A factor that isn't positive has no name. The empty string then fails to parse, and the
  // division below isn't reached.
  const double factor = viewport.customScale();
  const OdString name = factor > 0 ? nameOfScale(viewport.database(), factor) : OdString();
  double paper = 0, drawing = 0;
  // Checks that the numbers in the name reproduce the actual factor. If the full-size factor is 1,
  // "1:50" gives 0.02 and matches a factor of 0.02; a name with rounded numbers misses the
  // tolerance.
  const bool isEven = std::swscanf(name.c_str(), L"%lf:%lf", &paper, &drawing) == 2 &&
                      std::abs(paper / drawing * fullSizeFactor(*viewport.database()) / factor - 1) <
                          1e-6;  // excludes names such as 1:72.9927
  // Names that aren't two numbers, or whose numbers are rounded, are still used if the factor
  // belongs to a scale in the list.
  if (isEven || !nameOfListedScale(viewport.database(), factor).empty()) return name;
  return translatedCaption(viewport.standardScale() == OdDb::kScaleToFit ? scaledToFit : scaledFreely);
}
OdResult setScaleByName(View& viewport, const OdString& name) {
  // The two captions that scaleNameOf can return aren't names of scales, so they are handled
  // before the list is searched. They are compared in translated form, as they are shown.
  if (name == translatedCaption(scaledToFit)) {
    viewport.showWholeModel();
    return viewport.setStandardScale(OdDb::kScaleToFit);
  }
  if (name == translatedCaption(scaledFreely)) return viewport.setStandardScale(OdDb::kCustomScale);
  const auto scale = chosenScale(*viewport.database(), name);
  double factor = 0;
  // An unknown name or a scale without a usable factor is refused before the viewport changes.
  if (!scale || scale->getScale(factor)) return eKeyNotFound;
  const OdResult result = viewport.setCustomScale(factor);
  // The annotation scale follows the view scale, but only if the latter was accepted, so that a
  // failure doesn't leave the two apart.
  return result ? result : viewport.setAnnotationScale(scale.get());
}
// Width and height are changed through reframe, which receives the centre and the other dimension
// unchanged. Clipped has no setter and is read-only.
const Rows<View> viewport{
    {L"Center", &View::centerPoint, &View::setCenterPoint},
    {L"Width", &View::width, [](View& v, double width) { return v.reframe(v.centerPoint(), width, v.height()); }},
    {L"Height", &View::height, [](View& v, double height) { return v.reframe(v.centerPoint(), v.width(), height); }},
    {L"ViewportOn", &View::isOn, [](View& v, bool on) { return on ? v.setOn() : v.setOff(); }},
    {L"Clipped", &View::isNonRectClipOn},
    {L"DisplayLocked", &View::isLocked, [](View& v, bool on) { return on ? v.setLocked() : v.setUnlocked(); }},
    {L"StandardScale", scaleNameOf, setScaleByName, isFree},
    {L"CustomScale", &View::customScale, &View::setCustomScale, isFree},
    {L"TwistAngle", &View::twistAngle, &View::setTwistAngle},
    {L"UcsName", [](const View& v) { return nameOfObject(v.ucsName()); }},
    {L"UcsIconOn", &View::isUcsIconVisible,
     [](View& v, bool on) { return on ? v.setUcsIconVisible() : v.setUcsIconInvisible(); }},
    {L"UcsIconAtOrigin", &View::isUcsIconAtOrigin,
     [](View& v, bool on) { return on ? v.setUcsIconAtOrigin() : v.setUcsIconAtCorner(); }},
    {L"VisualStyle",
     [](const View& v) {
       // Styles are compared by ID. A style that isn't in the list of shown styles falls through
       // to the name of 2D wireframe.
       for (const ShownVisualStyle& style : shownVisualStyles(*v.database()))
         if (style.id == v.visualStyle()) return style.shownName;
       return getVisualStyleDisplayName(OdGiVisualStyle::k2DWireframe, {});
     },
     [](View& v, const OdString& name) {
       // Accepts the displayed name as well as the internal one, without regard to case, so a
       // value from either source finds its style.
       for (const ShownVisualStyle& style : shownVisualStyles(*v.database()))
         if (equalNoCase(style.shownName, name) || equalNoCase(style.name, name)) return v.setVisualStyle(style.id);
       return eKeyNotFound;
     }},
    {L"ShadePlot", &View::shadePlot,
     [](View& v, OdDb::ShadePlotType type) { return v.setShadePlot(type, v.shadePlotId()); }}};

// Takes the measuring function as a parameter so that perimeter and area treat failure alike: no
// value instead of a misleading 0.
std::optional<double> measured(const OdDbRegion& region, OdResult (OdDbRegion::*measure)(double&) const) {
  double value = 0;
  return (region.*measure)(value) == eOk ? std::optional(value) : std::nullopt;
}
const Rows<OdDbRegion> region{
    {L"Perimeter", [](const OdDbRegion& r) { return measured(r, &OdDbRegion::getPerimeter); }},
    {L"Area", [](const OdDbRegion& r) { return measured(r, &OdDbRegion::getArea); }}};

// Computes the whole set of mass properties, of which the rows below use one value each. Each row
// calls it again, so reading both area and volume computes them twice.
std::optional<BodyMeasures> measuresOf(const OdDb3dSolid& solid) {
  BodyMeasures measures;
  return solid.getMassProp(measures) == eOk ? std::optional(measures) : std::nullopt;
}
const Rows<OdDb3dSolid> solid{{L"SurfaceArea",
                               [](const OdDb3dSolid& s) {
                                 const auto measures = measuresOf(s);
                                 return measures ? std::optional(measures->area) : std::nullopt;
                               }},
                              {L"Volume",
                               [](const OdDb3dSolid& s) {
                                 const auto measures = measuresOf(s);
                                 return measures ? std::optional(measures->volume) : std::nullopt;
                               }},
                              // Preserved for other programs; solids have no history here.
                              {L"RecordHistory", &OdDb3dSolid::recordHistory},
                              {L"ShowHistory", &OdDb3dSolid::showHistory}};

// A proxy stands for an object whose class isn't available here. The rows show the class and
// application recorded in its content and are read-only.
const Rows<OdDbProxyEntity> proxy{
    {L"OriginalClass", [](const OdDbProxyEntity& p) { return OdString(p.proxyContent().className); }},
    {L"Application", [](const OdDbProxyEntity& p) { return OdString(p.proxyContent().application); }}};

}  // namespace
