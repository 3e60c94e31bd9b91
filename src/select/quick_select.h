// Selects objects by the value of one of their properties.
//
//   CKvUiQSelectDialog dialog;
//   if (dialog.DoModal() == IDOK) kvedSSSetFirst(dialog.result());
#pragma once
#include "editor/selection.h"
#include "objects/property_line.h"
#include "windows/color_combo_box.h"
#include "windows/host_dialog.h"
#include "windows/property_combo_boxes.h"

// All that dimensions can have; blocks of the user are one kind.
class ArrowheadsToFind final : public CKvUiArrowHeadComboBox {
 public:
  ArrowheadsToFind() { SetUseOrigin2(true), SetUseOther(false); }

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
  bool appends() const;  // the user adds it to what was chosen before

 private:
  struct Source {  // where to look, and what kinds of objects there are
    OdDbObjectIdArray ids;
    std::vector<std::pair<ObjectKind, OdDbObjectId>> kinds;  // with the first object of each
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
  void propertyChanged();
  void operatorChanged();
  void appendChanged();
  void updateButtons();
  void selectObjects();
  void addSelectionEntry();

  OdString nameOf(const CommonProperty& property) const;
  const CommonProperty* property() const;
  bool hasNamesInUse(const CommonProperty& property) const;  // that users choose from, or match with a pattern
  int valueControlOf(const CommonProperty& property) const;
  void fillValues(int control, const CommonProperty& property);
  void showValueControl(int control);
  std::vector<OdString> namesInUse(const CommonProperty& property) const;
  void fillOperators(std::initializer_list<Operator> operators);
  Operator chosenOperator() const;

  bool wantedValue(PropertyValue& value) const;
  bool findMatches(SelectionSet& found) const;

  Source drawing_, selection_;
  std::vector<CommonProperty> properties_;  // in the order of the list that shows
  SelectionSet result_;
  int shownKinds_ = 0, shownList_ = 0, valueControl_ = 0;  // of the kinds, the properties, and the value; 0: none

  CKvUiTrueColorComboBox colors_;
  CKvUiLineWeightComboBox lineweights_;
  CKvUiLineTypeComboBox linetypes_;
  ArrowheadsToFind arrowheads_;
};
