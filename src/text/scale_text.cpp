// SCALETEXT: another height for texts, about a point of each that stays.
#include "annotation/annotative.h"
#include "app/command.h"
#include "app/remembered.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/needed_precision.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/pick_object.h"
#include "editor/selection.h"
#include "text/justification.h"
#include "windows/resources.h"

namespace {

constexpr Text optionHeading{23117, L"\n输入缩放的基点选项"};
constexpr Text askOption{
    23118,
    L"\n[现有(E)/左对齐(L)/居中(C)/中间(M)/右对齐(R)/左上(TL)/中上(TC)/右上(TR)/左中(ML)/正中(MC)/右中(MR)/左下(BL)/"
    L"中下(BC)/右下(BR)] <%s>: "};
constexpr Keywords options{35005,
                           L"Existing Left Center Middle Right TL TC TR ML MC MR BL BC BR _Existing Left Center "
                           L"Middle Right TL TC TR ML MC MR BL BC BR"};
constexpr Text askHeight{23119, L"\n指定新模型高度或 [图纸高度(P)/匹配对象(M)/比例因子(S)] <%s>: "};
constexpr Keywords heightOptions{35006, L"Scale Match Paper _Scale Match Paper"};
constexpr Text askMatch{23120, L"\n选择具有所需高度的文字对象: "};
constexpr Text notAText{23145, L"\n*选择无效*"};
constexpr Text matchedHeight{23143, L"\n高度=%s"};
constexpr Text askPaperHeight{23139, L"\n指定新图纸高度 <%s>: "};
constexpr Text askFactor{23121, L"指定缩放比例或 [参照(R)] <%s>: "};
constexpr Keywords referenceOption{35007, L"Reference _Reference"};
constexpr Text askReferenceLength{23137, L"\n指定参照长度 <1>: "};
constexpr Text askNewLength{23138, L"\n指定新长度: "};
constexpr Text changedObjects{23140, L"\n%d 个对象已更改"};
constexpr Text ignoredPlain{23141, L"\n%s 个非注释性对象已忽略"};
constexpr Text ignoredAnnotative{23142, L"\n%s 个注释性对象已忽略"};

constexpr struct {
  const wchar_t* keyword;
  Text label;
} labels[] = {
    {L"Existing", {23146, L"现有"}}, {L"Left", {23122, L"左对齐"}},  {L"Center", {23125, L"居中"}},
    {L"Middle", {23126, L"中间"}},   {L"Right", {23127, L"右对齐"}}, {L"TL", {23128, L"左上"}},
    {L"TC", {23129, L"中上"}},       {L"TR", {23130, L"右上"}},      {L"ML", {23131, L"左中"}},
    {L"MC", {23132, L"正中"}},       {L"MR", {23133, L"右中"}},      {L"BL", {23134, L"左下"}},
    {L"BC", {23135, L"中下"}},       {L"BR", {23136, L"右下"}},
};

constexpr Remembered<OdString> lastBase{L"Just", L"Existing"};
constexpr Remembered<double> lastFactor{L"Scaleing", 2.0};
constexpr Remembered<double> lastHeight{L"ScaleHeight", -1.0};  // negative: none yet

OdString labelOf(const OdString& keyword) {
  for (const auto& row : labels) {
    if (row.keyword == keyword) return row.label;
  }
  return {};
}

OdString heightText(double height) { return kvdbRToS(height, kCurrentUnit, neededPrecision(height)); }

bool isAnnotative(const OdDbEntity& entity) { return getObjectAnnotative(&entity); }

enum class HeightKind { kModel, kPaper, kFactor };

// One run over the selection: a height for some texts, or a factor for all.
struct Scaling {
  HeightKind kind;
  double value;
  const TextJustification* base;  // null: each text's own point
  int changed = 0, ignored = 0;
  double heightBefore = 0;  // of the text changed last

  void scale(OdDbObjectId id);

