/*
 * Keeps a formatted paragraph text with its width, heights, style, columns and background, and
 * turns it into positioned runs of letters for drawing, measuring, exploding and saving. format()
 * gathers the settings, layout() lays out the contents in the text's own coordinates (origin at
 * the top left corner, lines going towards negative y), and placementOf() maps the result into the
 * world. The layout is cached in layout_, so code that changes a field it depends on must reset
 * the cache, which the setters do through change(). In a file, the text's own groups come first
 * and the columns follow as an embedded object, and reading relies on that order.
 */
#include "entities/mtext.h"

#include <atomic>

#include "core/memory_budget.h"
#include "core/path.h"
#include "core/units.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/named_tables.h"
#include "database/styles/text_style.h"
#include "entities/facts.h"
#include "entities/font_styles.h"
#include "entities/line.h"
#include "entities/mirrored_text.h"
#include "entities/plane_image.h"
#include "entities/polyline.h"
#include "entities/text.h"
#include "geometry/plane.h"
#include "graphics/draw.h"
#include "graphics/text_heights.h"
#include "graphics/text_layout.h"
#include "graphics/text_shape.h"
#include "graphics/view.h"

ODRX_DEFINE(OdDbMText, OdDbEntity, L"MTEXT")

template <class T>
OdResult OdDbMText::change(T& field, std::type_identity_t<T> value) {
  // The value type is taken from the field alone, so arguments convert to it. The value is a copy
  // that can be moved into the field.
  assertWriteEnabled();
  field = std::move(value);
  // Dropped even for fields that don't affect the layout, such as the location. The next caller
  // that needs it lays the text out again.
  layout_.reset();
  return eOk;
}

OdResult OdDbMText::setContents(const OdString& contents) {
  // Setting identical contents leaves the field in place.
  if (contents != contents_ && extensionDictionary()) removeField();  // a field would overwrite the new text
  return change(contents_, contents);
}
OdResult OdDbMText::setLocation(const OdGePoint3d& point) { return change(location_, point); }
OdResult OdDbMText::setAttachment(AttachmentPoint attachment) {
  // The values run row by row from 1 to 9. format() and placementOf() calculate column and row
  // from them, so another number would place the text beside its location.
  bool exists = attachment >= kTopLeft && attachment <= kBottomRight;
  return exists ? change(attachment_, attachment) : eInvalidInput;
}
// 0 is a valid width. NaN fails the comparison and is refused, too.
OdResult OdDbMText::setWidth(double width) { return width >= 0 ? change(width_, width) : eInvalidInput; }
OdResult OdDbMText::setHeight(double height) { return height >= 0 ? change(definedHeight_, height) : eInvalidInput; }
OdResult OdDbMText::setTextHeight(double height) {
  if (height <= 0) return eInvalidInput;
  // Heights given inside the contents grow with the text: going from 2.5 to 5 gives the factor 2.
  // If there was no height before, nothing can be compared, so the factor is 1 and the contents
  // stay.
  const double factor = textHeight_ > 0 ? height / textHeight_ : 1;
  // The tolerance avoids rewriting the contents because of mere rounding. Going through change()
  // instead of setContents() keeps a field attached to the text.
  if (std::abs(factor - 1) > 1e-12) change(contents_, withHeightsScaled(contents_, factor));
  return change(textHeight_, height);
}
OdResult OdDbMText::setTextStyle(OdDbObjectId id) { return change(style_, id); }
OdResult OdDbMText::setFlowDirection(FlowDirection flow) { return change(flow_, flow); }
OdResult OdDbMText::setLineSpacingStyle(LineSpacingStyle style) { return change(spacingStyle_, style); }
OdResult OdDbMText::setLineSpacingFactor(double factor) {
  // The same range as in readFields(), which clamps instead of refusing.
  return factor >= 0.25 && factor <= 4 ? change(spacingFactor_, factor) : eInvalidInput;
}
OdResult OdDbMText::setColumnType(int type) {
  return type >= kNoColumns && type <= kDynamicColumns ? change(columnType_, type) : eInvalidInput;
}
OdResult OdDbMText::setColumns(const Columns& columns) {
  return columns.count >= 0 && columns.width >= 0 ? change(columns_, columns) : eInvalidInput;
}
OdResult OdDbMText::setShowBorders(bool on) { return change(frame_, on); }
OdDbMText::Columns OdDbMText::storedColumns() const {
  Columns columns = columns_;
  // format() ignores the column width when there is a single column and uses the width of the
  // text, so that is the value to store.
  if (columns.count == 1) columns.width = width_;
  return columns;
}

