#include "plot/plot_settings.h"

#include "core/find_files.h"
#include "core/path.h"
#include "database/database.h"
#include "database/layout.h"
#include "services/folders.h"

const PlotSettingsValidator* plotSettingsValidator() {
  static const auto* validator = new PlotSettingsValidator;
  return validator;
}

const std::vector<OdString>& PlotSettingsValidator::devices() const {
  static const std::vector<OdString> names{L"None", L"PDF", L"PNG"};
  return names;
}

const std::vector<PaperSize>& PlotSettingsValidator::papers() const {
  static const auto* all = [] {
    auto* papers = new std::vector<PaperSize>;
    const auto add = [&](const OdString& name, double width, double height, int units) {
      const double unit = units ? 1 : 25.4;
      papers->push_back({formatText(L"%s_(%.2f_x_%.2f_%s)", name, width, height, units ? L"MM" : L"Inches"),
                         formatText(L"%s (%.2f x %.2f %s)", name, width, height, units ? L"mm" : L"inches"),
                         width * unit, height * unit, units});
    };
    const std::pair<double, double> iso[] = {{841, 1189}, {594, 841}, {420, 594}, {297, 420}, {210, 297}};
    for (int i = 4; i >= 0; --i) {
      const OdString name = formatText(L"ISO_A%d", i);
      add(name, iso[i].second, iso[i].first, 1);
      add(name, iso[i].first, iso[i].second, 1);
    }
    const auto addInches = [&](const wchar_t* series, std::initializer_list<std::pair<double, double>> sizes) {
      wchar_t letter = L'A';
      for (const auto& [width, height] : sizes) {
        const OdString name = formatText(L"%s_%c", series, letter++);
        add(name, height, width, 0);
        add(name, width, height, 0);
      }
    };
    addInches(L"ANSI", {{8.5, 11}, {11, 17}, {17, 22}, {22, 34}, {34, 44}});
    addInches(L"ARCH", {{9, 12}, {12, 18}, {18, 24}, {24, 36}, {36, 48}});
    return papers;
  }();
  return *all;
}

std::vector<OdString> PlotSettingsValidator::styleTables(bool byColor) const {
  std::vector<OdString> paths;
  OdString folders;
  kvedGetEnv(L"PrinterStyleSheetDir", folders);
  std::vector<OdString> places = SplitPahtUseSemicolon(folders);
  if (const OdDbDatabase* drawing = workingDatabase()) places.push_back(folderOf(drawing->getFilename()));
  for (const OdString& folder : places)
    for (const OdString& path : findFiles(joinPath(folder, byColor ? L"*.ctb" : L"*.stb")))
      if (std::ranges::none_of(paths, [&](const OdString& one) { return equalNoCase(fileName(one), fileName(path)); }))
        paths.push_back(path);
  return paths;
}

OdResult PlotSettingsValidator::setDevice(OdDbPlotSettings& settings, const OdString& name,
                                          const OdString& media) const {
  for (const OdString& device : devices()) {
    if (!equalNoCase(device, name)) continue;
    if (!media.empty()) {
      if (OdResult result = setMedia(settings, media)) return result;
    }
    auto changed = settings.settings();
    changed.device = device == devices().front() ? OdString(L"none") : device;
    settings.setSettings(changed);
    return eOk;
  }
  return eKeyNotFound;
}

OdResult PlotSettingsValidator::setMedia(OdDbPlotSettings& settings, const OdString& name) const {
  constexpr double margin = 5;
  for (const PaperSize& paper : papers()) {
    if (!equalNoCase(paper.canonicalName, name)) continue;
    auto changed = settings.settings();
    changed.media = paper.canonicalName;
    changed.paperWidth = paper.width;
    changed.paperHeight = paper.height;
    changed.paperUnits = paper.units;
    changed.marginLeft = changed.marginBottom = changed.marginRight = changed.marginTop = margin;
    // Moves the origin to the corner of the paper, as on layouts without margins; otherwise the margins would shift the
    // plot.
    constexpr int plotTypeLayout = 5;
    if (changed.plotType == plotTypeLayout) changed.origin = {-margin, -margin};
    settings.setSettings(changed);
    return eOk;
  }
  return eKeyNotFound;
}

OdResult PlotSettingsValidator::setPaperUnits(OdDbPlotSettings& settings, int units) const {
  if (units < 0 || units > 2) return eOutOfRange;
  auto changed = settings.settings();
  changed.paperUnits = units;
  settings.setSettings(changed);
  return eOk;
}

OdResult PlotSettingsValidator::setRotation(OdDbPlotSettings& settings, int quarterTurns) const {
  if (quarterTurns < 0 || quarterTurns > 3) return eOutOfRange;
  auto changed = settings.settings();
  changed.rotation = quarterTurns;
  settings.setSettings(changed);
  return eOk;
}

OdResult PlotSettingsValidator::setStyleTable(OdDbPlotSettings& settings, const OdString& name) const {
  if (!name.empty()) {
    bool isKnown = false;
    for (bool byColor : {true, false}) {
      for (const OdString& path : styleTables(byColor)) isKnown |= equalNoCase(fileName(path), fileName(name));
    }
    if (!isKnown) return eKeyNotFound;
  }
  auto changed = settings.settings();
  changed.styleSheet = fileName(name);
  // Choosing a table also switches plot styles on.
  if (!name.empty()) changed.flags |= OdDbPlotSettings::kPlotPlotStyles;
  settings.setSettings(changed);
  return eOk;
}

bool kvSearchPlotStyleList(std::vector<OdString>& paths, int /*how*/) {
  paths = plotSettingsValidator()->styleTables(!workingDatabase() || workingDatabase()->plotStyleMode());
  return !paths.empty();
}
