#include "blocks/attribute.h"

#include "database/external_references.h"
#include "database/filer.h"
#include "database/upcalls.h"
#include "entities/owned_entities.h"
#include "graphics/context.h"
#include "graphics/draw.h"
#include "graphics/text_shape.h"

ODRX_DEFINE(OdDbAttributeDefinition, OdDbText, L"ATTDEF")
ODRX_DEFINE(OdDbAttribute, OdDbText, L"ATTRIB")

OdString nameInBlock(const OdDbObject& part) {
  const auto* definition = OdDbAttributeDefinition::cast(&part);
  return definition ? definition->tag().upper() : OdString();
}

namespace {

enum Flags { kInvisible = 1, kConstant = 2, kVerify = 4, kPreset = 8 };

template <class T>
OdResult put(OdDbObject& object, T& field, std::type_identity_t<T> value) {
  object.assertWriteEnabled();
  field = std::move(value);
  return eOk;
}

// The multiline text as a single line, for lists and old file versions.
OdString joinedLines(const OdDbMText& mtext) {
  OdString text = mtext.text();
  text.replace(L"\r\n", L"\\P");
  return text.substr(0, mostLettersShown);
}

// Applies position and format of the multiline text to the single-line text.
void placeLike(const OdDbMText& lines, OdDbText& text) {
  int column = (lines.attachment() - 1) % 3, row = (lines.attachment() - 1) / 3;
  text.setNormal(lines.normal());
  text.setRotation(lines.rotation());
  if (lines.textHeight() > 0) text.setHeight(lines.textHeight());
  text.setTextStyle(lines.textStyle());
  text.setHorizontalMode(OdDbText::HorizontalMode(column));
  text.setVerticalMode(OdDbText::VerticalMode(3 - row));
  text.setPosition(lines.location());
  text.setAlignmentPoint(lines.location());
}

void followLines(OdDbText& text, const OdDbMText& lines) {
  text.setTextString(joinedLines(lines));
  placeLike(lines, text);
}

std::shared_ptr<const OdDbMText> linesFrom(const OdDbText& text) {
  auto lines = std::make_shared<OdDbMText>();
  lines->setPropertiesFrom(&text);
  lines->setContents(text.textString());
  lines->setNormal(text.normal());
  lines->setRotation(text.rotation());
  lines->setTextHeight(text.height());
  lines->setTextStyle(text.textStyle());
  int column = text.horizontalMode() == OdDbText::kMiddle ? 1 : std::min<int>(text.horizontalMode(), 2);
  const bool isMiddle = text.horizontalMode() == OdDbText::kMiddle || text.verticalMode() == OdDbText::kVerticalMiddle;
  int row = text.verticalMode() == OdDbText::kTop ? 0 : isMiddle ? 1 : 2;
  lines->setAttachment(OdDbMText::AttachmentPoint(row * 3 + column + 1));
  lines->setLocation(text.isDefaultAlignment() ? text.position() : text.alignmentPoint());
  return lines;
}

// The single-line text is derived from the transformed multiline text, as mirroring it separately would
// lead to another position.
void transformLines(OdDbText& text, AttributeData& data, const OdGeMatrix3d& matrix) {
  if (!data.mtext) return;
  auto moved = std::make_shared<OdDbMText>(*data.mtext);
  if (moved->transformBy(matrix)) return;
  placeLike(*moved, text);
  data.mtext = std::move(moved);
}

// Copies share the multiline text.
bool hasRoom(OdDbDxfFiler& filer, const OdDbMText& lines) {
  return filer.refersToShared() || filer.hasRoomToRepeat(&lines, lines.contents().size() * sizeof(wchar_t));
}

void writeFields(OdDbDxfFiler& filer, const AttributeData& data, const OdString* prompt, int verticalMode,
                 int linesType) {
  filer.wrInt16(280, 0);
  if (prompt) filer.wrString(3, *prompt);
  filer.wrString(2, data.tag);
  int flags = (data.invisible ? kInvisible : 0) | (data.constant ? kConstant : 0) | (data.verifiable ? kVerify : 0) |
              (data.preset ? kPreset : 0);
  filer.wrInt16(70, flags);
  filer.wrInt16(73, data.fieldLength, 0);
  filer.wrInt16(74, verticalMode, 0);
  filer.wrInt16(280, data.lockedPosition);
  if (!data.mtext || !hasRoom(filer, *data.mtext)) return;
  filer.wrInt16(71, linesType);
  filer.wrString(101, L"Embedded Object");
  data.mtext->writeFields(filer);
}

// Returns the vertical mode, or -1 if there was none.
int readFields(OdDbDxfFiler& filer, AttributeData& data, OdString* prompt) {
  int verticalMode = -1, bytes280 = 0;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 2:
        data.tag = filer.rdString();
        break;
      case 3:
        if (prompt) *prompt = filer.rdString();
        break;
      case 70: {
        int flags = filer.rdInt16();
        data.invisible = flags & kInvisible;
        data.constant = flags & kConstant;
        data.verifiable = flags & kVerify;
        data.preset = flags & kPreset;
        break;
      }
      case 73:
        data.fieldLength = filer.rdInt16();
        break;
      case 74:
        verticalMode = filer.rdInt16();
        break;
      case 11:  // repeated in the multiline text; unless read, they would be preserved and written again after it
        filer.rdPoint3d();
        break;
      case 71:
      case 72:
        filer.rdInt16();
        break;
      case 280:  // the first one is the format version
        if (bytes280++) data.lockedPosition = filer.rdBool();
        break;
    }
  }
  data.mtext.reset();
  if (filer.atEmbeddedObjectStart()) {
    const DxfItem* const begin = filer.place();
    auto lines = std::make_shared<OdDbMText>();
    lines->readFields(filer);
    data.mtext = filer.rdOnce<const OdDbMText>(GroupHash(filer.itemsSince(begin)), std::move(lines));
  }
  return verticalMode;
}

}  // namespace

