// Attributes: named values of a block reference, and their definitions in the block.
#pragma once
#include "entities/mtext.h"
#include "entities/text.h"

// Data common to definitions and attributes: tag, flags, and multiline text.
struct AttributeData {
  OdString tag;
  int fieldLength = 0;
  bool invisible = false, constant = false, verifiable = false, preset = false, lockedPosition = false;
  std::shared_ptr<const OdDbMText> mtext;  // immutable; null for a single line
};

class OdDbAttributeDefinition : public OdDbText {
  ODRX_CLASS(OdDbAttributeDefinition, OdDbText)
 public:
  OdDbAttributeDefinition() = default;
  OdDbAttributeDefinition(const OdGePoint3d& position, const OdString& text, const OdString& tag,
                          const OdString& prompt, OdDbObjectId style = {});

  const OdString& tag() const { return data_.tag; }
  const OdString& tagConst() const { return data_.tag; }
  OdResult setTag(const OdString& tag);
  const OdString& prompt() const { return prompt_; }
  OdResult setPrompt(const OdString& prompt);
  int fieldLength() const { return data_.fieldLength; }
  bool isInvisible() const { return data_.invisible; }
  OdResult setInvisible(bool on);
  bool isConstant() const { return data_.constant; }
  OdResult setConstant(bool on);
  bool isVerifiable() const { return data_.verifiable; }
  OdResult setVerifiable(bool on);
  bool isPreset() const { return data_.preset; }
  OdResult setPreset(bool on);
  bool lockPositionInBlock() const { return data_.lockedPosition; }
  OdResult setLockPositionInBlock(bool on);

  bool isMTextAttributeDefinition() const { return data_.mtext != nullptr; }
  OdResult convertIntoMTextAttributeDefinition(bool on);
  std::unique_ptr<OdDbMText> getMTextAttributeDefinition() const;  // a copy; null for a single line
  OdResult setMTextAttributeDefinition(std::unique_ptr<OdDbMText> mtext);
  OdResult updateMTextAttributeDefinition();  // updates text, position and extents from the multiline text

  void matchProperties(const OdDbEntity& source, uint32_t flags) override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  const OdString& shownText() const override { return data_.tag; }
  int verticalModeGroup() const override { return 74; }

 private:
  friend class OdDbAttribute;
  AttributeData data_;
  OdString prompt_;
};

class OdDbAttribute : public OdDbText {
  ODRX_CLASS(OdDbAttribute, OdDbText)
 public:
  OdDbAttribute() = default;
  OdDbAttribute(const OdGePoint3d& position, const OdString& text, const OdString& tag, OdDbObjectId style = {});

  const OdString& tag() const { return data_.tag; }
  const OdString& tagConst() const { return data_.tag; }
  OdResult setTag(const OdString& tag);
  int fieldLength() const { return data_.fieldLength; }
  bool isInvisible() const { return data_.invisible; }
  OdResult setInvisible(bool on);
  bool isConstant() const { return data_.constant; }
  bool isVerifiable() const { return data_.verifiable; }
  bool isPreset() const { return data_.preset; }
  bool lockPositionInBlock() const { return data_.lockedPosition; }
  OdResult setLockPositionInBlock(bool on);

  bool isMTextAttribute() const { return data_.mtext != nullptr; }
  OdResult convertIntoMTextAttribute(bool on);
  std::unique_ptr<OdDbMText> getMTextAttribute() const;  // a copy; null for a single line
  OdResult setMTextAttribute(std::unique_ptr<OdDbMText> mtext);
  OdResult updateMTextAttribute();  // updates text, position and extents from the multiline text

  // Copies all properties of the definition including its text, transformed by the matrix.
  OdResult setAttributeFromBlock(const OdDbAttributeDefinition* definition, const OdGeMatrix3d& blockTransform);
  // The same with another text. In a mirrored block the position depends on the length of the text.
  OdResult setAttributeFromBlock(const OdDbAttributeDefinition* definition, const OdGeMatrix3d& blockTransform,
                                 const OdString& value);

  void matchProperties(const OdDbEntity& source, uint32_t flags) override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void subClose() override;
  void subErase(bool erasing) override;
  int verticalModeGroup() const override { return 74; }

 private:
  AttributeData data_;
};

// Multiline attributes and definitions also have a single-line text. Call this after changing it, to
// update the multiline text.
void followSingleLine(OdDbText& text);
