// The dialog for editing a multiline style: its elements, caps and fill.
#pragma once
#include "database/styles/mline_style.h"
#include "mline/style_preview.h"
#include "windows/color_combo_box.h"
#include "windows/host_dialog.h"
#include "windows/list_view.h"

class StyleEditor final : public CKvUiDialog {
 public:
  // `title` contains a placeholder for the name.
  StyleEditor(const Text& title, const OdDbMlineStyle& source, const OdString& name, CWnd* parent);
  const OdDbMlineStyle& style() const { return style_; }

 private:
  // All colours, and None.
  class FillColors final : public CKvUiTrueColorComboBox {
   public:
    bool isNone() const { return GetCurrentItemCargo() == kFreeCargo; }
    void selectNone() { SetCurSel(FindItemByCargo(kFreeCargo)); }

   private:
    void OnAddItems() override;
  };

  BOOL OnInitDialog() override;
  void DoDataExchange(CDataExchange& exchange) override;
  void fieldChanged(int id) override;
  void OnOK() override;

  void listElements(int selected);
  int selected() const;
  void selectionChanged();
  void offsetTyped(), addElement(), deleteElement(), colorChanged(), chooseElementLinetype(), capsChanged();
  void setElement(double offset, OdCmColor color, OdDbObjectId linetype);

  const OdString title_;
  OdDbMlineStyle style_;
  OdString description_;
  double offset_ = 0, startAngle_ = 90, endAngle_ = 90;
  bool isListing_ = false;
  CKvUiTrueColorComboBox colors_;
  FillColors fillColors_;
  StylePreview preview_;
};