std::vector<OdString> OdDbMText::columnContents() const {
  // Needs layout() rather than size(), because a cached size has no column starts. The returned
  // pointer keeps the layout alive until the end of this statement, even if it isn't cached.
  return partsOfText(textHeight_, contents_, layout()->columnBegins);
}
OdResult OdDbMText::setColumnAutoHeight(bool on) { return change(columnAutoHeight_, on); }
OdResult OdDbMText::setBackgroundFill(bool on) { return change(backgroundFill_, on); }
OdResult OdDbMText::setUseBackgroundColor(bool on) { return change(useBackgroundColor_, on); }
OdResult OdDbMText::setBackgroundFillColor(const OdCmColor& color) { return change(backgroundColor_, color); }
OdResult OdDbMText::setBackgroundScaleFactor(double factor) {
  return factor >= 1 && factor <= 5 ? change(backgroundScale_, factor) : eInvalidInput;
}

// Rotates the direction into the new plane.
OdResult OdDbMText::setNormal(const OdGeVector3d& normal) {
  if (normal.isZeroLength()) return eInvalidInput;
  // Must be read before the normal changes, since the angle is measured in the plane of the old
  // one. The layout stays valid, as it doesn't depend on the plane.
  double angle = rotation();
  assertWriteEnabled();
  unitNormal(normal, normal_);
  direction_ = ecsDirection(angle, normal_);
  return eOk;
}
OdResult OdDbMText::setDirection(const OdGeVector3d& direction) {
  OdGeVector3d flat = direction;  // don't recalculate a valid direction: repeated saving would change its last digits
  // Removes the part along the normal: with the normal (0, 0, 1), the direction (1, 0, 1) becomes
  // (1, 0, 0). A direction parallel to the normal leaves nothing and is refused below.
  if (!flat.isPerpendicularTo(normal_)) flat -= normal_ * flat.dotProduct(normal_);
  return flat.isZeroLength() || !unitNormal(flat, flat) ? eInvalidInput : change(direction_, flat);
}
double OdDbMText::rotation() const { return reduceAngle(ecsAngle(direction_, normal_)); }
OdResult OdDbMText::setRotation(double angle) { return change(direction_, ecsDirection(angle, normal_)); }

OdResult OdDbMText::getColumnType(int& type) const {
  // A single column counts as no columns, as in format(). A count of 0 still means columns; how
  // many there are then follows from the text.
  type = columns_.count == 1 ? kNoColumns : columnType_;
  return eOk;
}
OdResult OdDbMText::getColumnAutoHeight(bool& on) const {
  on = columnAutoHeight_;
  return eOk;
}
OdResult OdDbMText::getBackgroundFillColor(OdCmColor& color) const {
  color = backgroundColor_;
  return eOk;
}
OdResult OdDbMText::getBackgroundScaleFactor(double& factor) const {
  factor = backgroundScale_;
  return eOk;
}

OdString OdDbMText::text() const { return plainText(contents_); }

TextFormat OdDbMText::format() const {
  // The third value is the horizontal alignment: 0 left, 1 centred, 2 right. Attachment 5, for
  // example, gives (5 - 1) % 3 = 1.
  TextFormat format{textStyleOf(style_), width_, (attachment_ - 1) % 3, spacingFactor_, spacingStyle_ == kExactly};
  format.style.textSize = textHeight_;
  // The mirroring flags of the text style don't apply here; its vertical flag does, unless the
  // flow direction overrides it.
  format.style.isBackward = format.style.isUpsideDown = false;
  if (flow_ != kByStyle) format.style.isVertical = flow_ == kTtoB;
  // surrounds() uses the same condition to decide whether to draw one box or one per column, so
  // the two must stay in step. With columns, lines wrap at the column width instead of the text
  // width.
  if (columnType_ != kNoColumns && columns_.width > 0 && columns_.count != 1) {
    format.width = columns_.width;
    format.columns = {columns_.width,   columns_.gutter, definedHeight_,
                      columns_.heights, columns_.count,  columns_.reversed};
  }
  return format;
}

// Estimates the memory of a layout. The result is added to the total when a layout is made and
// subtracted when it is deleted, so it must be the same both times; layouts are therefore constant
// once made.
static size_t memoryOf(const TextLayout& layout) {
  size_t size = sizeof layout + layout.bars.capacity() * sizeof(TextLayout::Bar);
  const OdGiTextStyle* last = nullptr;
  for (const TextLayout::Run& run : layout.runs) {
    size += sizeof run + run.text.capacity() * sizeof(wchar_t);
    // Neighbouring runs can share one style object, which is then counted once.
    if (run.style.get() != last) {
      last = run.style.get();
      size += sizeof *last;
    }
  }
  return size;
}

