/*
 * Turns a camera into matrices and clips geometry to what a screen window covers. A point goes
 * from world coordinates through viewingMatrix() into view coordinates, through Perspective onto
 * the target plane, and is divided by pixelSize() to give pixels. The view methods change one
 * shared state: position_, target_, up_, the field and the window size. They keep up_ a unit
 * vector perpendicular to the line of sight, on which the matrices rely. ViewPrism copies matrix,
 * perspective and depth limits from a view when it is made, so later camera changes don't reach
 * it.
 */
#include "graphics/view.h"

#include "geometry/screen_axes.h"

// Points are scaled about the eye's foot on the plane, by the ratio of the distances from the eye
// to the plane and to the point. With distance 10 and z 5 the factor is 10 / 5 = 2, and z becomes
// 10. At z == distance the divisor is zero, so callers limit the depth first.
OdGePoint3d Perspective::operator*(const OdGePoint3d& p) const {
  if (distance == 0) return p;
  const double nearer = distance / (distance - p.z);
  return {eye.x + (p.x - eye.x) * nearer, eye.y + (p.y - eye.y) * nearer, p.z * nearer};
}

// Recovers the factor from the projected z alone: with distance 10 and seen.z 10 it is 1 + 10 / 10
// = 2, which gives back z = 5.
OdGePoint3d Perspective::inverse(const OdGePoint3d& seen) const {
  if (distance == 0) return seen;
  const double nearer = 1 + seen.z / distance;
  return {eye.x + (seen.x - eye.x) / nearer, eye.y + (seen.y - eye.y) / nearer, seen.z / nearer};
}

void OdGsView::setView(const OdGePoint3d& position, const OdGePoint3d& target, const OdGeVector3d& up,
                       double fieldWidth, double fieldHeight, bool perspective) {
  position_ = position;
  target_ = target;
  // Without a distance there is no line of sight to normalize, so the camera then looks down the
  // world Z axis from one unit away.
  if ((position_ - target_).isZeroLength()) position_ = target_ + OdGeVector3d::kZAxis;
  OdGeVector3d towards = (position_ - target_).normal();
  // Subtracts the part of `up` that lies along the line of sight. If nothing remains, because the
  // two are parallel, a perpendicular direction is chosen instead.
  up_ = up - towards * up.dotProduct(towards);
  if (up_.isZeroLength()) up_ = towards.crossProduct(towards.perpVector());
  up_.normalize();
  fieldWidth_ = fieldWidth > 0 ? fieldWidth : 1;
  // A missing height follows from the shape of the window, so setSize() should have been called
  // before.
  fieldHeight_ = fieldHeight > 0 ? fieldHeight : fieldWidth_ * height_ / width_;
  perspective_ = perspective;
  eye_ = {};
}

// The target, the direction and the field stay; the distance and the sideways offset are split. An
// eye at (3, 4, 10) in view coordinates gives a distance of 10 and eye_ = (3, 4). An eye in or
// behind the target plane is ignored.
void OdGsView::lookFrom(const OdGePoint3d& eye) {
  const OdGePoint3d seen = viewingMatrix() * eye;
  if (seen.z <= 0) return;
  position_ = target_ + (position_ - target_).normal() * seen.z;
  eye_ = {seen.x, seen.y};
  perspective_ = true;
}

Perspective OdGsView::perspective() const {
  return perspective_ ? Perspective{position_.distanceTo(target_), eye_} : Perspective{};
}

// The two lowest modes leave `faces` empty. For the others emplace() starts from the defaults of
// FaceStyle, so nothing of the previous mode survives.
void OdGsView::setMode(RenderMode mode) {
  faces.reset();
  if (mode < kHiddenLine) return;
  faces.emplace();
  faces->hasEdges = mode == kHiddenLine || mode >= kFlatShadedWithWireframe;
  faces->isSmooth = mode == kGouraudShaded || mode == kGouraudShadedWithWireframe;
  if (mode == kHiddenLine) {
    faces->lighting = FaceStyle::kPlain;
    faces->colors = FaceStyle::kBackground;
  }
}

