// The page of the DWGPROPS dialog for custom properties. save() writes them to the drawing.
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
