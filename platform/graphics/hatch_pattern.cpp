#include "graphics/hatch_pattern.h"

#include <charconv>
#include <cstdint>

#include "core/file_version.h"
#include "core/missing_files.h"
#include "core/path.h"
#include "core/text_file.h"
#include "graphics/upcalls.h"

HatchFamily HatchFamily::transformed(const OdGeMatrix3d& map) const {
  if (map == OdGeMatrix3d()) return *this;  // recalculating would change the last digits with every save
  const OdGeVector2d along = (map * OdGeVector3d(std::cos(angle), std::sin(angle), 0)).convert2d();
  HatchFamily made{along.angle(), (map * OdGePoint3d(base)).convert2d(), (map * OdGeVector3d(offset)).convert2d(),
                   dashes};
  for (double& dash : made.dashes) dash *= along.length();
  return made;
}

static std::string_view trimmed(std::string_view text) {
  size_t first = text.find_first_not_of(" \t\r"), last = text.find_last_not_of(" \t\r");
  return first == text.npos ? std::string_view() : text.substr(first, last - first + 1);
}

static std::optional<HatchFamily> readFamily(std::string_view line) {
  std::vector<double> values;
  while (!line.empty()) {
    size_t end = std::min(line.find(','), line.size());
    std::string_view word = trimmed(line.substr(0, end));
    if (word.starts_with('+')) word.remove_prefix(1);
    double value = 0;
    if (std::from_chars(word.data(), word.data() + word.size(), value).ec != std::errc() || !std::isfinite(value)) {
      return std::nullopt;
    }
    values.push_back(value);
    line.remove_prefix(std::min(end + 1, line.size()));
  }
  if (values.size() < 5 || values[4] == 0) return std::nullopt;
  HatchFamily family{values[0] * OdaPI / 180, {values[1], values[2]}, {values[3], values[4]}, {}};
  family.offset.rotateBy(family.angle);
  family.dashes.assign(values.begin() + 5, values.end());
  return family;
}

std::vector<HatchPattern> readHatchPatterns(std::string_view file) {
  std::vector<HatchPattern> patterns;
  while (!file.empty()) {
    size_t end = std::min(file.find('\n'), file.size());
    std::string_view line = file.substr(0, end);
    line = trimmed(line.substr(0, line.find(';')));
    file.remove_prefix(std::min(end + 1, file.size()));
    if (line.starts_with('*')) {
      size_t comma = std::min(line.find(','), line.size());
      HatchPattern pattern{fromUtf8(trimmed(line.substr(1, comma - 1))), {}};
      if (comma < line.size()) pattern.description = fromUtf8(trimmed(line.substr(comma + 1)));
      patterns.push_back(std::move(pattern));
    } else if (!line.empty() && !patterns.empty()) {
      if (auto family = readFamily(line)) patterns.back().families->push_back(std::move(*family));
    }
  }
  const auto isTooLong = [](const auto& list) { return list.size() > INT16_MAX; };
  std::erase_if(patterns, [&](const HatchPattern& one) {
    return isTooLong(*one.families) || std::ranges::any_of(*one.families, isTooLong, &HatchFamily::dashes);
  });
  return patterns;
}

static std::wstring_view plainName(std::wstring_view name) {
  constexpr std::wstring_view prefix = L"ACAD_";
  return equalNoCase(name.substr(0, prefix.size()), prefix) ? name.substr(prefix.size()) : name;
}

static const HatchPattern* patternIn(const OdString& path, std::wstring_view name) {
  struct File {
    std::string version;
    std::map<OdString, HatchPattern, LessNoCase> patterns;
  };
  static std::map<OdString, File> files;
  File& file = files[path];
  if (std::string now = fileVersion(path); file.version != now) {
    file.version = std::move(now);
    OdString text;
    readSupportFile(path, text);
    file.patterns.clear();
    for (HatchPattern& one : readHatchPatterns(utf8(text))) file.patterns.emplace(plainName(one.name), std::move(one));
  }
  const auto at = file.patterns.find(plainName(name));
  return at == file.patterns.end() ? nullptr : &at->second;
}

std::optional<HatchPattern> findHatchPattern(std::wstring_view name, bool metric, const OdDbDatabase* drawing) {
  // Cache: consecutive hatches usually have the same pattern, and the search for its file visits many folders.
  static struct {
    OdString name, path;
    bool metric;
    const OdDbDatabase* drawing;
    int round = 0;
  } last;
  if (last.metric == metric && last.drawing == drawing && last.round == searchRound() && equalNoCase(last.name, name)) {
    if (const HatchPattern* pattern = patternIn(last.path, name)) return *pattern;
  }
  const OdString standard = metric ? L"acadiso.pat" : L"acad.pat", ownFile = OdString(name) + L".pat";
  std::vector<OdString> paths = findPatternFiles({standard, L"tarnusr.pat", ownFile}, drawing);
  paths.push_back(visiblePath(resourceFolder() + "/patterns/") + standard);
  std::ranges::move(ownPatternFiles(), std::back_inserter(paths));
  for (const OdString& path : paths) {
    if (const HatchPattern* pattern = patternIn(path, name)) {
      last = {OdString(name), path, metric, drawing, searchRound()};
      return *pattern;
    }
  }
  return std::nullopt;
}
