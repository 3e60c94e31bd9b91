#include "convert/setup_dialogs.h"

#include "core/path.h"
#include "services/folders.h"
#include "transmit/history_combo.h"
#include "transmit/setup_manager.h"
#include "windows/host_dialog.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text actions[] = {{26394, L"提示输入文件名"}, {26395, L"必要时进行替换"}, {26396, L"必要时输入增量文件名"}};
constexpr Text needsName{53061, L"请输入传递软件包文件的名称。"}, needsRoot{53081, L"请输入源根文件夹的目录。"},
    tooLong{43112, L"传递设置说明文字个数不能超过1024!"};
constexpr Text badName{26403, L"%s 文件名中包含无效字符： 传递\n下列字符无效: <>/\\\":;?*|,=`"};

class CKvDwgConvertSettingModifyDlg final : public CKvUiDialog {
  enum Control {
    kUser = 52998,
    kName = 53000,
    kType,
    kFormat,
    kFidelity,
    kFolder,
    kBrowseFolder,
    kFileAction,
    kFileName,
    kOrganized = 53009,
    kOneFolder,
    kSourceFolders,
    kRoot,
    kBrowseRoot,
    kBackup = 53015,
    kBind = 53019,
    kBindType,
    kInsertType,
    kPassword,
    kDescription = 53027
  };

 public:
  CKvDwgConvertSettingModifyDlg(CWnd* parent, ConversionSetup& setup);

 private:
  void DoDataExchange(CDataExchange& exchange) override {
    DDX_Control(exchange, kFolder, folder_);
    DDX_Control(exchange, kRoot, root_);
  }
  BOOL OnInitDialog() override;
  void OnOK() override;
  void update();
  void changeType();
  int type() const { return item<CComboBox>(kType).GetCurSel(); }
  bool isPackage() const { return type() >= ConversionSetup::kSelfExtracting; }
  bool refuse(int id, const OdString& why) const;

  ConversionSetup& result_;
  ConversionSetup setup_;
  CHistoryCombo folder_, root_;
};

CKvDwgConvertSettingModifyDlg::CKvDwgConvertSettingModifyDlg(CWnd* parent, ConversionSetup& setup)
    : CKvUiDialog(52972, parent), result_(setup), setup_(setup) {
  SetDialogName(L"DwgConvertSettingModifyDlg");
  field(kType, setup_.type);
  field(kFormat, setup_.format);
  field(kFileAction, setup_.fileAction);
  field({kOrganized, kOneFolder, kSourceFolders}, setup_.layout);
  field(kBackup, setup_.makesBackup);
  field(kBind, setup_.bindsReferences);
  field(kPassword, setup_.asksPassword);
  field(kDescription, setup_.description);
  on(CBN_SELCHANGE, kType, &CKvDwgConvertSettingModifyDlg::changeType);
  on(CBN_SELCHANGE, kFileAction, &CKvDwgConvertSettingModifyDlg::update);
  for (int id : {int(kBind), int(kOrganized), int(kOneFolder), int(kSourceFolders)})
    on(BN_CLICKED, id, &CKvDwgConvertSettingModifyDlg::update);
  on(BN_CLICKED, kBrowseFolder, [this] { folder_.browse(this); });
  on(BN_CLICKED, kBrowseRoot, [this] { root_.browse(this); });
}

BOOL CKvDwgConvertSettingModifyDlg::OnInitDialog() {
  for (int i = 0; i < 4; ++i) item<CComboBox>(kType).AddString(typeName(i));
  for (int i = 0; i < int(std::size(transmittalVersions)); ++i) item<CComboBox>(kFormat).AddString(formatName(i));
  for (const Text& action : actions) item<CComboBox>(kFileAction).AddString(action);
  const BOOL first = CKvUiDialog::OnInitDialog();
  SetDlgItemText(kUser, userName()), SetDlgItemText(kName, setup_.name);
  const ProfileKey history = dialogSettings() / L"DwgConvertModifyDialog";
  folder_.loadHistory(history, L"DestinationFolder", setup_.folder);
  root_.loadHistory(history, L"RootFolder", setup_.rootFolder);
  SetDlgItemText(kFileName, setup_.file);
  CheckDlgButton(kFidelity, setup_.visualFidelity != 0);
  CheckRadioButton(kBindType, kInsertType, setup_.insertsReferences ? kInsertType : kBindType);
  update();
  return first;
}