void OdGsView::setView(const OdGePoint3d& target, const OdGeVector3d& direction, double twist, OdGePoint2d center,
                       double height) {
  const OdGeMatrix3d axes = screenAxes(target, direction, twist);
  // `center` is measured in the axes of the view plane, so it must be converted to the world
  // before it can serve as the target.
  const OdGePoint3d middle = axes * OdGePoint3d(center.x, center.y, 0);
  // The length of `direction` becomes the camera distance, which determines the perspective. The
  // minimum keeps position and target apart when the direction is zero.
  const double distance = std::max(direction.length(), 1e-6);
  setView(middle + axes.column(2) * distance, middle, axes.column(1), height * width_ / height_, height, perspective_);
}

void OdGsView::setSize(int width, int height) {
  // At least one pixel, because pixelSize() and the aspect ratios divide by these.
  width_ = std::max(width, 1);
  height_ = std::max(height, 1);
}

// The larger value makes pixels square and fits the whole field. A field of 100 x 50 in 1000 x
// 1000 pixels gives max(0.1, 0.05) = 0.1, so 100 units are visible vertically, too.
double OdGsView::pixelSize() const { return std::max(fieldWidth_ / width_, fieldHeight_ / height_); }

void OdGsView::zoomExtents(const OdGePoint3d& min, const OdGePoint3d& max, double margin) {
  OdGeMatrix3d eye = viewingMatrix();
  OdGeExtents3d box(min, max);
  // Taken in world coordinates, before the box is transformed to view axes to measure its width
  // and height on the screen.
  OdGePoint3d center = box.center();
  box.transformBy(eye);
  double width = (box.maxPoint.x - box.minPoint.x) * margin, height = (box.maxPoint.y - box.minPoint.y) * margin;
  double scale = std::max(width / width_, height / height_);
  // A box without extent on the screen, such as a single point, gets a field one unit wide. The
  // negated test also catches NaN.
  if (!(scale > 0)) scale = 1.0 / width_;
  // Moving position and target by the same amount keeps direction and distance.
  OdGeVector3d back = position_ - target_;
  target_ = center;
  position_ = center + back;
  fieldWidth_ = scale * width_;
  fieldHeight_ = scale * height_;
}

void OdGsView::zoom(double factor) {
  if (factor > 0) {
    fieldWidth_ /= factor;
    fieldHeight_ /= factor;
  }
}

void OdGsView::zoomWindow(OdGePoint2d corner, OdGePoint2d other) {
  double width = std::abs(other.x - corner.x), height = std::abs(other.y - corner.y);
  // Smaller than a pixel both ways counts as a click, not a window. A window that is thin in one
  // direction is used, with that side taken as one pixel.
  if (width < 1 && height < 1) return;
  OdGePoint2d center = lerp(corner, other, 0.5);
  // Read before zoom() changes it, since the corners were picked at the old scale.
  double size = pixelSize();
  dolly({(center.x - width_ / 2.0) * size, (center.y - height_ / 2.0) * size, 0});
  // The smaller ratio keeps the whole window visible: 100 x 200 pixels in a view of 1000 x 800
  // give min(10, 4) = 4.
  zoom(std::min(width_ / std::max(width, 1.0), height_ / std::max(height, 1.0)));
}

// Shifts camera and target together along the view's own axes. A z component therefore moves the
// target plane as well, and the magnification there stays the same.
void OdGsView::dolly(const OdGeVector3d& eyeVector) {
  OdGeVector3d towards = (position_ - target_).normal(), right = up_.crossProduct(towards);
  OdGeVector3d move = right * eyeVector.x + up_ * eyeVector.y + towards * eyeVector.z;
  position_ += move;
  target_ += move;
}

void OdGsView::roll(double angle) { up_.rotateBy(angle, (target_ - position_).normal()); }

