// Base classes of the program's dialogs. They can be hidden while the user picks something in the drawing, save their
// position and field values, and resize their contents. Most dialogs derive from CKvUiDialog.
#pragma once
#include "core/profile.h"
#include "windows/dialog.h"
#include "windows/fields.h"

class CListCtrl;

class CPwUiBaseDialog : public CDialog {
 public:
  using CDialog::CDialog;
  int DoModal() override;

  // Hides this dialog and its parent dialogs, so that the user can work in the drawing. Calls may be nested. For a
  // page, the whole dialog is hidden.
  void BeginEditorCommand();
  // Shows the hidden dialogs again.
  void CompleteEditorCommand(bool restore = true);
  // The user cancelled the pick: cancels the dialog through its own OnCancel, unless CompleteEditorCommand follows.
  void CancelEditorCommand();
  // Checked after DoModal by the dialog that opened this one: if true, it must close too.
  bool EditorCommandCancelled() const { return whole().cancelled_; }

  // Hides the dialogs, runs one prompt in the drawing, and shows them again unless the user cancelled. After RTNORM or
  // RTNONE the caller continues; with any other status there is no result to use.
  //
  //   if (pick([&] { return kvedGetPoint(nullptr, askCentre, centre_); }) == RTNORM) showField(kCentreX);
  HostStatus pick(const std::function<HostStatus()>& step);

  virtual bool ExchangeData(bool saving) { return UpdateData(saving); }

 protected:
  bool reopenAfterCancel = false;  // shows the dialog again after a cancelled pick instead of closing it

 private:
  CPwUiBaseDialog& whole() const;
  void showAgain();
  int away_ = 0;
  std::vector<HWND> hidden_;
  HWND focus_ = nullptr;
  bool cancelled_ = false, frameWasDisabled_ = false;
};

class CPwUiDialog : public CPwUiBaseDialog {
 public:
  explicit CPwUiDialog(int templateNumber = 0, CWnd* parent = nullptr);
  ~CPwUiDialog() override;

  // Name under which the dialog saves its position and values. Without a name the values aren't saved.
  void SetDialogName(std::wstring_view name) { name_ = name; }
  ProfileKey dialogKey() const;
  // Returns false and leaves `out` unchanged if there is no saved value.
  bool GetDialogData(std::wstring_view value, OdString& out) const;
  bool GetDialogData(std::wstring_view value, int& out) const;
  bool SetDialogData(std::wstring_view value, std::wstring_view text) const;
  bool SetDialogData(std::wstring_view value, int number) const;
  void StorePixelData() const;
  void GetColumnSizes(const CListCtrl& list) const;
  void SaveColumnSizes(const CListCtrl& list) const;

  void LockDialogHeight() {
    heightLocked_ = true;
    keepLocked();
  }
  void LockDialogWidth() {
    widthLocked_ = true;
    keepLocked();
  }

  // Anchors: how much a control moves or grows when the dialog is resized, in percent of the change. Several calls for
  // the same control add up; missing controls are ignored.
  void StretchControlX(int id, int percent) { anchor(id, {0, 0, percent, 0}); }
  void StretchControlY(int id, int percent) { anchor(id, {0, 0, 0, percent}); }
  void MoveControlX(int id, int percent) { anchor(id, {percent, 0, 0, 0}); }
  void MoveControlY(int id, int percent) { anchor(id, {0, percent, 0, 0}); }
  void MoveControlXY(int id, int percentX, int percentY) { anchor(id, {percentX, percentY, 0, 0}); }

  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnOK() override;
  void saveFields() const;  // saves the field values; OnOK calls it

 protected:
  virtual void OnInitDialogBegin() {}