// The layout is cached while all cached layouts together use less than a sixteenth of the memory: short lines take
// fifty times as much memory as their text, and a file of a few kB may contain millions. Otherwise only the size is
// cached.
std::shared_ptr<const TextLayout> OdDbMText::layout() const {
  // Shared by all texts, and atomic so that layouts can be made and released on several threads
  // without losing count.
  static std::atomic<size_t> taken = 0;
  static const size_t most = size_t(systemMemory("MemTotal") / 16);
  const int styles = OdDbTextStyleTableRecord::revision();
  // Any change of a text style raises the revision and makes the cached layout stale. A layout
  // without runs is either a mere size or that of a text with nothing to show, so it can't be
  // returned as a full layout and is made again.
  if (std::exchange(layoutStyles_, styles) == styles && layout_ && !layout_->runs.empty()) return layout_;
  // Runs when the last holder lets go, so a layout that is no longer cached still counts while a
  // caller uses it.
  const auto release = [](const TextLayout* layout) {
    taken -= memoryOf(*layout);
    delete layout;
  };
  std::shared_ptr<const TextLayout> made(new TextLayout(layOutText(format(), contents_)), release);
  // Releases the previous layout first, so that its memory isn't counted together with that of the
  // new one, unless somebody still holds it.
  layout_ = made;
  if ((taken += memoryOf(*made)) <= most) return made;
  // Over the limit, the cache keeps this small object instead, which isn't counted. The full
  // layout lives as long as the caller holds it, so callers must keep the returned pointer while
  // they use references into it.
  const auto size = std::make_shared<TextLayout>();
  size->width = made->width;
  size->height = made->height;
  layout_ = size;
  return made;
}

const TextLayout& OdDbMText::size() const {
  // A cached size is enough here, so measuring a text again doesn't repeat the layout when memory
  // is short. Only width and height of the result may be used, and the reference is valid until
  // the cache is replaced.
  if (layoutStyles_ != OdDbTextStyleTableRecord::revision() || !layout_) layout();
  return *layout_;
}

void OdDbMText::regenerate() {
  layout_.reset();
  OdDbEntity::regenerate();
}

void OdDbMText::resizeAnnotation(double factor) {
  // Also scales the heights inside the contents.
  setTextHeight(textHeight_ * factor);
  setWidth(width_ * factor);
  setHeight(definedHeight_ * factor);
  // Changed in a copy and then stored as a whole, so that setColumns() can check the values and
  // reset the layout.
  Columns columns = columns_;
  columns.width *= factor;
  columns.gutter *= factor;
  for (double& height : columns.heights) height *= factor;
  if (columnType_) setColumns(columns);
}

double OdDbMText::actualWidth() const { return size().width; }
double OdDbMText::actualHeight() const { return size().height; }

OdGeMatrix3d OdDbMText::placementOf(const TextLayout& layout) const {
  OdGeVector3d y = normal_.crossProduct(direction_);
  // Fractions of the size to the left of and above the location. Attachment 6 gives column 2 / 2.0
  // = 1 and row 1 / 2.0 = 0.5, so the text ends at the location and is centred vertically. The row
  // needs the integer division by 3 before the division by 2.0.
  double column = (attachment_ - 1) % 3 / 2.0, row = (attachment_ - 1) / 3 / 2.0;
  // The y axis points up while the layout extends downwards from its corner, hence minus for the
  // width and plus for the height.
  OdGePoint3d corner = location_ - direction_ * (layout.width * column) + y * (layout.height * row);
  return OdGeMatrix3d::coordSystem(corner, direction_, y, normal_);
}
OdGeMatrix3d OdDbMText::placement() const { return placementOf(size()); }

TextLayout OdDbMText::layoutWhileEdited(const OdString& contents, OdGeMatrix3d& toWorld) const {
  // Works on a copy of the format and leaves contents and cache alone. The matrix comes from this
  // layout, not from the stored text, because the size changes while typing and moves the corner
  // of centred or right-aligned text.
  TextFormat edited = format();
  edited.tellsPlaces = true;
  TextLayout layout = layOutText(edited, contents);
  toWorld = placementOf(layout);
  return layout;
}

void OdDbMText::getBoundingPoints(OdGePoint3dArray& corners) const {
  OdGeMatrix3d placed = placement();
  double width = size().width, height = size().height;
  // The order is top left, top right, bottom left, bottom right. subTransformBy() takes the first
  // and the last as a diagonal.
  for (OdGePoint2d p :
       {OdGePoint2d(0, 0), OdGePoint2d(width, 0), OdGePoint2d(0, -height), OdGePoint2d(width, -height)}) {
    corners.append(placed * OdGePoint3d(p));
  }
}

void OdDbMText::setDatabaseDefaults(OdDbDatabase* database, bool doSubents) {
  OdDbEntity::setDatabaseDefaults(database, doSubents);
  // Looks for a database in this order: the given one, the text's own, the working one. Values
  // that are already set are kept.
  const OdDbDatabase* drawing = database ? database : this->database();
  if (!drawing) drawing = workingDatabase();
  if (!drawing) return;
  if (style_.isNull()) style_ = drawing->textstyle();
  if (textHeight_ <= 0) textHeight_ = drawing->textsize();
  layout_.reset();
}

