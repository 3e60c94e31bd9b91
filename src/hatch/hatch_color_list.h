// Colour combo box with an additional first entry for the current colour or no colour.
#pragma once
#include "core/translation.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "windows/color_combo_box.h"
#include "windows/device_context.h"

class CHPTrueColorComboBox : public CKvUiTrueColorComboBox {
 public:
  explicit CHPTrueColorComboBox(const Text& special, bool isNone = true) : special_(special), isNone_(isNone) {}
  void choose(const OdCmColor& color) {
    SetCurSel(color.isNone() ? FindItemByCargo(kFreeCargo) : AddColorToMRU(color));
  }
  OdCmColor chosen() const {
    return GetCurrentItemCargo() == kFreeCargo ? OdCmColor(OdCmEntityColor::fromIndex(257)) : GetCurrentItemColor();
  }
  OdCmColor layerColor() const { return GetCurrentLayerColor(); }
  OdDbObjectId layer;  // determines the colour of ByLayer; null: the current layer

 private:
  OdCmColor GetCurrentLayerColor() const override {
    const auto record = open<OdDbLayerTableRecord>(layer);
    return record ? record->color() : CKvUiTrueColorComboBox::GetCurrentLayerColor();
  }
  void OnAddItems() override {
    AddItemToList(OdString(special_), kFreeCargo);
    CKvUiTrueColorComboBox::OnAddItems();
  }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override {
    if (cargo != kFreeCargo || isNone_) return CKvUiTrueColorComboBox::DrawItemImage(dc, rect, cargo);
    const OdCmColor current = workingDatabase()->cecolor();
    paintColorSwatch(dc, rect, current.isByLayer() ? GetCurrentLayerColor() : current);
  }

  const Text special_;
  const bool isNone_;
};
