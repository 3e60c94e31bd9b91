// The dialog of the FIND command.
#pragma once
#include <map>

#include "text/found_frames.h"
#include "text/text_replacer.h"
#include "windows/host_dialog.h"
#include "windows/list_view.h"
#include "windows/text_tip.h"

class CKvTextFindDlg final : public CKvUiCmdDialog {
 public:
  // If objects are selected, the dialog offers to search only those.
  explicit CKvTextFindDlg(const OdDbObjectIdArray& selected);
  ~CKvTextFindDlg() override;

 private:
  BOOL OnInitDialog() override;
  void OnCancel() override;
  void showMore(bool on) override { showOptions(on); }

  void wantedTyped();
  void wantedChosen();
  void scopeChosen();
  void wildcardsClicked();
  void updateFindButtons();
  void resetSearch();

  bool runSearchStep();
  void findClicked();
  void replaceClicked();
  void replaceAllClicked();
  void replaceRows(const std::vector<int>& rows);
  void showNextMatch();
  void endOfResults();

  using RowTexts = std::map<const FoundText*, OdString>;
  static OdString rowText(const FindResult& result, RowTexts& known);
  void addRow(RowTexts& known);
  void addRemainingRows();
  void refreshRows();
  void selectRow(int row);
  void updateResultButtons();
  FindResult* resultOf(int row);
  void sortRows(int column);
  void showSummary();

  void show(const FindResult& result);
  void stepAside() const;
  void showLinks(const FoundText& found);
  void endShowing();
  void zoomClicked();
  void selectObjectsClicked();
  void pickText(int button);
  void selectResults(bool all);
  void listClicked();
  void showList();
  void toggleOptions();
  void showOptions(bool on);
  void remember(int combo, const OdString& text);
  void keepSettings();

  bool isStepping() const { return !IsDlgButtonChecked(2040); }
  OdString wanted() const { return GetDlgItemText(2001); }

  OdDbObjectIdArray selected_;
  TextFinder finder_;
  TextReplacer replacer_;
  OdDbObjectId shown_;
  FoundFrames frames_;
  CPwUiTextTip linkTip_;
  CListCtrl list_;
  int sortColumn_ = -1;
  bool sortedUp_ = true, optionsShown_ = false, closing_ = false;
};
