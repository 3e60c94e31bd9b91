// Changes the justification or height of text without moving it.
#pragma once
#include "entities/text_justification.h"

struct OdResBuf;

// Changes only the insertion point; the text itself stays in place.
void setTextJustificationKeepPosition(OdDbText& text, const TextJustification& justification);
// The location that keeps the text box in place with another attachment point.
OdGePoint3d mtextLocationForAttachment(const OdDbMText& text, OdDbMText::AttachmentPoint target);
void setAttachmentKeepPosition(OdDbMText& text, OdDbMText::AttachmentPoint target);

// Selection filter: text, attribute definitions and blocks with attributes, on unlocked layers.
const std::vector<OdResBuf>& justifiableTexts();