void CKvDwgConvertSettingModifyDlg::changeType() {
  if (type() == ConversionSetup::kInPlace) CheckRadioButton(kOrganized, kSourceFolders, kSourceFolders);
  const OdString name = GetDlgItemText(kFileName);
  if (isPackage() && !name.empty())
    SetDlgItemText(kFileName, withExtension(name, type() == ConversionSetup::kZip ? L".zip" : L".exe"));
  update();
}

void CKvDwgConvertSettingModifyDlg::update() {
  const bool isElsewhere = type() != ConversionSetup::kInPlace;
  EnableItems({kFileAction, kPassword}, isPackage());
  EnableItems({kFileName}, isPackage() && item<CComboBox>(kFileAction).GetCurSel() != 0);
  EnableItems({kFolder, kBrowseFolder, kOrganized, kOneFolder, kSourceFolders}, isElsewhere);
  EnableItems({kRoot, kBrowseRoot}, isElsewhere && IsDlgButtonChecked(kOrganized));
  EnableItems({kBackup}, !isElsewhere);
  EnableItems({kBindType, kInsertType}, IsDlgButtonChecked(kBind));
}

bool CKvDwgConvertSettingModifyDlg::refuse(int id, const OdString& why) const {
  KvUiMessageBox(nullptr, why.c_str(), MB_ICONEXCLAMATION);
  GetDlgItem(id)->SetFocus();
  return false;
}

void CKvDwgConvertSettingModifyDlg::OnOK() {
  const bool isElsewhere = type() != ConversionSetup::kInPlace, isOrganized = IsDlgButtonChecked(kOrganized);
  OdString name = GetDlgItemText(kFileName).trim();
  const bool isNamed = isPackage() && item<CComboBox>(kFileAction).GetCurSel() != 0;
  if (isElsewhere && !folder_.checkDestination()) return;
  if (isElsewhere && isOrganized && !root_.checkRoot(needsRoot)) return;
  if (isNamed && name.empty()) return void(refuse(kFileName, needsName));
  if (isNamed && (name[0] == L'.' || name.find_first_of(L"<>/\\\":?*|,=`") != OdString::npos))
    return void(refuse(kFileName, formatText(badName, name)));
  if (GetDlgItemText(kDescription).trim().size() > 1024) return void(refuse(kDescription, tooLong));
  const OdString ending = type() == ConversionSetup::kZip ? L".zip" : L".exe";
  if (isNamed && !equalNoCase(fileExtension(name), ending)) name += ending;
  CKvUiDialog::OnOK();
  setup_.file = isNamed ? name : OdString();
  setup_.folder = isElsewhere ? folder_.text() : kvutGetUserDocumentDir();
  setup_.visualFidelity = IsDlgButtonChecked(kFidelity);
  setup_.insertsReferences = IsDlgButtonChecked(kInsertType);
  setup_.asksPassword &= isPackage();
  if (isElsewhere) folder_.addString(folder_.text()), folder_.saveHistory();
  if (isElsewhere && isOrganized) setup_.rootFolder = root_.text(), root_.addString(root_.text()), root_.saveHistory();
  result_ = setup_;
}

}  // namespace

bool editConversionSetup(CWnd* parent, ConversionSetup& setup) {
  return CKvDwgConvertSettingModifyDlg(parent, setup).DoModal() == IDOK;
}

void editConversionSetups(CWnd* parent, OdString& current) {
  const SetupStore store = setupStore<ConversionSetup>({.dialog = 52969,
                                                        .list = 52991,
                                                        .create = 52992,
                                                        .rename = 52993,
                                                        .modify = 52995,
                                                        .remove = 52997,
                                                        .description = 53000,
                                                        .user = 52998,
                                                        .newDialog = 52970,
                                                        .newName = 52994,
                                                        .newBase = 52996},
                                                       conversionSetupNames, readConversionSetup, writeConversionSetup,
                                                       deleteConversionSetup, editConversionSetup);
  manageSetups(parent, store, current);
}
