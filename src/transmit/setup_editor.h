// What the dialogs that change the setup of a package or a conversion have in common: where the result goes, what it is
// called, and how its files lie in it.
#pragma once
#include "core/translation.h"
#include "transmit/history_combo.h"
#include "transmit/setup.h"
#include "windows/host_dialog.h"

class SetupEditor : public CKvUiDialog {
 protected:
  struct Controls {
    const wchar_t* history;  // where the folders that were used are kept
    int dialog, user, name, type, fileAction, fileName;
    int folder, browseFolder, organized, oneFolder, sourceFolders, root, browseRoot;
    int bind, bindType, insertType, password, description;
  };
  // Whatever the user changes stands in the setup when OK has closed the dialog.
  SetupEditor(CWnd* parent, const Controls& ids, PackageSetup& setup, OdString usualFolder);
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;  // the lists of the derived dialog are filled by then
  void OnOK() override;

  virtual OdString ending() const = 0;               // of the package's file; nothing when there is none
  virtual bool isElsewhere() const { return true; }  // else the files are changed where they lie
  virtual OdString usualFileName() const { return {}; }
  virtual void update();  // what can be chosen

 private:
  void typeChanged();
  bool isNamed() const;
  bool checkFileName(OdString& name);
  bool refuse(int id, const OdString& why);
  // The usual folder isn't kept: it may be another one the next time.
  OdString keptFolder(const CHistoryCombo& list) const;

  const Controls& ids_;
  PackageSetup& kept_;
  const OdString usualFolder_;
  CHistoryCombo folder_, root_;
};
