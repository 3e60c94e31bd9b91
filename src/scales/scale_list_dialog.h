// Base class for dialogs that edit a list of annotation scales: those of the drawing or the default ones.
#pragma once
#include "scales/scale_dialog.h"
#include "windows/list_view.h"

struct Notification;

class ScaleListDialog : public CKvUiDialog {
 public:
  BOOL PreTranslateMessage(MSG* message) override;

 protected:
  struct Controls {
    int list, description, add, edit, moveUp, moveDown, remove, reset;
  };
  ScaleListDialog(int templateNumber, const Controls& controls);

  virtual ScaleList& scales() = 0;
  virtual bool isProtected(const ScaleListEntry& scale) const = 0;    // can't be deleted
  virtual bool isReferenced(const OdString&) const { return false; }  // can't be redefined
  virtual bool isMetric() const = 0;
  virtual void renamed(const OdString& /*before*/, const OdString& /*now*/) {}
  virtual void reset() = 0;

  BOOL OnInitDialog() override;
  void fill(int selected);  // -1 selects the first row
  CListCtrl& list() const { return item<CListCtrl>(controls_.list); }

 private:
  int current() const;  // focused row, or -1
  CScaleAddOrDeleteDlg::Names names();
  void selectionChanged(), addScale(), editScale(), move(int by), removeScales(), pressReset();
  void labelEdited(Notification& notification);
  void keyPressed(Notification& notification);

  const Controls controls_;
  bool enterResets_ = false;  // Enter presses Reset again instead of OK
  bool isFilling_ = false;
};
