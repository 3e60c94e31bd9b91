#include "editor/typed_point.h"

#include "core/units.h"
#include "core/variables.h"
#include "editor/coordinates.h"

static std::vector<OdString> splitAt(std::wstring_view text, wchar_t separator) {
  std::vector<OdString> parts;
  for (size_t start = 0;;) {
    const size_t end = text.find(separator, start);
    parts.emplace_back(text.substr(start, end == text.npos ? end : end - start));
    if (end == text.npos) return parts;
    start = end + 1;
  }
}

static bool readNumbers(const std::vector<OdString>& parts, double* numbers) {
  for (size_t i = 0; i < parts.size(); ++i) {
    if (!distanceFromText(parts[i], numbers[i])) return false;
  }
  return true;
}

// Parses distance<angle, distance<angle,z and distance<angle<angle.
static bool readPolar(std::wstring_view text, OdGeVector3d& offset, bool& hasZ) {
  const std::vector<OdString> parts = splitAt(text, L'<');
  double distance, angle, z = 0;
  if (parts.size() > 3 || !distanceFromText(parts[0], distance)) return false;
  if (parts.size() == 3) {
    double rise;
    if (kvdbAngToF(parts[1], -1, angle) != RTNORM || kvdbRawAngToF(parts[2], -1, rise) != RTNORM) return false;
    hasZ = true;
    offset = {distance * std::cos(rise) * std::cos(angle), distance * std::cos(rise) * std::sin(angle),
              distance * std::sin(rise)};
    return true;
  }
  const std::vector<OdString> rest = splitAt(parts[1], L',');
  if (rest.size() > 2 || kvdbAngToF(rest[0], -1, angle) != RTNORM) return false;
  hasZ = rest.size() == 2;
  if (hasZ && !distanceFromText(rest[1], z)) return false;
  offset = {distance * std::cos(angle), distance * std::sin(angle), z};
  return true;
}

static bool readCartesian(std::wstring_view text, OdGeVector3d& offset, bool& hasZ) {
  const std::vector<OdString> parts = splitAt(text, L',');
  double numbers[3] = {};
  if (parts.size() < 2 || parts.size() > 3 || !readNumbers(parts, numbers)) return false;
  hasZ = parts.size() == 3;
  offset = {numbers[0], numbers[1], numbers[2]};
  return true;
}

bool pointFromText(std::wstring_view text, const OdGePoint3d& from, OdGePoint3d& point) {
  bool relative = false, world = false, hasZ = false;
  if (text.size() > 1 && text[0] == L'#') text.remove_prefix(1);
  for (; !text.empty() && (text[0] == L'@' || text[0] == L'*'); text.remove_prefix(1)) {
    (text[0] == L'@' ? relative : world) = true;
  }
  if (text.empty()) {
    if (!relative) return false;
    point = from;
    return true;
  }
  OdGeVector3d offset;
  const bool polar = text.find(L'<') != text.npos;
  if (polar ? !readPolar(text, offset, hasZ) : !readCartesian(text, offset, hasZ)) return false;
  if (relative) {
    point = from + (world ? kvdbWcs2Ucs(offset) : offset);
  } else if (world) {
    point = kvdbWcs2Ucs(offset.asPoint());
  } else {
    point = offset.asPoint();
    if (!hasZ) point.z = realVariable(L"ELEVATION");
  }
  return true;
}
