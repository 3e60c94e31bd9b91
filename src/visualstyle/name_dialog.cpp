#include "visualstyle/name_dialog.h"

#include "controls/message_dialog.h"
#include "database/styles/visual_style.h"
#include "database/symbol_names.h"
#include "windows/choice_box.h"
#include "windows/controls.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text editTitle{28049, L"编辑名称和说明"}, isTaken{28050, L"视觉样式“%s”已存在于当前图形中。"};
constexpr Text newTitle{28051, L"创建新的视觉样式"}, freeName{28052, L"视觉样式 %d"};
constexpr Text askWhatToDo{28053, L"%s 已经存在。希望执行什么操作?"},
    copyNote{28054, L"新 视觉样式 将命名为: %s 副本。"};
constexpr Text saveCopy{28055, L"将此 视觉样式 另存为副本"}, overwrite{28056, L"覆盖 视觉样式"};
constexpr Text overwriteNote{28057, L"当前 视觉样式 将替换为新 视觉样式。"}, copyEnding{28058, L" 副本"};
constexpr Text exists{28139, L"视觉样式 - 已经存在"}, invalidTitle{28140, L"视觉样式 - 不支持的字符"};
constexpr Text emptyName{23188, L"名称 必须至少有一个字符长度。"}, invalidName{27109, L" 名称 包含不支持的字符。"};
constexpr Text invalidCharacters{27108, L"不支持以下字符:"}, closeText{25426, L"关闭"};

enum { kName = 1121, kDescription = 1137 };

void refuseCharacters() {
  CKvMessageDlg message;
  message.setTitle(invalidTitle);
  message.addParagraph(invalidName, true);
  message.addParagraph(invalidCharacters);
  message.addParagraph(L"\\ < > / ? \" : ; * | , = `");
  message.setShowOkButton(false);
  message.setCancelCaption(closeText);
  message.DoModal();
}

}  // namespace

CKvAddNewVisualstylesDlg::CKvAddNewVisualstylesDlg(const VisualStyleEntry* edited) : CKvUiDialog(669), edited_(edited) {
  for (int i = 1; !edited && (name.empty() || find(name)); ++i) name = formatText(freeName, i);
  if (!edited) return;
  name = edited->shownName;
  if (const auto style = open<OdDbVisualStyle>(edited->id)) description = style->description();
}

const VisualStyleEntry* CKvAddNewVisualstylesDlg::find(const OdString& shownName) const {
  for (const VisualStyleEntry& style : styles_)
    if (equalNoCase(style.shownName, shownName)) return &style;
  return nullptr;
}

BOOL CKvAddNewVisualstylesDlg::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  SetWindowText(edited_ ? editTitle : newTitle);
  SetDlgItemText(kName, name);
  SetDlgItemText(kDescription, description);
  GotoDlgCtrl(GetDlgItem(kName));
  return FALSE;
}

void CKvAddNewVisualstylesDlg::OnOK() {
  name = GetDlgItemText(kName).trim(), description = GetDlgItemText(kDescription);
  const auto again = [this] { GotoDlgCtrl(GetDlgItem(kName)); };
  if (name.empty()) return KvUiMessageBox(nullptr, emptyName), again();
  if (!isValidSymbolName(name)) return refuseCharacters(), again();
  const VisualStyleEntry* same = find(name);
  if (edited_ && same && same->id != edited_->id) {
    KvUiMessageBox(nullptr, formatText(isTaken, name).c_str());
    return again();
  }
  if (!edited_ && same && !canReplace(*same)) return again();
  CKvUiDialog::OnOK();
}

bool CKvAddNewVisualstylesDlg::canReplace(const VisualStyleEntry& existing) {
  CKvSelectMessageboxDlg question(this);
  question.SetTitleText(exists);
  question.SetWarnningText(formatText(askWhatToDo, name));
  question.AddSelectedItem(saveCopy, formatText(copyNote, name));
  // Those of the system stay.
  if (!existing.isBuiltIn) question.AddSelectedItem(overwrite, overwriteNote);
  if (question.DoModal() != IDOK) return false;
  if (question.SelectResult() == 1) return true;
  const OdString copy = name + OdString(copyEnding);
  for (int i = 1; find(name); ++i) name = formatText(L"%s %d", copy, i);
  return true;
}
