// ETRANSMIT: the files of a drawing as one package.
#include "app/command.h"
#include "core/shown_path.h"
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
#include "windows/menu.h"
#include "windows/message_box.h"
#include "windows/notification.h"
#include "windows/resources.h"
#include "windows/tab_dialog.h"
#include "windows/tree_view.h"

namespace {

constexpr Text treeTab{26291, L"文件树(&F)"}, listTab{26292, L"文件表(&B)"}, currentDrawing{26294, L"当前图形"},
    summary{26295, L"包括 %d 个文件，%s"}, allFiles{26296, L"所有文件"}, addTitle{26297, L"添加要传递的文件"},
    addedFiles{26299, L"用户添加的文件"}, references{26360, L"外部参照"};
constexpr Text checkAllFiles{26354, L"全部选定(&H)"}, clearAllFiles{26355, L"全部不选(&U)"}, expand{26358, L"展开(&E)"},
    expandAllItems{26356, L"全部展开(&X)"}, collapse{26359, L"收拢(&C)"}, collapseAllItems{26357, L"全部收拢(&O)"};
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
  void checkAll(bool on);
  void expandAll(bool on, HTREEITEM from);
  void preview(const PackageFile* file) const;
  void openMenu(const CWnd& over, const Notification& click);
  void sortBy(int column);
  void sortTable() const;
  void addFiles();
  PackageResult make(const PackagePath& path, const OdString& password);

  CPwUiTab tabs_;
  SetupListBox setups_;
  Page treePage_, tablePage_;
  PackageFiles files_;
  bool isShowing_ = false;
  int sorted_ = 0;  // the column's number from 1, below 0 when its last comes first
  OdString addFolder_;
};

CKvEtransmitDlg::CKvEtransmitDlg() : CKvUiTabMainDialog(535), treePage_(539), tablePage_(540) {
  SetDialogName(L"EtransmitDlg");
  on(LBN_SELCHANGE, kSetups, &CKvEtransmitDlg::chooseSetup);
  on(LBN_DBLCLK, kSetups, [this] { setups_.modify(); });
  on(BN_CLICKED, kEditSetups, [this] {
    editTransmittalSetups(this);
    fillSetups();
  });
  on(BN_CLICKED, kAdd, &CKvEtransmitDlg::addFiles);
  on(BN_CLICKED, kReport, [this] {
    showReport(this, expectedReport(files_, GetDlgItemText(kNotes)),
               {{}, GetDlgItemText(kHeading), reportFileName(currentDrawingPath())});
  });
  treePage_.on(TVN_SELCHANGED, kTree, [this](Notification& change) {
    const auto* file =
        reinterpret_cast<const PackageFile*>(treePage_.item<CTreeCtrl>(kTree).GetItemData(change.treeItem));
    preview(file);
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
    if (change.item == table.GetNextItem(-1, LVIS_SELECTED)) preview(file);
    if (file && file->isChecked != table.GetCheck(change.item)) check(*file, table.GetCheck(change.item));
  });
  treePage_.on(NM_RCLICK, kTree, [this](Notification& click) { openMenu(treePage_.item<CTreeCtrl>(kTree), click); });
  tablePage_.on(NM_RCLICK, kTable,
                [this](Notification& click) { openMenu(tablePage_.item<CListCtrl>(kTable), click); });
  tablePage_.on(LVN_COLUMNCLICK, kTable, [this](Notification& click) { sortBy(click.subItem); });
}

void CKvEtransmitDlg::DoDataExchange(CDataExchange& exchange) {
  CKvUiTabMainDialog::DoDataExchange(exchange);
  DDX_Control(exchange, kTabs, tabs_);
  DDX_Control(exchange, kSetups, setups_);
}

