// Edits for numbers with validation, and matching spin buttons. The value is applied when the edit loses the focus; if
// it is invalid, the edit keeps the focus. Esc restores the last valid value.
//
//   CKvUiDimPlusdblEdit size_;          // greater than 0, in drawing units
//   CKvUiDimdoubleSpin sizeArrows_;     // step size depends on the drawing's precision
//   …  sizeArrows_.setBuddyEdit(&size_), size_.setValue(2.5);      // in OnInitDialog
//   on(EN_CHANGE, kSize, [this] { if (double v; size_.parseValue(v)) style_.size = v; });
#pragma once
#include "core/color.h"
#include "windows/host_controls.h"

class CKvUiDimEdit : public CKvUiStringEdit {
 public:
  virtual bool validateText() const { return true; }  // whether the text is a valid value
  virtual bool commitText() { return true; }          // applies the text; false: keep the focus in the edit

 protected:
  void OnKillFocus(CWnd* next) override;
  static bool isLeavingFor(int id);  // whether the focus has moved to this control
  bool isGoingElsewhere() const;     // false if the user clicked Cancel or switched to another program
};

// Distances -----------------------------------------------------------------------------------------------------------

class CKvUiDimdoubleEdit : public CKvUiDimEdit {
 public:
  // Normalizes the value to the allowed range. With `raw`, keeps it and shows all decimals.
  virtual void setValue(double value, bool raw = false);
  double getValue() const { return value_; }     // last value set, typed or stepped
  virtual bool parseValue(double& value) const;  // parses the current text; false if it is invalid
  virtual bool showValue(double value);          // displays a value without applying it; false if it isn't allowed
  void stepValue(double step);                   // changes the applied value by a step
  bool validateText() const override;
  bool commitText() override;
  BOOL PreTranslateMessage(MSG* message) override;

 protected:
  virtual bool isValueAllowed(double value) const = 0;
  virtual double normalizeValue(double value) const = 0;
  virtual double addStep(double value, double step) const = 0;
  virtual void valueAccepted(double) {}
  // Whether Enter notifies the parent as if the edit had lost the focus.
  virtual bool reportsEnter() const { return false; }
  void store(double value);
  bool isModified() const { return GetModify(); }

  double value_ = 0;
};

// Accepts values >= 0.
class CKvUiDimAbsdblEdit : public CKvUiDimdoubleEdit {
 protected:
  bool isValueAllowed(double value) const override { return value >= 0; }
  double normalizeValue(double value) const override { return value >= 0 ? value : 0; }
  double addStep(double value, double step) const override { return value + step < 1e-8 ? 0 : value + step; }
};

// The user can enter any number; values set by the program are limited to >= 0.
class CKvUiDIMTMdblEdit : public CKvUiDimAbsdblEdit {
 public:
  virtual void setRawValue(double value) {  // without the limit
    store(value);
    showValue(value);
  }

 protected:
  bool isValueAllowed(double) const override { return true; }
};

// Accepts values > 0.
class CKvUiDimPlusdblEdit : public CKvUiDimdoubleEdit {
 protected:
  bool isValueAllowed(double value) const override { return value > 0; }
  double normalizeValue(double value) const override { return value > 0 ? value : 1; }
  double addStep(double value, double step) const override {
    return value + step > 1e-8 ? value + step : value < 0 ? -value : value;
  }
};

class CKvDimGapEdit : public CKvUiDimPlusdblEdit {
 protected:
  bool isValueAllowed(double value) const override { return value >= 0; }
  double normalizeValue(double value) const override { return value; }
};

// A scale factor; always decimal, whatever the drawing's units.
class CKvUiDimCoefdblEdit : public CKvUiDimdoubleEdit {
 public:
  explicit CKvUiDimCoefdblEdit(bool allowZero) : allowZero_(allowZero) {}
  bool showValue(double value) override;
  bool commitText() override;

 protected:
  bool isValueAllowed(double value) const override { return allowZero_ ? value >= 0 : value > 0; }
  double normalizeValue(double value) const override { return value < 0 ? -value : value; }
  double addStep(double value, double step) const override;
  bool reportsEnter() const override { return true; }

 private:
  const bool allowZero_;
};

// An angle in radians, between 5 and 90 degrees.
class CKvUiDimAngleEdit : public CKvUiDimdoubleEdit {
 public:
  void setValue(double value, bool raw = false) override;
  bool parseValue(double& value) const override;
  bool showValue(double value) override;

 protected:
  bool isValueAllowed(double value) const override;
  double normalizeValue(double value) const override;
  double addStep(double value, double step) const override { return value + step < 1e-8 ? 0 : value + step; }
};

// Integers ------------------------------------------------------------------------------------------------------------

class CKvUiIntegerEdit : public CKvUiDimEdit {
 public:
  void setValue(int value);
  int getValue() const { return value_; }
  bool parseIntText(int& value) const;
  bool setIntValue(int value);  // displays a value without applying it; false if it isn't allowed
  void stepIntValue(int step);
  bool validateText() const override;
  bool commitText() override;

 protected:
  virtual bool isValueAllowed(int value) const = 0;
  virtual int normalizeValue(int value) const = 0;
  virtual int addStep(int value, int step) const = 0;

 private:
  int value_ = 0;
};

// Accepts integers within a range.
class IntegerRangeEdit final : public CKvUiIntegerEdit {
 public:
  IntegerRangeEdit(int least, int most) : least_(least), most_(most) {}

 private:
  bool isValueAllowed(int value) const override { return value >= least_ && value <= most_; }
  int normalizeValue(int value) const override { return std::clamp(value, least_, most_); }
  int addStep(int value, int step) const override { return normalizeValue(value + step); }
  const int least_, most_;
};

// Texts that must not contain a certain substring ---------------------------------------------------------------------

class CKvUiDimprefixEdit : public CKvUiDimEdit {
 public:
  explicit CKvUiDimprefixEdit(std::wstring_view forbidden) : forbidden_(forbidden) {}
  bool validateText() const override { return GetWindowText().find(forbidden_) == OdString::npos; }
  bool commitText() override { return validateText(); }

 private:
  const OdString forbidden_;
};
struct CKvUiDimpostfixEdit : CKvUiDimprefixEdit {
  using CKvUiDimprefixEdit::CKvUiDimprefixEdit;
};

// Spin buttons --------------------------------------------------------------------------------------------------------

// Sent to the parent after each step. wParam: id of the spin control; lParam: 1 up, 0 down.
constexpr UINT WM_DIMSPIN = 2029;

class CKvUiDimdoubleSpin : public CSpinButtonCtrl {
 public:
  CKvUiDimdoubleSpin();
  void setBuddyEdit(CKvUiDimdoubleEdit* edit);
  virtual void updateIncrement();  // call after the drawing's units have changed

 protected:
  double step_ = 0;

 private:
  void stepped(Notification& notification);
  CKvUiDimdoubleEdit* edit_ = nullptr;
};

// For scale factors: decimal steps, whatever the drawing's units.
class CKvUiDimScaledoubleSpin : public CKvUiDimdoubleSpin {
 public:
  CKvUiDimScaledoubleSpin() { CKvUiDimScaledoubleSpin::updateIncrement(); }
  void updateIncrement() override;
};

class CKvUiIntegerSpin : public CSpinButtonCtrl {
 public:
  CKvUiIntegerSpin();
  void setBuddyEdit(CKvUiIntegerEdit* edit);
  int step = 1;

 private:
  void stepped(Notification& notification);
  CKvUiIntegerEdit* edit_ = nullptr;
};
