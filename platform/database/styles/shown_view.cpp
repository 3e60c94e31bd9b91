/*
 * Turns stored view settings into a view of the renderer, and visual styles into its face
 * settings. shownView() first sets up a parallel view, then moves the camera for perspective, and
 * finally applies clipping and the visual style, or the render mode if no style can be opened.
 * placeEye() uses the same distance formula for the stored direction. takeVisualStyle() adapts the
 * stored render mode when a style is assigned, so that this fallback resembles it.
 */
#include "database/styles/shown_view.h"

#include "core/translation.h"
#include "database/open.h"
#include "database/styles/visual_style.h"

// By similar triangles, distance is to view height as lens length is to film height: a 50 mm lens
// and a height of 54 give 50 / 27 * 54 = 100. The lower limits keep the distance above zero, so
// that camera and target never coincide.
double distanceOfEye(double lensLength, double height) {
  constexpr double filmHeight = 27;  // millimetres; 36 mm wide
  return std::max(lensLength, 0.1) / filmHeight * std::max(height, 1e-9);
}

// Only the length of the direction changes, so repeated calls do no harm. A zero vector has no
// direction to keep and is left as it is.
void placeEye(ViewValues& view) {
  if (!view.perspective || view.direction.isZeroLength()) return;
  view.direction = view.direction.normal() * distanceOfEye(view.lensLength, view.height);
}

static const OdGeTol asRead(1e-6);  // tolerance for directions rounded in files

// Parallel includes the opposite direction, so views from above and from below both count.
bool isAlongAxis(const ViewValues& view) {
  for (const OdGeVector3d& axis : {OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, OdGeVector3d::kZAxis, view.ucsXAxis,
                                   view.ucsYAxis, view.ucsXAxis.crossProduct(view.ucsYAxis)})
    if (view.direction.isParallelTo(axis, asRead)) return true;
  return false;
}

OdString tiltOf(const ViewValues& view) {
  // (1, 1, 0) is level and gets no suffix; (1, 1, 1) gets one, unless it is parallel to an axis of
  // the view's own coordinate system.
  const bool isLevel = view.direction.isPerpendicularTo(OdGeVector3d::kZAxis, asRead);
  return isLevel || isAlongAxis(view) ? OdString() : Text{0, L", angled"};
}

static std::optional<FaceStyle> facesOf(const OdDbVisualStyle& style) {
  using namespace OdGiVisualStyleProperties;
  const auto number = [&](int property) { return style.trait(property).asInt(); };
  enum { kNoFaces, kConstant, kRealTime, kGooch };
  if (style.type() == OdGiVisualStyle::k2DWireframe || number(kFaceLightingModel) == kNoFaces) return {};
  FaceStyle faces;
  // Lighting models other than kConstant and kGooch count as lit; kNoFaces has already returned.
  faces.lighting = number(kFaceLightingModel) == kConstant ? FaceStyle::kPlain
                   : number(kFaceLightingModel) == kGooch  ? FaceStyle::kWarmToCool
                                                           : FaceStyle::kLit;
  // Indexed by the stored colour mode. Modes 0 and 1 both show the objects' own colours, and a
  // mode above 5 is treated as 5.
  constexpr FaceStyle::Colors colors[] = {FaceStyle::kOwn,      FaceStyle::kOwn,    FaceStyle::kBackground,
                                          FaceStyle::kOneColor, FaceStyle::kTinted, FaceStyle::kPale};
  faces.colors = colors[std::clamp(number(kFaceColorMode), 0, int(std::size(colors)) - 1)];
  faces.color = style.trait(kFaceMonoColor).asColor();
  enum { kOpacity = 1 };
  // The opacity counts only while its modifier bit is set, and by its magnitude: both 0.5 and -0.5
  // give an alpha of 127.
  if (number(kFaceModifiers) & kOpacity)
    faces.alpha = uint8_t(std::clamp(std::abs(style.trait(kFaceOpacity).asDouble()), 0.0, 1.0) * 255);

  faces.isSmooth = number(kFaceLightingQuality) != 1;
  enum { kShines = 2 };
  // Stored on a scale to 100, so 30 becomes 0.3.
  if (number(kFaceModifiers) & kShines)
    faces.shine = std::clamp(std::abs(style.trait(kFaceSpecular).asDouble()) / 100, 0.0, 1.0);
  enum { kOnGround = 1, kOnFaces = 2 };
  faces.shadows = number(kDisplayShadowType) & kOnFaces;
  faces.groundShadows = number(kDisplayShadowType) & kOnGround;
  constexpr int materials = 4;
  faces.showsMaterials = number(kDisplayStyles) & materials;

  enum { kNoEdges, kIsolines, kFacetEdges };
  const int edgeModel = number(kEdgeModel);
  faces.hasEdges = edgeModel != kNoEdges;
  faces.hasIsolines = edgeModel == kIsolines;
  enum { kOverhangs = 1, kJitters = 2, kOwnColor = 8, kHaloGaps = 16, kOnTop = 64 };
  const int modifiers = number(kEdgeModifiers);
  // Here too an amount takes effect only with its bit; a stored overhang without the bit is
  // ignored.
  if (modifiers & kOverhangs) faces.overhang = std::clamp(number(kEdgeOverhang), 0, 100);
  if (modifiers & kJitters) faces.jitter = std::clamp(number(kEdgeJitterAmount), 0, 3);
  faces.edgesOnTop = edgeModel == kIsolines && modifiers & kOnTop;
  // Edges keep the colours of their objects, unless the style has a colour other than the default.
  const OdCmEntityColor edges = style.trait(kEdgeColor).asColor();
  // Colour 7 counts as the default only when the faces have the background colour. With other face
  // colours it is used as the edge colour.
  const bool isUsual = edges.isByACI() && edges.colorIndex() == 7 && faces.colors == FaceStyle::kBackground;
  if (modifiers & kOwnColor && !isUsual) faces.edgeColor = edges;
  enum { kSilhouettes = 2, kObscured = 4, kIntersections = 8 };
  const int shown = number(kEdgeStyles);
  // At least 1, so that silhouettes which are switched on don't vanish with a stored width of 0.
  if (shown & kSilhouettes) faces.outline = std::clamp(number(kEdgeSilhouetteWidth), 1, 25);
  faces.outlineColor = style.trait(kEdgeSilhouetteColor).asColor();
  // What follows applies to facet edges only. The outline is set before this return because it is
  // available with each edge model.
  if (edgeModel != kFacetEdges) return faces;

  const auto lines = [&](int colorProperty, int patternProperty) {
    constexpr int byObject = 257;
    const OdCmEntityColor color = style.trait(colorProperty).asColor();
    FaceStyle::Lines lines{{}, number(patternProperty)};
    // Index 257 leaves the colour empty, which stands for the colours of the objects.
    if (!color.isByACI() || color.colorIndex() != byObject) lines.color = color;
    return lines;
  };
  if (shown & kObscured) faces.hiddenEdges = lines(kEdgeObscuredColor, kEdgeObscuredLinePattern);
  if (shown & kIntersections) {
    faces.intersections = lines(kEdgeIntersectionColor, kEdgeIntersectionLinePattern);
    // Colour 7 by default, instead of the colours of both objects.
    if (!faces.intersections->color) faces.intersections->color = OdCmEntityColor::fromIndex(7);
  }
  constexpr double usualCrease = 1;  // default value: shows all edges
  if (const double angle = style.trait(kEdgeCreaseAngle).asDouble(); angle > usualCrease) faces.smoothBend = angle;
  if (modifiers & kHaloGaps) faces.haloGap = std::clamp(number(kEdgeHaloGap), 0, 100);  // percentage of an inch
  return faces;
}

