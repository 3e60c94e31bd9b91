#include "linetype/shape_file.h"

#include <cmath>
#include <set>

#include "core/path.h"
#include "core/text_file.h"

namespace {

struct GridPoint {
  int64_t x = 0, y = 0;
  bool operator==(const GridPoint&) const = default;
  GridPoint operator-(const GridPoint& other) const { return {x - other.x, y - other.y}; }
};

// Rounds a path to the grid. Merges collinear steps, and drops points whose rounding error is greater than the
// deviation of the line without them.
std::vector<GridPoint> onGrid(const PenPath& path, double unitsPerGrid) {
  struct Placed {
    GridPoint grid;
    OdGePoint2d exact;  // in grid units
  };
  std::vector<Placed> placed;
  const auto error = [](const Placed& p) {
    return std::hypot(p.exact.x - double(p.grid.x), p.exact.y - double(p.grid.y));
  };
  for (const OdGePoint2d& point : path) {
    const OdGePoint2d exact(point.x / unitsPerGrid, point.y / unitsPerGrid);
    const Placed next{{std::llround(exact.x), std::llround(exact.y)}, exact};
    if (!placed.empty() && placed.back().grid == next.grid) continue;
    if (placed.size() >= 2) {
      const Placed &middle = placed.back(), &first = placed[placed.size() - 2];
      const GridPoint a = middle.grid - first.grid, b = next.grid - middle.grid, chord = next.grid - first.grid;
      const bool straightOn = a.x * b.y == a.y * b.x && a.x * b.x + a.y * b.y > 0;
      const double length = std::hypot(double(chord.x), double(chord.y));
      const double fromChord = length == 0 ? 1e300
                                           : std::abs((middle.exact.x - double(first.grid.x)) * double(chord.y) -
                                                      (middle.exact.y - double(first.grid.y)) * double(chord.x)) /
                                                 length;
      const bool isWorse = error(first) <= error(middle) && error(next) <= error(middle) && error(middle) > fromChord;
      if (straightOn || isWorse) placed.pop_back();
    }
    placed.push_back(next);
  }
  std::vector<GridPoint> grid;
  for (const Placed& p : placed) grid.push_back(p.grid);
  return grid;
}

// Adds a pen movement, in steps of at most 127 units.
void addMove(GridPoint move, ShapeCode& code) {
  for (;;) {
    const int64_t longest = std::max(std::abs(move.x), std::abs(move.y));
    GridPoint step = move;
    if (longest > 127)
      step = {std::llround(127.0 * double(move.x) / double(longest)),
              std::llround(127.0 * double(move.y) / double(longest))};
    code.items.push_back(formatText(L"(%d,%d)", step.x, step.y));
    code.bytes += 2;
    if (longest <= 127) return;
    move = move - step;
  }
}

void add(ShapeCode& code, std::initializer_list<const wchar_t*> items, int bytes) {
  code.items.insert(code.items.end(), items.begin(), items.end());
  code.bytes += bytes;
}

// Adds multiplications before the pen movements and the inverse divisions after them, or vice versa.
void scale(ShapeCode& code, const std::vector<int>& factors, const wchar_t* before, const wchar_t* after) {
  for (int factor : factors) {
    const OdString number = formatText(L"%d", factor);
    code.items.insert(code.items.begin(), {OdString(before), number});
    code.items.insert(code.items.end(), {OdString(after), number});
    code.bytes += 4;
  }
}

// Adds the scale extent / resolution as a ratio of two integers with small factors, exact to four digits.
void addScale(double extent, int resolution, ShapeCode& code) {
  double a = extent, b = resolution;
  for (const double* number : {&a, &b}) {
    if (*number >= 10000) continue;
    const double times = std::round(10000 / *number);
    a *= times;
    b *= times;
  }
  int64_t up = std::llround(a), down = std::llround(b);
  for (;;) {
    const std::vector<int> multipliers = factorsOf(up), divisors = factorsOf(down);
    if (!multipliers.empty() && !divisors.empty()) {
      scale(code, divisors, L"3", L"4");
      scale(code, multipliers, L"4", L"3");
      return;
    }
    if (up >= 10000 && down >= 10000) {
      up = (up + 5) / 10;
      down = (down + 5) / 10;
    } else {
      up += multipliers.empty();
      down += divisors.empty();
    }
  }
}

}  // namespace