OdResult OdDbMText::subTransformBy(const OdGeMatrix3d& matrix) {
  OdGeVector3d y = normal_.crossProduct(direction_), newX = matrix * direction_, newY = matrix * y;
  OdGeVector3d newNormal = newX.crossProduct(newY);
  // Refuses matrices that flatten the text to a line or a point. The limit is relative to the
  // lengths, so very small scales pass. Unequal scales are accepted, since widths and heights have
  // separate factors below.
  if (newNormal.length() <= 1e-9 * newX.length() * newY.length()) return eCannotScaleNonUniformly;
  // Ignore rounding errors of rotations and mirrorings.
  const auto exact = [](double factor) { return std::abs(factor - 1) > 1e-12 ? factor : 1; };
  // The height factor is measured at right angles to the new direction. If a shear keeps x at (1,
  // 0) and turns y into (1, 2), it is 2, not the length 2.24 of the new y.
  const double across = exact(newX.length()), up = exact(newNormal.length() / newX.length());
  // True for mirrorings. Mirroring x, for example, gives the cross product (0, 0, -1), while the
  // transformed normal is still (0, 0, 1).
  if (newNormal.dotProduct(matrix * normal_) < 0) {
    OdGePoint3dArray box;
    // Must happen before location, direction and normal change, as the box is calculated from
    // them. Its middle is the centre handed to the mirroring.
    getBoundingPoints(box);
    MirroredText mirrored(*this, matrix, lerp(box[0], box[3], 0.5), direction_, normal_);
    location_ = mirrored.moved(location_);
    direction_ = mirrored.direction;
    normal_ = mirrored.normal;
  } else {
    location_.transformBy(matrix);
    // Normalised, so valid for very small scales, too.
    direction_ = newX.normal();
    // Uses the direction set just before. The cross product stays perpendicular to it even if the
    // new y is slanted.
    normal_ = direction_.crossProduct(newY.normal()).normal();
  }
  width_ *= across;
  definedHeight_ *= up;
  textHeight_ *= up;
  if (up != 1) contents_ = withHeightsScaled(contents_, up);
  columns_.width *= across;
  columns_.gutter *= across;
  for (double& height : columns_.heights) height *= up;
  // Moving and rotating keep the layout, because it is in the text's own coordinates.
  if (across != 1 || up != 1) layout_.reset();
  return eOk;
}

OdResult OdDbMText::getGeomExtents(OdGeExtents3d& extents) const {
  if (contents_.empty()) return eInvalidInput;
  OdGePoint3dArray corners;
  getBoundingPoints(corners);
  for (const OdGePoint3d& corner : corners) extents.addPoint(corner);
  // Background and frame reach beyond the letters by their margin and so enlarge the extents.
  for (const OdGePoint3dArray& box : surrounds())
    for (const OdGePoint3d& corner : box) extents.addPoint(corner);
  return eOk;
}

OdResult OdDbMText::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane.set(location_, normal_);
  planarity = OdDb::kPlanar;
  return eOk;
}
OdResult OdDbMText::getGripPoints(OdGePoint3dArray& points) const {
  points.append(location_);
  return eOk;
}
OdResult OdDbMText::getStretchPoints(OdGePoint3dArray& points) const {
  points.append(location_);
  return eOk;
}
OdResult OdDbMText::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d&, const OdGePoint3d&,
                                   const OdGeMatrix3d&, OdGePoint3dArray& points) const {
  // Other snap modes succeed without adding a point.
  if (mode == OdDb::kSnapInsertion || mode == OdDb::kSnapNode) points.append(location_);
  return eOk;
}

