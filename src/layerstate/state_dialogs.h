// Questions of the Layer States Manager.
#pragma once
#include "layerstate/saved_states.h"
#include "windows/host_dialog.h"

struct Notification;

// Which states of a file are to be imported.
class ImportStatesDialog final : public CKvUiDialog {
 public:
  ImportStatesDialog(OdArray<SavedState> states, CWnd* parent);
  OdArray<OdString> chosen;  // after OK

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void sort(Notification& click);

  const OdArray<SavedState> states_;
  bool ascending_ = true;
};

// One of several states that are to be deleted.
class DeleteStateDialog final : public CKvUiDialog {
 public:
  enum Answer { kYes, kYesToAll, kNo };
  DeleteStateDialog(const OdString& state, CWnd* parent);
  Answer answer = kNo;

 private:
  BOOL OnInitDialog() override;
  const OdString state_;
};

// A heading and perhaps more, with one or two buttons. True for the first of two.
bool showMessage(CWnd* parent, const OdString& title, const OdString& heading, const OdString& ok,
                 const OdString& cancel, const OdString& text = {});

bool editState(const OdString& name, CWnd* parent);  // false: nothing changed
// Asks for states of another drawing and takes them over. False: none.
bool importStatesOfDrawing(const OdString& path, CWnd* parent);
