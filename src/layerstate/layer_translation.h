// Layers of the drawing become those of a standard: their names, their properties, and the objects on them.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "core/color.h"
#include "database/id.h"

class OdDbLayerTableRecord;

// What a layer is to become. The linetype is one of the current drawing.
struct StandardLayer {
  OdString name;
  OdCmColor color = OdCmEntityColor::fromIndex(7);
  OdDb::LineWeight lineWeight = OdDb::kLnWtByLwDefault;
  OdCmTransparency transparency = OdCmTransparency::fromPercent(0);
  OdDbObjectId linetype;
  OdString plotStyle;
  bool isInUse = false;
};
// A linetype that the drawing lacks is copied into it.
StandardLayer standardLayerFrom(const OdDbLayerTableRecord& layer);

struct LayerMapping {
  OdDbObjectId source;
  std::shared_ptr<StandardLayer> target;
};

struct TranslationSettings {
  bool colorByLayer = false, linetypeByLayer = false, transparencyByLayer = false;  // of the objects
  bool inBlocks = false, writesLog = false, showsChosenLayers = false;
};

void translateLayers(const std::vector<LayerMapping>& mappings, const TranslationSettings& settings);
// They only look like their targets from now on: names and states stay.
void restyleLayers(const std::vector<LayerMapping>& mappings, const TranslationSettings& settings);

// Appended to the log beside the drawing: what became what, and what stayed.
void writeTranslationLog(const std::vector<std::pair<OdString, OdString>>& translated,
                         const std::vector<OdString>& others);

// Mappings in a drawing file: one layer for each target, which names its sources.
struct StandardEntry {
  StandardLayer layer;
  std::vector<OdString> sources;
};
// Only wanted layers are read: their linetypes come into the current drawing. False: no drawing that can be read.
using WantedLayer = std::function<bool(const OdString& layer, const std::vector<OdString>& sources)>;
bool readStandard(const OdString& path, const WantedLayer& isWanted, std::vector<StandardEntry>& entries);
bool writeStandard(const OdString& path, const std::vector<LayerMapping>& mappings);
