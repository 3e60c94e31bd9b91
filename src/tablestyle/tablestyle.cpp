// TABLESTYLE: the table styles of the drawing, made, changed and chosen.
#include "app/command.h"
#include "controls/message_dialog.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "editor/document.h"
#include "tables/table.h"
#include "tablestyle/style_editor.h"
#include "windows/controls.h"
#include "windows/list_view.h"
#include "windows/message_box.h"
#include "windows/notification.h"
#include "windows/resources.h"

namespace {

constexpr Text allStyles{27009, L"所有样式"}, stylesInUse{27010, L"正在使用的样式"};
constexpr Text askDelete{27011, L"将删除表格样式 %s。希望执行什么操作？"};
constexpr Text deleteTitle{52904, L"表格 - 确认删除表格样式"}, deleteCaption{28391, L"&Delete"};
constexpr Text taken{27013, L"名称 %s 已在使用。"}, needsOther{27017, L"您需要输入其他名称。"};
constexpr Text takenTitle{52902, L"表格样式 - 名称已经存在"};
constexpr Text isEmpty{27015, L"名称必须至少包含一个字符。"};
constexpr Text badCharacters{27016, L"名称包含不支持的字符。\n不支持以下字符:\n\\<>/?\":;*|,=`"};
constexpr Text copyOf{27022, L"%s 副本"}, numberedCopyOf{27025, L"%s 的副本 (%d)"};
constexpr Text newTitle{27031, L"新建表格样式: %s"}, modifyTitle{27032, L"修改表格样式: %s"};
constexpr wchar_t standard[] = L"Standard";

Opened<OdDbDictionary> styles(OdDb::OpenMode mode = OdDb::kForRead) {
  return open<OdDbDictionary>(curDatabase()->getTableStyleDictionaryId(), mode);
}
OdDbObjectId styleNamed(const OdString& name) { return styles()->getAt(name); }
OdString currentName() { return nameOfObject(curDatabase()->tablestyle()); }

OdDbObjectIdArray usersOf(OdDbObjectId style) {
  OdDbObjectIdArray users;
  for (OdDbObjectId id : curDatabase()->objectIds()) {
    if (id.objectClass() == OdDbTable::desc() && !id.isErased() && open<OdDbTable>(id)->tableStyle() == style) {
      users.append(id);
    }
  }
  return users;
}

bool canBeDeleted(const OdString& name) {
  const OdDbObjectId id = styleNamed(name);
  return id && !equalNoCase(name, standard) && id != curDatabase()->tablestyle() && usersOf(id).isEmpty();
}

bool isGoodName(const OdString& name) { return !name.empty() && name.find_first_of(L"\\<>/?\":;*|,=`") == name.npos; }

void sayTaken(const OdString& name) {
  KvUiMessageBox(OdString(takenTitle).c_str(), (formatText(taken, name) + L"\n" + OdString(needsOther)).c_str());
}

class CKvTableStyleInsert final : public CKvUiDialog {
  enum Control { kContinue = 3, kBase = 1003, kName, kCancel = 1007 };

 public:
  CKvTableStyleInsert(CWnd* parent, const OdString& base) : CKvUiDialog(137, parent), base(base) {
    on(BN_CLICKED, kContinue, &CKvTableStyleInsert::OnOK);
    on(BN_CLICKED, kCancel, &CKvTableStyleInsert::OnCancel);
    on(CBN_SELCHANGE, kBase, [this] {
      const bool isProposed = GetDlgItemText(kName) == proposal_;
      this->base = fieldText(*this, kBase);
      if (isProposed) propose();
    });
  }
  OdString base, name;

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    for (const auto& entry : styles()->entries()) item<CComboBox>(kBase).AddString(entry.name);
    item<CComboBox>(kBase).SelectString(-1, base);
    propose();
    return TRUE;
  }
  void propose() {
    proposal_ = formatText(copyOf, base);
    for (int n = 2; styleNamed(proposal_); ++n) proposal_ = formatText(numberedCopyOf, base, n);
    SetDlgItemText(kName, proposal_);
  }
  void OnOK() override {
    name = GetDlgItemText(kName).trim();
    GetDlgItem(kName)->SetFocus();
    if (name.empty()) return void(KvUiMessageBox(nullptr, isEmpty));
    if (!isGoodName(name)) return void(KvUiMessageBox(nullptr, badCharacters));
    if (styleNamed(name)) return sayTaken(name);
    CKvUiDialog::OnOK();
  }

  OdString proposal_;
};

class CKvTableStyleXS final : public CKvUiDialog {
  enum Control { kStyles = 1000, kCurrent, kFilter = 1007, kSetCurrent = 1009, kModify, kNew, kDelete, kClose };

