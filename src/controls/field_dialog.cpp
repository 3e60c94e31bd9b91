#include "controls/field_dialog.h"

#include "blocks/attribute.h"
#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/external_references.h"
#include "database/insertion_units.h"
#include "editor/document.h"
#include "editor/pick_object.h"
#include "editor/selection.h"
#include "objects/object_property.h"
#include "prompts/prompts.h"
#include "tables/drawing_fields.h"
#include "tables/field_evaluation.h"
#include "tables/field_text.h"
#include "tables/upcalls.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/message_box.h"

namespace {

enum Control { kKind = 101, kName = 102, kSelect = 103, kProperty = 104, kFormat = 105, kValue = 106 };
enum Kind { kDate, kFile, kVariable, kObject, kFormula, kMacro, kDrawing };
constexpr const wchar_t* kinds[] = {
    L"Date and time", L"Name of the drawing", L"System variable",        L"Property of an object",
    L"Formula",       L"Macro expression",    L"Property of the drawing"};
constexpr const wchar_t* dateFormats[] = {L"yyyy-MM-dd", L"dd/MM/yyyy", L"d MMMM yyyy", L"yyyy-MM-dd HH:mm", L"HH:mm"};
constexpr const wchar_t* numberFormats[] = {L"%lu2%pr0", L"%lu2%pr1", L"%lu2%pr2", L"%lu2%pr3", L"%lu6"};
constexpr int units[] = {OdDb::kUnitsMeters, OdDb::kUnitsFeet};

// Converts a choice like "m²" to a format code that converts the drawing's units to that unit.
OdString formatIn(const OdString& choice) {
  for (const int unit : units) {
    const OdString name = shortUnitName(unit);
    const bool isArea = choice == name + L"²";
    if (!isArea && choice != name) continue;
    const double factor = kvdbGetUnitsConversion(shortVariable(L"INSUNITS"), unit);
    return formatText(L"%%lu2%%pr2%%ct8[%.15g]%%ps[, %s]", isArea ? factor * factor : factor, choice);
  }
  return choice;
}

class FieldDialog final : public CKvUiDialog {
 public:
  FieldDialog(CWnd* parent, const FieldText& start, std::function<FieldResult(const FieldText&)> evaluate)
      : CKvUiDialog(70130, parent), field_(start), evaluate_(std::move(evaluate)) {
    reopenAfterCancel = true;
    on(CBN_SELCHANGE, kKind, &FieldDialog::kindChosen);
    on(EN_CHANGE, kName, &FieldDialog::showValue);
    on(CBN_SELCHANGE, kProperty, &FieldDialog::propertyChosen);
    on(CBN_SELCHANGE, kFormat, [this] {
      const CComboBox& formats = item<CComboBox>(kFormat);
      formats.SetWindowText(formats.GetLBText(formats.GetCurSel()));
      showValue();
    });
    on(CBN_EDITCHANGE, kFormat, &FieldDialog::showValue);
    on(BN_CLICKED, kSelect, &FieldDialog::selectObject);
  }
  FieldText result;

 private:
  FieldText field() const;
  BOOL OnInitDialog() override;
  void OnOK() override;
  void parseField();
  void kindChosen();
  void showProperties(const OdString& chosen);
  void showDrawingProperties();
  void addProperty(const OdString& caption, const OdString& name);
  void chooseProperty(const OdString& name);
  void propertyChosen();
  OdString propertyAt(int entry) const;
  void selectObject();
  void showValue() { SetDlgItemText(kValue, evaluate_(field()).text); }
  Kind kind() const { return Kind(std::max(item<CComboBox>(kKind).GetCurSel(), 0)); }

  const FieldText field_;
  const std::function<FieldResult(const FieldText&)> evaluate_;
  OdDbObjectId object_;
  OdString property_;                 // of the field that the dialog started with
  std::vector<OdString> properties_;  // internal names, by item data
};

BOOL FieldDialog::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  for (const wchar_t* each : kinds) item<CComboBox>(kKind).AddString(translatedCaption(each));
  item<CComboBox>(kKind).SetCurSel(kDate);
  kindChosen();
  if (!field_.isEmpty()) parseField();
  showValue();
  return TRUE;
}

