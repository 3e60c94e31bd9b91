#include "graphics/view.h"

void OdGsView::setView(const OdGePoint3d& position, const OdGePoint3d& target, const OdGeVector3d& up,
                       double fieldWidth, double fieldHeight, bool perspective) {
  position_ = position, target_ = target;
  if ((position_ - target_).isZeroLength()) position_ = target_ + OdGeVector3d::kZAxis;
  OdGeVector3d towards = (position_ - target_).normal();
  up_ = up - towards * up.dotProduct(towards);
  if (up_.isZeroLength()) up_ = towards.crossProduct(towards.perpVector());
  up_.normalize();
  fieldWidth_ = fieldWidth > 0 ? fieldWidth : 1;
  fieldHeight_ = fieldHeight > 0 ? fieldHeight : fieldWidth_ * height_ / width_;
  perspective_ = perspective;
}

void OdGsView::setView(const OdGePoint3d& target, const OdGeVector3d& direction, double twist, OdGePoint2d center,
                       double height) {
  OdGeVector3d towards = direction.isZeroLength() ? OdGeVector3d::kZAxis : direction.normal();
  OdGeVector3d x = towards.perpVector().rotateBy(-twist, towards), y = towards.crossProduct(x);
  OdGePoint3d middle = target + x * center.x + y * center.y;
  double distance = std::max(direction.length(), 1e-6);
  setView(middle + towards * distance, middle, y, height * width_ / height_, height, perspective_);
}

void OdGsView::setSize(int width, int height) { width_ = std::max(width, 1), height_ = std::max(height, 1); }

double OdGsView::pixelSize() const { return std::max(fieldWidth_ / width_, fieldHeight_ / height_); }

void OdGsView::zoomExtents(const OdGePoint3d& min, const OdGePoint3d& max, double margin) {
  OdGeMatrix3d eye = viewingMatrix();
  OdGeExtents3d box(min, max);
  OdGePoint3d center = box.center();
  box.transformBy(eye);
  double width = (box.maxPoint.x - box.minPoint.x) * margin, height = (box.maxPoint.y - box.minPoint.y) * margin;
  double scale = std::max(width / width_, height / height_);
  if (!(scale > 0)) scale = 1.0 / width_;
  OdGeVector3d back = position_ - target_;
  target_ = center, position_ = center + back;
  fieldWidth_ = scale * width_, fieldHeight_ = scale * height_;
}

void OdGsView::zoom(double factor) {
  if (factor > 0) fieldWidth_ /= factor, fieldHeight_ /= factor;
}

void OdGsView::zoomWindow(OdGePoint2d corner, OdGePoint2d other) {
  double width = std::abs(other.x - corner.x), height = std::abs(other.y - corner.y);
  if (width < 1 && height < 1) return;
  OdGePoint2d center = lerp(corner, other, 0.5);
  double size = pixelSize();
  dolly({(center.x - width_ / 2.0) * size, (center.y - height_ / 2.0) * size, 0});
  zoom(std::min(width_ / std::max(width, 1.0), height_ / std::max(height, 1.0)));
}

void OdGsView::dolly(const OdGeVector3d& eyeVector) {
  OdGeVector3d towards = (position_ - target_).normal(), right = up_.crossProduct(towards);
  OdGeVector3d move = right * eyeVector.x + up_ * eyeVector.y + towards * eyeVector.z;
  position_ += move, target_ += move;
}

void OdGsView::roll(double angle) { up_.rotateBy(angle, (target_ - position_).normal()); }

void OdGsView::orbit(double xAngle, double yAngle) {
  OdGeVector3d back = position_ - target_, right = up_.crossProduct(back).normal();
  back.rotateBy(-yAngle, up_);
  right.rotateBy(-yAngle, up_);
  back.rotateBy(xAngle, right), up_.rotateBy(xAngle, right);
  position_ = target_ + back;
}

OdGeMatrix3d OdGsView::viewingMatrix() const {
  OdGeVector3d z = (position_ - target_).normal();
  return OdGeMatrix3d::coordSystem(target_, up_.crossProduct(z), up_, z).inverse();
}

OdGeMatrix3d OdGsView::worldToDeviceMatrix() const {
  double scale = 1 / pixelSize();
  return OdGeMatrix3d::translation({width_ / 2.0, height_ / 2.0, 0}) * OdGeMatrix3d::scaling(scale) * viewingMatrix();
}

std::optional<OdGePoint3d> OdGsView::project(const OdGePoint3d& point) const {
  OdGePoint3d eye = viewingMatrix() * point;
  double scale = 1 / pixelSize();
  if (perspective_) {
    double distance = position_.distanceTo(target_);
    if (eye.z >= distance * 0.999) return std::nullopt;
    double nearer = distance / (distance - eye.z);
    eye.x *= nearer, eye.y *= nearer;
  }
  return OdGePoint3d(eye.x * scale + width_ / 2.0, eye.y * scale + height_ / 2.0, eye.z * scale);
}

void OdGsView::getNumPixelsInUnitSquare(const OdGePoint3d& at, OdGePoint2d& pixels, bool usePerspective) const {
  double scale = 1 / pixelSize();
  if (perspective_ && usePerspective) {
    double distance = position_.distanceTo(target_), depth = (viewingMatrix() * at).z;
    if (depth < distance) scale *= distance / (distance - depth);
  }
  pixels = {scale, scale};
}

static OdGePoint2dArray rectangle(OdGePoint2d a, OdGePoint2d b) { return {a, {b.x, a.y}, b, {a.x, b.y}}; }

ViewPrism ViewPrism::all(const OdGsView& view, double marginPixels) {
  // A square pixel may show more than the field asks for.
  const OdGeVector2d half =
      OdGeVector2d(view.width() / 2.0 + marginPixels, view.height() / 2.0 + marginPixels) * view.pixelSize();
  return {view.viewingMatrix(), rectangle(OdGePoint2d::kOrigin - half, OdGePoint2d::kOrigin + half)};
}

ViewPrism ViewPrism::over(const OdGsView& view, std::span<const OdGePoint3d> points, bool isFence) {
  ViewPrism prism{view.viewingMatrix(), {}, isFence};
  for (const OdGePoint3d& p : points) prism.polygon.push_back((prism.toView * p).convert2d());
  return prism;
}

ViewPrism ViewPrism::window(const OdGsView& view, const OdGePoint3d& corner, const OdGePoint3d& other) {
  OdGeMatrix3d eye = view.viewingMatrix();
  return {eye, rectangle((eye * corner).convert2d(), (eye * other).convert2d())};
}

ViewPrism ViewPrism::aperture(const OdGsView& view, const OdGePoint3d& center, double pixels) {
  OdGeMatrix3d eye = view.viewingMatrix();
  OdGePoint2d c = (eye * center).convert2d();
  OdGeVector2d half(pixels * view.pixelSize(), pixels * view.pixelSize());
  return {eye, rectangle(c - half, c + half)};
}
