// DWGCONVERT: many drawings to another version at once.
#include "app/command.h"
#include "convert/conversion.h"
#include "convert/setup_dialogs.h"
#include "core/path.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/previews.h"
#include "services/folders.h"
#include "transmit/file_views.h"
#include "transmit/package_dialogs.h"
#include "transmit/setup_manager.h"
#include "windows/file_dialog.h"
#include "windows/list_view.h"
#include "windows/message_box.h"
#include "windows/notification.h"
#include "windows/resources.h"
#include "windows/tab_dialog.h"
#include "windows/tree_view.h"

namespace {

constexpr Text treeTab{26291, L"文件树(&F)"}, listTab{26292, L"文件表(&B)"}, drawingsToConvert{53042, L"要转换的图形"},
    summary{26295, L"包括 %d 个文件，%s"}, references{22958, L"外部参照"};
constexpr Text columns[] = {{26363, L"文件名"}, {26364, L"路径"}, {26365, L"类型"}, {26366, L"版本"},
                            {22916, L"状态"},   {26367, L"大小"}, {26368, L"日期"}};
constexpr Text drawingFiles{20463, L"图形"}, addTitle{27310, L"选择文件"}, usualList{53030, L"转换列表1.bcl"},
    saveTitle{53032, L"保存转换列表"}, openTitle{53035, L"打开转换列表"}, appendTitle{53036, L"附加批处理控制列表"},
    listCaption{53033, L"DWG转换"}, askSaveList{53034, L"是否要保存当前的文件列表"};
constexpr Text made{53086, L"\n转换创建于: %s。"},
    failed{26341, L"试图创建传递出错。请确保\n目标位置可写，并且目标磁盘上有足够的空间。"};
constexpr Text reportTitle{53097, L"查看转换报告"}, faultTitle{53067, L"遇到转换错误"},
    faultText{53062, L"转换过程中遇到错误。下面的转换报告显示了错误的详细信息。"};

class CKvDwgConvertDlg final : public CKvUiTabMainDialog {
  enum Control {
    kTabs = 52974,
    kAdd,
    kSummary,
    kOpen,
    kAppend,
    kNew,
    kSave,
    kReport,
    kSetups = 52983,
    kDescription,
    kPreview = 52987,
    kEditSetups,
    kTree,
    kTable,
    kUser = 52998
  };
  class Page final : public CKvUiCmdTabChildDialog {
   public:
    explicit Page(int number) : CKvUiCmdTabChildDialog(number) {}
    using CWnd::item;
    using CWnd::on;
  };

 public:
  CKvDwgConvertDlg();

 private:
  void DoDataExchange(CDataExchange& exchange) override {
    CKvUiTabMainDialog::DoDataExchange(exchange);
    DDX_Control(exchange, kTabs, tabs_);
  }
  BOOL OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;
  void fillSetups();
  void chooseSetup();
  void showFiles();
  void check(const PackageFile& file, bool on);
  void showChecks();

  struct Problems {
    std::vector<OdString> listed, unreadable;
  };
  bool add(const OdString& path, Problems& problems);
  void tell(const Problems& problems);
  void addFiles();
  bool mayLeaveList();
  bool saveList();
  void readList(const Text& title, bool replaces);

