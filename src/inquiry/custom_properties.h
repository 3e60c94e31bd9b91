// The page of DWGPROPS for properties that the user invents. They reach the drawing with save().
#pragma once
#include "windows/edited_list.h"
#include "windows/tab_dialog.h"

class CKvDwgPropsDefineDlg final : public CKvUiTabChildDialog {
 public:
  CKvDwgPropsDefineDlg();
  void save() const;
  bool nameExists(const OdString& name) const { return list_.FindItem(name) >= 0; }

 private:
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;
  void addProperty();
  void deleteProperties();

  EditedList list_;
};
