// The dialogs of the program: they can step aside for a pick in the drawing, remember their place and data, and grow
// with their window. Most dialogs derive from CKvUiDialog.
#pragma once
#include "core/profile.h"
#include "windows/dialog.h"
#include "windows/fields.h"

class CListCtrl;

class CPwUiBaseDialog : public CDialog {
 public:
  using CDialog::CDialog;
  int DoModal() override;

  // Hides this dialog and those under it, so that the user can work in the drawing. It may be nested. A page steps
  // aside and comes back with its whole dialog.
  void BeginEditorCommand();
  // Shows them again as they were.
  void CompleteEditorCommand(bool restore = true);
  // The user gave up the pick: the dialog ends as cancelled, through its own handling of Cancel, unless
  // CompleteEditorCommand follows.
  void CancelEditorCommand();
  // Asked after DoModal by the dialog that opened this one: it ends too.
  bool EditorCommandCancelled() const { return whole().cancelled_; }

  // All of this around one pick: the dialogs step aside, the step asks in the drawing, and its answer decides whether
  // they come back. RTNORM and RTNONE leave the rest to the caller, with any other there is nothing to take over.
  //
  //   if (pick([&] { return kvedGetPoint(nullptr, askCentre, centre_); }) == RTNORM) showField(kCentreX);
  HostStatus pick(const std::function<HostStatus()>& step);

  virtual bool ExchangeData(bool saving) { return UpdateData(saving); }

 protected:
  bool reopenAfterCancel = false;  // for dialogs that come back after a cancelled pick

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

  // Where the dialog keeps its place and data between runs. Without a name it forgets them.
  void SetDialogName(std::wstring_view name) { name_ = name; }
  ProfileKey dialogKey() const;
  bool GetDialogData(std::wstring_view value, OdString& out) const;  // false, and out as it was, when there is none
  bool GetDialogData(std::wstring_view value, int& out) const;
  bool SetDialogData(std::wstring_view value, std::wstring_view text) const;
  bool SetDialogData(std::wstring_view value, int number) const;
  void StorePixelData() const;
  void GetColumnSizes(const CListCtrl& list) const;
  void SaveColumnSizes(const CListCtrl& list) const;

  void LockDialogHeight() { heightLocked_ = true, keepLocked(); }
  void LockDialogWidth() { widthLocked_ = true, keepLocked(); }

  // How a control follows the size of the dialog, in percent of the change. Calls for one control add up; a missing
  // control is passed over.
  void StretchControlX(int id, int percent) { anchor(id, {0, 0, percent, 0}); }
  void StretchControlY(int id, int percent) { anchor(id, {0, 0, 0, percent}); }
  void MoveControlX(int id, int percent) { anchor(id, {percent, 0, 0, 0}); }
  void MoveControlY(int id, int percent) { anchor(id, {0, percent, 0, 0}); }
  void MoveControlXY(int id, int percentX, int percentY) { anchor(id, {percentX, percentY, 0, 0}); }

  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnOK() override;
  void keepFields() const;  // for the next run; OK does it by itself

 protected:
  virtual void OnInitDialogBegin() {}

  // One row for each field, in the constructor: windows/fields.h. OK reads them in this order, passing over disabled
  // ones.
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
  // What may be typed.
  static FieldRule<int> count(int least, int most);
  static FieldRule<double> number(double least = -1e300, double most = 1e300);
  static FieldRule<double> distance();   // in the drawing's units
  static FieldRule<double> direction();  // radians from the X axis: ANGBASE and ANGDIR count
  static FieldRule<double> turn();       // radians as typed, less than a full turn
  static FieldRule<OdString> text(int most = INT32_MAX);

  void showField(int id) const;  // after the member has changed
  bool takeField(int id);        // into the member; false after a message, the focus stays in the field
  void tidyFields(std::initializer_list<int> ids);  // "12.50000" becomes 12.5 when one goes on
  bool refuseField(int id, const Text& why) const;        // says so and goes there: false
  virtual void fieldChanged(int /*id*/) {}                // the user gave it a new value
  void checkFieldsOnLeaving() { fieldsChecked_ = true; }  // Tab and clicks elsewhere don't leave a wrong value behind
  virtual void fieldLeft(int /*id*/) {}
  int focusedField() const;  // 0: none of them has the focus

  bool exchangeFields(bool saving) override;
  void beforeFirstShow() override;
  void laidOut(bool isNewWindow) override;
  // Without anchors the contents fill a new size by themselves.
  void OnSize(UINT type, int width, int height) override;
  void OnGetMinMaxInfo(MINMAXINFO& limits) override;
  void OnDestroy() override;

 private:
  struct Shares {  // percent
    int x = 0, y = 0, width = 0, height = 0;
  };
  struct Anchor {
    Shares shares;
    CRect given;  // what it has moved (left, top) and grown (right, bottom) so far
  };
  void anchor(int id, Shares add) {
    Shares& s = anchors_[id].shares;
    s = {s.x + add.x, s.y + add.y, s.width + add.width, s.height + add.height};
  }
  void keepLocked();
  DialogField& addField(std::unique_ptr<DialogField> field);
  DialogField* fieldOf(int id) const;
  void recallFields();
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
  CSize base_;  // the size that the anchors count from
  CSize least_, most_;
  bool begun_ = false, widthLocked_ = false, heightLocked_ = false;
};
using CKvUiDialog = CPwUiDialog;

// Dialogs that name the way of each control by one number and let the base keep their state.
class CKvUiCmdDialog : public CKvUiDialog {
 public:
  using CKvUiDialog::CKvUiDialog;
  void setDialogLayout(int code);           // it may grow: 8 in width, 4 in height, 12 both
  void setControlLayout(int id, int code);  // sum of ControlLayout
  void setRegKey(std::wstring_view key) { SetDialogName(key); }

  enum ControlLayout {
    kMoveRight = 1,
    kMoveDown = 2,
    kStretchHeight = 4,
    kStretchWidth = 8,
    kHalf = 16,  // the horizontal part only by a half, …
    kThird = 32,
    kTwoThirds = 64,
  };
  enum KeptState {
    kChoice = 1,   // whether it is checked, or which entry is selected
    kEntries = 2,  // the text of a combo box and the entries before it
  };
  void setControlid(int id, int keptState) { kept_.push_back({id, keptState}); }
  void LoadControlStatus();
  void SaveControlStatus() const;

 private:
  std::vector<std::pair<int, int>> kept_;
};
