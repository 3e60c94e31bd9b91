#include "quickcalc/variable_dialogs.h"

#include "quickcalc/analyser.h"
#include "windows/controls.h"
#include "windows/message_box.h"

namespace {

constexpr Text newEntry{25216, L"新建..."}, noName{25211, L"还没有给该变量指定名称。请输入一个名称"},
    badTitle{25227, L"无效字符"}, badLetters{25228, L"字符无效。名称不能包含空格或以下字符："},
    noValue{25212, L"请输入变量的值。"}, variableExists{25208, L"变量 %s 已经存在。请指定一个惟一的名称。"},
    chooseCategory{25213, L"请选择目录。"}, notSupported{25214, L"不支持的表达式"},
    noCategoryName{25215, L"还没有给该类别指定名称。请输入一个名称。"},
    categoryExists{25207, L"类别 %s 已存在。请指定一个惟一的名称。"},
    badCategoryLetters{41335, L"字符无效。类别名不能包含以下字符：'@',',','.','!','<','>'"};
enum { kCategory = 174, kValue = 181, kDescription = 185, kConstant = 356, kFunction, kName, kCategoryName };

}  // namespace

// ---- Categories ----

CQcGroupDialog::CQcGroupDialog(QuickVariables& variables, const QuickCategory* edited, CWnd* parent)
    : CKvUiDialog(437, parent), variables_(variables), old_(edited ? edited->name : OdString()) {
  SetDialogName(L"CalculatorUI.CategoryDialog");
  if (edited) name = edited->name, description = edited->description;
  field(kCategoryName, name);
  field(kValue, description);
}

void CQcGroupDialog::OnOK() {
  if (!ExchangeData(true)) return;
  const auto refuse = [this](const OdString& why) {
    KvUiMessageBox(nullptr, why.c_str(), MB_ICONINFORMATION);
    GotoDlgCtrl(GetDlgItem(kCategoryName));
  };
  if (name.empty()) return refuse(noCategoryName);
  if (!equalNoCase(name, old_) && variables_.category(name)) return refuse(formatText(categoryExists, name));
  if (name.find_first_of(notInCategoryNames) != OdString::npos) return refuse(badCategoryLetters);
  CKvUiDialog::OnOK();
}

// ---- Variables ----

CQcVarDialog::CQcVarDialog(QuickVariables& variables, const QuickVariable* edited, CWnd* parent)
    : CKvUiDialog(436, parent), variables_(variables), old_(edited ? edited->name : OdString()) {
  SetDialogName(L"CalculatorUI.VariableDialog");
  if (edited)
    variable = *edited, category = variables_.categoryOf(old_)->name;
  else
    variable.name = variables_.freeVariableName();
  isFunction_ = variable.type == QuickVariable::kFunction;
  field({kConstant, kFunction}, isFunction_);
  field(kName, variable.name);
  field(kValue, variable.value);
  field(kDescription, variable.description);
  on(CBN_SELCHANGE, kCategory, &CQcVarDialog::categoryChosen);
  // Where "New..." is all there is, choosing it changes nothing, and it opens the dialog all the same.
  on(CBN_SELENDOK, kCategory, [this] { choseOnlyEntry_ = item<CComboBox>(kCategory).GetCount() == 1; });
  on(CBN_CLOSEUP, kCategory, [this] {
    if (std::exchange(choseOnlyEntry_, false)) categoryChosen();
  });
}

BOOL CQcVarDialog::OnInitDialog() {
  CComboBox& categories = item<CComboBox>(kCategory);
  for (const QuickCategory& one : variables_.categories) categories.AddString(one.name);
  categories.AddString(newEntry);
  categories.SetCurSel(std::max(0, category.empty() ? 0 : categories.FindStringExact(-1, category)));
  return CKvUiDialog::OnInitDialog();
}

void CQcVarDialog::categoryChosen() {
  CComboBox& categories = item<CComboBox>(kCategory);
  if (categories.GetCurSel() != categories.GetCount() - 1) return;
  CQcGroupDialog dialog(variables_, nullptr, this);
  if (dialog.DoModal() != IDOK) return;
  variables_.categories.push_back({dialog.name, dialog.description, {}});
  categories.SetCurSel(categories.InsertString(0, dialog.name));
}

// A constant is worked out once and kept as its value.
bool CQcVarDialog::workOutConstant() {
  QuickExpression expression(variable.value);
  const bool isGood = expression.check();
  if (isGood && expression.picksInDrawing()) {
    KvUiMessageBox(nullptr, notSupported, MB_ICONINFORMATION);
    return false;
  }
  const QuickValue value = isGood ? expression.evaluate() : QuickValue();
  if (!value) {
    KvUiMessageBox(nullptr, expression.errorText().c_str(), MB_ICONINFORMATION);
    return false;
  }
  variable.type = value.isVector() ? QuickVariable::kVector : QuickVariable::kReal;
  variable.value = value.text();
  return true;
}

void CQcVarDialog::OnOK() {
  if (!ExchangeData(true)) return;
  const auto refuse = [this](const OdString& why, int control) {
    KvUiMessageBox(nullptr, why.c_str(), MB_ICONINFORMATION);
    GotoDlgCtrl(GetDlgItem(control));
  };
  if (variable.name.empty()) return refuse(noName, kName);
  if (variable.name.find_first_of(notInVariableNames) != OdString::npos) {
    KvUiMessageBox(badTitle, formatText(L"%s%s", badLetters, notInVariableNames).c_str(), MB_OK);
    return;
  }
  if (variable.value.empty()) return refuse(noValue, kValue);
  if (!equalNoCase(variable.name, old_) && variables_.variable(variable.name))
    return refuse(formatText(variableExists, variable.name), kName);
  const CComboBox& categories = item<CComboBox>(kCategory);
  if (categories.GetCurSel() == categories.GetCount() - 1) return refuse(chooseCategory, kCategory);
  category = categories.GetWindowText();
  if (isFunction_)
    variable.type = QuickVariable::kFunction;
  else if (!workOutConstant())
    return;
  CKvUiDialog::OnOK();
}
