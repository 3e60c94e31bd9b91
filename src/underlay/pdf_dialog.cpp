// The dialog that attaches pages of PDF files.
#include "app/remembered.h"
#include "controls/attach_dialog.h"
#include "core/shown_path.h"
#include "database/transactions.h"
#include "editor/document.h"
#include "entities/previews.h"
#include "graphics/pdf_file.h"
#include "graphics/pixels.h"
#include "image/attach_file.h"
#include "underlay/page_list.h"
#include "underlay/page_names.h"
#include "underlay/underlay_attach.h"
#include "underlay/underlay_placement.h"
#include "windows/controls.h"
#include "windows/file_dialog.h"
#include "windows/message_box.h"

namespace {

constexpr Text title{26499, L"附着 PDF 参考底图"}, pagesLabel{26497, L"从PDF文件中选择一张或多张图纸(&L):"};
constexpr Text mustBeSaved{26506, L"在附着具有相对路径的 PDF 参考底图之前，必须保存当前图形。%s"};
constexpr Text keepsFullPath{26507, L"将为参考底图指定完整路径。"}, keepsNoPath{26508, L"将不会为参考底图指定路径。"};
constexpr Text pdfFiles{52300, L"PDF 文件"}, chooseFile{26501, L"选择参照文件"}, pagePrefix{256101, L"页面 - %d "};
constexpr Text renameTitle{52305, L"Substitute PDF Name"};
constexpr Text badName{52306, L"An UnderlayDefinition name cannot contain any of the following characters: "};

enum Control {
  kName = 174,
  kBrowse = 187,
  kPages = 1000,
  kPagesLabel = 398,
  kFoundIn = 315,
};
const AttachDialog::Controls controls{175, 314, 178, 181, 182, 183, 177, 204, 179, 205, 188, {319, 315, 320, 314}};
const AttachDialog::Texts texts{{26511, L"插入点无效。"}, {26510, L"缩放比例无效。"}, {26512, L"旋转设置无效。"},
                                {26513, L"显示细节(&W)"}, {26514, L"隐藏细节(&I)"},   {26502, L"完整路径"},
                                {26503, L"相对路径"},     {26504, L"无路径"},         {52302, L"不能指定相对路径。"}};
constexpr Remembered<int> lastForm{L"PDFATTACHCMD_VAR_PATHCOMB_INDEX", kWholePath, RememberedFor::kProgram};

// The file gets a name that no other has.
class CKvPdfReNameDlg final : public CKvUiCmdDialog {
 public:
  CKvPdfReNameDlg(OdString path, const OdString& name) : CKvUiCmdDialog(390), newName(name), path_(std::move(path)) {}
  OdString newName;

 private:
  BOOL OnInitDialog() override {
    CKvUiCmdDialog::OnInitDialog();
    SetWindowText(renameTitle);
    SetDlgItemText(324, path_), SetDlgItemText(182, newName);
    return TRUE;
  }
  void OnOK() override {
    constexpr const wchar_t* forbidden = L"\\/:*?\"<>|";
    const OdString typed = GetDlgItemText(182).trim();
    if (typed.empty() || typed.find_first_of(forbidden) != OdString::npos) {
      KvUiMessageBox(renameTitle, (OdString(badName) + L"\n\t" + forbidden).c_str());
      return GotoDlgCtrl(GetDlgItem(182));
    }
    if (!isUnderlayNameFree(typed, path_)) return SetDlgItemText(182, freeUnderlayName(typed, path_));
    newName = typed;
    CKvUiCmdDialog::OnOK();
  }
  const OdString path_;
};

class CKvPdfAttachDlg final : public AttachDialog {
 public:
  explicit CKvPdfAttachDlg(const OdString& path) : AttachDialog(374, controls, texts), chosen_(path) {
    setRegKey(L"PDFATTACHCMD_DLG");
    for (int id : {controls.pointOnScreen, controls.scaleOnScreen, controls.rotationOnScreen})
      setControlid(id, kChoice);
    on(CBN_SELCHANGE, kName, &CKvPdfAttachDlg::nameChosen);
    on(BN_CLICKED, kBrowse, &CKvPdfAttachDlg::browse);
  }
  void attachPages() const;  // after OK

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void tellUnnamedDrawing(int formBefore) const override;
  void takeFile(const OdString& path);
  void nameChosen();
  void browse();

