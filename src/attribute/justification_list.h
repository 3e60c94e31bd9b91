// How attributes hang on their points, as dialogs list it: all ways, or for several lines only the nine corners and
// middles.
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
int justificationIndex(const JustificationName& justification);  // among all
const JustificationName& justificationAt(int index);
// The point that the attribute hangs on stays.
void setJustification(OdDbText& attribute, const JustificationName& justification);

void fillJustificationList(const CComboBox& list, bool severalLines);
const JustificationName& chosenJustification(const CComboBox& list);
const JustificationName& justificationNameOf(const OdDbText& attribute);
void selectJustification(const CComboBox& list, const JustificationName& justification);