 private:
  void scaleLine(OdDbText& text);
  void scaleLines(OdDbMText& text);
  bool scaleAttributeLines(OdDbText& text);
  double newHeight(double old) {
    heightBefore = old;
    return kind == HeightKind::kFactor ? old * value : value;
  }
};

void Scaling::scaleLine(OdDbText& text) {
  const TextJustification own = justificationOf(text);
  const double old = text.height(), height = newHeight(old);
  if (base) setTextJustificationKeepPosition(text, *base);  // hangs there while it grows
  if (!base && own.needsTwoPoints()) {
    const OdGePoint3d start = text.position();
    text.setAlignmentPoint(start + (text.alignmentPoint() - start) * (height / old));
  }
  text.setHeight(height);
  if (base) setTextJustificationKeepPosition(text, own);
}

void Scaling::scaleLines(OdDbMText& text) {
  const OdDbMText::AttachmentPoint own = text.attachment();
  const double old = text.textHeight(), height = newHeight(old);
  int columns = OdDbMText::kNoColumns;
  text.getColumnType(columns);
  if (base) setAttachmentKeepPosition(text, base->attachment);
  text.setTextHeight(height);
  text.setHeight(text.height() * height / old);
  if (columns != OdDbMText::kDynamicColumns) text.setWidth(text.width() * height / old);
  setAttachmentKeepPosition(text, own);
}

bool Scaling::scaleAttributeLines(OdDbText& text) {
  auto attribute = castTo<OdDbAttribute>(&text);
  auto definition = castTo<OdDbAttributeDefinition>(&text);
  auto lines = attribute    ? attribute->getMTextAttribute()
               : definition ? definition->getMTextAttributeDefinition()
                            : nullptr;
  if (!lines) return false;
  scaleLines(*lines);
  if (attribute) attribute->setMTextAttribute(std::move(lines));
  if (definition) definition->setMTextAttributeDefinition(std::move(lines));
  return true;
}

void Scaling::scale(OdDbObjectId id) {
  if (auto reference = open<OdDbBlockReference>(id)) {
    for (const OdDbAttribute* attribute : reference->attributes()) scale(attribute->objectId());
    return;
  }
  auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
  auto text = castTo<OdDbText>(entity.get());
  auto lines = castTo<OdDbMText>(entity.get());
  if (!text && !lines) return;
  if (kind != HeightKind::kFactor && isAnnotative(*entity) != (kind == HeightKind::kPaper)) {
    ++ignored;
    return;
  }
  ++changed;
  if (kind == HeightKind::kFactor && value == 1) return;
  if (lines) {
    scaleLines(*lines);
  } else if (!scaleAttributeLines(*text)) {
    scaleLine(*text);
  }
}

class CKvScaleTextCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"ScaleTextCmd"; }
  int execute() override;

  HostStatus askBasePoint();
  HostStatus askNewHeight();
  HostStatus byOption(const OdString& option, double usual);
  void scaleAll(HeightKind kind, double value);

  OdDbObjectIdArray ids_;
  const TextJustification* base_ = nullptr;
  OdString baseName_;
};

int CKvScaleTextCmd::execute() {
  SelectionSet selected;
  kvedInitGet(kNoEnter);
  if (HostStatus status = kvedSSGet(L":L:C", selected, justifiableTexts()); status != RTNORM) return status;
  ids_ = selected.ids();
  const HostStatus status = askBasePoint();
  return status == RTNORM ? askNewHeight() : status;
}

HostStatus CKvScaleTextCmd::askBasePoint() {
  baseName_ = lastBase.get();
  kvutPrintf(optionHeading);
  kvedInitGet(0, options);
  const HostStatus status = kvedGetKword(formatText(askOption, labelOf(baseName_)), baseName_);
  base_ = findJustification(baseName_);
  return status == RTNONE ? RTNORM : status;
}

// Of the first selected text; in a block its attributes come first, the last one at that, then its own texts.
double heightIn(OdDbObjectId id) {
  auto entity = open<OdDbEntity>(id);
  if (auto text = castTo<OdDbText>(entity.get())) return text->height();
  if (auto text = castTo<OdDbMText>(entity.get())) return text->textHeight();
  auto reference = castTo<OdDbBlockReference>(entity.get());
  if (!reference) return 0;
  const auto attributes = reference->attributes();
  if (!attributes.isEmpty()) return attributes.last()->height();
  auto block = open<OdDbBlockTableRecord>(reference->blockTableRecord());
  if (!block) return 0;
  for (OdDbObjectId part : block->newIterator()) {
    auto text = open<OdDbEntity>(part);
    if (castTo<OdDbText>(text.get()) || castTo<OdDbMText>(text.get())) {
      return heightIn(part) * std::abs(reference->scaleFactors().sx);
    }
  }
  return 0;
}

