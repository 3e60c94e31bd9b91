#include "modify/frame_mapping.h"

#include "entities/polyline.h"

namespace {

constexpr double nearness = 1e-7;

OdArray<OdGePoint2d> cornersOf(const OdDbPolyline& frame) {
  OdArray<OdGePoint2d> corners;
  for (int i = 0; i < frame.numVerts(); ++i) {
    OdGePoint2d corner;
    frame.getPointAt(i, corner);
    corners.append(corner);
  }
  return corners;
}

double turn(OdGePoint2d a, OdGePoint2d b, OdGePoint2d c) { return (b - a).crossProduct(c - a); }

bool areCollinear(OdGePoint2d a, OdGePoint2d b, OdGePoint2d c) {
  return std::abs(turn(a, b, c)) <= nearness * a.distanceTo(b);
}

// Sorts the corners counter-clockwise, starting with the one next to the lower left corner of the bounding box.
void putInOrder(OdArray<OdGePoint2d>& corners) {
  OdGeExtents2d box;
  for (OdGePoint2d corner : corners) box.addPoint(corner);
  std::iter_swap(corners.begin(), std::min_element(corners.begin(), corners.end(), [&](OdGePoint2d a, OdGePoint2d b) {
                   return a.distanceTo(box.minPoint) < b.distanceTo(box.minPoint);
                 }));
  const OdGePoint2d first = corners.first();
  std::sort(corners.begin() + 1, corners.end(), [&](OdGePoint2d a, OdGePoint2d b) {
    if (areCollinear(first, a, b)) return first.distanceTo(a) < first.distanceTo(b);
    return turn(first, a, b) > 0;
  });
}

using Matrix = std::array<std::array<double, 3>, 3>;

double determinant(const Matrix& m) {
  return m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) - m[0][1] * (m[1][0] * m[2][2] - m[1][2] * m[2][0]) +
         m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
}

// The adjugate replaces the inverse, because a constant factor doesn't change a projective mapping.
Matrix adjugate(const Matrix& m) {
  Matrix result;
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < 3; ++k) {
      const int a = (k + 1) % 3, b = (k + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
      result[i][k] = m[a][c] * m[b][d] - m[a][d] * m[b][c];
    }
  }
  return result;
}

Matrix product(const Matrix& a, const Matrix& b) {
  Matrix result{};
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < 3; ++k) {
      for (int n = 0; n < 3; ++n) result[i][k] += a[i][n] * b[n][k];
    }
  }
  return result;
}

}  // namespace

bool isValidReferenceFrame(const OdDbPolyline& frame) {
  if (frame.numVerts() != 4 || !frame.isOnlyLines() || !frame.isClosed()) return false;
  const OdArray<OdGePoint2d> corners = cornersOf(frame);
  for (int i = 0; i < 4; ++i) {
    for (int k = i + 1; k < 4; ++k) {
      if (corners[i].distanceTo(corners[k]) <= nearness) return false;
    }
  }
  return !areCollinear(corners[0], corners[1], corners[2]) && !areCollinear(corners[0], corners[1], corners[3]);
}

// The matrix that maps the points (1,0,0), (0,1,0), (0,0,1) and (1,1,1) to the corners.
std::optional<FrameMapping::Matrix> FrameMapping::fromBasis(const OdArray<OdGePoint2d>& corners) {
  Matrix basis;
  for (int i = 0; i < 3; ++i) {
    basis[0][i] = corners[i].x;
    basis[1][i] = corners[i].y;
    basis[2][i] = 1;
  }
  const double size = std::max(corners[0].distanceTo(corners[1]), corners[0].distanceTo(corners[2]));
  const double whole = determinant(basis);
  if (std::abs(whole) <= 1e-12 * size * size) return std::nullopt;
  const Matrix inverse = adjugate(basis);
  for (int i = 0; i < 3; ++i) {
    const double weight = (inverse[i][0] * corners[3].x + inverse[i][1] * corners[3].y + inverse[i][2]) / whole;
    for (int k = 0; k < 3; ++k) basis[k][i] *= weight;
  }
  return basis;
}

std::optional<FrameMapping> FrameMapping::between(const OdDbPolyline& source, const OdDbPolyline& destination) {
  OdArray<OdGePoint2d> from = cornersOf(source), to = cornersOf(destination);
  if (from.length() != 4 || to.length() != 4) return std::nullopt;
  putInOrder(from);
  putInOrder(to);
  // Calculate relative to the first corner, for precision far from the origin.
  const OdGeVector2d shift = from[0].asVector();
  for (OdGePoint2d& corner : from) corner -= shift;
  const auto fromSource = fromBasis(from), toDestination = fromBasis(to);
  if (!fromSource || !toDestination || determinant(*fromSource) == 0) return std::nullopt;
  FrameMapping mapping;
  mapping.matrix_ = product(*toDestination, adjugate(*fromSource));
  mapping.shift_ = shift;
  return mapping;
}

OdGePoint2d FrameMapping::operator()(OdGePoint2d p) const {
  p -= shift_;
  double value[3];
  for (int i = 0; i < 3; ++i) value[i] = matrix_[i][0] * p.x + matrix_[i][1] * p.y + matrix_[i][2];
  const double size = std::abs(matrix_[2][0] * p.x) + std::abs(matrix_[2][1] * p.y) + std::abs(matrix_[2][2]);
  if (std::abs(value[2]) <= 1e-12 * size) return {};
  return {value[0] / value[2], value[1] / value[2]};
}