// An id that can't be opened gives the same result as a wireframe style.
std::optional<FaceStyle> facesOf(OdDbObjectId visualStyle) {
  const auto style = open<OdDbVisualStyle>(visualStyle);
  return style ? facesOf(*style) : std::nullopt;
}

OdGsView shownView(const ViewValues& values, int width, int height) {
  OdGsView view;
  view.setSize(width, height);
  // A height of zero or less is replaced by 1.
  view.setView(values.target, values.direction, values.twist, values.center, values.height > 0 ? values.height : 1);
  if (values.perspective) {
    // Needs setView() before it: position, target and field height are read back from the view.
    // The camera then moves along its line of sight, while the target stays.
    const OdGeVector3d towards = (view.position() - view.target()).normal();
    view.lookFrom(view.target() + towards * distanceOfEye(values.lensLength, view.fieldHeight()));
  }
  // Clipping at the eye takes precedence over a stored front distance.
  if (values.frontClipOn && !values.frontClipAtEye) view.frontClip = values.frontClip;
  if (values.backClipOn) view.backClip = values.backClip;

  // The mode is clamped because stored numbers may lie outside the enumeration.
  if (const auto style = open<OdDbVisualStyle>(values.visualStyle))
    view.faces = facesOf(*style);
  else
    view.setMode(OdGsView::RenderMode(std::clamp<int>(values.renderMode, 0, OdGsView::kGouraudShadedWithWireframe)));
  return view;
}

// -1: keep the current mode
static int renderModeOf(int type) {
  switch (type) {
    case OdGiVisualStyle::kFlat:
      return OdGsView::kFlatShaded;
    case OdGiVisualStyle::kFlatWithEdges:
      return OdGsView::kFlatShadedWithWireframe;
    case OdGiVisualStyle::kGouraud:
    case OdGiVisualStyle::kRealistic:
    case OdGiVisualStyle::kShaded:
      return OdGsView::kGouraudShaded;
    case OdGiVisualStyle::kGouraudWithEdges:
    case OdGiVisualStyle::kConceptual:
    case OdGiVisualStyle::kShadesOfGray:
    case OdGiVisualStyle::kXRay:
    case OdGiVisualStyle::kShadedWithEdges:
      return OdGsView::kGouraudShadedWithWireframe;
    case OdGiVisualStyle::k2DWireframe:
      return OdGsView::k2DOptimized;
    case OdGiVisualStyle::k3DWireframe:
    case OdGiVisualStyle::kEdgesOnly:
    case OdGiVisualStyle::kSketchy:
      return OdGsView::kWireframe;
    case OdGiVisualStyle::kHidden:
      return OdGsView::kHiddenLine;
    // For types without a counterpart, takeVisualStyle() leaves the render mode unchanged.
    default:
      return -1;
  }
}

// The id is stored even if the style can't be opened; only the render mode depends on its type.
void takeVisualStyle(ViewValues& view, OdDbObjectId id) {
  view.visualStyle = id;
  const auto style = open<OdDbVisualStyle>(id);
  if (const int mode = style ? renderModeOf(style->type()) : -1; mode >= 0) view.renderMode = mode;
}