// Turns about up_ first and then about the turned `right`. `back` and up_ share the second
// rotation, so they stay perpendicular; the target and the distance don't change.
void OdGsView::orbit(double xAngle, double yAngle) {
  OdGeVector3d back = position_ - target_, right = up_.crossProduct(back).normal();
  back.rotateBy(-yAngle, up_);
  right.rotateBy(-yAngle, up_);
  back.rotateBy(xAngle, right);
  up_.rotateBy(xAngle, right);
  position_ = target_ + back;
}

// The axes are orthonormal, so this matrix only rotates and moves: lengths in view coordinates are
// still drawing units.
OdGeMatrix3d OdGsView::viewingMatrix() const {
  OdGeVector3d z = (position_ - target_).normal();
  return OdGeMatrix3d::coordSystem(target_, up_.crossProduct(z), up_, z).inverse();
}

OdGeMatrix3d OdGsView::worldToDeviceMatrix() const {
  double scale = 1 / pixelSize();
  // Applied from right to left: to view coordinates, then to pixels, then from the middle of the
  // window to its lower left corner.
  return OdGeMatrix3d::translation({width_ / 2.0, height_ / 2.0, 0}) * OdGeMatrix3d::scaling(scale) * viewingMatrix();
}

// Near plane, as a fraction of the distance to the eye: objects beyond it would become infinitely large.
constexpr double nearestPart = 0.99;

std::optional<OdGePoint3d> OdGsView::project(const OdGePoint3d& point) const {
  const OdGePoint3d inEye = viewingMatrix() * point;
  // Must precede the projection, whose divisor approaches zero at the eye. At the limit of 0.99
  // the magnification is 1 / (1 - 0.99) = 100.
  if (perspective_ && inEye.z > position_.distanceTo(target_) * nearestPart) return std::nullopt;
  const OdGePoint3d seen = perspective() * inEye;
  const double scale = 1 / pixelSize();
  return OdGePoint3d(seen.x * scale + width_ / 2.0, seen.y * scale + height_ / 2.0, seen.z * scale);
}

// In perspective the scale grows towards the eye: at distance 10 and depth 5 it doubles. Points
// level with or behind the eye get the scale of the target plane.
void OdGsView::getNumPixelsInUnitSquare(const OdGePoint3d& at, OdGePoint2d& pixels, bool usePerspective) const {
  double scale = 1 / pixelSize();
  if (perspective_ && usePerspective) {
    double distance = position_.distanceTo(target_), depth = (viewingMatrix() * at).z;
    if (depth < distance) scale *= distance / (distance - depth);
  }
  pixels = {scale, scale};
}

static OdGePoint2dArray rectangle(OdGePoint2d a, OdGePoint2d b) { return {a, {b.x, a.y}, b, {a.x, b.y}}; }

static ViewPrism prismOf(const OdGsView& view) {
  ViewPrism prism{view.viewingMatrix(), {}, false, view.perspective()};
  if (view.backClip) prism.farthest = *view.backClip;
  if (view.frontClip) prism.nearest = *view.frontClip;
  // Perspective views get a near limit even without a front clip, so cutsDepth() is true for them
  // and clipped pieces end before the eye.
  if (view.isPerspective()) prism.nearest = std::min(prism.nearest, prism.perspective.distance * nearestPart);
  return prism;
}

ViewPrism ViewPrism::all(const OdGsView& view, double marginPixels) {
  // Pixels are square, so the view may show more than the field.
  const OdGeVector2d half =
      OdGeVector2d(view.width() / 2.0 + marginPixels, view.height() / 2.0 + marginPixels) * view.pixelSize();
  ViewPrism prism = prismOf(view);
  prism.polygon = rectangle(OdGePoint2d::kOrigin - half, OdGePoint2d::kOrigin + half);
  return prism;
}

ViewPrism ViewPrism::over(const OdGsView& view, std::span<const OdGePoint3d> points, bool isFence) {
  ViewPrism prism = prismOf(view);
  prism.isFence = isFence;
  // Points are projected before their depth is dropped, so picks at different depths end up where
  // they appear on the screen.
  for (const OdGePoint3d& p : points) prism.polygon.push_back(prism.seen(p).convert2d());
  return prism;
}

