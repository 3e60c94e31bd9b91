#pragma once
#include "editor/ucs_icon.h"
#include "windows/color_combo_box.h"
#include "windows/host_dialog.h"

class IconPreview final : public CStatic {
 public:
  void show(const UcsIconSettings& settings, int color);

 protected:
  void OnPaint() override;

 private:
  UcsIconSettings settings_;
  int color_ = 7;
};

class CKvdlgUcsIconProperty final : public CKvUiDialog {
 public:
  explicit CKvdlgUcsIconProperty(CWnd* parent = nullptr);

 private:
  BOOL OnInitDialog() override;
  void DoDataExchange(CDataExchange& exchange) override;
  void OnHScroll(int code, int position, CWnd* bar) override;
  void OnOK() override;
  void fieldChanged(int id) override;
  void fieldLeft(int id) override;
  void showColor(const CKvUiColorComboBox& box);
  void updatePreview();

  UcsIconSettings settings_ = ucsIconSettings();
  int look_ = settings_.is3d, width_ = settings_.lineWidth - 1, previewColor_ = settings_.modelColor;
  CKvUiColorComboBox modelColor_, layoutColor_;
  IconPreview preview_;
};
