// The dialog of QSELECT: selects objects by the value of a property.
//
//   CKvUiQSelectDialog dialog;
//   if (dialog.DoModal() == IDOK) kvedSSSetFirst(dialog.result());
#pragma once
#include "editor/selection.h"
#include "objects/property_line.h"
#include "windows/color_combo_box.h"
#include "windows/host_dialog.h"
#include "windows/property_combo_boxes.h"

// All standard arrowheads, and one entry for all user-defined ones.
class ArrowheadsToFind final : public CKvUiArrowHeadComboBox {
 public:
  ArrowheadsToFind() {
    SetUseOrigin2(true);
    SetUseOther(false);
  }

 private:
  void OnAddItems() override {
    CKvUiArrowHeadComboBox::OnAddItems();
    AddItemToList(L"User arrow", kPlain);
  }
};

class CKvUiQSelectDialog final : public CKvUiDialog {
 public:
  explicit CKvUiQSelectDialog(CWnd* parent = nullptr);
  const SelectionSet& result() const { return result_; }
  bool appends() const;  // add the result to the current selection

 private:
  struct Source {  // objects to search, and their types
    OdDbObjectIdArray ids;
    std::vector<std::pair<ObjectKind, OdDbObjectId>> kinds;  // each with its first object, as an example
  };
  enum Operator { kEqual, kDifferent, kGreater, kLess, kMatches, kAll };

  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;

  static Source sourceOf(const OdDbObjectIdArray& ids);
  bool isSelection() const;
  const Source& source() const { return isSelection() ? selection_ : drawing_; }
  int kindBox() const;
  void fillKinds(int box, const Source& source);
  void sourceChanged();
  void kindChanged();
  void addAttributes(const ObjectKind& kind, OdDbObjectIdArray& examples);
  void propertyChanged();
  void operatorChanged();
  void appendChanged();
  void updateButtons();
  void selectObjects();
  void addSelectionEntry();

  OdString nameOf(const CommonProperty& property) const;
  const CommonProperty* property() const;
  // The values are names, chosen from a list or matched with a pattern.
  bool hasNamesInUse(const CommonProperty& property) const;
  int valueControlOf(const CommonProperty& property) const;
  void fillValues(int control, const CommonProperty& property);
  void showValueControl(int control);
  std::vector<OdString> namesInUse(const CommonProperty& property) const;
  void fillOperators(std::initializer_list<Operator> operators);
  Operator chosenOperator() const;

  bool wantedValue(PropertyValue& value) const;
  bool findMatches(SelectionSet& found) const;

  Source drawing_, selection_;
  std::vector<CommonProperty> properties_;  // in the order of the displayed list
  SelectionSet result_;
  // Ids of the visible controls for types, properties and value; 0: none.
  int shownKinds_ = 0, shownList_ = 0, valueControl_ = 0;

  CKvUiTrueColorComboBox colors_;
  CKvUiLineWeightComboBox lineweights_;
  CKvUiLineTypeComboBox linetypes_;
  ArrowheadsToFind arrowheads_;
};