// Parses a field code such as "%<\AcVar Date \f "yyyy">%".
void FieldDialog::parseField() {
  OdString code = field_.code.mid(2, field_.code.getLength() - 4), format;
  if (const size_t mark = code.rfind(L"\\f "); mark != code.npos) {
    format = OdString(code.substr(mark + 3)).trim().trim(L"\"");
    format.replace(asShown, L"");
    code = OdString(code.substr(0, mark)).trim();
  }
  const size_t blank = std::min(code.find(L' '), code.size());
  const OdString evaluator = code.substr(0, blank), rest = OdString(code.substr(blank)).trim();
  Kind kind = kVariable;
  if (evaluator.starts_with(L"\\AcExpr")) kind = kFormula;
  if (evaluator.starts_with(L"\\AcDiesel")) kind = kMacro;
  if (evaluator.starts_with(L"\\AcObjProp")) kind = kObject;
  if (kind == kVariable && equalNoCase(rest, L"Date")) kind = kDate;
  if (kind == kVariable && equalNoCase(rest, L"DWGNAME")) kind = kFile;
  const auto isChosen = [&](const DrawingField& one) { return equalNoCase(rest, one.name); };
  if (kind == kVariable && std::ranges::any_of(drawingFields(*curDatabase()), isChosen)) kind = kDrawing;
  item<CComboBox>(kKind).SetCurSel(kind);
  kindChosen();
  SetDlgItemText(kName, rest);
  SetDlgItemText(kFormat, format);
  if (kind == kDrawing) chooseProperty(rest);
  if (kind != kObject) return;
  if (!field_.objects.empty()) {
    object_ = field_.objects[0];
  } else if (const size_t unit = format.find(L"%ps[, "); unit != format.npos) {
    // The factor of the last field was for the unit of its drawing.
    SetDlgItemText(kFormat, OdString(format.substr(unit + 6)).trimRight(L"]"));
  }
  property_ = rest.mid(int(rest.rfind(L'.')) + 1);
  showProperties(property_);
}

void FieldDialog::kindChosen() {
  const Kind now = kind();
  EnableItems({kName, 110}, now == kVariable || now == kFormula || now == kMacro);
  EnableItems({kSelect, 111}, now == kObject);
  EnableItems({kProperty, 112}, now == kObject || now == kDrawing);
  EnableItems({kFormat, 113}, now != kFile && now != kMacro);
  const CComboBox& formats = item<CComboBox>(kFormat);
  formats.ResetContent();
  if (now == kDate || now == kDrawing) {
    for (const wchar_t* each : dateFormats) formats.AddString(each);
  } else {
    for (const wchar_t* each : numberFormats) formats.AddString(each);
  }
  if (now == kObject && shortVariable(L"INSUNITS"))
    for (const int unit : units) {
      formats.AddString(shortUnitName(unit) + L"²");
      formats.AddString(shortUnitName(unit));
    }
  formats.SetWindowText(now == kDate ? dateFormats[0] : L"");
  if (now == kDrawing)
    showDrawingProperties();
  else
    showProperties(propertyAt(item<CComboBox>(kProperty).GetCurSel()));
}

void FieldDialog::addProperty(const OdString& caption, const OdString& name) {
  const CComboBox& names = item<CComboBox>(kProperty);
  names.SetItemData(names.AddString(caption), LPARAM(properties_.size()));
  properties_.push_back(name);
}

void FieldDialog::chooseProperty(const OdString& name) {
  const CComboBox& names = item<CComboBox>(kProperty);
  names.SetCurSel(0);
  for (const OdString& wanted : {OdString(L"TextString"), name})  // the first one is the most useful for texts
    for (int i = 0; i < names.GetCount(); ++i)
      if (equalNoCase(propertyAt(i), wanted)) names.SetCurSel(i);
  propertyChosen();
}

// Keeps a chosen unit if the property has one: "m²" for an area becomes "m" for a length.
void FieldDialog::propertyChosen() {
  const OdString format = GetDlgItemText(kFormat).trim();
  OdValue value;
  if (kind() == kObject) fieldProperty(object_, propertyAt(item<CComboBox>(kProperty).GetCurSel()), value);
  for (const int unit : units) {
    const OdString name = shortUnitName(unit), squared = name + L"²";
    for (const OdString& choice : {name, squared})
      if (value.isValid() && (format == choice || format == formatIn(choice)))
        SetDlgItemText(kFormat, value.unitType() == OdValue::kArea       ? squared
                                : value.unitType() == OdValue::kDistance ? name
                                                                         : OdString());
  }
  showValue();
}

