// What both pages of the Array dialog are: fields that are checked when the user leaves them, and buttons that take
// values from the drawing.
#pragma once
#include "core/result.h"
#include "windows/host_dialog.h"

struct Text;

class ArrayPage : public CKvUiDialog {
 public:
  ArrayPage(int templateNumber, std::vector<int> fields);

  // Runs a pick while the whole dialog is away.
  std::function<HostStatus(const std::function<HostStatus()>&)> editorCommand;
  std::function<void()> previewCallback;

  virtual bool validateBeforeClick() = 0;  // also takes the values; false after a message
  virtual void saveSettings() const = 0;   // for the next run
  bool isInFocusedField(const MSG& click) const;

  BOOL PreTranslateMessage(MSG* message) override;

 protected:
  virtual bool validateField(int id) = 0;
  virtual bool applyField(int id) = 0;
  virtual void valuesChanged() { updatePreview(); }

  int focusedField() const;  // 0: none of them has the focus
  bool leaveField(int id) { return !id || (validateField(id) && applyField(id)); }
  void updatePreview() const;
  HostStatus pick(const std::function<HostStatus()>& step) const {
    return editorCommand ? editorCommand(step) : RTERROR;
  }
  bool refuse(int id, const Text& why) const;  // false, and the field keeps the focus

  OdString fieldText(int id) const { return GetDlgItemText(id).trim(); }
  bool readDistance(int id, double& value) const;
  void showDistance(int id, double value) const;
  // As typed, within one turn: in the ANGDIR sense, without ANGBASE.
  bool readAngle(int id, double& radians) const;
  void showAngle(int id, double radians) const;

 private:
  const std::vector<int> fields_;
};
