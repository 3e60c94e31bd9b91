/*
 * Reads body files into entities, and writes entities to such a file or to a binary triangle file.
 * Reading gets records from the text, has the modeller build bodies from them, and turns each body
 * into flat regions or into one entity. The body writer renders every body as a complete file of
 * its own and joins these under the header of the first. The triangle writer refines solids until
 * their volume fits, then rounds the corners to floats. Both writers add up failures in `faults`,
 * which must arrive zeroed because the first one derives the body count from it.
 */
#include "solids/body_file.h"

#include <cstring>

#include "core/path.h"
#include "core/write_file.h"
#include "database/database.h"
#include "database/insertion_units.h"
#include "solids/body_output.h"
#include "solids/region.h"
#include "solids/solid3d.h"
#include "solids/sub_d_mesh.h"

namespace {

// Null for other kinds of entity and for a body that can't be read. Both writers then count the
// entity as missing.
BodyShape shapeOf(const OdDbEntity& entity) {
  if (const auto* body = dynamic_cast<const BodyEntity*>(&entity)) return body->shape();
  const auto* region = castTo<OdDbRegion>(&entity);
  return region ? facesOf(*region) : nullptr;
}

// Appends the records of one body and adjusts its record numbers.
void append(std::string& all, int& records, std::string_view text) {
  // The joined file needs one header and one end mark, so those of the single text are cut off.
  for (int line = 0; line < 3; ++line) text.remove_prefix(text.find('\n') + 1);
  text = text.substr(0, text.find("End-of-"));
  // Must be taken before the loop, which raises `records` at each # that ends a record.
  const int before = records;
  for (size_t i = 0; i < text.size(); ++i) {
    all += text[i];
    if (text[i] == '#') ++records;
    // Only $ and a digit make a record number, so the null reference $-1 stays as it is. If 12
    // records came before, $3 becomes $15.
    if (text[i] != '$' || i + 1 == text.size() || !isdigit(static_cast<unsigned char>(text[i + 1]))) continue;
    int number = 0;
    while (i + 1 < text.size() && isdigit(static_cast<unsigned char>(text[i + 1])))
      number = number * 10 + text[++i] - '0';
    all += std::to_string(number + before);
  }
}

// Relative error of the volume that the triangles enclose; 1 if they leave gaps.
double volumeError(const std::vector<BodyTriangles>& triangles, const OdGePoint3d& origin, double volume) {
  double held = 0, area = 0;
  OdGeVector3d sides;  // the sum of all area vectors is zero for a closed body
  for (const BodyTriangles& face : triangles) {
    for (size_t i = 0; i < face.faces.size(); i += 4) {
      // Each triangle takes four entries, of which the last three are its corners. Measuring from
      // a point near the body keeps the products small, so that a distant body doesn't lose
      // digits.
      const auto corner = [&](size_t k) { return face.points[size_t(face.faces[i + k])] - origin; };
      const OdGeVector3d a = corner(1), side = (corner(2) - a).crossProduct(corner(3) - a);
      // `side` is twice the area vector, so this is the signed volume of the tetrahedron between
      // origin and triangle. What lies outside the body cancels out.
      held += a.dotProduct(side) / 6;
      area += side.length();
      sides += side;
    }
  }
  // If the triangles hold 98 of a volume of 100, the error is 0.02. `volume` must not be 0.
  return sides.length() > 0.01 * area ? 1 : std::abs(held / volume - 1);
}

constexpr double allowed = 0.03;  // maximum relative error of volume and area

// Uses as few triangles as possible: finer ones only if the volume is wrong.
std::pair<std::vector<BodyTriangles>, bool> trianglesFor(const BodyShape& body) {
  const OdGeExtents3d box = modeller().extents(body);
  const double size = (box.maxPoint - box.minPoint).length();
  // Without solids there is no volume to compare with. The coarse triangles are then returned as
  // unproven, and the caller counts the body as inexact.
  const double volume = modeller().parts(body).solids ? modeller().measure(body).volume : 0;
  std::vector<BodyTriangles> best = modeller().triangles(body, size / 100);
  if (!(volume > 0)) return {best, false};
  double least = volumeError(best, box.minPoint, volume);
  // With errors of 0.05 at a hundredth and 0.01 at a thousandth of the size, the loop stops before
  // the costly last step. Gaps count as an error of 1, so they also lead to finer triangles.
  for (const double part : {1000.0, 8000.0}) {
    if (least <= allowed) break;
    const std::vector<BodyTriangles>& finer = modeller().triangles(body, size / part);
    if (const double stray = volumeError(finer, box.minPoint, volume); stray < least) {
      least = stray;
      best = finer;
    }
  }
  return {best, least <= allowed};
}

}  // namespace

std::vector<std::unique_ptr<OdDbEntity>> readBodyFile(std::wstring_view path, double& unit) {
  std::vector<std::unique_ptr<OdDbEntity>> found;
  std::string text;
  int version = 0;
  BodyRecords records;
  if (!readFile(path, text) || !readBodyRecords(text, version, records)) return found;
  // First value of the third line.
  unit = std::strtod(text.c_str() + text.find('\n', text.find('\n') + 1) + 1, nullptr);
  for (const BodyShape& body : modeller().read(version, records)) {
    const BodyParts& parts = modeller().parts(body);
    // Becomes one region per face. A body without faces passes this test too and adds nothing.
    const bool isFlat = !parts.solids && std::all_of(parts.faces.begin(), parts.faces.end(),
                                                     [](const BodyParts::Face& face) { return face.isPlanar; });
    for (size_t i = 0; isFlat && i < parts.faces.size(); ++i) {
      if (auto region = regionOfFace(parts, int(i))) found.push_back(std::move(region));
    }
    if (isFlat) continue;
    std::vector<PartAppearance> looks;  // remove materials, which belong to another drawing
    for (const BodyParts::Face& face : parts.faces) looks.push_back({face.look.color});
    if (auto entity = bodyFrom(modeller().withLooks(body, looks, {}))) found.push_back(std::move(entity));
  }
  return found;
}

