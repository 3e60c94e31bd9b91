// Dialogs for the lamps of photometric lights, opened from the Properties palette.
#pragma once
#include "controls/value_edits.h"
#include "database/id.h"
#include "entities/light.h"
#include "entities/photometry.h"
#include "windows/color_combo_box.h"
#include "windows/host_dialog.h"

class CTarnFillColorStatic final : public CStatic {
 public:
  void setColor(const OdCmEntityColor& color);

 private:
  void OnPaint() override;
  OdCmEntityColor color_ = OdCmEntityColor::fromIndex(7);
};

// Sets the lamp colour of one or more lights. Shows that of the first.
class CKvLampColorDlg final : public CKvUiDialog {
 public:
  CKvLampColorDlg(const OdDbObjectIdArray& lights, CWnd* parent);

 private:
  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  void follow();
  void updateColorSwatches();

  const OdDbObjectIdArray ids_;
  OdDbLight light_;  // working copy of the first light
  int type_ = OdDbLight::kPreset, preset_ = 0;
  double kelvin_ = 3600;
  CTarnFillColorStatic lamp_, result_;
  CKvUiTrueColorComboBox filter_;
};

// Sets the brightness of a lamp, by one of three measures. Changing the measure converts the value.
class CKvLampIntensityDlg final : public CKvUiDialog {
 public:
  CKvLampIntensityDlg(OdDbObjectId light, CWnd* parent);

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void changeMethod();
  double valueIn(int edit, double value) const;
  void step(int edit, double& value, Notification& arrows, double by);
  void showResultingIntensity();
  OdString unit(int method) const;

  const OdDbObjectId id_;
  Photometry photometry_;
  int method_ = OdDbLight::kCandela;
  double value_ = 1500, distance_ = 1, factor_ = 1;
};
