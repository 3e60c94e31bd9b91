#include "entities/text_justification.h"

static constexpr TextJustification kinds[] = {
    {L"Left", OdDbText::kLeft, OdDbText::kBaseline, OdDbMText::kBottomLeft},
    {L"Align", OdDbText::kAligned, OdDbText::kBaseline, OdDbMText::kBottomLeft},
    {L"Fit", OdDbText::kFit, OdDbText::kBaseline, OdDbMText::kBottomLeft},
    {L"Center", OdDbText::kCenter, OdDbText::kBaseline, OdDbMText::kBottomCenter},
    {L"Middle", OdDbText::kMiddle, OdDbText::kBaseline, OdDbMText::kMiddleCenter},
    {L"Right", OdDbText::kRight, OdDbText::kBaseline, OdDbMText::kBottomRight},
    {L"TL", OdDbText::kLeft, OdDbText::kTop, OdDbMText::kTopLeft},
    {L"TC", OdDbText::kCenter, OdDbText::kTop, OdDbMText::kTopCenter},
    {L"TR", OdDbText::kRight, OdDbText::kTop, OdDbMText::kTopRight},
    {L"ML", OdDbText::kLeft, OdDbText::kVerticalMiddle, OdDbMText::kMiddleLeft},
    {L"MC", OdDbText::kCenter, OdDbText::kVerticalMiddle, OdDbMText::kMiddleCenter},
    {L"MR", OdDbText::kRight, OdDbText::kVerticalMiddle, OdDbMText::kMiddleRight},
    {L"BL", OdDbText::kLeft, OdDbText::kBottom, OdDbMText::kBottomLeft},
    {L"BC", OdDbText::kCenter, OdDbText::kBottom, OdDbMText::kBottomCenter},
    {L"BR", OdDbText::kRight, OdDbText::kBottom, OdDbMText::kBottomRight},
};

const TextJustification* findJustification(std::wstring_view keyword) {
  for (const TextJustification& kind : kinds) {
    if (equalNoCase(kind.keyword, keyword)) return &kind;
  }
  return nullptr;
}

const TextJustification& justificationOf(const OdDbText& text) {
  for (const TextJustification& kind : kinds) {
    if (kind.horizontal == text.horizontalMode() && kind.vertical == text.verticalMode()) return kind;
  }
  return kinds[text.horizontalMode() == OdDbText::kMiddle ? 4 : 0];
}
