// Hatch patterns: families of parallel lines, and the files that define them.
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
  OdGePoint2d base;            // where the first line begins its dashes
  OdGeVector2d offset;         // to the next line, in the plane of the hatch
  std::vector<double> dashes;  // > 0 drawn, < 0 gap, 0 dot; none: a whole line

  HatchFamily transformed(const OdGeMatrix3d& map) const;  // in the plane
};

struct HatchPattern {
  OdString name, description;
  std::shared_ptr<std::vector<HatchFamily>> families = std::make_shared<std::vector<HatchFamily>>();
};

// Files: "*name, description", then a line for each family: angle, x, y, along, across[, dashes]. The offset is given
// along and across the lines; ";" begins a remark. Lines that can't be read are left out, and so are patterns of more
// than drawings can hold.
std::vector<HatchPattern> readHatchPatterns(std::string_view file);
// By name, case ignored, with or without a leading "ACAD_". In the pattern files that come with the system, then in a
// file of the pattern's own name: for a drawing, or without one for that at work.
std::optional<HatchPattern> findHatchPattern(std::wstring_view name, bool metric,
                                             const OdDbDatabase* drawing = nullptr);
// Those that are there: of the user and the program, then beside the drawing, which others may have put there. The
// services set their search. Null: only our own.
extern std::vector<OdString> (*findPatternFiles)(const std::vector<OdString>& names, const OdDbDatabase* drawing);
