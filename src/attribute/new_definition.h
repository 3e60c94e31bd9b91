// Shared code of ATTDEF and -ATTDEF: attribute modes, and placing a definition below the previous one.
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

// The definition created last in this drawing. Null if it was erased, or if another space or UCS is current.
OdDbObjectId findLastAttributeDefinition();
// Places the definition one line below `previous`, and copies its text properties, justification and layer.
void placeBelow(OdDbAttributeDefinition& definition, const OdDbAttributeDefinition& previous);
// Adds the definition to the current space; findLastAttributeDefinition() then returns it.
OdDbObjectId appendAttributeDefinition(std::unique_ptr<OdDbAttributeDefinition> definition, bool annotative);
// Asks for both end points of an Aligned or Fit text.
HostStatus askBaseline(OdDbText& text, OdDbText::HorizontalMode mode);
// Converts an angle from the X axis of the UCS to one from the X axis of the text's plane.
double textRotationInUcs(double angle);
