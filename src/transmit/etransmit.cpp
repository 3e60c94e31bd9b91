// ETRANSMIT: the files of a drawing as one package.
#include "app/command.h"
#include "core/path.h"
#include "core/variables.h"
#include "database/database.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/previews.h"
#include "services/desktop.h"
#include "transmit/file_views.h"
#include "transmit/package_dialogs.h"
#include "transmit/setup_dialogs.h"
#include "transmit/transmit.h"
#include "windows/file_dialog.h"
#include "windows/job_dialog.h"
#include "windows/list_view.h"
#include "windows/message_box.h"
#include "windows/notification.h"
#include "windows/resources.h"
#include "windows/tab_dialog.h"
#include "windows/tree_view.h"

namespace {

constexpr Text treeTab{26291, L"文件树(&F)"}, listTab{26292, L"文件表(&B)"}, currentDrawing{26294, L"当前图形"},
    summary{26295, L"包括 %d 个文件，%s"}, allFiles{26296, L"所有文件"}, addTitle{26297, L"添加要传递的文件"},
    addedFiles{26299, L"用户添加的文件"}, references{26360, L"外部参照"};
constexpr Text columns[] = {{26363, L"文件名"}, {26364, L"路径"}, {26365, L"类型"},
                            {26366, L"版本"},   {26367, L"大小"}, {26368, L"日期"}};
constexpr Text failed{26338, L"传递 创建失败。"},
    cantWrite{26341, L"试图创建传递出错。请确保\n目标位置可写，并且目标磁盘上有足够的空间。"},
    packing{26339, L"正在打包文件"}, made{264212, L"\n传递创建于: %s。"};
constexpr Text mustSave{26284, L"继续电子传递之前，必须先另存为DWG文件。"}, saveTitle{26285, L"电子传递 - 保存修改"},
    isChanged{26287, L"当前图形未保存。\n是否要在继续工作之前保存当前图形？"};

class CKvEtransmitDlg final : public CKvUiTabMainDialog {
  enum Control {
    kTabs = 325,
    kAdd = 332,
    kHeading = 1026,
    kNotes = 1050,
    kSetups = 1052,
    kEditSetups = 1054,
    kDescription = 1056,
    kSummary = 1062,
    kReport = 1075,
    kUser = 1083,
    kPreview = 2044,
    kTree = 1000,
    kTable = 1077
  };

 public:
  CKvEtransmitDlg();
  OdString packagePath;

 private:
  // A page of the tabs tells the dialog of what happens in it.
  class Page final : public CKvUiCmdTabChildDialog {
   public:
    explicit Page(int number) : CKvUiCmdTabChildDialog(number) {}
    using CWnd::item;
    using CWnd::on;
  };

  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  void fillSetups();
  void chooseSetup();
  void showFiles();
  void check(PackageFile& file, bool on);
  void showChecks();
  void addFiles();
  PackageResult make(const PackagePath& path, const OdString& password);

