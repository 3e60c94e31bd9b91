// Hatch patterns (families of parallel lines) and the pattern files that define them.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/text.h"
#include "geometry/matrix.h"

class OdDbDatabase;

struct HatchFamily {
  double angle = 0;
  OdGePoint2d base;            // start of the dash pattern on the first line
  OdGeVector2d offset;         // to the next line, in the plane of the hatch
  std::vector<double> dashes;  // > 0 dash, < 0 gap, 0 dot; empty: continuous

  HatchFamily transformed(const OdGeMatrix3d& map) const;  // within the hatch plane
};

struct HatchPattern {
  OdString name, description;
  std::shared_ptr<std::vector<HatchFamily>> families = std::make_shared<std::vector<HatchFamily>>();
};

// Parses a pattern file: "*name, description", followed by a line per family: angle, x, y, along, across[, dashes]. The
// offset to the next line is given along and across the lines. A semicolon starts a comment. Skips invalid lines, and
// patterns that are too large for a drawing.
std::vector<HatchPattern> readHatchPatterns(std::string_view file);
// Finds a pattern by name, ignoring case and a leading "ACAD_". Searches the pattern files of the program, a file with
// the pattern's name in the folders of the drawing (null: the current one), then all pattern files of the user.
std::optional<HatchPattern> findHatchPattern(std::wstring_view name, bool metric,
                                             const OdDbDatabase* drawing = nullptr);
