// Brightness, contrast and fade of images: dialog, which the Properties palette also uses, and command line version.
#pragma once
#include "images/raster_image.h"
#include "windows/host_dialog.h"

// `images` must not be empty. OK changes all images except those on locked layers.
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
  OdDbRasterImage shown_;  // copy of the first image for the preview, unclipped
  int values_[3] = {0, 0, 0};
  bool hasFile_ = false, isLoadedForThis_ = false;
};

HostStatus askImageAdjustment();  // -IMAGEADJUST
