// The dialogs to create or edit a category or a variable of the calculator.
#pragma once
#include "quickcalc/variables.h"
#include "windows/host_dialog.h"

class CQcGroupDialog final : public CKvUiDialog {
 public:
  CQcGroupDialog(QuickVariables& variables, const QuickCategory* edited, CWnd* parent);
  OdString name, description;

 private:
  void OnOK() override;
  QuickVariables& variables_;
  const OdString old_;
};

class CQcVarDialog final : public CKvUiDialog {
 public:
  CQcVarDialog(QuickVariables& variables, const QuickVariable* edited, CWnd* parent);
  QuickVariable variable;
  OdString category;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void categoryChosen();
  bool isNewSelected() const;
  bool workOutConstant();

  QuickVariables& variables_;
  const OdString old_;
  int isFunction_ = 0;
  bool isOnNew_ = false, choosesNewAgain_ = false;  // state of the entry "New..." in the category list
};
