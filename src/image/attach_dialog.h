// Attach Image dialog: selects an image file or an existing image definition, its name, path type and placement.
#pragma once
#include "image/attach_image.h"
#include "images/raster_definition.h"

class CKvImageAttachDlg final : public AttachDialog {
 public:
  explicit CKvImageAttachDlg(const OdString& path);
  ImageAttachRequest request() const;  // result after OK

 private:
  struct Source {
    OdString name, path;
  };
  BOOL OnInitDialog() override;
  void OnOK() override;
  void showDrawingNotSaved(int formBefore) const override;
  void choiceChanged() override;

  void takeFile(const OdString& path);
  void nameChosen();
  void showFile();
  void browse();
  void useWorldFile();
  void readWorldFile();

  std::vector<Source> sources_;  // image definitions of the drawing, and the chosen file
  OdString name_;
  OdDbRasterImageDef file_;
  OdGeVector3d worldSide_, worldUpper_;
};
