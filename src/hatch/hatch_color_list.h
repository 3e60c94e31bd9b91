// A list of colours with one entry of its own above them: the current colour, or none.
#pragma once
#include "database/styles/layer_record.h"
#include "windows/color_combo_box.h"
#include "windows/resources.h"

class CHPTrueColorComboBox : public CKvUiTrueColorComboBox {
 public:
  explicit CHPTrueColorComboBox(const Text& special) : special_(special) {}
  void choose(const OdCmColor& color) {
    SetCurSel(color.isNone() ? FindItemByCargo(kFreeCargo) : AddColorToMRU(color));
  }
  OdCmColor chosen() const {
    return GetCurrentItemCargo() == kFreeCargo ? OdCmColor(OdCmEntityColor::fromIndex(257)) : GetCurrentItemColor();
  }
  OdDbObjectId layer;  // that ByLayer stands for; none: the current one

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
    if (cargo != kFreeCargo) CKvUiTrueColorComboBox::DrawItemImage(dc, rect, cargo);
  }

  const Text special_;
};
