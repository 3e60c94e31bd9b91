// Text justifications of attributes for lists in dialogs. Multiline attributes only have the nine attachment points.
#pragma once
#include <span>

#include "core/translation.h"
#include "entities/text_justification.h"

class CComboBox;

struct JustificationName {
  Text name;
  OdDbText::HorizontalMode horizontal;
  OdDbText::VerticalMode vertical;
  OdDbMText::AttachmentPoint attachment;
  bool needsTwoPoints() const { return horizontal == OdDbText::kAligned || horizontal == OdDbText::kFit; }
  bool fitsVerticalText(bool severalLines) const {
    if (!severalLines) return vertical == OdDbText::kBaseline && horizontal != OdDbText::kFit;
    return attachment <= OdDbMText::kMiddleRight && attachment != OdDbMText::kTopRight;
  }
};

std::span<const JustificationName> justificationNames(bool severalLines);
int justificationIndex(const JustificationName& justification);  // index among all justifications, for single-line text
const JustificationName& justificationAt(int index);
// Keeps the insertion point in place.
void setJustification(OdDbText& attribute, const JustificationName& justification);

void fillJustificationList(const CComboBox& list, bool severalLines);
const JustificationName& chosenJustification(const CComboBox& list);
const JustificationName& justificationNameOf(const OdDbText& attribute);
void selectJustification(const CComboBox& list, const JustificationName& justification);
