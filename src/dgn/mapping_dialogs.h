// Dialogs of DGNMAPPING: list of mappings, creating a mapping, and editing one.
#pragma once
#include "controls/tip_combo_box.h"
#include "dgn/mapping.h"
#include "windows/edited_list.h"
#include "windows/host_dialog.h"
#include "windows/label_edit.h"

class CDGNMappingDlg final : public CKvUiDialog {
 public:
  explicit CDGNMappingDlg(CWnd* parent = nullptr);
  OdString selectedName;  // initial selection and result
  bool mayImport = true, mayExport = true;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void fill(const OdString& selected);
  void selectionChanged();
  void makeSetup();
  void modify();
  void remove();
  void rename(Notification& edited);
  OdString selected() const;

  MappingSetups setups_;
};

class CCreateDGNMappingDlg final : public CKvUiDialog {
 public:
  CCreateDGNMappingDlg(MappingSetups& setups, const OdString& base, bool mayImport, bool mayExport, CWnd* parent);
  MappingSetup setup;

 private:
  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  OdString suggestion() const;
  void baseChanged();

  MappingSetups& setups_;
  OdString base_;
  const bool mayImport_, mayExport_;
  CLMTipComboBox bases_;
};

class CDGNMapSettingDlg final : public CKvUiDialog {
 public:
  CDGNMapSettingDlg(const MappingSetup& setup, CWnd* parent);
  MappingSetup setup;

 private:
  enum Column { kSource, kTarget };

  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnSize(UINT type, int width, int height) override;
  void addColumns(int page);
  std::vector<OdString> knownNames(int page) const;
  void showPage();
  void fill(int page);
  bool put(int page, LPARAM row, const OdString& text);
  bool putColorKey(LPARAM row, const OdString& text);
  void addNames(const std::vector<OdString>& linetypes, const std::vector<OdString>& layers);
  void addFromDrawing();
  void addFromDgn();
  void addColor();
  void typeNewColor(const OdString& shown);
  bool addDgnColor(const OdString& text);
  void clearMapping();
  void removeRows();
  void copy();
  void paste();
  void openMenu(Notification& click);
  void markColumn(int column);
  const OdString& keyAt(int page, LPARAM row) const { return keys_[page][size_t(row)]; }

  EditedList lists_[4];
  std::vector<OdString> keys_[4];
  LabelEdit newColor_;
  int column_ = kSource;  // last clicked column
};
