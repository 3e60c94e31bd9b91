// Dynamic input (F12): what is asked for, and what is being typed, beside the crosshairs.
//
// The line that is typed stays one text, as without it: "10,20", "5<30". Its two parts show as fields, Tab leads from
// one to the other, and the mouse keeps to what the other one says. DSETTINGS tells what is shown, and in which form.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"
#include "grip_fields.h"

class CEdit;
struct Pixels;

class DynamicInput {
 public:
  explicit DynamicInput(const CEdit& line) : line_(line) {}
  static bool isOn();

  void draw(Pixels& screen, CPoint mouse, const OdString& question) const;
  bool goToOtherField();  // false: there are none
  bool changed();         // what is typed; true: the mouse leads elsewhere now

  struct Answer {
    OdString shown, meant;
  };
  Answer answer() const;  // fields that were left empty take what the mouse points at
  void forgetFields() { gripField_ = 0, gripAnswers_.reset(); }  // the question is answered or given up
  bool takeClick();  // true: it ends the number that was typed, and fills the field beside it
  // DYNOPTION: an option of the question that is typed so far needs no Enter.
  bool isOption() const;

 private:
  const CEdit& line_;
  bool isByTab_ = false;  // it was used since the line was empty
  size_t gripField_ = 0;  // that takes what is typed while a grip is dragged
  std::optional<GripAnswers> gripAnswers_;  // of the fields that Tab has left
};