  // Binds a control to a member (see windows/fields.h). Call in the constructor. OK validates the fields in this order
  // and skips disabled ones.
  template <class T, class Kept = NotKept>
  void field(int id, T& value, FieldRule<std::type_identity_t<T>> rule, const Text& fault, const Kept& kept = {}) {
    keepIn(addField(std::make_unique<TypedField<T>>(id, value, std::move(rule), fault)), value, kept);
  }
  template <class T, class Kept = NotKept>
  void field(int id, T& value, const Kept& kept = {}) {
    if constexpr (std::is_same_v<T, OdString>)
      keepIn(addField(std::make_unique<TypedField<T>>(id, value, text(), Text{})), value, kept);
    else
      field({id}, value, kept);
  }
  template <class T, class Kept = NotKept>
  void field(std::initializer_list<int> radioButtons, T& value, const Kept& kept = {}) {
    keepIn(addField(std::make_unique<ChoiceField<T>>(radioButtons, value)), value, kept);
  }
  // Field rules: what may be typed.
  static FieldRule<int> count(int least, int most);
  static FieldRule<double> number(double least = -1e300, double most = 1e300);
  static FieldRule<double> distance();   // in drawing units
  static FieldRule<double> direction();  // absolute angle in radians; applies ANGBASE and ANGDIR
  static FieldRule<double> turn();       // relative angle in radians, less than a full turn
  static FieldRule<OdString> text(int most = INT32_MAX);

  void showField(int id) const;  // call after changing the member
  // Reads a field; if it is invalid, shows a message, keeps the focus there and returns false.
  bool takeField(int id);
  void reformatFields(
      std::initializer_list<int> ids);              // reformats the text when the focus leaves: "12.50000" becomes 12.5
  bool refuseField(int id, const Text& why) const;  // shows the message, focuses the field, returns false
  virtual void fieldChanged(int /*id*/) {}          // called when the user has entered a new value
  void checkFieldsOnLeaving() { fieldsChecked_ = true; }  // validates a field when the user leaves it, not only on OK
  virtual void fieldLeft(int /*id*/) {}
  int focusedField() const;  // 0 if no field has the focus

  bool exchangeFields(bool saving) override;
  void beforeFirstShow() override;
  void laidOut(bool isNewWindow) override;
  // Without anchors, the layout is recomputed for the new size.
  void OnSize(UINT type, int width, int height) override;
  void OnGetMinMaxInfo(MINMAXINFO& limits) override;
  void OnDestroy() override;

 private:
  struct Shares {  // in percent
    int x = 0, y = 0, width = 0, height = 0;
  };
  struct Anchor {
    Shares shares;
    CRect given;  // offset of each edge already applied
  };
  void anchor(int id, Shares add) {
    Shares& s = anchors_[id].shares;
    s = {s.x + add.x, s.y + add.y, s.width + add.width, s.height + add.height};
  }
  void keepLocked();
  DialogField& addField(std::unique_ptr<DialogField> field);
  DialogField* fieldOf(int id) const;
  void restoreFields();
  template <class T, class Kept>
  void keepIn(DialogField& field, T& value, const Kept& kept) {
    if constexpr (std::is_same_v<Kept, DialogValue>) {
      field.recall = [this, &value, kept] {
        if (int number; GetDialogData(kept.name, number)) value = T(number);
      };
      field.keep = [this, &value, kept] { SetDialogData(kept.name, int(value)); };
    } else if constexpr (!std::is_same_v<Kept, NotKept>) {
      field.recall = [&value, kept] { kept.recall(value); };
      field.keep = [&value, kept] { kept.keep(value); };
    }
  }

  std::vector<std::unique_ptr<DialogField>> fields_;
  bool fieldsChecked_ = false;
  OdString name_;
  std::map<int, Anchor> anchors_;
  CSize base_;  // client size that the anchors refer to
  CSize least_, most_;
  bool begun_ = false, widthLocked_ = false, heightLocked_ = false;
};
using CKvUiDialog = CPwUiDialog;

// Dialogs that define each control's anchoring by a single code, and save the state of controls generically.
class CKvUiCmdDialog : public CKvUiDialog {
 public:
  using CKvUiDialog::CKvUiDialog;
  void setDialogLayout(int code);           // how the dialog may grow: 8 in width, 4 in height, 12 both
  void setControlLayout(int id, int code);  // sum of ControlLayout
  void setRegKey(std::wstring_view key) { SetDialogName(key); }

  enum ControlLayout {
    kMoveRight = 1,
    kMoveDown = 2,
    kStretchHeight = 4,
    kStretchWidth = 8,
    kHalf = 16,  // half of the horizontal change, …
    kThird = 32,
    kTwoThirds = 64,
  };
  enum KeptState {
    kChoice = 1,   // check state or selected entry
    kEntries = 2,  // text and entries of a combo box
  };
  void setControlid(int id, int keptState) { kept_.push_back({id, keptState}); }
  void LoadControlStatus();
  void SaveControlStatus() const;

 private:
  std::vector<std::pair<int, int>> kept_;
};
