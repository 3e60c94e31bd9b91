// What all dialogs that attach a file share: how the drawing keeps the path of the file, the place, size and turn of
// what is attached, each typed or left to be given in the drawing, and details that fold away.
#pragma once
#include "windows/host_dialog.h"

enum PathForm { kWholePath, kFromDrawing, kNameAlone };
// As the drawing keeps it. Empty when no way leads there from the drawing.
OdString pathInForm(const OdString& path, int form);
void tellIfLost(const OdString& stored, const OdString& path);  // once the drawing is opened again
bool isDrawingNamed();  // it has been saved: only then a relative path means something

// What was typed. The rest is asked for in the drawing.
struct TypedPlacement {
  std::optional<OdGePoint3d> point;  // UCS
  std::optional<double> scale, rotation;
};

class AttachDialog : public CKvUiCmdDialog {
 public:
  struct Controls {
    int pathForm, savedPath;
    int pointOnScreen, x, y, z, scaleOnScreen, scale, rotationOnScreen, rotation;
    int details;                   // the button that shows what lies below the others …
    std::vector<int> detailItems;  // … from the first of these on
  };
  struct Texts {
    Text badPoint, badScale, badRotation, showDetails, hideDetails, fullPath, relativePath, noPath, noRelativePath;
  };

  OdString savedPath() const { return pathInForm(path_, form_); }
  TypedPlacement placement() const;

 protected:
  AttachDialog(int number, const Controls& controls, const Texts& texts);
  BOOL OnInitDialog() override;
  void showPath();                                            // after another file was chosen
  virtual void tellUnnamedDrawing(int formBefore) const = 0;  // a relative path needs a saved drawing
  virtual void choiceChanged() {}                             // something else is asked for in the drawing
  void enablePlacement() const;

  OdString path_;  // of the file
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
