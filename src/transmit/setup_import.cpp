// Imports transmittal setups for a sheet set. Setups are stored by name for all sheet sets, so this makes copies.
#include "core/displayed_path.h"
#include "core/translation.h"
#include "transmit/setup_dialogs.h"
#include "windows/file_dialog.h"
#include "windows/list_view.h"

namespace {

constexpr Text chooseSheetSet{264239, L"Select Sheet Set"};

class CKvEtransmitSheetImportDlg final : public CKvUiDialog {
  enum Control { kReplaceLocation = 400, kList = 52857, kLocation, kDescription };

 public:
  CKvEtransmitSheetImportDlg(CWnd* parent, const OdString& sheetSet, const OdString& from)
      : CKvUiDialog(52856, parent), sheetSet_(sheetSet), from_(from) {
    on(LVN_ITEMCHANGED, kList, [this] {
      const int row = list().GetSelectedRow();
      SetDlgItemText(kDescription, row < 0 ? OdString() : setupNamed(list().GetItemText(row)).description);
    });
  }
  OdString imported;  // the last one

 private:
  CListCtrl& list() const { return item<CListCtrl>(kList); }
  static TransmittalSetup setupNamed(const OdString& name) {
    TransmittalSetup setup;
    transmittalSetups().read(name, setup);
    return setup;
  }
  BOOL OnInitDialog() override {
    const BOOL first = CKvUiDialog::OnInitDialog();
    list().SetExtendedStyle(LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT);
    list().AddColumn({}, 300);
    const std::vector<OdString> names = transmittalSetups().names();
    // A foreign sheet set only brings the standard setup.
    for (const OdString& name : names)
      if (isStandardSetup(name) || isSamePath(from_, sheetSet_)) list().AddRow({name});
    SetDlgItemText(kLocation, displayedPath(folderOf(from_)));
    return first;
  }
  void OnOK() override {
    for (int row = 0; row < list().GetItemCount(); ++row) {
      if (!list().GetCheck(row)) continue;
      TransmittalSetup setup = setupNamed(list().GetItemText(row));
      imported = setup.name = nameForCopy(transmittalSetups().names(), list().GetItemText(row));
      // Without a folder, packages are created beside the sheet set that is sent.
      if (IsDlgButtonChecked(kReplaceLocation))
        setup.folder.clear();
      else if (setup.folder.empty())
        setup.folder = folderOf(from_);
      transmittalSetups().write(setup);
    }
    CKvUiDialog::OnOK();
  }
  const OdString &sheetSet_, &from_;
};

}  // namespace

OdString importTransmittalSetups(CWnd* parent, const OdString& sheetSet) {
  CKvUiNavDialog file(CNavFilterArray{{L"DST", L"*.dst"}}, parent);
  file.SetDialogCaption(chooseSheetSet);
  if (file.DoModal() != IDOK || file.GetCount() != 1) return {};
  CKvEtransmitSheetImportDlg dialog(parent, sheetSet, file.GetData(0));
  return dialog.DoModal() == IDOK ? dialog.imported : OdString();
}
