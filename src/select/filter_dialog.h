// The dialog of FILTER: builds a list of conditions, and saves such lists under a name.
//
// All changes are made in the unnamed filter: changing a named one first copies its lines there.
#pragma once
#include "select/named_filters.h"
#include "windows/host_dialog.h"

class CKvFilterDialog final : public CKvUiCmdDialog {
 public:
  explicit CKvFilterDialog(CWnd* parent = nullptr);
  const OdResBufList& selectionFilter() const { return filter_; }  // valid after OK

 private:
  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnOK() override {}  // Enter doesn't close the dialog; only Apply does

  void setStatus(const OdString& text) const { SetDlgItemText(1027, text); }
  OdString shownName() const;
  void fillNames(const OdString& selected);
  void showList();
  void listSelectionChanged();
  // Copies the shown filter to the unnamed one if necessary; returns the index of the selected line.
  size_t editUnnamed();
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

  // Controls for editing a single condition; implemented in filter_line_editor.cpp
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
