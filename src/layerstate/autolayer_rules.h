// AUTOLAYER rules: each assigns a layer to the commands that match a pattern. The first matching rule applies.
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
  std::shared_ptr<AutoLayer> layer;  // can be shared by several rules
};
using AutoLayerRules = std::vector<AutoLayerRule>;

AutoLayerRules copyOf(const AutoLayerRules& rules);  // deep copy; shared layers remain shared among the copies
AutoLayerRules usualRules(const OdDbDatabase& drawing);

// Returns false if the file doesn't exist, or if linetypes are missing and the user cancelled.
bool readAutoLayerRules(const OdString& path, OdDbDatabase& drawing, AutoLayerRules& rules);
bool writeAutoLayerRules(const AutoLayerRules& rules, const OdString& path);

// Rules of the current drawing.
AutoLayerRules& autoLayerRules();
