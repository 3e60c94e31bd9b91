// Brightness, contrast and fade of images: the dialog, also for the Properties palette, and the questions.
#pragma once
#include "images/raster_image.h"
#include "windows/host_dialog.h"

// For at least one image. OK changes them all, without those on locked layers.
class CKvImageadjustCmdDlg final : public CKvUiCmdDialog {
 public:
  explicit CKvImageadjustCmdDlg(const OdDbObjectIdArray& images);
  ~CKvImageadjustCmdDlg() override;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void fieldLeft(int id) override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnHScroll(int code, int position, CWnd* slider) override;
  void showValues();

  const OdDbObjectIdArray images_;
  OdDbRasterImage shown_;  // the first one, whole
  int values_[3] = {0, 0, 0};
  bool hasFile_ = false, isLoadedForThis_ = false;
};

HostStatus askImageAdjustment();  // -IMAGEADJUST
