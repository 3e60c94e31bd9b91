// Representations of annotative objects at their annotation scales: positions, rotations and alignments. Sizes
// follow from the scale itself.
#pragma once
#include "core/resbuf.h"
#include "database/object.h"

class OdDbEntity;

// The representation for one scale. These objects are stored in the entity's extension dictionary in the form
// that other programs use.
class OdDbAnnotScaleObjectContextData : public OdDbObject {
  ODRX_DECLARE(OdDbAnnotScaleObjectContextData)
 public:
  OdDbObjectId scale() const { return scale_; }
  void setScale(OdDbObjectId id) { change(scale_, id); }
  // The entity's own data is the representation for this scale.
  bool isDefault() const { return isDefault_; }
  void setIsDefault(bool on) { change(isDefault_, on); }
  const OdResBufList& look() const { return look_; }
  void setLook(OdResBufList look) { change(look_, std::move(look)); }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OdDbObjectId scale_;
  bool isDefault_ = false;
  OdResBufList look_;  // as groups; outdated while isDefault_ is set
};

// Creates the context data class that belongs to the entity. Null if it can't be annotative.
std::unique_ptr<OdDbAnnotScaleObjectContextData> newScaleRepresentation(const OdDbEntity& entity);
OdResBufList scaleRepresentation(const OdDbEntity& entity);
void applyScaleRepresentation(OdDbEntity& entity, const OdResBufList& look);
bool isSameAtAllScales(const OdDbEntity& entity);  // true for multiline attributes
// Restores the scales of an object that undo has restored after its scales were deleted from the drawing.
void restoreScalesOf(const OdDbEntity& entity);
