#include "scales/alias_dialogs.h"

#include "windows/message_box.h"

namespace {

constexpr Text caption{52189, L"error"};
constexpr Text aliasLabel{52212, L"error"}, newAlias{52213, L"error"}, editAlias{52214, L"error"};
constexpr Text needsBoth{52215, L"error"}, notInList{52216, L"error"};
constexpr Text aliasIs{52217, L"error"}, standsFor{52218, L"error"}, askRedefine{52219, L"error"};
constexpr Text aliasNow{52220, L"error"}, nowStandsFor{52221, L"error"};
constexpr Text shellLabel{52200, L"error"}, newShell{52201, L"error"}, editShell{52202, L"error"};
constexpr Text needsName{52203, L"error"}, shellIs{52204, L"error"}, isEmpty{52205, L"%s"};
constexpr Text shellThere{52206, L"error"}, askShellRedefine{52207, L"error"};
constexpr Text shellNow{52208, L"error"}, wasRedefined{52209, L"error"}, commandIs{52210, L"error"};
constexpr Text flagsAre{52211, L"error"};

int ask(const OdString& text, UINT type) { return KvUiMessageBox(caption, text.c_str(), type); }

}  // namespace

CCAEditDlg::CCAEditDlg(CAECmdObj& data, const CAECmdObj::CommandAliases* edited, CWnd* parent)
    : CKvUiDialog(52157, parent), data_(data), isNew_(!edited) {
  if (edited) name_ = edited->name, command_ = edited->command;
  field(kName, name_);
  field(kCommand, command_);
  on(EN_CHANGE, kCommand, &CCAEditDlg::commandTyped);
  on(LBN_SELCHANGE, kCommands, [this] {
    const auto& commands = item<CListBox>(kCommands);
    SetDlgItemText(kCommand, commands.GetText(commands.GetCurSel()));
  });
}

BOOL CCAEditDlg::OnInitDialog() {
  SetDlgItemText(kNameLabel, aliasLabel);
  SetDlgItemText(kCommandLabel, formatText(GetDlgItemText(kCommandLabel), productName()));
  SetWindowText(isNew_ ? newAlias : editAlias);
  auto& commands = item<CListBox>(kCommands);
  for (const auto& alias : data_.aliases) {
    if (commands.FindStringExact(-1, alias.command) < 0) commands.AddString(alias.command);
  }
  const BOOL result = CKvUiDialog::OnInitDialog();
  commandTyped();
  return result;
}

void CCAEditDlg::commandTyped() {
  const OdString typed = GetDlgItemText(kCommand);
  const int at = typed.empty() ? -1 : item<CListBox>(kCommands).FindString(-1, typed);
  if (at >= 0) item<CListBox>(kCommands).SetCurSel(at);
}

void CCAEditDlg::OnOK() {
  UpdateData(true);
  if (name_.empty() || command_.empty()) {
    ask(OdString(needsBoth), MB_OK);
    return;
  }
  name_.makeUpper(), command_.makeUpper();
  if (!data_.isKnownCommand(command_) && ask(formatText(L"'%s' %s", command_, notInList), MB_YESNO) == IDYES) {
    item<CListBox>(kCommands).AddString(command_);
    if (!data_.addCommandName(command_)) return;
  }
  size_t index = 0;
  switch (data_.findAlias(name_, command_, index)) {
    case CAECmdObj::Found::kNothing:
      data_.aliases.push_back({name_, command_, {}});
      data_.isModified = true;
      break;
    case CAECmdObj::Found::kSame:
      break;
    case CAECmdObj::Found::kOtherCommand: {
      auto& alias = data_.aliases[index];
      if (data_.confirmSave) {
        const OdString question =
            formatText(L"%s %s %s '%s' %s", aliasIs, name_, standsFor, alias.command, askRedefine);
        const int answer = ask(question, MB_YESNOCANCEL);
        if (answer == IDNO) return;
        if (answer != IDYES) break;
        ask(formatText(L"%s %s %s '%s'.", aliasNow, name_, nowStandsFor, command_), MB_OK);
      }
      alias.name = name_, alias.command = command_;
      data_.isModified = true;
    }
  }
  EndDialog(IDOK);
}

CSCEditDlg::CSCEditDlg(CAECmdObj& data, const CAECmdObj::ShellCommand* edited, CWnd* parent)
    : CKvUiDialog(52163, parent), data_(data), isNew_(!edited) {
  if (edited) entry_ = *edited;
  field(kName, entry_.name);
  field(kCommand, entry_.command);
  field(kPrompt, entry_.prompt);
}

BOOL CSCEditDlg::OnInitDialog() {
  SetDlgItemText(kNameLabel, shellLabel);
  SetWindowText(isNew_ ? newShell : editShell);
  auto& flags = item<CComboBox>(kFlags);
  for (int i = 0; i < 16; ++i) flags.AddString(formatText(L"%d", i));
  flags.SetCurSel(int(wcstol(entry_.flags.c_str(), nullptr, 10)));
  return CKvUiDialog::OnInitDialog();
}

void CSCEditDlg::OnOK() {
  UpdateData(true);
  if (entry_.name.empty()) {
    ask(OdString(needsName), MB_OK);
    return;
  }
  if (entry_.command.empty()) {
    ask(formatText(L"%s '%s' %s", shellIs, entry_.name, formatText(isEmpty, productName())), MB_OK);
  }
  entry_.name.makeUpper();
  const auto& flags = item<CComboBox>(kFlags);
  if (flags.GetCurSel() >= 0) entry_.flags = flags.GetLBText(flags.GetCurSel());  // larger ones stay
  size_t index = 0;
  const bool isThere = data_.findShellCommand(entry_.name, index);
  if (isThere && data_.confirmSave) {
    const int answer = ask(formatText(L"%s %s %s", shellThere, entry_.name, askShellRedefine), MB_YESNOCANCEL);
    if (answer == IDNO) return;
    if (answer != IDYES) return EndDialog(IDCANCEL);
    ask(formatText(L"%s %s %s\r\n\r\n%s'%s'\r\n%s '%s'\r\n'%s'", shellNow, entry_.name, wasRedefined, commandIs,
                   entry_.command, flagsAre, entry_.flags, entry_.prompt),
        MB_OK);
  }
  if (isThere) {
    data_.shellCommands[index] = entry_;
  } else {
    data_.shellCommands.push_back(entry_);
  }
  data_.isModified = true;
  EndDialog(IDOK);
}
