#include "convert/setup_dialogs.h"

#include "services/folders.h"
#include "transmit/setup_editor.h"

namespace {

class CKvDwgConvertSettingModifyDlg final : public SetupEditor {
  enum Control {
    kType = 53001,
    kFormat,
    kFidelity,
    kOrganized = 53009,
    kSourceFolders = 53011,
    kBackup = 53015,
    kSignatures,
    kRepairs,
    kNoPlotter,
    kPurges = 53023,
    kPageSetup
  };
  static constexpr Controls shared{.history = L"DwgConvertModifyDialog",
                                   .dialog = 52972,
                                   .user = 52998,
                                   .name = 53000,
                                   .type = kType,
                                   .fileAction = 53006,
                                   .fileName = 53007,
                                   .folder = 53004,
                                   .browseFolder = 53005,
                                   .organized = kOrganized,
                                   .oneFolder = 53010,
                                   .sourceFolders = kSourceFolders,
                                   .root = 53012,
                                   .browseRoot = 53013,
                                   .bind = 53019,
                                   .bindType = 53020,
                                   .insertType = 53021,
                                   .password = 53022,
                                   .description = 53027};

 public:
  CKvDwgConvertSettingModifyDlg(CWnd* parent, ConversionSetup& setup)
      : SetupEditor(parent, shared, setup, {}), fidelity_(setup.visualFidelity != 0), setup_(setup) {
    SetDialogName(L"DwgConvertSettingModifyDlg");
    field(kType, setup.type);
    field(kFormat, setup.format);
    field(kFidelity, fidelity_);
    field(kBackup, setup.makesBackup);
    // Always disabled: the conversion doesn't support these options, but a setup may contain them.
    field(kSignatures, setup.transforms);
    field(kRepairs, setup.repairs);
    field(kNoPlotter, setup.plotterNone);
    field(kPurges, setup.purges);
    field(kPageSetup, setup.pageSetup);
  }

 private:
  BOOL OnInitDialog() override {
    for (int i = 0; i < 4; ++i) item<CComboBox>(kType).AddString(typeName(i));
    for (int i = 0; i < dwgFormatCount; ++i) item<CComboBox>(kFormat).AddString(formatName(i));
    return SetupEditor::OnInitDialog();
  }
  void OnOK() override {
    SetupEditor::OnOK();
    setup_.visualFidelity = fidelity_;
  }
  void update() override {
    if (!isElsewhere()) CheckRadioButton(kOrganized, kSourceFolders, kSourceFolders);
    SetupEditor::update();
    EnableItems({kBackup}, !isElsewhere());
  }
  int type() const { return item<CComboBox>(kType).GetCurSel(); }
  bool isElsewhere() const override { return type() != ConversionSetup::kInPlace; }
  OdString ending() const override {
    return type() == ConversionSetup::kZip ? L".zip" : type() == ConversionSetup::kSelfExtracting ? L".exe" : L"";
  }

  bool fidelity_;
  ConversionSetup& setup_;
};

// Returns false if the user cancelled.
bool editConversionSetup(CWnd* parent, ConversionSetup& setup) {
  ConversionSetup edited = setup;
  if (CKvDwgConvertSettingModifyDlg(parent, edited).DoModal() != IDOK) return false;
  if (edited.type == ConversionSetup::kInPlace) edited.folder = kvutGetUserDocumentDir();
  setup = edited;
  return true;
}

}  // namespace

const PresetActions& conversionPresetActions() {
  static const PresetActions store = presetActions<ConversionSetup>({.dialog = 52969,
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
                                                                    conversionSetups(), editConversionSetup, tipOf);
  return store;
}