BOOL CKvEtransmitDlg::OnInitDialog() {
  const BOOL first = CKvUiTabMainDialog::OnInitDialog();
  SetTarnTabPointer(&tabs_);
  AddTab(0, treeTab, 539, treePage_);
  AddTab(1, listTab, 540, tablePage_);
  SetActiveTab(0);
  tablePage_.item<CListCtrl>(kTable).SetExtendedStyle(LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT);
  constexpr int widths[] = {110, 150, 90, 80, 60, 110};
  const auto& table = tablePage_.item<CListCtrl>(kTable);
  table.InsertColumn(0, L"", 26);  // the ticks
  for (int i = 0; i < 6; ++i) table.InsertColumn(i + 1, columns[i], widths[i]);
  OdString drawing;
  lmutads::getVar(L"DWGNAME", drawing);
  SetDlgItemText(kHeading, OdString(currentDrawing) + L": " + drawing);
  SetDlgItemText(kUser, userName());
  files_.addDrawing(currentDrawingPath(), *curDatabase());
  fillSetups();
  return first;
}

// ---- Setups ----

void CKvEtransmitDlg::fillSetups() {
  setups_.show(transmittalSetupStore(), currentTransmittalSetup().name, [this] { chooseSetup(); });
}

void CKvEtransmitDlg::chooseSetup() {
  TransmittalSetup& setup = currentTransmittalSetup();
  readTransmittalSetup(setups_.current(), setup);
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
    table.InsertItem(row, L"", -1, reinterpret_cast<LPARAM>(file));
    const OdString texts[] = {file->name(),  shownPath(file->path), file->type,
                              file->version, sizeText(file->size),  dateText(file->modified)};
    for (int i = 0; i < 6; ++i) table.SetItemText(row, i + 1, texts[i]);
    table.SetCheck(row, file->isChecked);
  }
  sortTable();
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

void CKvEtransmitDlg::checkAll(bool on) {
  for (PackageFile* file : files_.all()) file->isChecked = on;
  showChecks();
}

// The rest of the item's own level, too.
void CKvEtransmitDlg::expandAll(bool on, HTREEITEM from) {
  const auto& tree = treePage_.item<CTreeCtrl>(kTree);
  for (; from; from = tree.GetNextSiblingItem(from)) {
    expandAll(on, tree.GetChildItem(from));
    tree.Expand(from, on);
  }
}

void CKvEtransmitDlg::preview(const PackageFile* file) const {
  item<CStatic>(kPreview).SetBitmap(file ? thumbnailOf(file->path, 130, 60) : HBITMAP());
}

void CKvEtransmitDlg::openMenu(const CWnd& over, const Notification& click) {
  enum { kCheckAll = 32858, kClearAll, kExpandAll, kCollapseAll, kExpand, kCollapse };
  const auto& tree = treePage_.item<CTreeCtrl>(kTree);
  CMenu menu;
  menu.AppendMenu(kCheckAll, checkAllFiles), menu.AppendMenu(kClearAll, clearAllFiles);
  const HTREEITEM at = click.treeItem;
  if (over.GetDlgCtrlID() == kTree) {
    menu.AppendSeparator();
    if (at) menu.AppendMenu(kExpand, expand);
    menu.AppendMenu(kExpandAll, expandAllItems);
    if (at) menu.AppendMenu(kCollapse, collapse);
    menu.AppendMenu(kCollapseAll, collapseAllItems);
    const bool hasMore = at && tree.GetChildItem(at);
    menu.EnableMenuItem(kExpand, hasMore), menu.EnableMenuItem(kCollapse, hasMore);
  }
  CPoint place = click.point;
  over.ClientToScreen(place);
  const int chosen = menu.TrackPopupMenu(place, nullptr);
  if (chosen == kCheckAll || chosen == kClearAll) checkAll(chosen == kCheckAll);
  if (chosen == kExpandAll || chosen == kCollapseAll) expandAll(chosen == kExpandAll, tree.GetRootItem());
  if (chosen == kExpand || chosen == kCollapse) {
    expandAll(chosen == kExpand, tree.GetChildItem(at));
    tree.Expand(at, chosen == kExpand);
  }
}

