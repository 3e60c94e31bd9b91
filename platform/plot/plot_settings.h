// Devices, papers and style tables for plotting, and the way to set them.
#pragma once
#include "core/text.h"

class OdDbPlotSettings;

struct PaperSize {
  OdString canonicalName, localName;
  double width, height;  // millimetres
  int units;             // in which it is measured: 0 inches, 1 millimetres
};

class PlotSettingsValidator {
 public:
  const std::vector<OdString>& devices() const;           // "None" first
  const std::vector<PaperSize>& papers() const;           // the same for every device
  std::vector<OdString> styleTables(bool byColor) const;  // full paths, of the folders for them

  // eKeyNotFound for what is not in the lists; nothing changes then.
  OdResult setDevice(OdDbPlotSettings& settings, const OdString& name, const OdString& media = {}) const;
  OdResult setMedia(OdDbPlotSettings& settings, const OdString& canonicalName) const;  // and the units of the paper
  OdResult setPaperUnits(OdDbPlotSettings& settings, int units) const;  // 0 inches, 1 millimetres, 2 pixels
  OdResult setRotation(OdDbPlotSettings& settings, int quarterTurns) const;
  OdResult setStyleTable(OdDbPlotSettings& settings, const OdString& name) const;  // empty: none
};
const PlotSettingsValidator* plotSettingsValidator();

// Full paths of the plot style tables that the current drawing can use.
bool kvSearchPlotStyleList(std::vector<OdString>& paths, int how = 1);
