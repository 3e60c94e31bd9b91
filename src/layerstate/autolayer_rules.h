// Which commands draw on which layer: patterns of command names, the first that matches counts.
#pragma once
#include <memory>
#include <vector>

#include "core/color.h"
#include "database/id.h"

struct AutoLayer {
  OdString name;
  OdCmColor color = OdCmEntityColor::fromIndex(7);
  OdDbObjectId linetype;
  int lineWeight = OdDb::kLnWtByLwDefault;
};
struct AutoLayerRule {
  OdString commands;
  std::shared_ptr<AutoLayer> layer;  // several rules may share one
};
using AutoLayerRules = std::vector<AutoLayerRule>;

AutoLayerRules copyOf(const AutoLayerRules& rules);  // with layers of their own, shared as before
AutoLayerRules usualRules(const OdDbDatabase& drawing);

// False: there is no such file, or the user didn't want it without its linetypes.
bool readAutoLayerRules(const OdString& path, OdDbDatabase& drawing, AutoLayerRules& rules);
bool writeAutoLayerRules(const AutoLayerRules& rules, const OdString& path);

// Those in force in the current drawing.
AutoLayerRules& autoLayerRules();