  OdString chosen_, name_;
  std::vector<std::pair<OdString, OdString>> sources_;  // names, and the files behind them
  std::shared_ptr<const PdfFile> file_;
  PageList pages_;
};

BOOL CKvPdfAttachDlg::OnInitDialog() {
  form_ = lastForm.get();
  AttachDialog::OnInitDialog();
  SetWindowText(title);
  SetDlgItemText(kPagesLabel, pagesLabel);
  LoadControlStatus();
  enablePlacement();
  pages_.SubclassDlgItem(kPages, this);
  takeFile(chosen_);
  pages_.SetFocus();
  return FALSE;
}

void CKvPdfAttachDlg::takeFile(const OdString& path) {
  bool isTaken = false;
  OdString name = underlayNameFor(path, &isTaken);
  sources_.clear();
  if (isTaken) {
    CKvPdfReNameDlg dialog(path, name);
    name = dialog.DoModal() == IDOK ? dialog.newName : OdString();
  }
  if (!name.empty()) sources_.push_back({name, path});
  for (const PdfPageDefinition& known : pdfPageDefinitions()) sources_.push_back({known.key, known.path});
  const CComboBox& names = item<CComboBox>(kName);
  names.ResetContent();
  for (const auto& source : sources_) names.AddString(source.first);
  names.SetCurSel(0);
  nameChosen();
}

void CKvPdfAttachDlg::nameChosen() {
  const int row = item<CComboBox>(kName).GetCurSel();
  if (row < 0) return;
  path_ = sources_[size_t(row)].second;
  name_ = underlayNameFor(path_);
  if (path_ == sources_[0].second) name_ = sources_[0].first.substr(0, sources_[0].first.find(L" - "));
  file_ = openPdf(path_);
  std::vector<OdString> names;
  for (int page = 0; file_ && page < file_->pageCount(); ++page) names.push_back(formatText(L"%d", page + 1));
  pages_.show(std::move(names), [file = file_](int page, CSize room) -> HBITMAP {
    const OdGePoint2d size = file->pageSize(page);
    if (!(size.x > 0) || !(size.y > 0)) return nullptr;
    const double scale = std::min(room.cx / size.x, room.cy / size.y);
    auto picture = std::make_shared<Pixels>(std::max(1, int(size.x * scale)), std::max(1, int(size.y * scale)));
    file->draw(page, {}, *picture);
    return picture;
  });
  SetDlgItemText(kFoundIn, shownPath(path_));
  showPath();
}

void CKvPdfAttachDlg::browse() {
  CKvUiNavDialog dialog({{pdfFiles, L"*.Pdf"}}, this);
  dialog.SetDialogCaption(chooseFile);
  while (dialog.DoModal() == IDOK && dialog.GetCount() == 1) {
    if (openPdf(dialog.GetData(0))) return takeFile(dialog.GetData(0));
    tellInvalidFile(L"PDF");
  }
}

void CKvPdfAttachDlg::tellUnnamedDrawing(int formBefore) const {
  const Text& ending = formBefore == kNameAlone ? keepsNoPath : keepsFullPath;
  KvUiMessageBox(title, formatText(mustBeSaved, OdString(ending)).c_str(), MB_ICONEXCLAMATION);
}

void CKvPdfAttachDlg::OnOK() {
  if (!file_ || !UpdateData(true)) return;
  lastForm.set(form_);
  SaveControlStatus();
  AttachDialog::OnOK();
}

void CKvPdfAttachDlg::attachPages() const {
  const std::set<int>& pages = pages_.selection();
  for (int page : pages) {
    Transaction transaction(curDatabase());  // nothing stays of a page that isn't placed
    const OdDbObjectId id = definePdfPage(name_, path_, savedPath(), formatText(L"%d", page + 1));
    UnderlayPlacement placement(id, pages.size() > 1 ? L"\n" + formatText(pagePrefix, page + 1) : OdString());
    if (placement.run(this->placement())) transaction.end();
  }
}

}  // namespace

bool attachPdfUnderlay(const OdString& path) {
  const PasswordQuestions questions;
  if (!openPdf(path)) return false;
  CKvPdfAttachDlg dialog(path);
  if (dialog.DoModal() == IDOK) dialog.attachPages();
  return true;
}
