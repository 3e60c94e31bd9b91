#include "attribute/justification_list.h"

#include "attribute/attribute_value.h"
#include "windows/controls.h"

static constexpr JustificationName names[] = {
    {{23375, L"左对齐"}, OdDbText::kLeft, OdDbText::kBaseline, OdDbMText::kBottomLeft},
    {{23376, L"对齐"}, OdDbText::kAligned, OdDbText::kBaseline, OdDbMText::kBottomLeft},
    {{23379, L"布满"}, OdDbText::kFit, OdDbText::kBaseline, OdDbMText::kBottomLeft},
    {{23378, L"居中"}, OdDbText::kCenter, OdDbText::kBaseline, OdDbMText::kBottomCenter},
    {{23377, L"中间"}, OdDbText::kMiddle, OdDbText::kBaseline, OdDbMText::kMiddleCenter},
    {{23380, L"右对齐"}, OdDbText::kRight, OdDbText::kBaseline, OdDbMText::kBottomRight},
    {{23366, L"左上"}, OdDbText::kLeft, OdDbText::kTop, OdDbMText::kTopLeft},
    {{23367, L"中上"}, OdDbText::kCenter, OdDbText::kTop, OdDbMText::kTopCenter},
    {{23368, L"右上"}, OdDbText::kRight, OdDbText::kTop, OdDbMText::kTopRight},
    {{23369, L"左中"}, OdDbText::kLeft, OdDbText::kVerticalMiddle, OdDbMText::kMiddleLeft},
    {{23370, L"正中"}, OdDbText::kCenter, OdDbText::kVerticalMiddle, OdDbMText::kMiddleCenter},
    {{23371, L"右中"}, OdDbText::kRight, OdDbText::kVerticalMiddle, OdDbMText::kMiddleRight},
    {{23372, L"左下"}, OdDbText::kLeft, OdDbText::kBottom, OdDbMText::kBottomLeft},
    {{23373, L"中下"}, OdDbText::kCenter, OdDbText::kBottom, OdDbMText::kBottomCenter},
    {{23374, L"右下"}, OdDbText::kRight, OdDbText::kBottom, OdDbMText::kBottomRight}};
static constexpr size_t firstCorner = 6;

std::span<const JustificationName> justificationNames(bool severalLines) {
  return std::span(names).subspan(severalLines ? firstCorner : 0);
}
int justificationIndex(const JustificationName& justification) { return int(&justification - names); }
const JustificationName& justificationAt(int index) { return names[index]; }

// Where a text begins that ends at a point: as far away as it is long.
static OdGePoint3d startWhenRight(const OdDbText& text, const OdGePoint3d& end) {
  OdDbText moved(text);
  moved.setHorizontalMode(OdDbText::kRight), moved.setVerticalMode(OdDbText::kBaseline);
  moved.setAlignmentPoint(end);
  return moved.position();
}

void setJustification(OdDbText& text, const JustificationName& justification) {
  if (auto lines = linesOf(text)) {
    lines->setAttachment(justification.attachment);
    return setLines(text, std::move(lines));
  }
  const bool hasTwoPoints = justificationNameOf(text).needsTwoPoints();
  const OdGePoint3d start = text.position(),
                    held = text.isDefaultAlignment() || hasTwoPoints ? start : text.alignmentPoint();
  const OdGePoint3d end = hasTwoPoints ? text.alignmentPoint() : start + (start - startWhenRight(text, start));
  text.setHorizontalMode(justification.horizontal), text.setVerticalMode(justification.vertical);
  if (justification.needsTwoPoints()) {  // along the baseline that it has
    text.setPosition(start);
    text.setAlignmentPoint(end);
  } else if (text.isDefaultAlignment()) {
    text.setPosition(held);
  } else {
    text.setAlignmentPoint(held);
  }
}

void fillJustificationList(const CComboBox& list, bool severalLines) {
  list.ResetContent();
  for (const JustificationName& row : justificationNames(severalLines))
    list.AddString(row.name, justificationIndex(row));
  list.SetCurSel(0);
}

const JustificationName& chosenJustification(const CComboBox& list) {
  return names[size_t(list.GetItemData(std::max(list.GetCurSel(), 0)))];
}

const JustificationName& justificationNameOf(const OdDbText& attribute) {
  if (const auto lines = linesOf(attribute)) return names[firstCorner + size_t(lines->attachment()) - 1];
  const auto found = std::ranges::find_if(names, [&](const JustificationName& row) {
    return row.horizontal == attribute.horizontalMode() && row.vertical == attribute.verticalMode();
  });
  return found == std::end(names) ? names[0] : *found;
}

void selectJustification(const CComboBox& list, const JustificationName& justification) {
  for (int i = 0; i < list.GetCount(); ++i) {
    if (&names[size_t(list.GetItemData(i))] == &justification) list.SetCurSel(i);
  }
}
