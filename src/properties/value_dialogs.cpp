#include "properties/value_dialogs.h"

#include "annotation/feature_control_frame.h"
#include "annotation/hatch.h"
#include "app/modeless_change.h"
#include "core/scoped_value.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/output.h"
#include "editor/views.h"
#include "entities/mtext.h"
#include "hatch/pattern_list.h"
#include "hatch/pattern_palette.h"
#include "hatch/pattern_type_dialog.h"
#include "image/image_adjust.h"
#include "images/raster_definition.h"
#include "leader/leader_annotation.h"
#include "light/lamp_dialogs.h"
#include "properties/selected_objects.h"
#include "scales/object_scales.h"
#include "services/hyperlinks.h"
#include "table/cell_operations.h"
#include "tables/selected_cells.h"
#include "windows/color_combo_box.h"
#include "windows/data_exchange.h"
#include "windows/help_window.h"
#include "windows/host_dialog.h"

namespace {

bool editLink(const OdDbObjectIdArray& ids, CWnd*, OdString&) {
  const KvAxDocLock lock;
  const ModelessChange step;
  HyperlinkData link;
  hyperlinkBlkDlg(ids, link);
  return false;
}

bool choosePatternOf(const OdDbObjectIdArray& ids, CWnd* parent, OdString& name) {
  if (const auto hatch = open<OdDbHatch>(ids[0])) name = hatch->patternName();
  CKvPatternEnum patterns;
  patterns.loadAllPatterns();
  return choosePattern(parent, patterns, name, PatternPages::kPredefined);
}

bool editPatternType(const OdDbObjectIdArray& ids, CWnd* parent, OdString&) {
  int type = OdDbHatch::kPreDefined;
  OdString name;
  for (OdDbObjectId id : ids) {
    const auto hatch = open<OdDbHatch>(id);
    if (!hatch) continue;
    if (id == ids[0]) {
      type = hatch->patternType();
      name = hatch->patternName();
    }
    if (hatch->patternType() != type) type = -1;
    if (hatch->patternName() != name) name.clear();
  }
  if (!choosePatternType(parent, type, name)) return false;
  const KvAxDocLock lock;
  const ModelessChange step;
  for (OdDbObjectId id : ids) {
    auto hatch = open<OdDbHatch>(id, OdDb::kForWrite);
    if (hatch && hatch->setPattern(OdDbHatch::PatternType(type), name) == eOk) hatch->evaluateHatch();
  }
  return false;
}

bool isBitonal(OdDbObjectId id) {
  const auto image = open<OdDbRasterImage>(id);
  const auto file = open<OdDbRasterImageDef>(image ? image->imageDefId() : OdDbObjectId());
  return file && file->isBitonal();
}
bool adjustImages(const OdDbObjectIdArray& ids, CWnd*, OdString&) {
  if (isBitonal(ids[0])) {
    kvutPrintf(Text{228791, L"\nBitonal images cannot be adjusted.\n"});
    return false;
  }
  const KvAxDocLock lock;
  const ModelessChange step;
  CKvImageadjustCmdDlg(ids).DoModal();
  return false;
}

bool composeTolerance(const OdDbObjectIdArray& ids, CWnd*, OdString& text) {
  const auto stored = open<OdDbFcf>(ids[0]);
  if (!stored) return false;
  OdDbFcf copy(*stored);
  return editToleranceInteractive(&copy) && !(text = copy.text()).empty();
}

// Background mask of multiline texts.
struct Mask {
  bool isOn = false, usesBackground = false;
  double factor = 1.5;
  OdCmColor color = OdCmEntityColor::fromIndex(1);

  void takeFrom(const OdDbMText& text) {
    isOn = text.backgroundFillOn();
    usesBackground = text.useBackgroundColorOn();
    OdCmColor own;
    text.getBackgroundFillColor(own);
    text.getBackgroundScaleFactor(factor);
    if (!own.isByLayer()) color = own;  // texts that never had a mask have no valid colour
  }
  void applyTo(OdDbMText& text) const {
    text.setBackgroundScaleFactor(factor);
    text.setBackgroundFillColor(color);
    text.setUseBackgroundColor(usesBackground);
    text.setBackgroundFill(isOn);
  }
};

class MaskDialog final : public CKvUiDialog {
 public:
  MaskDialog(CWnd* parent, Mask& mask) : CKvUiDialog(30211, parent), mask_(mask) {
    field(kOn, mask_.isOn);
    field(kFactor, mask_.factor, number(1, 5), badFactor);
    field(kBackground, mask_.usesBackground);
    colors_.SetUseByLayer(false);
    colors_.SetUseByBlock(false);
    on(BN_CLICKED, {kOn, kBackground}, [this](int) { enableControls(); });
  }

 private:
  enum { kOn = 101, kFactor = 102, kBackground = 103, kColor = 104 };
  static constexpr Text badFactor{0, L"The factor must be a number from 1 to 5."};

  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, kColor, colors_); }
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    colors_.SetCurrentColor(mask_.color);
    enableControls();
    return TRUE;
  }
  void enableControls() {
    const bool isOn = IsDlgButtonChecked(kOn);
    EnableItems({kFactor, kBackground}, isOn);
    EnableItems({kColor}, isOn && !IsDlgButtonChecked(kBackground));
  }
  void OnOK() override {
    mask_.color = colors_.GetCurrentItemColor();
    CKvUiDialog::OnOK();
  }
  Mask& mask_;
  CKvUiTrueColorComboBox colors_;
};