void CKvEtransmitDlg::sortBy(int column) {
  const auto& header = tablePage_.item<CListCtrl>(kTable).GetHeaderCtrl();
  header.SetSortArrow(std::abs(sorted_) - 1, 0);
  sorted_ = sorted_ == column + 1 ? -(column + 1) : column + 1;
  header.SetSortArrow(column, sorted_ > 0 ? 1 : -1);
  sortTable();
}

void CKvEtransmitDlg::sortTable() const {
  if (!sorted_) return;
  const int column = std::abs(sorted_) - 1;
  const auto textOf = [column](const PackageFile& file) {
    return column == 1 ? file.name() : column == 2 ? file.path : column == 3 ? file.type : file.version;
  };
  tablePage_.item<CListCtrl>(kTable).SortItems([&](LPARAM left, LPARAM right) {
    const PackageFile &a = *reinterpret_cast<const PackageFile*>(sorted_ > 0 ? left : right),
                      &b = *reinterpret_cast<const PackageFile*>(sorted_ > 0 ? right : left);
    return column == 0   ? a.isChecked < b.isChecked
           : column == 5 ? a.size < b.size
           : column == 6 ? a.modified < b.modified
                         : textOf(a) < textOf(b);
  });
}

// Asks again until something new was chosen.
void CKvEtransmitDlg::addFiles() {
  for (size_t before = files_.roots.size(); files_.roots.size() == before;) {
    CKvUiNavDialog dialog(CNavFilterArray{{allFiles, L"*.*"}}, this);
    dialog.SetDialogCaption(addTitle);
    dialog.SetSeveralFiles(true);
    dialog.SetDefaultInitialFolder(addFolder_);
    if (dialog.DoModal() != IDOK) return;
    std::vector<OdString> listed, unreadable;
    files_.missing.clear();
    for (const OdString& path : dialog.GetDataArray()) {
      addFolder_ = folderOf(path);
      const auto isIt = [&](const PackageFile* file) {
        return isSamePath(file->path, path) && PackageFiles::isWanted(*file, currentTransmittalSetup());
      };
      if (std::ranges::any_of(files_.all(), isIt))
        listed.push_back(path);
      else if (!files_.add(path))
        unreadable.push_back(path);
    }
    showFiles();
    if (!listed.empty()) showFileList(listed, FileListKind::kListedAlready);
    if (!unreadable.empty()) showFileList(unreadable, FileListKind::kUnreadable);
    if (!files_.missing.empty()) showFileList({files_.missing.begin(), files_.missing.end()}, FileListKind::kNotFound);
  }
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
  if (!mayTakeFromElsewhere(files_, setup) || !choosePackagePath(setup, currentDrawingPath(), path)) return;
  OdString password;
  const bool isFile = setup.packageType != TransmittalSetup::kFolder;
  const bool isProgram = setup.packageType == TransmittalSetup::kSelfExtracting;
  if (isFile && setup.asksPassword && !askPackagePassword(this, isProgram, password)) return;
  const PackageResult result = make(path, password);
  if (result == PackageResult::kOntoSources) KvUiMessageBox(nullptr, ontoSources, MB_ICONEXCLAMATION);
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
    const OdString& package = dialog.packagePath;
    const auto sendMail = [&] {
      return isFile ? composeMail(package, package)
                    : composeMail(fileName(currentDrawingPath()), {}, formatText(L"<file:%s>", package));
    };
    const bool isSent = setup.sendsMail && sendMail();
    if (!isSent) kvutPrintf(made, package);
    if (setup.sendsMail && !isSent) kvutPrintf(L"\nIt isn't sent: there is no mail program.");
    return RTNORM;
  }
};

ANNOUNCE_COMMAND(CKvEtransmitCmd);

}  // namespace
