// JUSTIFYTEXT: another point to hang texts on, without moving them.
#include "app/command.h"
#include "app/remembered.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/variables.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "text/justification.h"
#include "windows/resources.h"

namespace {

constexpr Text askOption{23009,
                         L"\n输入对正选项\n[左对齐(L)/对齐(A)/布满(F)/居中(C)/中间(M)/右对齐(R)/左上(TL)/中上(TC)/"
                         L"右上(TR)/左中(ML)/正中(MC)/"
                         L"右中(MR)/左下(BL)/中下(BC)/右下(BR)] <%s>: "};
constexpr Keywords options{25051,
                           L"Left Align Fit Center Middle Right TL TC TR ML MC MR BL BC BR _Left Align Fit Center "
                           L"Middle Right TL TC TR ML MC MR BL BC BR"};
constexpr struct {
  const wchar_t* keyword;
  Text label;
} labels[] = {
    {L"Left", {23012, L"左对齐"}}, {L"Align", {23013, L"对齐"}},  {L"Fit", {23014, L"布满"}},
    {L"Center", {23015, L"居中"}}, {L"Middle", {23016, L"中间"}}, {L"Right", {23017, L"右对齐"}},
    {L"TL", {23018, L"左上"}},     {L"TC", {23019, L"中上"}},     {L"TR", {23020, L"右上"}},
    {L"ML", {23021, L"左中"}},     {L"MC", {23022, L"正中"}},     {L"MR", {23023, L"右中"}},
    {L"BL", {23024, L"左下"}},     {L"BC", {23025, L"中下"}},     {L"BR", {23026, L"右下"}},
};
constexpr Remembered<OdString> lastChoice{L"JustType", L"Left"};

OdString labelOf(const OdString& keyword) {
  for (const auto& row : labels) {
    if (equalNoCase(row.keyword, keyword)) return row.label;
  }
  return {};
}

class CKvJustifytextCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"JustifyTextCmd"; }
  int execute() override;
};

void justify(OdDbObjectId id, const TextJustification& justification) {
  if (auto text = open<OdDbText>(id, OdDb::kForWrite)) setTextJustificationKeepPosition(*text, justification);
  if (auto text = open<OdDbMText>(id, OdDb::kForWrite)) setAttachmentKeepPosition(*text, justification.attachment);
  auto reference = open<OdDbBlockReference>(id);
  if (!reference) return;
  for (const OdDbAttribute* attribute : reference->attributes()) justify(attribute->objectId(), justification);
}

int CKvJustifytextCmd::execute() {
  if (!shortVariable(L"PICKFIRST", 1)) clearPickfirst();
  SelectionSet selected;
  if (HostStatus status = kvedSSGet(L":L:C", selected, justifiableTexts()); status != RTNORM) return status;
  OdString choice = lastChoice.get();
  kvedInitGet(0, options);
  const HostStatus status = kvedGetKword(formatText(askOption, labelOf(choice)), choice);
  if (status != RTNORM && status != RTNONE) return status;
  const TextJustification* justification = findJustification(choice);
  if (!justification) return RTERROR;
  lastChoice.set(choice);
  for (const SelectedObject& object : selected) justify(object.id, *justification);
  return RTNORM;
}

ANNOUNCE_COMMAND(CKvJustifytextCmd);

}  // namespace