// Static columns always have their full height, even if the text is shorter.
std::vector<OdGePoint3dArray> OdDbMText::surrounds() const {
  std::vector<OdGePoint3dArray> boxes;
  if (!backgroundFill_ && !frame_) return boxes;
  // Holds the layout for the whole method; without it the reference below would dangle whenever
  // the layout isn't cached.
  const auto kept = layout();
  const TextLayout& text = *kept;
  if (text.width <= 0) return boxes;
  const OdGeMatrix3d placed = placementOf(text);
  // With a background scale of 1.5 and a text height of 2, the box is 1 wider on each side.
  const double margin = (backgroundScale_ - 1) * textHeight_;
  const auto add = [&](double left, double width, double height) {
    // Heights are positive downwards. For left 0, width 10, height 4 and margin 1, the box runs
    // from x = -1 to 11 and from y = 1 to -5.
    const double right = left + width + margin, low = -height - margin;
    OdGePoint3dArray box{{left - margin, margin, 0}, {right, margin, 0}, {right, low, 0}, {left - margin, low, 0}};
    for (OdGePoint3d& p : box) p.transformBy(placed);
    boxes.push_back(std::move(box));
  };
  const bool hasColumns = columnType_ != kNoColumns && columns_.width > 0 && columns_.count != 1;
  if (!hasColumns) {
    add(0, text.width, text.height);
    return boxes;
  }
  const double step = columns_.width + columns_.gutter;
  // The text may fill more columns than were asked for, and with a count of 0 the number comes
  // from the text alone.
  const size_t count = std::max(size_t(columns_.count), text.columnBegins.size() + 1);
  std::vector<double> heights = columns_.heights;
  // Columns without a height of their own get the defined height; surplus heights are cut off.
  heights.resize(count, definedHeight_);
  // The heights are stored in reading order, but the boxes are made from left to right.
  if (columns_.reversed) std::ranges::reverse(heights);
  for (const TextLayout::Run& run : text.runs) {
    // With a width of 10 and a gutter of 2, a run at x = 25 is in column floor(25 / 12) = 2. The
    // range is checked as a floating-point number, before the conversion to an index.
    const double place = std::floor(run.position.x / step);
    if (place < 0 || place >= double(count)) continue;
    // Lets a box grow when its text reaches below the height that was set.
    heights[size_t(place)] = std::max(heights[size_t(place)], -run.position.y);
  }
  for (size_t i = 0; i < count; ++i) add(step * double(i), columns_.width, heights[i]);
  return boxes;
}

bool OdDbMText::subWorldDraw(OdGiWorldDraw* draw) const {
  const auto text = layout();
  OdGeMatrix3d placed = placementOf(*text);
  OdGiGeometry& geometry = draw->geometry();
  OdGiSubEntityTraits& traits = draw->subEntityTraits();
  // Taken before anything is drawn. Background, runs and bars change the colour, so it must be set
  // again for the frame and at the end.
  const OdCmEntityColor own = traits.trueColor();
  // The backgrounds must be drawn before the text, or they would cover it. Each box is a copy,
  // because it is closed for the frame.
  for (OdGePoint3dArray box : surrounds()) {
    if (backgroundFill_) {
      OdGiArea mask;
      mask.inBackgroundColor = useBackgroundColor_;
      mask.loops.push_back(box);
      traits.setTrueColor(backgroundColor_);
      geometry.area(mask);
      traits.setTrueColor(own);
    }
    // The frame is an open polyline, so it needs its first point again at the end. The point is
    // copied first, since growing the array could invalidate a reference into it.
    box.push_back(OdGePoint3d(box[0]));
    if (frame_) geometry.polyline(box);
  }
  const ViewPrism* region = draw->region();
  // The region is compared in world coordinates, so the transformation of an enclosing block must
  // be included. The drawing calls below get the text's own placement without it.
  const OdGeMatrix3d toWorld = geometry.getModelToWorldTransform() * placed;
  const auto isInSight = [&](const TextLayout::Run& run) {
    // The room of a run is relative to the position of the run.
    const OdGePoint2d a = run.position + run.room.minPoint.asVector(), b = run.position + run.room.maxPoint.asVector();
    OdGePoint3d corners[] = {{a.x, a.y, 0}, {b.x, a.y, 0}, {b.x, b.y, 0}, {a.x, b.y, 0}};
    for (OdGePoint3d& corner : corners) corner.transformBy(toWorld);
    return !region->pieceInSight(corners).empty();
  };
  for (const TextLayout::Run& run : text->runs) {
    // Without a region everything is drawn. With one, runs out of sight are skipped, which saves
    // most of the work for long texts seen in part; bars are drawn without this test.
    if (region && !isInSight(run)) continue;
    traits.setTrueColor(run.color.value_or(own));
    geometry.text(placed * OdGePoint3d(run.position), normal_, direction_, run.text, false, *run.style);
  }
  for (const TextLayout::Bar& bar : text->bars) {
    traits.setTrueColor(bar.color.value_or(own));
    OdGePoint3d ends[] = {placed * OdGePoint3d(bar.from), placed * OdGePoint3d(bar.to)};
    geometry.polyline(ends);
  }
  traits.setTrueColor(own);
  return true;
}

void OdDbMText::explodeFragments(const std::function<bool(const OdDbMTextFragment&)>& callback) const {
  const auto text = layout();
  OdGeMatrix3d placed = placementOf(*text);
  // Gives one fragment per run, in the order of the layout. subExplode() counts along with these
  // calls, so no run may be skipped here. The callback stops the loop by returning false.
  for (const TextLayout::Run& run : text->runs) {
    const OdGiTextStyle& style = *run.style;
    OdDbMTextFragment fragment;
    fragment.text = run.text;
    fragment.location = placed * OdGePoint3d(run.position);
    fragment.normal = normal_;
    fragment.direction = direction_;
    fragment.height = style.textSize;
    fragment.widthFactor = style.xScale;
    fragment.obliqueAngle = style.obliquingAngle;
    fragment.color = run.color.value_or(color().entityColor());
    fragment.fontFile = style.fileName;
    fragment.typeface = style.typeface;
    fragment.bold = style.bold;
    fragment.italic = style.italic;
    fragment.underlined = style.isUnderlined;
    fragment.overlined = style.isOverlined;
    fragment.strikethrough = style.isStrikethrough;
    fragment.endsLine = run.endsLine;
    fragment.endsParagraph = run.endsParagraph;
    if (!callback(fragment)) return;
  }
}