HostStatus CKvScaleTextCmd::askNewHeight() {
  double usual = lastHeight.get();
  if (usual < 0) usual = realVariable(L"TEXTSIZE");
  if (usual == 0) usual = heightIn(ids_.first());
  for (;;) {
    double height = usual;
    kvedInitGet(kNoZero | kNoNegative, heightOptions);
    HostStatus status = kvedGetDist(nullptr, formatText(askHeight, heightText(usual)), height);
    if (status == RTCAN) return status;
    if (status == RTNORM || status == RTNONE) {
      scaleAll(HeightKind::kModel, height);
      return RTNORM;
    }
    OdString option;
    if (status != RTKWORD || kvedGetInput(option) != RTNORM) continue;
    status = byOption(option, usual);
    if (status == RTNORM || status == RTNONE || status == RTCAN) return status;
  }
}

HostStatus askScaleFactor(double& factor) {
  factor = lastFactor.get();
  for (;;) {
    kvedInitGet(kNoZero | kNoNegative, referenceOption);
    HostStatus status = kvedGetDist(nullptr, formatText(askFactor, kvdbRToS(factor)), factor);
    if (status == RTNORM || status == RTNONE) return RTNORM;
    if (status != RTKWORD) return RTCAN;
    double reference = 1, length = 1;
    kvedInitGet(kNoZero | kNoNegative);
    status = kvedGetDist(nullptr, askReferenceLength, reference);
    if (status != RTNORM && status != RTNONE) continue;
    kvedInitGet(kNoEnter | kNoZero | kNoNegative);
    if (kvedGetDist(nullptr, askNewLength, length) != RTNORM) continue;
    factor = length / reference;
    return RTNORM;
  }
}

// Also of a text inside blocks, as large as it is seen.
HostStatus pickMatchHeight(double& height) {
  const auto isText = [](const NestedPick& picked) {
    const OdRxClass* kind = picked.id.objectClass();
    return kind->isDerivedFrom(OdDbText::desc()) || kind->isDerivedFrom(OdDbMText::desc()) ||
           (kvutPrintf(notAText), false);
  };
  NestedPick picked;
  if (const Picked answer = pickNested({askMatch}, isText, picked); answer != Picked::kObject) return statusOf(answer);
  height = heightIn(picked.id);
  const OdDbObjectId holder = open<OdDbEntity>(picked.id)->ownerId();  // an attribute lies in the drawing itself
  for (OdDbObjectId container : picked.containers) {
    if (container == holder) continue;
    if (auto reference = open<OdDbBlockReference>(container)) height *= std::abs(reference->scaleFactors().sy);
  }
  return RTNORM;
}

HostStatus CKvScaleTextCmd::byOption(const OdString& option, double usual) {
  double value = usual;
  if (equalNoCase(option, L"Scale")) {
    if (askScaleFactor(value) != RTNORM) return RTNONE;
    lastFactor.set(value);
    scaleAll(HeightKind::kFactor, value);
    return RTNORM;
  }
  if (equalNoCase(option, L"Match")) {
    if (HostStatus status = pickMatchHeight(value); status != RTNORM) return status;
    kvutPrintf(matchedHeight, kvdbRToS(value));
    scaleAll(HeightKind::kModel, value);
    return RTNORM;
  }
  const double factor = modelPerPaper(*curDatabase());
  value = usual / factor;
  kvedInitGet(kNoZero | kNoNegative);
  const HostStatus status = kvedGetDist(nullptr, formatText(askPaperHeight, heightText(value)), value);
  if (status != RTNORM && status != RTNONE) return RTNONE;
  scaleAll(HeightKind::kPaper, value * factor);
  return RTNORM;
}

void CKvScaleTextCmd::scaleAll(HeightKind kind, double value) {
  lastBase.set(baseName_);
  Scaling scaling{kind, value, base_};
  for (OdDbObjectId id : ids_) scaling.scale(id);
  if (scaling.changed) kvutPrintf(changedObjects, scaling.changed);
  if (scaling.ignored) {
    kvutPrintf(kind == HeightKind::kPaper ? ignoredPlain : ignoredAnnotative, kvdbRToS(scaling.ignored, -1, 0));
  }
  lastHeight.set(kind == HeightKind::kFactor ? scaling.heightBefore : value);
}

ANNOUNCE_COMMAND(CKvScaleTextCmd);

}  // namespace
