// Base class of dialogs that attach a file to the drawing: how the path is stored (full, relative, file name only), and
// position, scale and rotation, each either typed or specified in the drawing. Details can be folded away.
#pragma once
#include "windows/host_dialog.h"

enum PathForm { kWholePath, kFromDrawing, kNameAlone };
// The path in the form stored in the drawing; empty if there is no relative path.
OdString pathInForm(const OdString& path, int form);
// Warns if the file wouldn't be found when the drawing is opened again.
void warnIfNotFoundLater(const OdString& stored, const OdString& path);
bool isDrawingNamed();  // the drawing has been saved, so relative paths are possible

// The typed values; missing ones are requested in the drawing.
struct TypedPlacement {
  std::optional<OdGePoint3d> point;  // UCS
  std::optional<double> scale, rotation;
};

class AttachDialog : public CKvUiCmdDialog {
 public:
  struct Controls {
    int pathForm, savedPath;
    int pointOnScreen, x, y, z, scaleOnScreen, scale, rotationOnScreen, rotation;
    int details;                   // the button that shows or hides the controls below …
    std::vector<int> detailItems;  // … which begin with these
  };
  struct Texts {
    Text badPoint, badScale, badRotation, showDetails, hideDetails, fullPath, relativePath, noPath, noRelativePath;
  };

  OdString savedPath() const { return pathInForm(path_, form_); }
  TypedPlacement placement() const;

 protected:
  AttachDialog(int number, const Controls& controls, const Texts& texts);
  BOOL OnInitDialog() override;
  void showPath();                                             // call after another file was chosen
  virtual void showDrawingNotSaved(int formBefore) const = 0;  // message that a relative path requires a saved drawing
  // Called when the user changes what is specified in the drawing.
  virtual void choiceChanged() {}
  void enablePlacement() const;

  OdString path_;
  int form_ = kWholePath;
  int pointOnScreen_ = 1, scaleOnScreen_ = 1, rotationOnScreen_ = 0;
  OdGePoint3d point_;
  double scale_ = 1, rotation_ = 0;

 private:
  void formChosen();
  void showDetails(bool on);
  void showMore(bool on) override { showDetails(on); }

  const Controls controls_;
  const Texts texts_;
};
