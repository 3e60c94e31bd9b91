#include "drawing_start.h"

#include "core/displayed_path.h"
#include "core/find_files.h"
#include "core/path.h"
#include "core/translation.h"
#include "core/units.h"
#include "database/files/drawing_files.h"
#include "entities/previews.h"
#include "services/folders.h"
#include "windows/file_dialog.h"
#include "windows/list_view.h"
#include "windows/notification.h"

namespace {

constexpr struct {
  OdDb::UnitsValue unit;
  Text name;
} emptyDrawings[] = {{OdDb::kUnitsMillimeters, {0, L"Millimeters"}},
                     {OdDb::kUnitsMeters, {0, L"Meters"}},
                     {OdDb::kUnitsInches, {0, L"Feet and inches"}}};

OdDb::UnitsValue unitOf(const OdString& file) {
  OdDbDatabase drawing(false, true);
  return readDrawingFile(drawing, file) == eOk ? drawing.insunits() : OdDb::kUnitsUndefined;
}

class NewDrawingDialog final : public CKvUiDialog {
 public:
  explicit NewDrawingDialog(const DrawingStart& last) : CKvUiDialog(70120), chosen(last) {
    on(BN_CLICKED, 11, &NewDrawingDialog::chooseOtherFile);
    on(NM_DBLCLK, 10, [this] { OnOK(); });
  }
  DrawingStart chosen;

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    auto& table = item<CListCtrl>(10);
    table.AddColumn(translatedCaption(L"Template"), 290);
    table.AddColumn(translatedCaption(L"Unit"), 70);
    for (const auto& empty : emptyDrawings) add({{}, empty.unit}, empty.name, empty.unit);
    std::vector<OdString> files;
    for (const wchar_t* kind : {L"*.dwt", L"*.dwg"})
      for (const OdString& file : findFiles(joinPath(templateFolder(), kind))) files.push_back(file);
    const auto isLast = [&](const OdString& file) { return isSamePath(file, chosen.file); };
    if (!chosen.file.empty() && std::ranges::none_of(files, isLast)) files.push_back(chosen.file);
    for (const OdString& file : files) add({file}, withoutExtension(fileName(file)), unitOf(file));
    table.SetFocus();
    return FALSE;
  }

  void add(const DrawingStart& start, const OdString& name, OdDb::UnitsValue unit) {
    auto& table = item<CListCtrl>(10);
    const int row = table.AddRow({name, shortUnitName(unit)}, int(starts_.size()));
    starts_.push_back(start);
    if (start.name() == chosen.name()) table.SelectRow(row);
  }

  void OnOK() override {
    auto& table = item<CListCtrl>(10);
    if (table.GetSelectedRow() < 0) return;
    chosen = starts_[size_t(table.GetItemData(table.GetSelectedRow()))];
    CKvUiDialog::OnOK();
  }

  void chooseOtherFile() {
    CKvUiNavDialog dialog(CNavFilterArray{{L"Templates", L"*.dwt;*.dwg;*.dxf"}}, this);
    dialog.SetDialogName(L"TemplateDialog");
    dialog.SetDialogCaption(L"Select Template File");
    dialog.SetDefaultInitialFolder(templateFolder());
    dialog.SetPreview(thumbnailOf);
    if (dialog.DoModal() != IDOK) return;
    chosen = {dialog.GetData(0)};
    EndDialog(IDOK);
  }

  std::vector<DrawingStart> starts_;
};

}  // namespace

OdString DrawingStart::name() const {
  if (!file.empty()) return displayedPath(file);
  return std::ranges::find(emptyDrawings, unit, [](const auto& empty) { return empty.unit; })->name;
}

std::optional<DrawingStart> emptyDrawingNamed(const OdString& typed) {
  for (const auto& empty : emptyDrawings)
    if (equalNoCase(typed, empty.name.english) || equalNoCase(typed, OdString(empty.name)))
      return DrawingStart{{}, empty.unit};
  return {};
}

std::optional<DrawingStart> askDrawingStart(const DrawingStart& last) {
  NewDrawingDialog dialog(last);
  return dialog.DoModal() == IDOK ? std::optional(dialog.chosen) : std::nullopt;
}
