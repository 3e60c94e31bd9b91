// What ATTDEF and its form for the command line share: the modes, and the definition made before, under which the next
// one may be placed.
#pragma once
#include <memory>

#include "entities/text.h"

class OdDbAttributeDefinition;

enum AttributeModes {  // bits of AFLAGS
  kInvisible = 1,
  kConstant = 2,
  kVerify = 4,
  kPreset = 8,
  kLockedPosition = 16,
  kSeveralLines = 32
};
void applyModes(OdDbAttributeDefinition& definition, int modes);

// The last one made in this drawing; null once it is gone, or another space or UCS is current.
OdDbObjectId findLastAttributeDefinition();
// One line below it, with its text properties, justification and layer.
void placeBelow(OdDbAttributeDefinition& definition, const OdDbAttributeDefinition& previous);
// Into the current space; it is the last one from then on.
OdDbObjectId appendAttributeDefinition(std::unique_ptr<OdDbAttributeDefinition> definition, bool annotative);
// For texts that run from one point to another.
HostStatus askBaseline(OdDbText& text, OdDbText::HorizontalMode mode);
// From the X axis of the UCS to that of the text's plane.
double textRotationInUcs(double angle);