bool editMask(const OdDbObjectIdArray& ids, CWnd* parent, OdString&) {
  Mask mask;
  if (const auto first = open<OdDbMText>(ids[0])) mask.takeFrom(*first);
  if (MaskDialog(parent, mask).DoModal() != IDOK) return false;
  const KvAxDocLock lock;
  const ModelessChange step;
  for (OdDbObjectId id : ids) {
    if (auto text = open<OdDbMText>(id, OdDb::kForWrite)) mask.applyTo(*text);
  }
  return false;
}

bool editScales(const OdDbObjectIdArray& ids, CWnd*, OdString&) {
  const KvAxDocLock lock;
  const ModelessChange step;
  editObjectScales(ids);
  return false;
}

bool editBorders(const OdDbObjectIdArray& ids, CWnd*, OdString&) {
  const CellRange cells = selectedCellsOf(*open<OdDbTable>(ids[0]));
  const KvAxDocLock lock;
  const ModelessChange step;
  runCellOperation(ids[0], cells, int(CellOperation::kBorders));
  return false;
}

bool editLampColor(const OdDbObjectIdArray& ids, CWnd* parent, OdString&) {
  const KvAxDocLock lock;
  const ModelessChange step;
  CKvLampColorDlg(ids, parent).DoModal();
  return false;
}

bool editLampIntensity(const OdDbObjectIdArray& ids, CWnd* parent, OdString&) {
  const KvAxDocLock lock;
  const ModelessChange step;
  CKvLampIntensityDlg(ids[0], parent).DoModal();
  return false;
}

struct ValueDialog {
  const wchar_t* property;
  OdRxClass* (*type)();  // null applies to all classes
  bool (*ask)(const OdDbObjectIdArray&, CWnd*, OdString&);
  const wchar_t* command;  // described by the help of the dialog
  bool isOnlyWay = true;
};
constexpr ValueDialog dialogs[] = {{L"Hyperlinks", &OdDbEntity::desc, editLink, L"HYPERLINK"},
                                   {L"PatternType", &OdDbHatch::desc, editPatternType, L"HATCH"},
                                   {L"Brightness", &OdDbRasterImage::desc, adjustImages, L"IMAGEADJUST"},
                                   {L"Contrast", &OdDbRasterImage::desc, adjustImages, L"IMAGEADJUST"},
                                   {L"Fade", &OdDbRasterImage::desc, adjustImages, L"IMAGEADJUST"},
                                   {L"PatternName", &OdDbHatch::desc, choosePatternOf, L"HATCH"},
                                   {L"TextString", &OdDbFcf::desc, composeTolerance, L"TOLERANCE"},
                                   {L"BackgroundMask", &OdDbMText::desc, editMask, L"MTEXT"},
                                   {L"BorderColor", &OdDbTable::desc, editBorders, L"TABLE"},
                                   {L"BorderLineweight", &OdDbTable::desc, editBorders, L"TABLE"},
                                   {L"BorderLinetype", &OdDbTable::desc, editBorders, L"TABLE"},
                                   {L"LampColor", &OdDbLight::desc, editLampColor, L"LIGHT", false},
                                   {L"LampIntensity", &OdDbLight::desc, editLampIntensity, L"LIGHT", false},
                                   {L"AnnotationScale", nullptr, editScales, L"OBJECTSCALE"}};

const ValueDialog* dialogFor(const PropertyLine& line) {
  for (const ValueDialog& one : dialogs) {
    if (!line.own || line.own->name() != one.property) continue;
    if (one.ask == editScales && !line.own->isReadOnly()) continue;
    if (!one.type || findProperty(one.type(), one.property) == line.own) return &one;
  }
  return nullptr;
}

}  // namespace

bool hasValueDialog(const PropertyLine& line, const OdDbObjectIdArray& ids) {
  const ValueDialog* dialog = dialogFor(line);
  if (!dialog) return false;
  if (dialog->ask == editLampIntensity) return ids.length() == 1;
  if (dialog->ask != choosePatternOf) return true;
  // Only predefined patterns have a list. The names of others are typed.
  const auto hatch = open<OdDbHatch>(ids[0]);
  return hatch && hatch->patternType() == OdDbHatch::kPreDefined;
}
bool isChangedByDialogOnly(const PropertyLine& line) {
  const ValueDialog* dialog = dialogFor(line);
  return dialog && dialog->isOnlyWay;
}
void editLinkOfBlock() {
  OdString text;
  if (const OdDbObjectId block = kvdbGetBeditBlockTableRecord()) editLink({block}, nullptr, text);
}
bool askInValueDialog(const PropertyLine& line, const OdDbObjectIdArray& ids, CWnd* parent, OdString& value) {
  const ValueDialog* dialog = dialogFor(line);
  const ScopedValue topic(helpTopic, OdString(dialog->command));
  return dialog->ask(ids, parent, value);
}
