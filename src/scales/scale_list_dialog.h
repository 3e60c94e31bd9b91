// A list of annotation scales that the user puts together: what the scales of a drawing and the default scales have in
// common.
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
  virtual bool isProtected(const ScaleListEntry& scale) const = 0;    // it can't be deleted
  virtual bool isReferenced(const OdString&) const { return false; }  // by name: it can't be redefined
  virtual bool isMetric() const = 0;
  virtual void renamed(const OdString& /*before*/, const OdString& /*now*/) {}
  virtual void reset() = 0;

  BOOL OnInitDialog() override;
  void fill(int selected);  // -1: the first
  CListCtrl& list() const { return item<CListCtrl>(controls_.list); }

 private:
  int current() const;  // the row with the caret; -1 = none
  CScaleAddOrDeleteDlg::Names names();
  void selectionChanged(), addScale(), editScale(), move(int by), removeScales(), pressReset();
  void labelEdited(Notification& notification);
  void keyPressed(Notification& notification);

  const Controls controls_;
  bool enterResets_ = false;  // Enter presses Reset again instead of OK
  bool isFilling_ = false;
};