 public:
  CKvTableStyleXS() : CKvUiDialog(5444) {
    SetDialogName(L"TableStyleManager");
    on(BN_CLICKED, kSetCurrent, &CKvTableStyleXS::setCurrent);
    on(NM_DBLCLK, kStyles, &CKvTableStyleXS::setCurrent);
    on(BN_CLICKED, kNew, &CKvTableStyleXS::create);
    on(BN_CLICKED, kModify, &CKvTableStyleXS::modify);
    on(BN_CLICKED, kDelete, &CKvTableStyleXS::remove);
    on(BN_CLICKED, kClose, &CKvTableStyleXS::OnOK);
    on(CBN_SELCHANGE, kFilter, [this] { fill(currentName()); });
    on(LVN_ITEMCHANGED, kStyles, &CKvTableStyleXS::showSelected);
    on(LVN_ENDLABELEDIT, kStyles, [this](Notification& edit) {
      if (edit.text) rename(list_.GetItemText(edit.item, 0), edit.text);
    });
  }

 private:
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, kStyles, list_); }
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    list_.InsertColumn(0, L"", 220);
    for (const Text& text : {allStyles, stylesInUse}) item<CComboBox>(kFilter).AddString(text);
    item<CComboBox>(kFilter).SetCurSel(0);
    fill(currentName());
    return TRUE;
  }
  OdString selected() const {
    const int row = list_.GetNextItem(-1, LVIS_SELECTED);
    return row < 0 ? OdString() : list_.GetItemText(row, 0);
  }
  void fill(const OdString& toSelect) {
    const bool onlyUsed = item<CComboBox>(kFilter).GetCurSel() == 1;
    list_.DeleteAllItems();
    for (const auto& [name, id] : styles()->entries()) {
      if (!onlyUsed || !canBeDeleted(name)) list_.InsertItem(list_.GetItemCount(), name);
    }
    const int row = std::max(list_.FindItem(toSelect), 0);
    list_.SetItemState(row, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    showSelected();
  }
  void showSelected() {
    SetDlgItemText(kCurrent, currentName());
    EnableItems({kDelete}, canBeDeleted(selected()));
    EnableItems({kSetCurrent, kModify}, !selected().empty());
  }
  void setCurrent() {
    if (const OdDbObjectId id = styleNamed(selected())) curDatabase()->setTablestyle(id);
    showSelected();
  }
  void create();
  void modify();
  void remove();
  void rename(const OdString& from, const OdString& typed);

  CListCtrl list_;
};

void CKvTableStyleXS::create() {
  CKvTableStyleInsert question(this, selected().empty() ? currentName() : selected());
  if (question.DoModal() != IDOK) return;
  std::unique_ptr<OdDbTableStyle> style;
  if (auto base = open<OdDbTableStyle>(styleNamed(question.base))) style = std::make_unique<OdDbTableStyle>(*base);
  if (!style || !editTableStyle(this, *style, formatText(newTitle, question.name))) return;
  const OdDbObjectId id = styles(OdDb::kForWrite)->setAt(question.name, std::move(style))->objectId();
  curDatabase()->setTablestyle(id);
  fill(question.name);
}

void CKvTableStyleXS::modify() {
  const OdString name = selected();
  const OdDbObjectId id = styleNamed(name);
  std::unique_ptr<OdDbTableStyle> edited;
  if (auto stored = open<OdDbTableStyle>(id)) edited = std::make_unique<OdDbTableStyle>(*stored);
  if (!edited || !editTableStyle(this, *edited, formatText(modifyTitle, name))) return;
  {
    auto stored = open<OdDbTableStyle>(id, OdDb::kForWrite);
    for (const TableCellStyle& style : edited->cellStyles()) stored->setCellStyle(style);
    stored->setFlowsUp(edited->flowsUp());
  }
  for (OdDbObjectId user : usersOf(id)) open<OdDbTable>(user, OdDb::kForWrite, kOpenOnLockedLayer)->followStyle();
}

void CKvTableStyleXS::remove() {
  const OdString name = selected();
  if (!canBeDeleted(name)) return;
  CKvMessageDlg question(this);
  question.setTitle(deleteTitle);
  question.addParagraph(formatText(askDelete, name), true);
  question.setOkCaption(deleteCaption);
  if (question.DoModal() != IDOK) return;
  open<OdDbTableStyle>(styleNamed(name), OdDb::kForWrite)->erase();
  fill(currentName());
}

void CKvTableStyleXS::rename(const OdString& from, const OdString& typed) {
  if (equalNoCase(from, standard) || !isGoodName(typed) || typed.front() == L' ' || typed.back() == L' ') return;
  if (styleNamed(typed)) return sayTaken(typed);
  styles(OdDb::kForWrite)->setName(from, typed);
  fill(typed);
}

struct CKvTableStyleCmd final : RxCommand {
  const wchar_t* internalName() const override { return L"TableStyleCmd"; }
  int execute() override { return CKvTableStyleXS().DoModal(), RTNORM; }
};
ANNOUNCE_COMMAND(CKvTableStyleCmd);

}  // namespace
