// The fifteen text justifications and their keywords at the command line.
#pragma once
#include "entities/mtext.h"
#include "entities/text.h"

struct TextJustification {
  const wchar_t* keyword;
  OdDbText::HorizontalMode horizontal;
  OdDbText::VerticalMode vertical;
  OdDbMText::AttachmentPoint attachment;  // equivalent for multiline text

  bool needsTwoPoints() const { return horizontal == OdDbText::kAligned || horizontal == OdDbText::kFit; }
};

inline constexpr const wchar_t* kJustificationKeywords =
    L"Left Align Fit Center Middle Right TL TC TR ML MC MR BL BC BR";

const TextJustification* findJustification(std::wstring_view keyword);  // null if unknown
const TextJustification& justificationOf(const OdDbText& text);