bool writeBodyFile(std::wstring_view path, const std::vector<const OdDbEntity*>& bodies, BodyFaults& faults) {
  std::string head, all;
  int records = 0;
  for (const OdDbEntity* entity : bodies) {
    const BodyShape body = shapeOf(*entity);
    BodyOutput out(false);
    const std::string text = body && modeller().write(body, out) ? out.finish() : std::string();
    if (text.find("\nlump ") == text.npos) {  // other programs would find no body in it
      ++faults.missing;
      continue;
    }
    // Runs from the first line break to the third, both included. The leading break later ends the
    // new first line, which holds the number of bodies.
    if (head.empty())
      head =
          text.substr(text.find('\n'), text.find('\n', text.find('\n', text.find('\n') + 1) + 1) - text.find('\n') + 1);
    append(all, records, text);
  }
  const int count = int(bodies.size()) - faults.missing;
  // Also protects bodies[0] below from an empty list.
  if (!count) return false;
  // The third line of the header begins with the unit in millimetres.
  const OdDb::UnitsValue drawn = bodies[0]->database()->insunits();
  const double unit = oddbGetUnitsConversion(drawn, OdDb::kUnitsMillimeters);
  // `head` starts with a line break, so the search from 1 finds the end of the second line.
  // BodyOutput writes the unit as the single character 1, which is replaced here, for example by
  // 25.4 for inches.
  head.replace(head.find('\n', 1) + 1, 1, utf8(formatText(L"%.15g", unit)));
  return writeFile(path, "700 0 " + std::to_string(count) + " 0 " + head + all + "End-of-ACIS-data\n");
}

bool writeTriangleFile(std::wstring_view path, const std::vector<const OdDbEntity*>& bodies, BodyFaults& faults) {
  std::string triangles;
  uint32_t count = 0;
  double covered = 0, strayed = 0;  // doubled areas, for each face
  const auto isOne = [](const OdGePoint3d& p, const OdGePoint3d& q) { return p.x == q.x && p.y == q.y && p.z == q.z; };
  const auto rounded = [](const OdGePoint3d& p) { return OdGePoint3d(float(p.x), float(p.y), float(p.z)); };
  const auto add = [&](const OdGePoint3d& exactA, const OdGePoint3d& exactB, const OdGePoint3d& exactC) {
    const OdGePoint3d a = rounded(exactA), b = rounded(exactB), c = rounded(exactC);
    // Summed before degenerate triangles are dropped, so that collapsed ones count as strayed.
    // Near 10,000,000 floats are 1 apart, and a triangle with sides of 0.1 can vanish completely.
    const OdGeVector3d exactSide = (exactB - exactA).crossProduct(exactC - exactA), side = (b - a).crossProduct(c - a);
    covered += exactSide.length();
    strayed += (side - exactSide).length();
    // Degenerate after rounding, for example at the poles of a sphere.
    if (isOne(a, b) || isOne(b, c) || isOne(c, a)) return;
    // Taken from the exact corners, since rounding can tilt a small triangle.
    const OdGeVector3d normal = exactSide.normal();
    // Twelve floats and two zero bytes make the 50 bytes that binary STL has for each triangle.
    for (const OdGeVector3d& v : {normal, a.asVector(), b.asVector(), c.asVector()}) {
      for (double value : {v.x, v.y, v.z}) {
        const float number = float(value);
        triangles.append(reinterpret_cast<const char*>(&number), sizeof number);
      }
    }
    triangles.append(2, '\0');
    ++count;
  };
  // Resets both sums, so it must be called once after each face.
  const auto isFaceRounded = [&] { return std::exchange(strayed, 0) > allowed * std::exchange(covered, 0); };
  const auto addBody = [&](const OdDbEntity& entity) {
    if (const auto* mesh = castTo<OdDbSubDMesh>(&entity)) {
      mesh->forEachTriangle(add);
      faults.rounded += isFaceRounded();
      return;
    }
    const BodyShape body = shapeOf(entity);
    if (!body) return;
    const auto [all, isExact] = trianglesFor(body);
    faults.inexact += !isExact;
    bool isRounded = false;
    for (const BodyTriangles& face : all) {
      for (size_t i = 0; i < face.faces.size(); i += 4) {
        add(face.points[size_t(face.faces[i + 1])], face.points[size_t(face.faces[i + 2])],
            face.points[size_t(face.faces[i + 3])]);
      }
      // With || the call would be skipped after the first rounded face, and the sums would run on
      // into the next one.
      isRounded |= isFaceRounded();
    }
    faults.rounded += isRounded;
  };
  for (const OdDbEntity* entity : bodies) {
    const uint32_t before = count;
    addBody(*entity);
    faults.missing += count == before;
  }
  if (!count) return false;
  // The header is left blank because a file that begins with "solid" can be taken for the text
  // variant of STL.
  std::string head(80, '\0');
  head.append(reinterpret_cast<const char*>(&count), sizeof count);
  return writeFile(path, head + triangles);
}