void followSingleLine(OdDbText& text) {
  auto* attribute = OdDbAttribute::cast(&text);
  auto* definition = OdDbAttributeDefinition::cast(&text);
  auto lines = attribute    ? attribute->getMTextAttribute()
               : definition ? definition->getMTextAttributeDefinition()
                            : nullptr;
  if (!lines) return;
  if (text.textString() != joinedLines(*lines)) lines->setContents(text.textString());
  lines->setNormal(text.normal());
  lines->setRotation(text.rotation());
  lines->setTextHeight(text.height());
  lines->setTextStyle(text.textStyle());
  lines->setLocation(text.isDefaultAlignment() ? text.position() : text.alignmentPoint());
  if (attribute)
    attribute->setMTextAttribute(std::move(lines));
  else
    definition->setMTextAttributeDefinition(std::move(lines));
}

OdDbAttributeDefinition::OdDbAttributeDefinition(const OdGePoint3d& position, const OdString& text, const OdString& tag,
                                                 const OdString& prompt, OdDbObjectId style)
    : OdDbText(position, text, style), prompt_(prompt) {
  data_.tag = tag;
}
OdDbAttribute::OdDbAttribute(const OdGePoint3d& position, const OdString& text, const OdString& tag, OdDbObjectId style)
    : OdDbText(position, text, style) {
  data_.tag = tag;
}

OdResult OdDbAttributeDefinition::setTag(const OdString& tag) {
  put(*this, data_.tag, tag);
  return adjustAlignment();  // the tag is the displayed text
}
OdResult OdDbAttributeDefinition::setPrompt(const OdString& prompt) { return put(*this, prompt_, prompt); }
OdResult OdDbAttributeDefinition::setInvisible(bool on) { return put(*this, data_.invisible, on); }
OdResult OdDbAttributeDefinition::setConstant(bool on) { return put(*this, data_.constant, on); }
OdResult OdDbAttributeDefinition::setVerifiable(bool on) { return put(*this, data_.verifiable, on); }
OdResult OdDbAttributeDefinition::setPreset(bool on) { return put(*this, data_.preset, on); }
OdResult OdDbAttributeDefinition::setLockPositionInBlock(bool on) { return put(*this, data_.lockedPosition, on); }

OdResult OdDbAttributeDefinition::convertIntoMTextAttributeDefinition(bool on) {
  if (on == isMTextAttributeDefinition()) return eOk;
  return put(*this, data_.mtext, on ? linesFrom(*this) : nullptr);
}
std::unique_ptr<OdDbMText> OdDbAttributeDefinition::getMTextAttributeDefinition() const {
  return data_.mtext ? cloneOf(*data_.mtext) : nullptr;
}
OdResult OdDbAttributeDefinition::setMTextAttributeDefinition(std::unique_ptr<OdDbMText> mtext) {
  if (!mtext) return eInvalidInput;
  put(*this, data_.mtext, std::move(mtext));
  return updateMTextAttributeDefinition();
}
OdResult OdDbAttributeDefinition::updateMTextAttributeDefinition() {
  if (!data_.mtext) return eNotApplicable;
  followLines(*this, *data_.mtext);
  return eOk;
}

void OdDbAttributeDefinition::matchProperties(const OdDbEntity& source, uint32_t flags) {
  OdDbText::matchProperties(source, flags);
  followSingleLine(*this);
}

OdResult OdDbAttributeDefinition::subTransformBy(const OdGeMatrix3d& matrix) {
  const OdResult result = OdDbText::subTransformBy(matrix);
  if (result == eOk) transformLines(*this, data_, matrix);
  return result;
}
OdResult OdDbAttributeDefinition::getGeomExtents(OdGeExtents3d& extents) const {
  return data_.mtext ? data_.mtext->getGeomExtents(extents) : OdDbText::getGeomExtents(extents);
}
bool OdDbAttributeDefinition::subWorldDraw(OdGiWorldDraw* draw) const {
  if (!data_.mtext) return OdDbText::subWorldDraw(draw);
  OdDbMText shown = *data_.mtext;
  shown.setContents(data_.tag);
  return shown.worldDraw(draw);
}
void OdDbAttributeDefinition::describe(Facts& facts) const {
  OdDbText::describe(facts);
  facts.append({L"tag", data_.tag});
  facts.append({L"prompt", prompt_});
}