void FieldDialog::showDrawingProperties() {
  item<CComboBox>(kProperty).ResetContent();
  for (const DrawingField& one : drawingFields(*curDatabase())) addProperty(translatedCaption(one.caption), one.name);
  chooseProperty(L"Title");
}

void FieldDialog::showProperties(const OdString& chosen) {
  item<CComboBox>(kProperty).ResetContent();
  if (const OdRxClass* type = object_.objectClass()) {
    for (const ObjectProperty* each : propertiesOf(type)) {
      PropertyValue value;
      const auto object = open<OdDbObject>(object_);
      if (!object || !each->getValue(object.get(), value)) continue;
      // Show the translated names of the Properties palette. Without a translation use the internal names, which
      // scripts rely on.
      addProperty(languageInUse() ? translatedCaption(each->GetDisplayName()) : each->name(), each->name());
    }
  }
  chooseProperty(chosen);
}

OdString FieldDialog::propertyAt(int entry) const {
  return entry < 0 ? OdString() : properties_[size_t(item<CComboBox>(kProperty).GetItemData(entry))];
}

void FieldDialog::selectObject() {
  lmutads::PickedGeometry picked;
  // Objects of external references are recreated whenever the reference is loaded, so a field can't refer to them.
  const auto isPersistent = [](const lmutads::PickedGeometry& one) {
    const auto attribute = open<OdDbAttribute>(one.path.last());
    if (!attribute || !isStoredElsewhere(*attribute)) return true;
    kvutPrintf(Text{0, L"\nFields cannot refer to attributes in external references."});
    return false;
  };
  if (pick([&] { return statusOf(pickSegment({Text{0, L"\nSelect object: "}}, isPersistent, picked)); }) != RTNORM)
    return;
  // Attributes are separate objects; other parts of a block reference are represented by the reference itself.
  object_ = open<OdDbAttribute>(picked.path.last()) ? picked.path.last() : picked.id;
  showProperties(property_);
}

FieldText FieldDialog::field() const {
  const OdString name = GetDlgItemText(kName).trim();
  OdString format = GetDlgItemText(kFormat).trim();
  OdString code;
  std::vector<OdDbObjectId> objects;
  switch (kind()) {
    case kDate:
      code = L"\\AcVar Date";
      break;
    case kFile:
      return {L"%<\\AcVar DWGNAME>%", {}};
    case kVariable:
      code = L"\\AcVar " + name;
      break;
    case kDrawing:
      code = L"\\AcVar " + propertyAt(item<CComboBox>(kProperty).GetCurSel());
      break;
    case kObject:
      code = L"\\AcObjProp Object(%<\\_ObjIdx 0>%)." + propertyAt(item<CComboBox>(kProperty).GetCurSel());
      objects = {object_};
      format = formatIn(format);
      break;
    case kFormula:
      code = L"\\AcExpr " + name;
      if (format.find(L"%ct8[") == format.npos) format += asShown;
      break;
    case kMacro:
      return {L"%<\\AcDiesel " + name + L">%", {}};
  }
  if (!format.empty()) code += L" \\f \"" + format + L"\"";
  return {L"%<" + code + L">%", objects};
}

void FieldDialog::OnOK() {
  result = field();
  const OdString problem = evaluate_(result).problem;
  if (!problem.empty()) return void(KvUiMessageBox(nullptr, problem.c_str()));
  CKvUiDialog::OnOK();
}

}  // namespace

bool askField(CWnd* parent, FieldText& field, std::function<FieldResult(const FieldText&)> inCell) {
  const auto alone = [](const FieldText& text) { return evaluateField(text, nullptr, curDatabase()); };
  static FieldText last;  // offered for the next field, but without its objects
  FieldDialog dialog(parent, field.isEmpty() ? last : field, inCell ? std::move(inCell) : alone);
  if (dialog.DoModal() != IDOK) return false;
  field = dialog.result;
  last = {field.code, {}};
  return true;
}
