// Dialogs with pages: each page is a dialog of its own, shown by the tab control of the main one.
//
//   BOOL MainDialog::OnInitDialog() {
//     CKvUiTabMainDialog::OnInitDialog();
//     SetTarnTabPointer(&tab);                  // bound before with DDX_Control
//     AddTab(0, L"Lines", 474, linesPage);
//     StartWithTab();                           // the one of the last time
#pragma once
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CPwUiTabChildDialog;
class CPwUiTabMainDialog;

class CPwUiTab : public CTabCtrl {
 public:
  CPwUiTab();
  // The page's OnInitDialog runs now; it is shown when it is chosen.
  int AddTab(int index, std::wstring_view caption, int pageTemplate, CPwUiTabChildDialog& page);
  void RemoveTab(int index);
  int GetActiveTab() const { return GetCurSel(); }
  void SetActiveTab(int index);  // the handlers of the main dialog hear nothing of it; outside the range: no page
  CPwUiTabChildDialog* GetTab(int index) const;
  const std::vector<CPwUiTabChildDialog*>& pages() const { return pages_; }

 protected:
  void OnSize(UINT type, int width, int height) override;
  void OnMove(int x, int y) override;

 private:
  bool refusesToLeave();
  void showPage(int index);
  void placePages() const;
  std::vector<CPwUiTabChildDialog*> pages_;
  int shown_ = -1;
};
using CKvUiTab = CPwUiTab;

class CPwUiTabChildDialog : public CPwUiDialog {
 public:
  explicit CPwUiTabChildDialog(int templateNumber = 0, CWnd* parent = nullptr) : CPwUiDialog(templateNumber, parent) {}
  CPwUiTabMainDialog* GetMainDialog() const { return main_; }

  virtual bool OnTabChanging() { return true; }  // false: the user stays on the page
  virtual void OnTabActivation(bool /*shown*/) {}
  virtual void OnMainDialogOK() {}
  virtual void OnMainDialogCancel() {}
  virtual void OnMainDialogApply() {}

  // A page never closes by itself.
  void OnOK() override {}
  void OnCancel() override {}

 private:
  friend class CPwUiTab;
  CPwUiTabMainDialog* main_ = nullptr;
};
using CKvUiTabChildDialog = CPwUiTabChildDialog;
using CKvUiCmdTabChildDialog = CPwUiTabChildDialog;

class CPwUiTabMainDialog : public CKvUiCmdDialog {
 public:
  using CKvUiCmdDialog::CKvUiCmdDialog;
  void SetTarnTabPointer(CPwUiTab* tab) { tab_ = tab; }
  int AddTab(int index, std::wstring_view caption, int pageTemplate, CPwUiTabChildDialog& page) {
    return tab_ ? tab_->AddTab(index, caption, pageTemplate, page) : -1;
  }
  void SetActiveTab(int index) {
    if (tab_) tab_->SetActiveTab(index);
  }
  // Once all pages are there: shows this one, or without a number the one that OK has kept under the name.
  void StartWithTab(int index = -1, const wchar_t* kept = L"ActiveTab");

  void OnOK() override;      // tells every page and takes over its data; one that refuses keeps the dialog open
  void OnCancel() override;  // tells every page
  void OnApply();

 private:
  template <class F>
  void forEachPage(F call) {
    if (tab_)
      for (CPwUiTabChildDialog* page : std::vector(tab_->pages())) call(*page);
  }
  CPwUiTab* tab_ = nullptr;
  const wchar_t* keptTab_ = nullptr;
};
using CKvUiTabMainDialog = CPwUiTabMainDialog;
using CKvUiCmdTabMainDialog = CPwUiTabMainDialog;
