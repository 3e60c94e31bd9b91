#include "solids/cut_parts.h"

#include <algorithm>

namespace {

struct Triangle {
  OdGePoint3d a;
  OdGeVector3d ab, ac, normal;  // its length is twice the area
};

template <class Take>
void forEachTriangle(const BodyTriangles& face, Take take) {
  for (size_t at = 0; at + 3 < face.faces.size(); at += 4) {
    const auto corner = [&](size_t i) { return face.points[size_t(face.faces[at + i])]; };
    const OdGePoint3d a = corner(1);
    const OdGeVector3d ab = corner(2) - a, ac = corner(3) - a;
    take(Triangle{a, ab, ac, ab.crossProduct(ac)});
  }
}

// Distance of a point from the plane of a triangle; a very large number if the point isn't above or below the triangle.
double distanceFrom(const Triangle& triangle, const OdGePoint3d& point) {
  constexpr double leeway = 0.05, far = 1e300;
  const OdGeVector3d to = point - triangle.a;
  const double square = triangle.normal.lengthSqrd();
  if (square == 0) return far;
  const double b = to.crossProduct(triangle.ac).dotProduct(triangle.normal) / square,
               c = triangle.ab.crossProduct(to).dotProduct(triangle.normal) / square;
  if (b < -leeway || c < -leeway || b + c > 1 + leeway) return far;
  return std::abs(to.dotProduct(triangle.normal)) / std::sqrt(square);
}

bool isWithin(const OdGePoint3d& p, const OdGeExtents3d& box) {
  return p.x >= box.minPoint.x && p.x <= box.maxPoint.x && p.y >= box.minPoint.y && p.y <= box.maxPoint.y &&
         p.z >= box.minPoint.z && p.z <= box.maxPoint.z;
}

}  // namespace

std::vector<int> originalMarkers(const BodyShape& piece, const BodyShape& whole) {
  const BodyParts &parts = modeller().parts(piece), &before = modeller().parts(whole);
  const OdGeExtents3d box = modeller().extents(whole);
  const double size = (box.maxPoint - box.minPoint).length(), deviation = size / 1000;
  const std::vector<BodyTriangles> now = modeller().triangles(piece, deviation);
  const std::vector<BodyTriangles>& old = modeller().triangles(whole, deviation);
  std::vector<OdGeExtents3d> reach(old.size());
  for (size_t k = 0; k < old.size(); ++k) {
    for (const OdGePoint3d& point : old[k].points)
      for (const double by : {-2 * deviation, 2 * deviation}) reach[k].addPoint(point + OdGeVector3d(by, by, by));
  }

  std::vector<int> faces(parts.faces.size(), -1);
  for (size_t i = 0; i < faces.size() && i < now.size(); ++i) {
    Triangle largest{};
    forEachTriangle(now[i], [&](const Triangle& one) {
      if (one.normal.lengthSqrd() > largest.normal.lengthSqrd()) largest = one;
    });
    const OdGePoint3d middle = largest.a + (largest.ab + largest.ac) / 3;
    double nearest = 2 * deviation;
    for (size_t k = 0; k < old.size(); ++k) {
      if (!isWithin(middle, reach[k])) continue;
      forEachTriangle(old[k], [&](const Triangle& one) {
        const double distance = distanceFrom(one, middle);
        if (distance < nearest && one.normal.angleTo(largest.normal) < 0.3) {
          nearest = distance;
          faces[i] = int(k);
        }
      });
    }
  }

  std::vector<int> markers;
  const int edgeCount = int(before.edges.size());
  for (const BodyParts::Edge& edge : parts.edges) {
    std::vector<int> beside;
    for (const int face : edge.faces)
      if (faces[size_t(face)] >= 0) beside.push_back(faces[size_t(face)]);
    const OdGeInterval range = edge.curve->getInterval();
    const OdGePoint3d middle = edge.curve->evalPoint((range.lowerBound() + range.upperBound()) / 2);
    const auto isSame = [&](const BodyParts::Edge& one) {
      return std::ranges::is_permutation(one.faces, beside) &&
             one.curve->closestPointTo(middle).distanceTo(middle) < 1e-6 * size;
    };
    const auto found = std::ranges::find_if(before.edges, isSame);
    markers.push_back(found != before.edges.end() ? int(found - before.edges.begin()) + 1
                      : beside.empty()            ? 0
                                                  : edgeCount + beside[0] + 1);
  }
  for (const int face : faces) markers.push_back(face < 0 ? 0 : edgeCount + face + 1);
  return markers;
}