// Position of one letter of vertical text when it becomes a horizontal text of its own.
static OdGePoint2d placeOfLetter(const OdGiTextStyle& style, const OdString& text, size_t letter) {
  OdGiTextStyle level = style;
  level.isVertical = false;
  const std::wstring_view one(&text[letter], 1);
  // Vertical and horizontal writing place a letter differently around its starting point, so the
  // lower left corners of both boxes are compared. If they are (-0.5, -1) and (0.1, 0), a letter
  // that starts at (0, -3) moves to (-0.6, -4). Letters without a visible box, such as spaces,
  // stay at the start.
  const OdGeExtents2d down = measureText(style, one, true).box, across = measureText(level, one, true).box;
  const OdGePoint2d start = measureText(style, text.substr(0, letter), true).end;
  return down.isValid() && across.isValid() ? start + (down.minPoint - across.minPoint) : start;
}

OdResult OdDbMText::subExplode(OdDbEntityArray& pieces) const {
  // Longer texts are shown only in part, so exploding them would lose the rest.
  if (contents_.empty() || contents_.size() > mostLettersShown) return eInvalidInput;
  // Otherwise the single-line texts are vertical through their style.
  const bool isOwnFlow = !textStyleOf(style_).isVertical;
  const auto text = layout();
  const OdGeMatrix3d toWorld = placementOf(*text);
  // Index of the run that belongs to the next fragment; both lists have the same order.
  size_t next = 0;
  // Tolerance symbols (font "gdt") become polylines, because the style's own font has other characters in their place.
  const auto drawSigns = [&](const TextLayout::Run& run) {
    // Returning false leaves the run to be exploded as normal text.
    if (!equalNoCase(withoutExtension(run.style->fileName), L"gdt") || !run.style->typeface.empty()) return false;
    for (const OdGePoint2dArray& stroke : shapeText(*run.style, run.text, true).strokes) {
      auto line = std::make_unique<OdDbPolyline>();
      for (const OdGePoint2d& point : stroke) line->addVertexAt(line->numVerts(), run.position + point.asVector());
      // Must come before the colour of the run, which would otherwise be overwritten by that of
      // the whole text.
      line->setPropertiesFrom(this);
      if (run.color) line->setColor(OdCmColor(*run.color));
      line->transformBy(toWorld);
      pieces.append(std::move(line));
    }
    return true;
  };
  const auto each = [&](const std::function<bool(const OdDbMTextFragment&)>& add) {
    explodeFragments([&](const OdDbMTextFragment& fragment) {
      const TextLayout::Run& run = text->runs[next++];
      if (drawSigns(run)) return true;
      const bool runsDown =
          // Not all fonts support vertical text.
          run.style->isVertical && measureText(*run.style, run.text, true).end.y < 0;
      // If the style itself is vertical, a single-line text of that style runs down by itself.
      // Otherwise the run must be split into letters, each placed on its own.
      if (!runsDown || !isOwnFlow) return add(fragment);
      OdDbMTextFragment letter = fragment;
      for (size_t i = 0; i < fragment.text.size(); ++i) {
        letter.text = fragment.text.substr(i, 1);
        const OdGeVector2d offset = placeOfLetter(*run.style, fragment.text, i).asVector();
        letter.location = toWorld * OdGePoint3d(run.position + offset);
        if (letter.text != L" ") add(letter);
      }
      return true;
    });
  };
  each([&](const OdDbMTextFragment& fragment) {
    if (fragment.text.empty()) return true;
    OdString letters = fragment.text;
    // The control codes switch the lines on for the text that follows. A fragment with all three
    // begins with %%u%%o%%k.
    if (fragment.strikethrough) letters = L"%%k" + letters;
    if (fragment.overlined) letters = L"%%o" + letters;
    if (fragment.underlined) letters = L"%%u" + letters;
    auto piece =
        std::make_unique<OdDbText>(fragment.location, letters, styleOfFragment(*this, fragment), fragment.height);
    piece->setPropertiesFrom(this);
    piece->setColor(OdCmColor(fragment.color));
    // The rotation is an angle in the plane of the normal, so the normal is set first.
    piece->setNormal(normal_);
    piece->setRotation(rotation());
    piece->setPosition(fragment.location);
    piece->setWidthFactor(fragment.widthFactor);
    piece->setOblique(fragment.obliqueAngle);
    pieces.append(std::move(piece));
    return true;
  });
  // Bars belong to no run, so they become separate lines after the texts.
  for (const TextLayout::Bar& bar : text->bars) {
    auto line = std::make_unique<OdDbLine>(toWorld * OdGePoint3d(bar.from), toWorld * OdGePoint3d(bar.to));
    line->setPropertiesFrom(this);
    if (bar.color) line->setColor(OdCmColor(*bar.color));
    pieces.append(std::move(line));
  }
  return eOk;
}

