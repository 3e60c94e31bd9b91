// Another justification or height for texts that stay where they are.
#pragma once
#include "entities/text_justification.h"

struct OdResBuf;

// The text keeps its place; only the point that it hangs on is another one.
void setTextJustificationKeepPosition(OdDbText& text, const TextJustification& justification);
// Where a text of several lines must lie with another attachment for its box to stay.
OdGePoint3d mtextLocationForAttachment(const OdDbMText& text, OdDbMText::AttachmentPoint target);
void setAttachmentKeepPosition(OdDbMText& text, OdDbMText::AttachmentPoint target);

// Texts, attribute definitions, and blocks with attributes, on layers that aren't locked.
const std::vector<OdResBuf>& justifiableTexts();
