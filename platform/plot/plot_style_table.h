// Reads plot style tables, which define pens by colour (.ctb) or by name (.stb).
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "graphics/plot_pen.h"

class OdDbDatabase;

struct PlotStyle {
  OdString name;
  PlotPen pen;
  bool hasLinetype = false;  // a numbered linetype; the files don't define its dashes
  bool operator==(const PlotStyle&) const = default;
};

// Returns the styles in the order of the file. Searches the plot style folders, then the files that came with the
// drawing. False if there is no such file or it is damaged.
bool readPlotStyles(const OdDbDatabase& drawing, const OdString& file, std::vector<PlotStyle>& styles);
bool readPlotStyleNames(const OdDbDatabase& drawing, const OdString& file, OdArray<OdString>& names);
