// What annotative objects look like at each of their annotation scales: places, turns and sides. Their sizes follow
// from the scale itself.
#pragma once
#include "core/resbuf.h"
#include "database/object.h"

class OdDbEntity;

// One scale of an object. The objects that hold these lie in its extension dictionary, where other programs find them.
class OdDbAnnotScaleObjectContextData : public OdDbObject {
  ODRX_DECLARE(OdDbAnnotScaleObjectContextData)
 public:
  OdDbObjectId scale() const { return scale_; }
  void setScale(OdDbObjectId id) { change(scale_, id); }
  // The object's own data are its look at this scale.
  bool isDefault() const { return isDefault_; }
  void setIsDefault(bool on) { change(isDefault_, on); }
  const OdResBufList& look() const { return look_; }
  void setLook(OdResBufList look) { change(look_, std::move(look)); }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OdDbObjectId scale_;
  bool isDefault_ = false;
  OdResBufList look_;  // as groups; out of date while this is the default
};

// Of the class that goes with the object; null for one that can't be annotative.
std::unique_ptr<OdDbAnnotScaleObjectContextData> newScaleLook(const OdDbEntity& entity);
OdResBufList scaleLook(const OdDbEntity& entity);
void setScaleLook(OdDbEntity& entity, const OdResBufList& look);
bool liesAlikeAtAllScales(const OdDbEntity& entity);  // an attribute of several lines
// An object that comes back after its scales were deleted has them again.
void bringBackScalesOf(const OdDbEntity& entity);
