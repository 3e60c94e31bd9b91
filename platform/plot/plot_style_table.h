// Files that say how things are plotted: by colour (.ctb) or by name (.stb).
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "graphics/plot_pen.h"

class OdDbDatabase;

struct PlotStyle {
  OdString name;
  PlotPen pen;
  bool hasLinetype = false;  // of its own, by a number: the files don't say what the dashes are
  bool operator==(const PlotStyle&) const = default;
};

// In the order of the file. It is looked up in the folders for plot style tables, then among what came with the
// drawing. False when there is no such file or it is damaged.
bool readPlotStyles(const OdDbDatabase& drawing, const OdString& file, std::vector<PlotStyle>& styles);
bool readPlotStyleNames(const OdDbDatabase& drawing, const OdString& file, OdArray<OdString>& names);