OdResult OdDbAttributeDefinition::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbText::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbAttributeDefinition");
  writeFields(filer, data_, &prompt_, verticalMode(), 4);
  return eOk;
}
OdResult OdDbAttributeDefinition::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbText::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbAttributeDefinition")) return eBadDxfSequence;
  if (int mode = readFields(filer, data_, &prompt_); mode >= 0) takeVerticalMode(mode);
  if (data_.mtext) setTextString(joinedLines(*data_.mtext));  // the file may contain another text there
  return eOk;
}

OdResult OdDbAttribute::setTag(const OdString& tag) { return put(*this, data_.tag, tag); }
OdResult OdDbAttribute::setInvisible(bool on) { return put(*this, data_.invisible, on); }
OdResult OdDbAttribute::setLockPositionInBlock(bool on) { return put(*this, data_.lockedPosition, on); }

OdResult OdDbAttribute::convertIntoMTextAttribute(bool on) {
  if (on == isMTextAttribute()) return eOk;
  return put(*this, data_.mtext, on ? linesFrom(*this) : nullptr);
}
std::unique_ptr<OdDbMText> OdDbAttribute::getMTextAttribute() const {
  return data_.mtext ? cloneOf(*data_.mtext) : nullptr;
}
OdResult OdDbAttribute::setMTextAttribute(std::unique_ptr<OdDbMText> mtext) {
  if (!mtext) return eInvalidInput;
  put(*this, data_.mtext, std::move(mtext));
  return updateMTextAttribute();
}
OdResult OdDbAttribute::updateMTextAttribute() {
  if (!data_.mtext) return eNotApplicable;
  followLines(*this, *data_.mtext);
  return eOk;
}

OdResult OdDbAttribute::setAttributeFromBlock(const OdDbAttributeDefinition* definition,
                                              const OdGeMatrix3d& blockTransform) {
  if (!definition) return eInvalidInput;
  // Default values of external references aren't copied, except for constant attributes, which are only displayed.
  const auto block = open<OdDbBlockTableRecord>(definition->ownerId());
  const bool isOwn = definition->isConstant() || !block || !belongsToReference(*block);
  return setAttributeFromBlock(definition, blockTransform, isOwn ? definition->textString() : OdString());
}

OdResult OdDbAttribute::setAttributeFromBlock(const OdDbAttributeDefinition* definition,
                                              const OdGeMatrix3d& blockTransform, const OdString& value) {
  if (!definition) return eInvalidInput;
  assertWriteEnabled();
  OdDbText::operator=(*definition);
  data_ = definition->data_;
  if (value != definition->textString()) {
    setTextString(value);
    if (data_.mtext) {
      auto lines = std::make_shared<OdDbMText>(*data_.mtext);
      lines->setContents(value);
      data_.mtext = std::move(lines);
    }
  }
  adjustAlignment();  // depends on the length of the value instead of the tag
  return transformBy(blockTransform);
}

void OdDbAttribute::matchProperties(const OdDbEntity& source, uint32_t flags) {
  OdDbText::matchProperties(source, flags);
  followSingleLine(*this);
}

OdResult OdDbAttribute::subTransformBy(const OdGeMatrix3d& matrix) {
  const OdResult result = OdDbText::subTransformBy(matrix);
  if (result == eOk) transformLines(*this, data_, matrix);
  return result;
}
OdResult OdDbAttribute::getGeomExtents(OdGeExtents3d& extents) const {
  return data_.mtext ? data_.mtext->getGeomExtents(extents) : OdDbText::getGeomExtents(extents);
}
bool OdDbAttribute::subWorldDraw(OdGiWorldDraw* draw) const {
  const OdGiContext* context = draw->context();
  const int mode = context ? context->attributeMode : 1;
  if (mode == 0 || (mode == 1 && data_.invisible)) return true;
  return data_.mtext ? data_.mtext->worldDraw(draw) : OdDbText::subWorldDraw(draw);
}
void OdDbAttribute::describe(Facts& facts) const {
  OdDbText::describe(facts);
  facts.append({L"tag", data_.tag});
}

OdResult OdDbAttribute::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbText::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbAttribute");
  writeFields(filer, data_, nullptr, verticalMode(), 2);
  return eOk;
}
OdResult OdDbAttribute::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbText::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbAttribute")) return eBadDxfSequence;
  if (int mode = readFields(filer, data_, nullptr); mode >= 0) takeVerticalMode(mode);
  return eOk;
}

// Notifies the block reference, which draws its attributes.
void OdDbAttribute::subClose() {
  OdDbText::subClose();
  notifyOwner(*this);
}
void OdDbAttribute::subErase(bool erasing) {
  OdDbText::subErase(erasing);
  notifyOwner(*this);
}