ViewPrism ViewPrism::window(const OdGsView& view, const OdGePoint3d& corner, const OdGePoint3d& other) {
  ViewPrism prism = prismOf(view);
  const OdGePoint2d a = prism.seen(corner).convert2d(), b = prism.seen(other).convert2d();
  // Include what touches the edges, despite rounding errors.
  const double edge = 1e-4 * view.pixelSize();
  prism.polygon = rectangle({std::min(a.x, b.x) - edge, std::min(a.y, b.y) - edge},
                            {std::max(a.x, b.x) + edge, std::max(a.y, b.y) + edge});
  return prism;
}

ViewPrism ViewPrism::aperture(const OdGsView& view, const OdGePoint3d& center, double pixels) {
  ViewPrism prism = prismOf(view);
  const OdGePoint2d middle = prism.seen(center).convert2d();
  const OdGeVector2d half(pixels * view.pixelSize(), pixels * view.pixelSize());
  prism.polygon = rectangle(middle - half, middle + half);
  return prism;
}

// Polygon, perspective and depth limits are in view coordinates and stay valid; only the way there
// gets longer. toView may then contain the scale of the block.
ViewPrism ViewPrism::within(const OdGeMatrix3d& toWorld) const {
  ViewPrism inner = *this;
  inner.toView = toView * toWorld;
  return inner;
}

double ViewPrism::magnification(const OdGePoint3d& middle, double radius) const {
  const OdGePoint3d at = toView * middle;
  const auto& m = toView.entry;
  double size = 0;  // squared scale factor, if the matrix includes that of a block
  // The longest column is the greatest stretch along a block axis, so the radius grows with the
  // scale.
  for (int i = 0; i < 3; ++i) size = std::max(size, m[0][i] * m[0][i] + m[1][i] * m[1][i] + m[2][i] * m[2][i]);
  radius *= std::sqrt(size);
  if (at.z + radius < farthest || at.z - radius > nearest) return 0;
  OdGeExtents2d box;
  for (OdGePoint2d p : polygon) box.addPoint(p);
  // beyond() measures along an axis, not at right angles to the slanted side. Multiplying the
  // radius by sqrt(1 + slope²) makes the two comparable.
  const auto isBeyond = [&](double along, double eye, double side, int sign) {
    const double slope = perspective.distance ? (side - eye) / perspective.distance : 0;
    return sign * beyond(along, at.z, eye, side) > radius * std::sqrt(1 + slope * slope);
  };
  if (isBeyond(at.x, perspective.eye.x, box.minPoint.x, -1) || isBeyond(at.x, perspective.eye.x, box.maxPoint.x, 1) ||
      isBeyond(at.y, perspective.eye.y, box.minPoint.y, -1) || isBeyond(at.y, perspective.eye.y, box.maxPoint.y, 1))
    return 0;
  if (perspective.distance == 0) return 1;
  // The nearest visible point of the sphere has the greatest magnification. With distance 10, at.z
  // 3 and radius 2 the depth is 5, which gives 10 / 5 = 2.
  const double depth = std::min(at.z + radius, nearest);
  return perspective.distance / std::max(perspective.distance - depth, perspective.distance * (1 - nearestPart));
}

// Computes just the z row of the transformation, as clipping by depth needs no more.
static double depthOf(const OdGeMatrix3d& toView, const OdGePoint3d& p) {
  const auto& row = toView.entry[2];
  return row[0] * p.x + row[1] * p.y + row[2] * p.z + row[3];
}

