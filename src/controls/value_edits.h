// Edits that hold a value and keep it by a rule of their own, and the arrows that step them. What was typed is taken
// when the user leaves the edit; a wrong value keeps him there, Esc brings back the last good one.
//
//   CKvUiDimPlusdblEdit size_;          // greater than 0, in the drawing's units
//   CKvUiDimdoubleSpin sizeArrows_;     // steps as fine as the drawing's precision
//   …  sizeArrows_.setBuddyEdit(&size_), size_.setValue(2.5);      // in OnInitDialog
//   on(EN_CHANGE, kSize, [this] { if (double v; size_.parseValue(v)) style_.size = v; });
#pragma once
#include "core/color.h"
#include "windows/host_controls.h"

class CKvUiDimEdit : public CKvUiStringEdit {
 public:
  virtual bool validateText() const { return true; }  // what stands there is a good value
  virtual bool commitText() { return true; }          // takes it; false: the user stays in the edit

 protected:
  void OnKillFocus(CWnd* next) override;
  static bool isLeavingFor(int id);  // the control that has the focus now
  bool isGoingElsewhere() const;     // neither to Cancel nor out of the program
};

// Distances ---------------------------------------------------------------------------------------------------------

class CKvUiDimdoubleEdit : public CKvUiDimEdit {
 public:
  // As it is set the value is put right by the rule; raw leaves it and shows all of its decimals.
  virtual void setValue(double value, bool raw = false);
  double getValue() const { return value_; }     // last set, taken or stepped
  virtual bool parseValue(double& value) const;  // what stands there; false when it is none or the rule refuses it
  virtual bool showValue(double value);          // without taking it; false when the rule refuses it
  void stepValue(double step);                   // from the taken value
  bool validateText() const override;
  bool commitText() override;
  BOOL PreTranslateMessage(MSG* message) override;

 protected:
  virtual bool isValueAllowed(double value) const = 0;
  virtual double normalizeValue(double value) const = 0;
  virtual double addStep(double value, double step) const = 0;
  virtual void valueAccepted(double) {}
  virtual bool reportsEnter() const { return false; }  // to the parent, as if the edit had been left
  void store(double value);
  bool isModified() const { return GetModify(); }

  double value_ = 0;
};

// 0 or more.
class CKvUiDimAbsdblEdit : public CKvUiDimdoubleEdit {
 protected:
  bool isValueAllowed(double value) const override { return value >= 0; }
  double normalizeValue(double value) const override { return value >= 0 ? value : 0; }
  double addStep(double value, double step) const override { return value + step < 1e-8 ? 0 : value + step; }
};

// Any number may be typed; what the program sets is 0 or more.
class CKvUiDIMTMdblEdit : public CKvUiDimAbsdblEdit {
 public:
 protected:
  bool isValueAllowed(double) const override { return true; }
};

// More than 0.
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

// A factor: decimal in all units.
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

// Radians between 5 and 90 degrees.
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

// Whole numbers -----------------------------------------------------------------------------------------------------

class CKvUiIntegerEdit : public CKvUiDimEdit {
 public:
  void setValue(int value);
  int getValue() const { return value_; }
  bool parseIntText(int& value) const;
  bool setIntValue(int value);  // shows it without taking it; false when the rule refuses it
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

// Between two limits.
class IntegerRangeEdit final : public CKvUiIntegerEdit {
 public:
  IntegerRangeEdit(int least, int most) : least_(least), most_(most) {}

 private:
  bool isValueAllowed(int value) const override { return value >= least_ && value <= most_; }
  int normalizeValue(int value) const override { return std::clamp(value, least_, most_); }
  int addStep(int value, int step) const override { return normalizeValue(value + step); }
  const int least_, most_;
};

// Texts that may not contain a certain piece ------------------------------------------------------------------------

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

// Arrows ------------------------------------------------------------------------------------------------------------

// Sent to the parent after each step: wParam the number of the arrows, lParam 1 up, 0 down.
constexpr UINT WM_DIMSPIN = 2029;

class CKvUiDimdoubleSpin : public CSpinButtonCtrl {
 public:
  CKvUiDimdoubleSpin();
  void setBuddyEdit(CKvUiDimdoubleEdit* edit);
  virtual void updateIncrement();  // after the units have changed

 protected:
  double step_ = 0;

 private:
  void stepped(Notification& notification);
  CKvUiDimdoubleEdit* edit_ = nullptr;
};

// For factors: decimal steps in all units.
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
