// The dialog of FILTER: conditions put together line by line, lists of them kept under names.
//
// All editing happens in the unnamed filter: the first change to a named one copies its lines there.
#pragma once
#include "select/named_filters.h"
#include "windows/host_dialog.h"

class CKvFilterDialog final : public CKvUiCmdDialog {
 public:
  explicit CKvFilterDialog(CWnd* parent = nullptr);
  const OdResBufList& selectionFilter() const { return filter_; }  // after OK

 private:
  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnOK() override {}  // only Apply ends it

  void setStatus(const OdString& text) const { SetDlgItemText(1027, text); }
  OdString shownName() const;
  void fillNames(const OdString& selected);
  void showList();
  void listSelectionChanged();
  size_t editUnnamed();  // the place of the selected line, which is the unnamed filter's now
  FilterList& unnamed() { return filters_[unnamedFilter]; }

  void addToList();
  void substitute();
  void editItem();
  void deleteItem();
  void clearList();
  void addSelectedObject();
  void saveAs();
  void deleteFilterList();
  void apply();
  bool refuseName(const Text& why) const;
  bool chooseFreeName(OdString& name);

  // One line in the controls: filter_line_editor.cpp
  const FilterItem* chosenItem() const;
  void fillItems();
  void itemChanged();
  bool readLines(FilterList& lines) const;
  bool refuseValue(int control, const Text& why) const;
  bool readPoint(OdGePoint3d& point) const;
  OdString operatorOf(int control) const;
  void showLine(const STRUCT_ELEMENT& line);
  void selectValue();

  NamedFilters filters_;
  OdResBufList filter_;
};
