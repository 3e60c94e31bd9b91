// Dynamic input (F12): shows the prompt and the typed text beside the crosshairs.
//
// The typed text remains a single string such as "10,20" or "5<30", as without dynamic input. Its two parts are shown
// as fields. Tab switches between them, and the cursor is constrained to the value of the other field. DSETTINGS
// determines what is shown and in which format.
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
  bool goToOtherField();            // false if there are none
  bool joinsFields(int key) const;  // whether Backspace or Delete would join the two fields
  bool changed();                   // to be called when the typed text has changed; true if that moves the cursor

  struct Answer {
    OdString shown, meant;
  };
  Answer answer() const;  // empty fields get their value from the cursor position
  void forgetFields() {   // call it when the prompt was answered or cancelled
    gripField_ = 0;
    gripAnswers_.reset();
  }
  bool takeClick();  // for a click after a typed number: fills the other field; true if that completes the answer
  // With DYNOPTION, an option of the prompt that is typed completely needs no Enter.
  bool isOption() const;

 private:
  const CEdit& line_;
  bool isByTab_ = false;                    // Tab was used since the line was empty
  size_t gripField_ = 0;                    // active field while a grip is dragged
  std::optional<GripAnswers> gripAnswers_;  // values of the fields that Tab has left
};
