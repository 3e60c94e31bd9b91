// Translates layers of the drawing to a standard: changes their names and properties, and moves their objects.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "core/color.h"
#include "database/id.h"

class OdDbLayerTableRecord;

// Target layer of a translation. The linetype id belongs to the current drawing.
struct StandardLayer {
  OdString name;
  OdCmColor color = OdCmEntityColor::fromIndex(7);
  OdDb::LineWeight lineWeight = OdDb::kLnWtByLwDefault;
  OdCmTransparency transparency = OdCmTransparency::fromPercent(0);
  OdDbObjectId linetype;
  OdString plotStyle;
  bool isInUse = false;
};
// Copies the linetype into the current drawing if it's missing.
StandardLayer standardLayerFrom(const OdDbLayerTableRecord& layer);

struct LayerMapping {
  OdDbObjectId source;
  std::shared_ptr<StandardLayer> target;
};

struct TranslationSettings {
  // Resets these properties of the objects to ByLayer.
  bool colorByLayer = false, linetypeByLayer = false, transparencyByLayer = false;
  bool inBlocks = false, writesLog = false, showsChosenLayers = false;
};

void translateLayers(const std::vector<LayerMapping>& mappings, const TranslationSettings& settings);
// Only changes the properties of the source layers, not their names and states.
void restyleLayers(const std::vector<LayerMapping>& mappings, const TranslationSettings& settings);

// Appends translated layers and the others to the log file next to the drawing.
void writeTranslationLog(const std::vector<std::pair<OdString, OdString>>& translated,
                         const std::vector<OdString>& others);

// A standard is a drawing file with one layer for each target, which stores the names of its sources.
struct StandardEntry {
  StandardLayer layer;
  std::vector<OdString> sources;
};
// Reads the layers that `isWanted` accepts, and copies their linetypes into the current drawing. Returns false if the
// file can't be read.
using WantedLayer = std::function<bool(const OdString& layer, const std::vector<OdString>& sources)>;
bool readStandard(const OdString& path, const WantedLayer& isWanted, std::vector<StandardEntry>& entries);
bool writeStandard(const OdString& path, const std::vector<LayerMapping>& mappings);
