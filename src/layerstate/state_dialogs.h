// Small dialogs of the Layer States Manager.
#pragma once
#include "layerstate/saved_states.h"
#include "windows/host_dialog.h"

struct Notification;

// Lets the user choose which layer states to import from a file.
class ImportStatesDialog final : public CKvUiDialog {
 public:
  ImportStatesDialog(OdArray<SavedState> states, CWnd* parent);
  OdArray<OdString> chosen;  // result after OK

 private:
  enum Column { kName, kSpace, kDescription };

  BOOL OnInitDialog() override;
  void OnOK() override;
  void sort(Notification& click);

  const OdArray<SavedState> states_;
  bool ascending_ = true;
};

// Asks for confirmation to delete one of several selected layer states.
class DeleteStateDialog final : public CKvUiDialog {
 public:
  enum Answer { kYes, kYesToAll, kNo };
  DeleteStateDialog(const OdString& state, CWnd* parent);
  Answer answer = kNo;

 private:
  BOOL OnInitDialog() override;
  const OdString state_;
};

// Message box with one or two buttons. Returns true if the user chose the first of two.
bool showMessage(CWnd* parent, const OdString& title, const OdString& heading, const OdString& ok,
                 const OdString& cancel, const OdString& text = {});

bool editState(const OdString& name, CWnd* parent);  // returns false if nothing changed
// Asks which layer states of a drawing to import, and imports them. Returns false if it has none or the user cancelled.
bool importStatesOfDrawing(const OdString& path, CWnd* parent);
