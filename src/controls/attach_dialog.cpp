#include "controls/attach_dialog.h"

#include "core/displayed_path.h"
#include "database/database.h"
#include "database/files/support_files.h"
#include "editor/document.h"
#include "windows/controls.h"
#include "windows/message_box.h"
#include "windows/window.h"

bool isDrawingNamed() { return shortVariable(L"DWGTITLED") == 1; }

OdString pathInForm(const OdString& path, int form) {
  if (form == kNameAlone) return fileName(path);
  if (form == kWholePath) return path;
  return isDrawingNamed() ? relativePath(folderOf(curDatabase()->getFilename()), path) : OdString();
}

void warnIfNotFoundLater(const OdString& stored, const OdString& path) {
  if (stored != fileName(stored) || isSamePath(findSupportFile(stored, curDatabase()), path)) return;
  kvutPrintf(Text{0,
                  L"\nOnly the file name of %s is saved. The next time the drawing is opened, the file must be in the "
                  L"drawing folder or in a support folder."},
             displayedPath(path));
}

AttachDialog::AttachDialog(int number, const Controls& controls, const Texts& texts)
    : CKvUiCmdDialog(number), controls_(controls), texts_(texts) {
  field(controls.x, point_.x, distance(), texts.badPoint);
  field(controls.y, point_.y, distance(), texts.badPoint);
  field(controls.z, point_.z, distance(), texts.badPoint);
  field(controls.scale, scale_, CPwUiDialog::number().where([](double scale) { return scale > 1e-10; }),
        texts.badScale);
  field(controls.rotation, rotation_, direction(), texts.badRotation);
  field(controls.pointOnScreen, pointOnScreen_);
  field(controls.scaleOnScreen, scaleOnScreen_);
  field(controls.rotationOnScreen, rotationOnScreen_);
  checkFieldsOnLeaving();
  on(BN_CLICKED, {controls.pointOnScreen, controls.scaleOnScreen, controls.rotationOnScreen}, [this](int id) {
    enablePlacement();
    choiceChanged();
    CWnd* first = GetDlgItem(id == controls_.pointOnScreen   ? controls_.x
                             : id == controls_.scaleOnScreen ? controls_.scale
                                                             : controls_.rotation);
    if (first->IsWindowEnabled()) GotoDlgCtrl(first);
  });
  on(BN_CLICKED, controls.details,
     [this] { showDetails(!GetDlgItem(controls_.detailItems.front())->IsWindowVisible()); });
  on(CBN_SELCHANGE, controls.pathForm, &AttachDialog::formChosen);
}

BOOL AttachDialog::OnInitDialog() {
  rotation_ = realVariable(L"ANGBASE");  // displayed as 0
  CKvUiCmdDialog::OnInitDialog();
  const CComboBox& forms = item<CComboBox>(controls_.pathForm);
  for (const Text& form : {texts_.fullPath, texts_.relativePath, texts_.noPath}) forms.AddString(form);
  if (form_ < kWholePath || form_ > kNameAlone || (form_ == kFromDrawing && !isDrawingNamed())) form_ = kWholePath;
  forms.SetCurSel(form_);
  enablePlacement();
  showDetails(false);
  return TRUE;
}

void AttachDialog::enablePlacement() const {
  EnableItems({controls_.x, controls_.y, controls_.z}, !IsDlgButtonChecked(controls_.pointOnScreen));
  EnableItems({controls_.scale}, !IsDlgButtonChecked(controls_.scaleOnScreen));
  EnableItems({controls_.rotation}, !IsDlgButtonChecked(controls_.rotationOnScreen));
}

TypedPlacement AttachDialog::placement() const {
  TypedPlacement typed;
  if (!pointOnScreen_) typed.point = point_;
  if (!scaleOnScreen_) typed.scale = scale_;
  if (!rotationOnScreen_) typed.rotation = rotation_;
  return typed;
}

// If the file has no path of the chosen form, restores the previous choice.
void AttachDialog::formChosen() {
  const CComboBox& forms = item<CComboBox>(controls_.pathForm);
  const int before = std::exchange(form_, forms.GetCurSel());
  if (form_ == kFromDrawing && !isDrawingNamed()) {
    showDrawingNotSaved(before);
    form_ = before;
  } else if (form_ == kFromDrawing && savedPath().empty()) {
    KvUiMessageBox(GetWindowText().c_str(), texts_.noRelativePath, MB_ICONEXCLAMATION);
    form_ = before;
  }
  forms.SetCurSel(form_);
  showPath();
}

void AttachDialog::showPath() {
  if (!path_.empty() && savedPath().empty()) {  // no relative path, e.g. to another drive
    form_ = kWholePath;
    item<CComboBox>(controls_.pathForm).SetCurSel(form_);
  }
  SetDlgItemText(controls_.savedPath, displayedPath(savedPath()));
}

void AttachDialog::showDetails(bool on) {
  FoldItems(controls_.detailItems, !on);
  SetDlgItemText(controls_.details, on ? texts_.hideDetails : texts_.showDetails);
}
