// The Attach Image dialog: a picture file or an image of the drawing, under which name and path, and where.
#pragma once
#include "image/attach_image.h"
#include "images/raster_definition.h"

class CKvImageAttachDlg final : public AttachDialog {
 public:
  explicit CKvImageAttachDlg(const OdString& path);
  ImageAttachRequest request() const;  // after OK

 private:
  struct Source {
    OdString name, path;
  };
  BOOL OnInitDialog() override;
  void OnOK() override;
  void tellUnnamedDrawing(int formBefore) const override;
  void choiceChanged() override;

  void takeFile(const OdString& path);
  void nameChosen();
  void showFile();
  void browse();
  void useWorldFile();
  void readWorldFile();

  std::vector<Source> sources_;  // those that the drawing has, and the file
  OdString name_;
  OdDbRasterImageDef file_;
  OdGeVector3d worldSide_, worldUpper_;
};