  CPwUiTab tabs_;
  Page treePage_, tablePage_;
  PackageFiles files_;
  ConversionSetup setup_;
  ConversionResult result_;
  OdString listFile_;
  bool isShowing_ = false, isChanged_ = false;
};

CKvDwgConvertDlg::CKvDwgConvertDlg() : CKvUiTabMainDialog(52965), treePage_(52967), tablePage_(52968) {
  SetDialogName(L"DwgConvertDlg");
  files_.onlyReferences = true;
  on(LBN_SELCHANGE, kSetups, &CKvDwgConvertDlg::chooseSetup);
  on(LBN_DBLCLK, kSetups, [this] {
    if (editConversionSetup(this, setup_)) writeConversionSetup(setup_), chooseSetup();
  });
  on(BN_CLICKED, kEditSetups, [this] {
    editConversionSetups(this, setup_.name);
    fillSetups();
  });
  on(BN_CLICKED, kAdd, &CKvDwgConvertDlg::addFiles);
  on(BN_CLICKED, kNew, [this] {
    if (!mayLeaveList()) return;
    files_.roots.clear();
    result_ = {};
    isChanged_ = false;
    showFiles();
  });
  on(BN_CLICKED, kSave, [this] { saveList(); });
  on(BN_CLICKED, kOpen, [this] {
    if (mayLeaveList()) readList(openTitle, true);
  });
  on(BN_CLICKED, kAppend, [this] { readList(appendTitle, false); });
  on(BN_CLICKED, kReport, [this] {
    showReport(this, conversionReport(files_, setup_, result_), {reportTitle, {}, conversionReportName()});
  });
  treePage_.on(TVN_SELCHANGED, kTree, [this](Notification& change) {
    const auto* file =
        reinterpret_cast<const PackageFile*>(treePage_.item<CTreeCtrl>(kTree).GetItemData(change.treeItem));
    item<CStatic>(kPreview).SetBitmap(file ? thumbnailOf(file->path, 130, 60) : HBITMAP());
  });
  treePage_.on(TVN_ITEMCHANGED, kTree, [this](Notification& change) {
    const auto& tree = treePage_.item<CTreeCtrl>(kTree);
    if (const auto* file = reinterpret_cast<const PackageFile*>(tree.GetItemData(change.treeItem)))
      check(*file, tree.GetCheck(change.treeItem));
  });
  tablePage_.on(LVN_ITEMCHANGED, kTable, [this](Notification& change) {
    const auto& table = tablePage_.item<CListCtrl>(kTable);
    if (isShowing_ || change.item < 0) return;
    const auto* file = reinterpret_cast<const PackageFile*>(table.GetItemData(change.item));
    if (file && file->isChecked != table.GetCheck(change.item)) check(*file, table.GetCheck(change.item));
  });
}

BOOL CKvDwgConvertDlg::OnInitDialog() {
  const BOOL first = CKvUiTabMainDialog::OnInitDialog();
  SetTarnTabPointer(&tabs_);
  AddTab(0, treeTab, 52967, treePage_);
  AddTab(1, listTab, 52968, tablePage_);
  SetActiveTab(0);
  tablePage_.item<CListCtrl>(kTable).SetExtendedStyle(LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT);
  constexpr int widths[] = {110, 170, 90, 90, 80, 70, 130};
  for (int i = 0; i < 7; ++i) tablePage_.item<CListCtrl>(kTable).InsertColumn(i, columns[i], widths[i]);
  SetDlgItemText(kUser, userName());
  fillSetups();
  return first;
}

void CKvDwgConvertDlg::fillSetups() {
  const auto& list = item<CListBox>(kSetups);
  list.ResetContent();
  for (const OdString& name : conversionSetupNames()) list.AddString(name);
  list.SetCurSel(std::max(0, list.FindStringExact(-1, setup_.name)));
  chooseSetup();
}

void CKvDwgConvertDlg::chooseSetup() {
  const auto& list = item<CListBox>(kSetups);
  if (list.GetCurSel() < 0) return;
  readConversionSetup(list.GetText(list.GetCurSel()), setup_);
  SetDlgItemText(kDescription, setup_.description);
  showFiles();
}

// ---- What is shown ----

void CKvDwgConvertDlg::showFiles() {
  isShowing_ = true;
  const auto& tree = treePage_.item<CTreeCtrl>(kTree);
  const auto& table = tablePage_.item<CListCtrl>(kTable);
  tree.DeleteAllItems(), table.DeleteAllItems();
  const HTREEITEM all = tree.InsertItem(drawingsToConvert);
  tree.SetCheckable(all, false);
  for (const auto& file : files_.roots) addToTree(tree, all, *file, setup_.packageSetup(), references);
  tree.Expand(all);
  std::set<OdString> listed;
  for (const PackageFile* file : files_.all()) {
    if (!file->isFound || file->isUnloaded || (file->kind == PackageFile::kReference && setup_.bindsReferences) ||
        !listed.insert(OdString(file->path).upper()).second)
      continue;
    const int row = table.GetItemCount();
    table.InsertItem(row, file->name(), -1, reinterpret_cast<LPARAM>(file));
    const OdString texts[] = {file->path,   file->type,           file->version,
                              file->status, sizeText(file->size), dateText(file->modified)};
    for (int i = 0; i < 6; ++i) table.SetItemText(row, i + 1, texts[i]);
    table.SetCheck(row, file->isChecked);
  }
  isShowing_ = false;
  showChecks();
}

void CKvDwgConvertDlg::check(const PackageFile& file, bool on) {
  files_.checkWithNeeded(file, on);
  showChecks();
}

void CKvDwgConvertDlg::showChecks() {
  isShowing_ = true;
  showChecksIn(treePage_.item<CTreeCtrl>(kTree));
  showChecksIn(tablePage_.item<CListCtrl>(kTable));
  uint64_t size = 0;
  const std::vector<PackageFile*> included = files_.included(setup_.packageSetup());
  for (const PackageFile* file : included) size += file->size;
  SetDlgItemText(kSummary,
                 formatText(summary, int(included.size()), included.empty() ? OdString(L"0KB") : sizeText(size)));
  EnableItems({IDOK}, !included.empty());
  EnableItems({kReport}, result_.converted || result_.hasFaults());
  isShowing_ = false;
}

// ---- The list ----

bool CKvDwgConvertDlg::add(const OdString& path, Problems& problems) {
  if (fileExtension(path).size() < 2) return false;
  if (files_.find(path)) return problems.listed.push_back(path), false;
  if (!fileExists(path)) return files_.missing.insert(path), false;
  if (!files_.add(path)) return problems.unreadable.push_back(path), false;
  return true;
}

void CKvDwgConvertDlg::tell(const Problems& problems) {
  if (!problems.unreadable.empty()) showFileList(problems.unreadable, FileListKind::kUnreadable);
  if (!problems.listed.empty()) showFileList(problems.listed, FileListKind::kListedAlready);
  if (!files_.missing.empty()) showFileList({files_.missing.begin(), files_.missing.end()}, FileListKind::kNotFound);
  files_.missing.clear();
}

void CKvDwgConvertDlg::addFiles() {
  CKvUiNavDialog dialog(CNavFilterArray{{drawingFiles, L"*.dwg;*.dxf"}}, this);
  dialog.SetDialogCaption(addTitle);
  dialog.SetSeveralFiles(true);
  if (dialog.DoModal() != IDOK) return;
  Problems problems;
  for (const OdString& path : dialog.GetDataArray()) isChanged_ |= add(path, problems);
  showFiles();
  tell(problems);
}

// Saves a changed list when the user wants that; false: he stays.
bool CKvDwgConvertDlg::mayLeaveList() {
  if (!isChanged_) return true;
  const int answer = KvUiMessageBox(OdString(listCaption).c_str(), askSaveList, MB_YESNOCANCEL | MB_ICONQUESTION);
  return answer == IDNO || (answer == IDYES && saveList());
}

bool CKvDwgConvertDlg::saveList() {
  CKvUiNavDialog dialog(CNavFilterArray{{L"BCL", L"*.bcl"}}, this);
  dialog.SetDialogCaption(saveTitle);
  dialog.SetCreatingFile(true), dialog.SetConfirmReplace(true);
  dialog.SetInitialFileName(listFile_.empty() ? OdString(usualList) : listFile_);
  if (dialog.DoModal() != IDOK || dialog.GetCount() != 1) return false;
  OdString path = dialog.GetData(0);
  if (fileExtension(path).empty()) path += L".bcl";
  std::string text;
  for (const auto& file : files_.roots)
    if (file->isChecked) text += utf8(file->path) + "\r\n";
  if (!files_.roots.empty()) text = "\xEF\xBB\xBF" + text;
  if (!writeFile(path, text)) {
    KvUiMessageBox(nullptr, formatText(L"%s cannot be written.", path).c_str(), MB_ICONEXCLAMATION);
    return false;
  }
  listFile_ = path, isChanged_ = false;
  return true;
}

void CKvDwgConvertDlg::readList(const Text& title, bool replaces) {
  CKvUiNavDialog dialog(CNavFilterArray{{L"BCL", L"*.bcl"}}, this);
  dialog.SetDialogCaption(title);
  std::string bytes;
  if (dialog.DoModal() != IDOK || dialog.GetCount() != 1) return;
  if (!readFile(dialog.GetData(0), bytes)) {
    KvUiMessageBox(nullptr, formatText(L"%s cannot be read.", dialog.GetData(0)).c_str(), MB_ICONEXCLAMATION);
    return;
  }
  listFile_ = dialog.GetData(0);
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.erase(0, 3);
  if (replaces) files_.roots.clear(), result_ = {};
  Problems problems;
  std::ranges::replace(bytes, '\t', '\n');
  for (size_t at = 0; at < bytes.size();) {
    const size_t end = std::min(bytes.find('\n', at), bytes.size());
    const OdString path = fromUtf8(bytes.substr(at, end - at)).trim();
    if (!path.empty()) add(path, problems);
    at = end + 1;
  }
  isChanged_ = !replaces;
  showFiles();
  tell(problems);
}

// ---- The run ----

void CKvDwgConvertDlg::OnOK() {
  ConversionRequest request{files_, setup_};
  if (setup_.type != ConversionSetup::kInPlace) {
    PackagePath path;
    if (!mayTakeFromElsewhere(files_, setup_.packageSetup())) return;
    // A package of many drawings bears the name of none.
    if (!choosePackagePath(setup_.packageSetup(), joinPath(kvutGetUserDocumentDir(), conversionReportName()), path))
      return;
    request.output = path.path, request.isRenamed = path.isRenamed;
    const bool isProgram = setup_.type == ConversionSetup::kSelfExtracting;
    if (setup_.asksPassword && !askPackagePassword(this, isProgram, request.password)) return;
  }
  result_ = {};
  const PackageResult ended = convertDrawings(this, request, result_);
  if (ended == PackageResult::kOntoSources) KvUiMessageBox(nullptr, ontoSources, MB_ICONEXCLAMATION);
  if (ended == PackageResult::kFailed) KvUiMessageBox(nullptr, failed, MB_ICONEXCLAMATION);
  if (ended == PackageResult::kMade && !result_.output.empty()) kvutPrintf(made, result_.output);
  showFiles();
  if (result_.hasFaults())
    showReport(this, conversionReport(files_, setup_, result_), {faultTitle, faultText, conversionReportName()});
}

void CKvDwgConvertDlg::OnCancel() {
  if (mayLeaveList()) CKvUiTabMainDialog::OnCancel();
}

class CKvDwgConvertCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"DwgConvertCmd"; }
  int execute() override {
    CKvDwgConvertDlg().DoModal();
    return RTNORM;
  }
};

ANNOUNCE_COMMAND(CKvDwgConvertCmd);

}  // namespace