// Cuts each segment to the parameter range from..to and joins consecutive segments until one
// leaves the range. `show` is called once per connected piece, and pieces share a buffer that is
// cleared afterwards, so a callback must copy what it wants to keep.
void ViewPrism::forEachPiece(std::span<const OdGePoint3d> line, const Show& show) const {
  if (!cutsDepth()) return show(line);
  OdGePoint3dArray piece;
  const auto end = [&] {
    if (!piece.empty()) show(piece);
    piece.clear();
  };
  if (line.size() == 1) {
    const double depth = depthOf(toView, line[0]);
    if (depth >= farthest && depth <= nearest) show(line);
  }
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    const double a = depthOf(toView, line[i]), rise = depthOf(toView, line[i + 1]) - a;
    double from = 0, to = 1;
    const auto keep = [&](double room, double step) {  // the part where room + step * t >= 0
      if (step == 0) return room >= 0;
      if (step > 0)
        from = std::max(from, -room / step);
      else
        to = std::min(to, -room / step);
      return from <= to;
    };
    // A segment from depth 0 to 10 with limits 2 and 4 gets from = 0.2 and to = 0.4. The second
    // call has its signs reversed because room shrinks as the depth rises.
    if (!keep(a - farthest, rise) || !keep(nearest - a, -rise)) {
      end();
      continue;
    }
    if (from > 0) end();
    if (piece.empty()) piece.push_back(lerp(line[i], line[i + 1], from));
    piece.push_back(lerp(line[i], line[i + 1], to));
    if (to < 1) end();
  }
  end();
}

// Clips a polygon to where a linear function isn't negative (Sutherland-Hodgman).
template <class Value>
static void keepWhere(const Value& value, OdGePoint3dArray& points) {
  OdGePoint3dArray kept;
  for (size_t i = 0; i < points.size(); ++i) {
    const OdGePoint3d &a = points[i], &b = points[(i + 1) % points.size()];
    const double from = value(a), to = value(b);
    if (from >= 0) kept.push_back(OdGePoint3d(a));
    // The crossing lies where the linear value is zero: values 3 and -1 give 3 / 4 of the way from
    // a to b.
    if ((from < 0) != (to < 0)) kept.push_back(lerp(a, b, from / (from - to)));
  }
  points = std::move(kept);
}

// Limits that aren't set are skipped. Parts of a concave outline that the cut separates remain one
// polygon, joined along the cut.
OdGePoint3dArray ViewPrism::pieceOf(std::span<const OdGePoint3d> outline) const {
  OdGePoint3dArray points(outline.begin(), outline.end());
  if (farthest > -1e300) keepWhere([&](const OdGePoint3d& p) { return depthOf(toView, p) - farthest; }, points);
  if (nearest < 1e300) keepWhere([&](const OdGePoint3d& p) { return nearest - depthOf(toView, p); }, points);
  return points;
}

double ViewPrism::beyond(double along, double depth, double eye, double side) const {
  // The side moves towards the eye with depth. With eye 0, side 4 and distance 10 it is at 2 for
  // depth 5, so along = 3 gives 3 - 4 + 0.4 * 5 = 1.
  return along - side + (perspective.distance ? (side - eye) / perspective.distance : 0) * depth;
}

// Cuts by depth first, then by the four sides of the polygon's bounding box. The result stays in
// the coordinates of `outline`, because only the tests use view coordinates.
OdGePoint3dArray ViewPrism::pieceInSight(std::span<const OdGePoint3d> outline) const {
  OdGePoint3dArray points = pieceOf(outline);
  OdGeExtents2d box;
  for (OdGePoint2d p : polygon) box.addPoint(p);
  const auto& [low, high] = box;
  const auto keep = [&](double OdGePoint3d::*axis, double eye, double side, int sign) {
    keepWhere(
        [&](const OdGePoint3d& p) {
          const OdGePoint3d at = toView * p;
          // -sign turns the distance beyond a side into the room left inside it, which keepWhere()
          // expects to be at least 0.
          return -sign * beyond(at.*axis, at.z, eye, side);
        },
        points);
  };
  keep(&OdGePoint3d::x, perspective.eye.x, low.x, -1);
  keep(&OdGePoint3d::x, perspective.eye.x, high.x, 1);
  keep(&OdGePoint3d::y, perspective.eye.y, low.y, -1);
  keep(&OdGePoint3d::y, perspective.eye.y, high.y, 1);
  return points;
}
