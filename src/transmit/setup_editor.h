// Base class of the dialogs that edit setups for packages and conversions: destination, file name and folder structure.
#pragma once
#include "core/translation.h"
#include "transmit/history_combo.h"
#include "transmit/setup.h"
#include "windows/host_dialog.h"

class SetupEditor : public CKvUiDialog {
 protected:
  struct Controls {
    const wchar_t* history;  // profile key for recently used folders
    int dialog, user, name, type, fileAction, fileName;
    int folder, browseFolder, organized, oneFolder, sourceFolders, root, browseRoot;
    int bind, bindType, insertType, password, description;
  };
  // Changes are written to the setup when the user closes the dialog with OK.
  SetupEditor(CWnd* parent, const Controls& ids, PackageSetup& setup, OdString usualFolder);
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;  // derived dialogs have to fill their lists before
  void OnOK() override;

  virtual OdString ending() const = 0;               // extension of the package file; empty for a folder
  virtual bool isElsewhere() const { return true; }  // false if files are converted in place
  virtual OdString usualFileName() const { return {}; }
  virtual void update();  // enables and disables controls

 private:
  void typeChanged();
  bool isNamed() const;
  bool checkFileName(OdString& name);
  bool refuse(int id, const OdString& why);
  // The default folder isn't stored, since it may change.
  OdString keptFolder(const CHistoryCombo& list) const;

  const Controls& ids_;
  PackageSetup& kept_;
  const OdString usualFolder_;
  CHistoryCombo folder_, root_;
};
