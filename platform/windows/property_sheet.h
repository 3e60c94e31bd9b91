// Property sheets and wizards: a dialog with several pages.
//
//   CPropertySheet wizard(L"Create Layout");
//   wizard.SetWizardMode();
//   wizard.AddPage(begin), wizard.AddPage(printer);
//   if (wizard.DoModal() == ID_WIZFINISH) …
#pragma once
#include "windows/host_dialog.h"

class CPropertySheet;

class CPropertyPage : public CPwUiDialog {
 public:
  explicit CPropertyPage(int templateNumber) : CPwUiDialog(templateNumber) {
    reopenAfterCancel = true;  // a cancelled pick returns to the page
  }
  CPropertySheet* sheet() const { return sheet_; }

  virtual bool OnSetActive() { return true; }               // false: skip this page
  virtual bool OnKillActive() { return UpdateData(true); }  // false: stay on this page
  // Next page: 0 for the adjacent one, -1 to stay, or the template number of a page.
  virtual int OnWizardNext() { return 0; }
  virtual int OnWizardBack() { return 0; }
  virtual bool OnWizardFinish() { return true; }
  virtual bool OnQueryCancel() { return true; }
  virtual void OnReset() {}

  // A page can also be shown alone, as a normal dialog.
  void OnOK() override;
  void OnCancel() override;

 private:
  friend class CPropertySheet;
  CPropertySheet* sheet_ = nullptr;
};
using CKvUiPropertyPage = CPropertyPage;

enum WizardButton : int { PSWIZB_BACK = 1, PSWIZB_NEXT = 2, PSWIZB_FINISH = 4 };

class CPropertySheet : public CPwUiDialog {
 public:
  enum Button { kBack = 12323, kNext = 12324, kFinish = ID_WIZFINISH };

  explicit CPropertySheet(std::wstring_view caption, CWnd* parent = nullptr);
  void AddPage(CPropertyPage& page) { pages_.push_back(&page); }
  void SetWizardMode() { wizard_ = true; }
  int DoModal() override;  // ID_WIZFINISH, IDOK or IDCANCEL
  int goThrough();         // goes through the pages without showing them, using their default values, until one refuses

  void SetWizardButtons(int buttons);  // sum of WizardButton
  bool SetActivePage(int index);       // false if the current page refuses to close
  bool SetActivePage(const CPropertyPage& page);
  CPropertyPage* GetActivePage() const { return shown_ < 0 ? nullptr : pages_[size_t(shown_)]; }
  int GetPageCount() const { return int(pages_.size()); }

  void OnOK() override;
  void OnCancel() override;

 protected:
  BOOL OnInitDialog() override;

 private:
  void turn(int direction);
  void finish();
  bool show(int index, int direction);
  int placeOf(int templateNumber) const;

  OdString caption_;
  std::vector<CPropertyPage*> pages_;
  bool wizard_ = false, isAlone_ = false;
  int shown_ = -1;
};
