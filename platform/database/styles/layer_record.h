// Layers, with their overrides in single viewports.
#pragma once
#include "core/color.h"
#include "database/symbol_tables.h"

class OdDbLayerTableRecord : public OdDbSymbolTableRecord {
  ODRX_CLASS(OdDbLayerTableRecord, OdDbSymbolTableRecord)
 public:
  bool isOff() const { return off_; }
  void setIsOff(bool off);
  bool isFrozen() const { return frozen_; }
  OdResult setIsFrozen(bool frozen);  // fails for the current layer
  bool isLocked() const { return locked_; }
  void setIsLocked(bool locked);
  bool isPlottable() const { return plottable_; }
  void setIsPlottable(bool plottable);
  // Whether it is plotted: never for "Defpoints", whatever isPlottable() says.
  bool isOnPages() const;
  bool VPDFLT() const { return frozenInNewViewports_; }  // whether it is frozen in new viewports
  void setVPDFLT(bool frozen);
  // Hidden layers have names that start with "*". They contain lights, for instance. Layer commands ignore them.
  bool isHidden() const { return getName().substr(getName().rfind(L'|') + 1).starts_with(L'*'); }  // also "ref|*Notes"
  void setIsHidden(bool hidden);
  bool isReconciled() const { return reconciled_; }
  void setIsReconciled(bool reconciled);
  bool isInUse() const;  // it contains at least one entity

  const OdCmColor& color() const { return color_; }
  void setColor(const OdCmColor& color);
  OdDbObjectId linetypeObjectId() const { return linetype_; }
  void setLinetypeObjectId(OdDbObjectId id);
  OdDb::LineWeight lineWeight() const { return lineWeight_; }
  void setLineWeight(OdDb::LineWeight weight);
  OdCmTransparency transparency() const { return transparency_; }
  void setTransparency(OdCmTransparency transparency);
  OdDbObjectId materialId() const { return material_; }
  void setMaterialId(OdDbObjectId id);
  OdDbObjectId plotStyleNameId() const { return plotStyle_; }
  OdString plotStyleName() const;
  OdResult setPlotStyleName(const OdString& name);
  void setPlotStyleName(OdDbObjectId id);
  OdString description() const;
  void setDescription(const OdString& text);
  // Removes all extended data and the extension dictionary, except for the description and viewport overrides.
  void forgetOthersData();

  // Overrides for single viewports. Without one, the layer's own value is returned. They are stored as xrecords in the
  // layer's extension dictionary and not cached.
  OdCmColor color(OdDbObjectId viewport, bool& isOverride) const;
  OdResult setColor(const OdCmColor& color, OdDbObjectId viewport);
  OdDbObjectId linetypeObjectId(OdDbObjectId viewport, bool& isOverride) const;
  OdResult setLinetypeObjectId(OdDbObjectId id, OdDbObjectId viewport);
  OdDb::LineWeight lineWeight(OdDbObjectId viewport, bool& isOverride) const;
  OdResult setLineWeight(OdDb::LineWeight weight, OdDbObjectId viewport);
  OdString plotStyleName(OdDbObjectId viewport, bool& isOverride) const;
  OdDbObjectId plotStyleNameId(OdDbObjectId viewport, bool& isOverride) const;
  OdResult setPlotStyleName(const OdString& name, OdDbObjectId viewport);
  OdResult setPlotStyleName(OdDbObjectId id, OdDbObjectId viewport);
  OdCmTransparency transparency(OdDbObjectId viewport, bool& isOverride) const;
  OdResult setTransparency(OdCmTransparency transparency, OdDbObjectId viewport);
  bool hasOverrides(OdDbObjectId viewport) const;
  OdResult removeViewportOverrides(OdDbObjectId viewport);
  OdResult removeColorOverride(OdDbObjectId viewport);
  OdResult removeLinetypeOverride(OdDbObjectId viewport);
  OdResult removeLineWeightOverride(OdDbObjectId viewport);
  OdResult removePlotStyleOverride(OdDbObjectId viewport);
  OdResult removeTransparencyOverride(OdDbObjectId viewport);

  OdResBufList xData(const OdString& application = {}) const override;
  OdResult setXData(const OdResBufList& data) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  void subClose() override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdString nameOfPlotStyle(OdDbObjectId id) const;

  OdCmColor color_ = OdCmColor(OdCmEntityColor::fromIndex(7));
  OdDbObjectId linetype_, material_, plotStyle_;
  OdDb::LineWeight lineWeight_ = OdDb::kLnWtByLwDefault;
  OdCmTransparency transparency_{uint32_t(OdCmTransparency::kByAlpha) << 24 | 255};
  bool off_ = false, frozen_ = false, locked_ = false, plottable_ = true, frozenInNewViewports_ = false,
       reconciled_ = true;
};

bool isLayerOverride(const OdString& name);  // whether a dictionary key belongs to such a record

int howItShows(const OdDbLayerTableRecord& layer);  // 0 off or frozen, 1 visible but not plotted, 2 visible and plotted
