// Devices, paper sizes and plot style tables, and functions to set them in a page setup.
#pragma once
#include "core/text.h"

class OdDbPlotSettings;

struct PaperSize {
  OdString canonicalName, localName;
  double width, height;  // millimetres
  int units;             // unit in which the size is given: 0 inches, 1 millimetres
};

class PlotSettingsValidator {
 public:
  const std::vector<OdString>& devices() const;           // begins with "None"
  const std::vector<PaperSize>& papers() const;           // the same for every device
  std::vector<OdString> styleTables(bool byColor) const;  // full paths from the plot style folders

  // All setters return eKeyNotFound and change nothing for a value that isn't in the lists.
  OdResult setDevice(OdDbPlotSettings& settings, const OdString& name, const OdString& media = {}) const;
  OdResult setMedia(OdDbPlotSettings& settings, const OdString& canonicalName) const;  // also sets the paper units
  OdResult setPaperUnits(OdDbPlotSettings& settings, int units) const;  // 0 inches, 1 millimetres, 2 pixels
  OdResult setRotation(OdDbPlotSettings& settings, int quarterTurns) const;
  OdResult setStyleTable(OdDbPlotSettings& settings, const OdString& name) const;  // empty: no table
};
const PlotSettingsValidator* plotSettingsValidator();

// Full paths of the plot style tables that are available to the current drawing.
bool kvSearchPlotStyleList(std::vector<OdString>& paths, int how = 1);