  CPwUiTab tabs_;
  Page treePage_, tablePage_;
  PackageFiles files_;
  bool isShowing_ = false;
  OdString addFolder_;
};

CKvEtransmitDlg::CKvEtransmitDlg() : CKvUiTabMainDialog(535), treePage_(539), tablePage_(540) {
  SetDialogName(L"EtransmitDlg");
  on(LBN_SELCHANGE, kSetups, &CKvEtransmitDlg::chooseSetup);
  on(LBN_DBLCLK, kSetups, [this] {
    TransmittalSetup& setup = currentTransmittalSetup();
    if (editTransmittalSetup(this, setup)) writeTransmittalSetup(setup), chooseSetup();
  });
  on(BN_CLICKED, kEditSetups, [this] {
    editTransmittalSetups(this);
    fillSetups();
  });
  on(BN_CLICKED, kAdd, &CKvEtransmitDlg::addFiles);
  on(BN_CLICKED, kReport, [this] {
    ReportSubject subject;
    subject.drawing = currentDrawingPath(), subject.notes = GetDlgItemText(kNotes);
    showReport(this, transmittalReport(files_, currentTransmittalSetup(), subject),
               {{}, GetDlgItemText(kHeading), reportFileName(subject.drawing)});
  });
  treePage_.on(TVN_SELCHANGED, kTree, [this](Notification& change) {
    const auto* file =
        reinterpret_cast<const PackageFile*>(treePage_.item<CTreeCtrl>(kTree).GetItemData(change.treeItem));
    item<CStatic>(kPreview).SetBitmap(file ? thumbnailOf(file->path, 130, 60) : HBITMAP());
  });
  treePage_.on(TVN_ITEMCHANGED, kTree, [this](Notification& change) {
    const auto& tree = treePage_.item<CTreeCtrl>(kTree);
    if (auto* file = reinterpret_cast<PackageFile*>(tree.GetItemData(change.treeItem)))
      check(*file, tree.GetCheck(change.treeItem));
  });
  tablePage_.on(LVN_ITEMCHANGED, kTable, [this](Notification& change) {
    const auto& table = tablePage_.item<CListCtrl>(kTable);
    if (isShowing_ || change.item < 0) return;
    auto* file = reinterpret_cast<PackageFile*>(table.GetItemData(change.item));
    if (file && file->isChecked != table.GetCheck(change.item)) check(*file, table.GetCheck(change.item));
  });
}

void CKvEtransmitDlg::DoDataExchange(CDataExchange& exchange) {
  CKvUiTabMainDialog::DoDataExchange(exchange);
  DDX_Control(exchange, kTabs, tabs_);
}

BOOL CKvEtransmitDlg::OnInitDialog() {
  const BOOL first = CKvUiTabMainDialog::OnInitDialog();
  SetTarnTabPointer(&tabs_);
  AddTab(0, treeTab, 539, treePage_);
  AddTab(1, listTab, 540, tablePage_);
  SetActiveTab(0);
  tablePage_.item<CListCtrl>(kTable).SetExtendedStyle(LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT);
  constexpr int widths[] = {110, 180, 100, 90, 70, 130};
  for (int i = 0; i < 6; ++i) tablePage_.item<CListCtrl>(kTable).InsertColumn(i, columns[i], widths[i]);
  OdString drawing;
  lmutads::getVar(L"DWGNAME", drawing);
  SetDlgItemText(kHeading, OdString(currentDrawing) + L":" + drawing);
  files_.addDrawing(currentDrawingPath(), *curDatabase());
  fillSetups();
  return first;
}

// ---- Setups ----

void CKvEtransmitDlg::fillSetups() {
  const auto& list = item<CListBox>(kSetups);
  list.ResetContent();
  for (const OdString& name : transmittalSetupNames()) list.AddString(name);
  list.SetCurSel(std::max(0, list.FindStringExact(-1, currentTransmittalSetup().name)));
  chooseSetup();
}

void CKvEtransmitDlg::chooseSetup() {
  const auto& list = item<CListBox>(kSetups);
  if (list.GetCurSel() < 0) return;
  TransmittalSetup& setup = currentTransmittalSetup();
  readTransmittalSetup(list.GetText(list.GetCurSel()), setup);
  SetDlgItemText(kDescription, setup.description);
  showFiles();
}

// ---- Files ----

void CKvEtransmitDlg::showFiles() {
  isShowing_ = true;
  const auto& tree = treePage_.item<CTreeCtrl>(kTree);
  const auto& table = tablePage_.item<CListCtrl>(kTable);
  tree.DeleteAllItems(), table.DeleteAllItems();
  HTREEITEM groups[2] = {};
  for (const auto& file : files_.roots) {
    HTREEITEM& group = groups[file->isAdded];
    if (!group) {
      group = tree.InsertItem(file->isAdded ? addedFiles : currentDrawing);
      tree.SetCheckable(group, false);
    }
    addToTree(tree, group, *file, currentTransmittalSetup(), references);
    tree.Expand(group);
    tree.Expand(tree.GetChildItem(group));
  }
  std::set<OdString> listed;
  for (PackageFile* file : files_.all()) {
    if (!file->isFound || !PackageFiles::isWanted(*file, currentTransmittalSetup()) ||
        !listed.insert(OdString(file->path).upper()).second)
      continue;
    const int row = table.GetItemCount();
    table.InsertItem(row, file->name(), -1, reinterpret_cast<LPARAM>(file));
    const OdString texts[] = {file->path, file->type, file->version, sizeText(file->size), dateText(file->modified)};
    for (int i = 0; i < 5; ++i) table.SetItemText(row, i + 1, texts[i]);
    table.SetCheck(row, file->isChecked);
  }
  isShowing_ = false;
  showChecks();
}

void CKvEtransmitDlg::check(PackageFile& file, bool on) {
  files_.checkWithNeeded(file, on);
  showChecks();
}

void CKvEtransmitDlg::showChecks() {
  isShowing_ = true;
  showChecksIn(treePage_.item<CTreeCtrl>(kTree));
  showChecksIn(tablePage_.item<CListCtrl>(kTable));
  uint64_t size = 0;
  const std::vector<PackageFile*> included = files_.included(currentTransmittalSetup());
  for (const PackageFile* file : included) size += file->size;
  SetDlgItemText(kSummary, formatText(summary, int(included.size()), sizeText(size)));
  isShowing_ = false;
}

void CKvEtransmitDlg::addFiles() {
  CKvUiNavDialog dialog(CNavFilterArray{{allFiles, L"*.*"}}, this);
  dialog.SetDialogCaption(addTitle);
  dialog.SetSeveralFiles(true);
  dialog.SetDefaultInitialFolder(addFolder_);
  if (dialog.DoModal() != IDOK) return;
  std::vector<OdString> listed, unreadable;
  files_.missing.clear();
  for (const OdString& path : dialog.GetDataArray()) {
    addFolder_ = folderOf(path);
    if (files_.find(path))
      listed.push_back(path);
    else if (!files_.add(path))
      unreadable.push_back(path);
  }
  showFiles();
  if (!listed.empty()) showFileList(listed, FileListKind::kListedAlready);
  if (!unreadable.empty()) showFileList(unreadable, FileListKind::kUnreadable);
  if (!files_.missing.empty()) showFileList({files_.missing.begin(), files_.missing.end()}, FileListKind::kNotFound);
}

// ---- The package ----

PackageResult CKvEtransmitDlg::make(const PackagePath& path, const OdString& password) {
  PackageResult result = PackageResult::kFailed;
  PackageRequest request{files_, currentTransmittalSetup(), path.path, currentDrawingPath(), password};
  giveReport(request, GetDlgItemText(kNotes), path.isRenamed);
  const bool whole = runJob(packing, [&](Job& job) {
    request.askReplace = [&](const OdString& existing, const OdString& source) {
      ReplaceAnswer answer = ReplaceAnswer::kCancel;
      job.onMain([&] { answer = askToReplace(this, existing, source); });
      return answer;
    };
    request.progress = [&](size_t done, size_t all, const OdString& name) { return job.report(done, all, name); };
    request.onMain = [&](const std::function<void()>& step) { job.onMain(step); };
    result = makePackage(request);
  });
  return whole ? result : PackageResult::kStopped;
}

void CKvEtransmitDlg::OnOK() {
  const TransmittalSetup& setup = currentTransmittalSetup();
  PackagePath path;
  if (!choosePackagePath(setup, currentDrawingPath(), path)) return;
  OdString password;
  const bool isFile = setup.packageType != TransmittalSetup::kFolder;
  if (isFile && setup.asksPassword && !askPackagePassword(this, password)) return;
  const PackageResult result = make(path, password);
  if (result == PackageResult::kFailed) KvUiMessageBox(nullptr, isFile ? cantWrite : failed, MB_ICONEXCLAMATION);
  if (result != PackageResult::kMade) return;
  packagePath = path.path;
  CKvUiTabMainDialog::OnOK();
}

class CKvEtransmitCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"EtransmitCmd"; }
  int execute() override {
    const bool isSaved = makeSureDrawingIsSaved([](SaveReason reason) {
      const bool isNew = reason == SaveReason::kNoFile;
      const int answer = KvUiMessageBox(OdString(saveTitle).c_str(), isNew ? mustSave : isChanged,
                                        (isNew ? MB_OKCANCEL : MB_YESNOCANCEL) | MB_ICONEXCLAMATION);
      return answer == IDOK || answer == IDYES ? SaveAnswer::kSave
             : answer == IDNO                  ? SaveAnswer::kGoOn
                                               : SaveAnswer::kCancel;
    });
    if (!isSaved) return RTCAN;
    CKvEtransmitDlg dialog;
    if (dialog.DoModal() != IDOK) return RTCAN;
    const TransmittalSetup& setup = currentTransmittalSetup();
    const bool isFile = setup.packageType != TransmittalSetup::kFolder;
    if (!setup.sendsMail || !composeMail(dialog.packagePath, isFile ? dialog.packagePath : OdString()))
      kvutPrintf(made, dialog.packagePath);
    return RTNORM;
  }
};

ANNOUNCE_COMMAND(CKvEtransmitCmd);

}  // namespace
