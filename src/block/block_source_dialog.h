// Base class of dialogs that insert blocks: a list of blocks, a button to choose a drawing file, and the logic to
// determine which of them the user means.
#pragma once
#include "database/id.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class BlockSourceDialog : public CKvUiDialog {
 protected:
  BlockSourceDialog(int templateNumber, int nameBox, int browseButton);

  void showBlocks(const OdString& chosen);  // selects `chosen`, or the last inserted block if that is empty
  void setName(const OdString& name);       // adds the name to the list if necessary
  OdString name() const { return GetDlgItemText(nameBox_).trim(); }
  OdDbObjectId chosenBlock() const;  // null if a file is meant

  // Determines the block or file. Returns false after an error message. A file may redefine an existing block after a
  // prompt.
  bool takeSource();
  // The block in the drawing, created from the file if necessary. Null on failure.
  OdDbObjectId blockOfSource(bool forParts) const;

  virtual void sourceChanged() {}
  virtual void sourceMissing(const OdString& /*file*/) {}  // called after the error message
  // Name for the block if that of the file is invalid; empty: any free name.
  virtual OdString proposedName() const { return {}; }
  enum Redefinition { kRedefine, kKeep, kGiveUp };
  virtual Redefinition askRedefine();

  OdString blockName_, file_;  // file_ is empty for a block of the drawing
  OdString browsedFolder_;     // typed file names are searched there first

 private:
  void browse();
  void nameTyped();
  OdString findFile(const OdString& name) const;
  OdString askBlockName(const OdString& wrong) const;
  const int nameBox_;
};