void OdDbMText::describe(Facts& facts) const {
  facts.append({L"location", pointText(location_)});
  facts.append({L"width", kvdbRToS(width_)});
  facts.append({L"text height", kvdbRToS(textHeight_)});
  facts.append({L"rotation", kvdbAngToS(rotation())});
  facts.append({L"style", textStyleOf(style_).styleName});
  facts.append({L"contents", contents_});
}

// The actual size is only written for other programs. Copying, our own files and reference searches don't need it, and
// measuring is slow.
void OdDbMText::writeRoom(OdDbDxfFiler& filer) const {
  const OdDb::FilerType type = filer.filerType();
  if (type == OdDb::kFileFiler || type == OdDb::kCopyFiler || type == OdDb::kIdFiler) return;
  filer.wrDouble(42, actualWidth());
  filer.wrDouble(43, actualHeight());
}

void OdDbMText::writeFields(OdDbDxfFiler& filer) const {
  filer.wrPoint3d(10, location_);
  filer.wrDouble(40, textHeight_);
  filer.wrDouble(41, width_);
  filer.wrDouble(46, definedHeight_, 0);
  filer.wrInt16(71, attachment_);
  filer.wrInt16(72, flow_);
  constexpr size_t longest = 250;
  std::wstring_view rest = contents_;
  // A text of 600 characters gives two parts of 250 in group 3 and the last 100 in group 1. A text
  // of exactly 250 goes into group 1 alone, and an empty one still writes that group.
  for (; rest.size() > longest; rest.remove_prefix(longest)) filer.wrString(3, rest.substr(0, longest));
  filer.wrString(1, rest);
  if (style_) filer.wrName(7, style_);
  filer.wrVector3d(210, normal_, OdGeVector3d::kZAxis);
  filer.wrVector3d(11, direction_);
  writeRoom(filer);
  filer.wrInt16(73, spacingStyle_);
  filer.wrDouble(44, spacingFactor_);
  // Without fill and frame, the background's colour and scale aren't written, so they are lost on
  // saving.
  if (!backgroundFill_ && !frame_) return;
  // The bits are independent: a filled text with a frame gives 1 + 16 = 17.
  filer.wrInt32(90, (backgroundFill_ ? 1 : 0) | (useBackgroundColor_ ? 2 : 0) | (frame_ ? 16 : 0));
  filer.wrColor(backgroundColor_, 63);
  filer.wrDouble(45, backgroundScale_);
}

// Columns are written as an embedded object inside this one.
void OdDbMText::writeColumns(OdDbDxfFiler& filer) const {
  const Columns columns = storedColumns();
  // Inside the embedded object the group codes have other meanings than in the text: 10 is the
  // direction and 11 the location, the reverse of writeFields(). That is why it has its own
  // reading method.
  filer.wrString(101, L"Embedded Object");
  filer.wrInt16(70, 1);
  filer.wrVector3d(10, direction_);
  filer.wrPoint3d(11, location_);
  // Total width, without a gutter after the last column: 3 columns of 10 with gutters of 2 give 3
  // * 12 - 2 = 34.
  filer.wrDouble(40, columns.count ? columns.count * (columns.width + columns.gutter) - columns.gutter : width_);
  filer.wrDouble(41, definedHeight_);
  writeRoom(filer);
  filer.wrInt16(71, columnType_);
  // Covers at least the heights that follow, even if the count is 0.
  filer.wrInt16(72, std::max(columns.count, int(columns.heights.size())));
  filer.wrDouble(44, columns.width);
  filer.wrDouble(45, columns.gutter);
  filer.wrInt16(73, columnAutoHeight_);
  filer.wrInt16(74, columns.reversed);
  for (double height : columns.heights) filer.wrDouble(46, height);
}

