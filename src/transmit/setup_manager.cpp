#include "transmit/setup_manager.h"

#include "core/variables.h"
#include "transmit/setup.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text nameIsEmpty{27015, L"名称必须至少有一个字符长。"},
    badName{26374, L"传递设置名%s包含无效字符。\n不支持以下字符:\n<>/\\\":;?*|,=`"},
    nameIsTaken{26375, L"%s已用作传递设置名。\n请为传递设置输入一个新名称。"},
    askDelete{26386, L"是否删除传递设置%s？"}, copyOf{26371, L"副本- "}, nthCopyOf{26372, L"副本(%d)- "};

// Whether a new setup may be called so; says why not.
bool isNameFree(const SetupStore& store, const OdString& name) {
  const auto refuse = [](const OdString& why) { return KvUiMessageBox(nullptr, why.c_str()), false; };
  if (name.empty()) return refuse(nameIsEmpty);
  if (name.find_first_of(L"<>/\\\":;?*|,=`") != OdString::npos) return refuse(formatText(badName, name));
  for (const OdString& other : store.names())
    if (equalNoCase(other, name)) return refuse(formatText(nameIsTaken, name));
  return true;
}

// Renames the setup when it has a name already.
class NewSetupDialog final : public CKvUiDialog {
 public:
  NewSetupDialog(CWnd* parent, const SetupStore& store, OdString base, OdString old = {})
      : CKvUiDialog(store.ids.newDialog, parent), name(std::move(old)), base(std::move(base)), store_(store) {
    on(CBN_SELCHANGE, store.ids.newBase, &NewSetupDialog::propose);
  }
  OdString name, base;

 private:
  BOOL OnInitDialog() override {
    const BOOL first = CKvUiDialog::OnInitDialog();
    const auto& bases = item<CComboBox>(store_.ids.newBase);
    for (const OdString& other : store_.names()) bases.AddString(other);
    bases.SetCurSel(std::max(0, bases.FindStringExact(-1, base)));
    if (name.empty()) return propose(), first;
    SetWindowText(L"Rename Setup");
    SetDlgItemText(store_.ids.newName, name);
    EnableItems({store_.ids.newBase}, false);
    return first;
  }
  void propose() {
    const auto& bases = item<CComboBox>(store_.ids.newBase);
    const OdString from = bases.GetWindowText();
    OdString proposed = OdString(copyOf) + from;
    for (int i = 2; bases.FindStringExact(-1, proposed) >= 0; ++i) proposed = formatText(nthCopyOf, i) + from;
    SetDlgItemText(store_.ids.newName, proposed);
  }
  void OnOK() override {
    const OdString typed = GetDlgItemText(store_.ids.newName).trim();
    if (!isNameFree(store_, typed)) return;
    name = typed, base = item<CComboBox>(store_.ids.newBase).GetWindowText();
    CKvUiDialog::OnOK();
  }
  const SetupStore& store_;
};

class SetupManagerDialog final : public CKvUiDialog {
 public:
  SetupManagerDialog(CWnd* parent, const SetupStore& store, OdString& current)
      : CKvUiDialog(store.ids.dialog, parent), store_(store), current_(current) {
    on(LBN_SELCHANGE, store.ids.list, &SetupManagerDialog::showSelected);
    on(LBN_DBLCLK, store.ids.list, &SetupManagerDialog::modify);
    on(BN_CLICKED, store.ids.create, &SetupManagerDialog::add);
    on(BN_CLICKED, store.ids.rename, &SetupManagerDialog::rename);
    on(BN_CLICKED, store.ids.modify, &SetupManagerDialog::modify);
    on(BN_CLICKED, store.ids.remove, &SetupManagerDialog::remove);
  }

 private:
  BOOL OnInitDialog() override {
    const BOOL first = CKvUiDialog::OnInitDialog();
    SetDlgItemText(store_.ids.user, userName());
    fill();
    return first;
  }
  void fill() {
    const auto& list = item<CListBox>(store_.ids.list);
    list.ResetContent();
    for (const OdString& name : store_.names()) list.AddString(name);
    list.SetCurSel(std::max(0, list.FindStringExact(-1, current_)));
    showSelected();
  }
  void showSelected() {
    const auto& list = item<CListBox>(store_.ids.list);
    if (list.GetCurSel() >= 0) current_ = list.GetText(list.GetCurSel());
    SetDlgItemText(store_.ids.description, store_.description(current_));
    EnableItems({store_.ids.rename, store_.ids.remove}, !isStandardSetup(current_));
  }
  void add() {
    NewSetupDialog dialog(this, store_, current_);
    if (dialog.DoModal() != IDOK || !store_.create(this, dialog.name, dialog.base)) return;
    current_ = dialog.name;
    fill();
  }
  void rename() {
    if (isStandardSetup(current_)) return;
    NewSetupDialog dialog(this, store_, current_, current_);
    if (dialog.DoModal() != IDOK) return;
    store_.rename(current_, dialog.name);
    current_ = dialog.name;
    fill();
  }
  void modify() {
    if (store_.modify(this, current_)) fill();
  }
  void remove() {
    if (isStandardSetup(current_) ||
        KvUiMessageBox(nullptr, formatText(askDelete, current_).c_str(), MB_OKCANCEL | MB_ICONQUESTION) != IDOK)
      return;
    store_.remove(current_);
    current_.clear();
    fill();
  }
  const SetupStore& store_;
  OdString& current_;
};

}  // namespace

OdString userName() {
  OdString name;
  lmutads::getVar(L"LOGINNAME", name);
  return name;
}

void manageSetups(CWnd* parent, const SetupStore& store, OdString& current) {
  SetupManagerDialog(parent, store, current).DoModal();
}
