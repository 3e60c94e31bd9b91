// The Write Block dialog: source, target file, and what happens to the objects.
#pragma once
#include "block/written_drawing.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CKvWblockDialog final : public CKvUiCmdDialog {
 public:
  explicit CKvWblockDialog(OdDbObjectIdArray selected);

  enum Source { kBlock, kDrawing, kObjects };
  enum ObjectsAction { kRetain, kConvert, kDelete };
  int source = kObjects, objectsAction = kRetain, insertUnits = 0;
  OdGePoint3d basePoint;  // in UCS coordinates
  OdDbObjectIdArray objects;
  OdString fileName, blockName;
  WblockSaveOptions saveOptions;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void enableControls();
  void showUnit();  // unit of the source
  void showCount();
  void blockChosen();
  void pickBasePoint();
  void selectObjects();
  void quickSelect();
  void goOn();
  void browse();
  bool checkSource();
  bool checkFile();
};