void OdDbMText::readColumns(OdDbDxfFiler& filer) {
  // Groups missing from the file must give defaults, and the heights are appended one by one, so
  // old ones have to go first.
  columns_ = {};
  while (int group = filer.nextItem()) {
    switch (group) {
      case 41:
        definedHeight_ = std::max(filer.rdDouble(), 0.0);
        break;
      case 71:
        columnType_ = std::clamp(filer.rdInt16(), 0, 2);
        break;
      case 72:
        // The limit matters because surrounds() makes a box for each column.
        columns_.count = std::clamp(filer.rdInt16(), 0, 1000);
        break;
      case 44:
        columns_.width = std::max(filer.rdDouble(), 0.0);
        break;
      case 45:
        columns_.gutter = std::max(filer.rdDouble(), 0.0);
        break;
      case 73:
        columnAutoHeight_ = filer.rdBool();
        break;
      case 74:
        columns_.reversed = filer.rdBool();
        break;
      case 46:
        columns_.heights.push_back(std::max(filer.rdDouble(), 0.0));
        break;
      default:  // duplicates data of the text itself
        filer.rdString();
    }
  }
  // Columns can't be laid out without a width, so the type is made to agree with what format()
  // does.
  if (columns_.width <= 0) columnType_ = kNoColumns;
  layout_.reset();
}

void OdDbMText::readFields(OdDbDxfFiler& filer) {
  // Direction and angle may both be in the file, and the later one wins: group 11 discards an
  // earlier angle, and group 50 takes precedence over an earlier direction.
  std::optional<double> angle;
  OdGeVector3d direction;
  contents_.clear();
  // The end of the text is kept apart and appended after the loop, so it follows the parts in
  // group 3 whatever their order in the file.
  OdString last;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 10:
        location_ = filer.rdPoint3d();
        break;
      case 11:
        direction = filer.rdVector3d();
        angle.reset();
        break;
      case 40:
        textHeight_ = std::abs(filer.rdDouble());
        break;
      case 41:
        width_ = std::max(filer.rdDouble(), 0.0);
        break;
      case 42:
      case 43:
        filer.rdDouble();  // the actual size is recalculated
        break;
      case 46:
        definedHeight_ = std::max(filer.rdDouble(), 0.0);
        break;
      case 71:
        // Clamped before the conversion, so damaged files can't produce an attachment that doesn't
        // exist.
        attachment_ = AttachmentPoint(std::clamp(filer.rdInt16(), 1, 9));
        break;
      case 72:
        flow_ = FlowDirection(std::clamp(filer.rdInt16(), int(kLtoR), int(kByStyle)));
        break;
      case 3:
        contents_ += filer.rdStringInParts(1);
        break;
      case 1:
        last = filer.rdString();
        break;
      case 7:
        style_ = filer.rdName(NameOf::kTextStyle);
        break;
      case 210:
        unitNormal(filer.rdVector3d(), normal_);
        break;
      case 50:
        angle = filer.rdAngle();
        break;
      case 73:
        spacingStyle_ = filer.rdInt16() == kExactly ? kExactly : kAtLeast;
        break;
      case 44:
        spacingFactor_ = std::clamp(filer.rdDouble(), 0.25, 4.0);
        break;
      case 75:
        columnType_ = std::clamp(filer.rdInt16(), 0, 2);
        break;
      case 79:
        columnAutoHeight_ = filer.rdBool();
        break;
      case 90:
        backgroundFill_ = filer.rdInt32() & 1;
        useBackgroundColor_ = filer.rdInt32() & 2;
        frame_ = filer.rdInt32() & 16;
        break;
      case 63:
      case 421:
      case 431:
        filer.rdColor(backgroundColor_);
        break;
      case 45:
        backgroundScale_ = std::clamp(filer.rdDouble(), 1.0, 5.0);
        break;
    }
  }
  contents_ += last;
  if (!style_) style_ = standardTextStyle(filer.database());  // may be missing in files
  // Without any direction the text runs along the world X axis, whatever its normal.
  if (!angle && direction.isZeroLength()) direction = OdGeVector3d::kXAxis;
  // Done after the loop, since the normal may come later than the direction. A direction parallel
  // to the normal is refused by setDirection(), and the text then gets the angle 0 in its plane.
  if (angle || setDirection(direction) != eOk) direction_ = ecsDirection(angle.value_or(0), normal_);
  // The fields above were assigned directly, without change().
  layout_.reset();
}

OdResult OdDbMText::dxfOutFields(OdDbDxfFiler& filer) const {
  // A result other than eOk is an error and ends the writing before any data of the text itself.
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbMText");
  writeFields(filer);
  // Older DXF versions have a separate text for each column.
  const bool holdsColumns = filer.filerType() != OdDb::kDxfFileFiler || filer.dwgVersion() >= OdDb::k2018;
  if (columnType_ != kNoColumns && holdsColumns) writeColumns(filer);
  return eOk;
}

OdResult OdDbMText::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbMText")) return eBadDxfSequence;
  readFields(filer);
  // Must follow readFields(), which reads up to the embedded object. Without that object, columns
  // set earlier stay as they are.
  if (filer.atEmbeddedObjectStart()) readColumns(filer);
  return eOk;
}
