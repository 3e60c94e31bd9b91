// The Attach External Reference dialog: files, attachment or overlay, path type, insertion point, scale and rotation.
#pragma once
#include "controls/command_file_dialog.h"
#include "xref/attach_reference.h"

class CKvXAttachDlg final : public CKvUiDialog {
 public:
  CKvXAttachDlg();
  bool setFiles(const std::vector<OdString>& files);  // false if none of them is a drawing
  std::vector<XAttachRequest> accepted;               // result after OK

 private:
  struct Source {
    OdString name, path, foundPath;
    int units = 0;
    double factor = 1;
  };
  BOOL OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;

  bool sourceOfFile(const OdString& path, Source& source);
  Source sourceOfReference(const ReferenceBlock& reference) const;
  Source selected() const;
  bool isMultiple() const { return files_.size() > 1; }

  void recallSettings();
  void keepSettings(int pathType);
  void fillNames();
  void showSource();
  void showSavedPath();
  void showDetails(bool on);
  void showMore(bool on) override { showDetails(on); }
  void enableControls();
  void focusOn(int edit);
  void uniformClicked();
  void browse();

  std::vector<Source> files_;
  std::vector<ReferenceBlock> references_;
  int placeOnScreen_ = 0, scaleOnScreen_ = 0, rotationOnScreen_ = 0, isUniform_ = 0, pathType_ = 0, keptPathType_ = 0;
  int type_ = 0;  // 0 for an attachment, 1 for an overlay
  OdGePoint3d point_;
  OdGeScale3d scale_;
  double rotation_ = 0;
  OdString yScale_, zScale_;  // texts to restore when uniform scale is switched off
};

void showInvalidReferenceFileMessage();
bool isReadableDrawing(const OdString& path, int* units = nullptr);
