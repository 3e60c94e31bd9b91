// What dialogs share that place blocks: the list of blocks, drawing files beside it, and which of them is meant.
#pragma once
#include "database/id.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class BlockSourceDialog : public CKvUiDialog {
 protected:
  BlockSourceDialog(int templateNumber, int nameBox, int browseButton);

  void showBlocks(const OdString& chosen);  // empty: the one that was inserted last
  void setName(const OdString& name);       // it comes into the list
  OdString name() const { return GetDlgItemText(nameBox_).trim(); }
  OdDbObjectId chosenBlock() const;  // null when a file is meant

  // Which block or file it is; false after a message. An existing block may be made anew from a file.
  bool takeSource();
  // In the drawing from then on. Null: it can't be.
  OdDbObjectId blockOfSource(bool forParts) const;

  virtual void sourceChanged() {}
  virtual OdString proposedName() const { return {}; }  // for a file whose own can't be one; none: any that is free
  enum Redefinition { kRedefine, kKeep, kGiveUp };
  virtual Redefinition askRedefine();

  OdString blockName_, file_;  // without a file it is a block of the drawing
  OdString browsedFolder_;     // where typed names of files are looked for first

 private:
  void browse();
  void nameTyped();
  OdString findFile(const OdString& name) const;
  OdString askBlockName(const OdString& wrong) const;
  const int nameBox_;
};
