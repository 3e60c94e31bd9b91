// The Block Definition dialog: name, base point, objects and properties of a block. It doesn't change the drawing.
#pragma once
#include "services/hyperlinks.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class KvUiBlockCmdDialog final : public CKvUiCmdDialog {
 public:
  explicit KvUiBlockCmdDialog(OdDbObjectIdArray selected);

  enum Disposition { kRetain, kConvert, kDelete };

  OdString blockName, description;
  OdDbObjectIdArray objectIds;
  bool keepsContents = false;  // redefine only the properties of an existing block, as no objects were selected
  bool redefines = false;
  int basePointOnScreen = 0, objectsOnScreen = 0, opensInBlockEditor = 0;
  int annotative = 0, matchesOrientation = 0, scalesUniformly = 0, explodable = 1;
  OdGePoint3d basePoint;    // in UCS coordinates
  bool hasNewBase = false;  // the user has typed or picked it
  int disposition = kConvert, insertUnits = 0;
  HyperlinkData hyperlink;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void fieldChanged(int) override { changed_ = true; }

  void nameChosen();
  void nameLeft();
  void takeProperties(OdDbObjectId block);
  void pickBasePoint();
  void selectObjects();
  void quickSelect();
  void goOn();
  void editHyperlink();
  void enableControls();
  void showObjects();
  bool checkName();
  bool checkObjects();
  bool confirmRedefinition();

  bool changed_ = false;  // the user has changed something: otherwise a redefinition makes no sense
};
