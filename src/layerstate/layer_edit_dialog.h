// Dialog for the properties of a target layer of LAYTRANS.
#pragma once
#include "layerstate/layer_translation.h"
#include "windows/color_combo_box.h"
#include "windows/host_dialog.h"
#include "windows/property_combo_boxes.h"

class LayerEditDialog final : public CKvUiDialog {
 public:
  LayerEditDialog(const StandardLayer& layer, bool isNew, const std::vector<OdString>& namesInUse, CWnd* parent);
  StandardLayer layer;  // result after OK

 private:
  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  void refuse(const OdString& text, int control);

  const bool isNew_;
  const std::vector<OdString> namesInUse_;
  CKvUiTrueColorComboBox colors_;
  CKvUiLineWeightComboBox weights_;
  CKvUiLineTypeComboBox linetypes_;
};