std::vector<int> factorsOf(int64_t value) {
  std::vector<int> primes;
  for (int p = 2; value >= 254 && p < 254;) {
    if (value % p == 0) {
      primes.push_back(p);
      value /= p;
    } else {
      ++p;
    }
  }
  if (value >= 254 || (value <= 1 && primes.empty())) return {};
  if (value > 1) primes.push_back(int(value));
  std::sort(primes.begin(), primes.end());
  std::vector<int> factors;
  int product = 1;
  for (int prime : primes) {
    if (prime * product >= 254) factors.push_back(std::exchange(product, 1));
    product *= prime;
  }
  if (product > 1) factors.push_back(product);
  return factors;
}

double extentOf(const std::vector<PenPath>& paths) {
  OdGePoint2d low(1e300, 1e300), high(-1e300, -1e300);
  for (const PenPath& path : paths) {
    for (const OdGePoint2d& p : path) {
      low = {std::min(low.x, p.x), std::min(low.y, p.y)};
      high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    }
  }
  return std::max({high.x - low.x, high.y - low.y, 0.0});
}

ShapeCode encodeShape(const std::vector<PenPath>& paths, int resolution) {
  const double extent = extentOf(paths);
  ShapeCode code;
  GridPoint pen;
  const auto moveTo = [&](const GridPoint& point) { addMove(point - std::exchange(pen, point), code); };
  std::vector<std::vector<GridPoint>> all;
  for (const PenPath& path : paths) all.push_back(onGrid(path, extent / resolution));
  all.push_back({GridPoint()});  // back to the insertion point
  for (const std::vector<GridPoint>& path : all) {
    if (path.empty()) continue;
    add(code, {L"002", L"9"}, 2);  // pen up
    moveTo(path[0]);
    if (code.items.back() != L"(0,0)") add(code, {L"(0,0)"}, 2);
    add(code, {L"001"}, 1);  // pen down
    if (path.size() < 2) continue;
    add(code, {L"9"}, 1);
    for (size_t i = 1; i < path.size(); ++i) moveTo(path[i]);
    add(code, {L"(0,0)"}, 2);
  }
  addScale(extent, resolution, code);
  return code;
}

// ---- The file

static OdString shapeNameOf(const OdString& heading) {
  const size_t comma = heading.rfind(L',');
  return comma == heading.npos ? OdString() : OdString(heading.mid(int(comma) + 1)).trim();
}

bool hasShape(const OdString& path, const OdString& name) {
  OdString text;
  readSupportFile(path, text);
  for (const OdString& line : linesOf(text)) {
    if (line.starts_with(L'*') && equalNoCase(shapeNameOf(line), name)) return true;
  }
  return false;
}

bool writeShape(const OdString& path, const OdString& name, const ShapeCode& code) {
  OdString text, kept;
  TextEncoding encoding = TextEncoding::kUtf8;
  if (!readToAppend(path, text, encoding)) return false;
  std::set<int> numbers;
  int number = 0;
  bool isReplaced = false;
  for (const OdString& line : linesOf(text)) {
    if (line.starts_with(L'*')) {
      const int its = int(std::wcstol(line.c_str() + 1, nullptr, 10));
      isReplaced = equalNoCase(shapeNameOf(line), name);
      if (isReplaced)
        number = its;
      else
        numbers.insert(its);
    }
    const bool isRemark = line.empty() || line.starts_with(L';');
    if (!isReplaced || isRemark) kept += line + L"\n";
  }
  if (!number) {
    number = int(numbers.size()) + 1;
    while (numbers.count(number)) ++number;
  }
  kept += formatText(L"*%d,%d,%s\n", number, code.bytes + 1, name);
  OdString line;
  std::vector<OdString> items = code.items;
  items.push_back(L"0");
  for (const OdString& item : items) {
    if (line.size() >= 118) kept += std::exchange(line, {}) + L"\n";
    line += (line.empty() ? L"" : L",") + item;
  }
  return writeTextFile(path, kept + line + L"\n", encoding);
}
