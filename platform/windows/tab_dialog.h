// Dialogs with tab pages. Each page is a separate dialog, shown by the tab control of the main dialog.
//
//   BOOL MainDialog::OnInitDialog() {
//     CKvUiTabMainDialog::OnInitDialog();
//     SetTarnTabPointer(&tab);                  // attached with DDX_Control
//     AddTab(0, L"Lines", 474, linesPage);
//     StartWithTab();                           // the page that was open last time
#pragma once
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CPwUiTabChildDialog;
class CPwUiTabMainDialog;

class CPwUiTab : public CTabCtrl {
 public:
  CPwUiTab();
  // Calls the page's OnInitDialog at once, but shows the page only when it is selected.
  int AddTab(int index, std::wstring_view caption, int pageTemplate, CPwUiTabChildDialog& page);
  void RemoveTab(int index);
  int GetActiveTab() const { return GetCurSel(); }
  void SetActiveTab(int index);  // doesn't notify the main dialog; an index out of range shows no page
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

  virtual bool OnTabChanging() { return true; }  // false: stay on the page
  virtual void OnTabActivation(bool /*shown*/) {}
  virtual void OnMainDialogOK() {}
  virtual void OnMainDialogCancel() {}
  virtual void OnMainDialogApply() {}

  // A page can't be closed on its own.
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
  // Call when all pages have been added: shows this page, or by default the one saved on the last OK under the name
  // `kept`.
  void StartWithTab(int index = -1, const wchar_t* kept = L"ActiveTab");

  // Calls OnMainDialogOK for every page and reads its data; a page with invalid input keeps the dialog open.
  void OnOK() override;
  void OnCancel() override;  // calls OnMainDialogCancel for every page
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
