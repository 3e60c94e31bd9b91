// Message boxes whose answers are whole sentences to click on (task dialogs), and QuestionBox, the base class of all
// message boxes.
#pragma once
#include <optional>

#include "windows/host_dialog.h"

// Returns the title of messages that have neither a title of their own nor a parent dialog. If it returns an empty
// string, the product name is used.
extern OdString (*defaultMessageTitle)();
// Makes an untrusted name or path safe to show in a message: one line, without line breaks or bidirectional controls,
// so that no part of it looks like a sentence of the program.
OdString inOneLine(const OdString& name);

// Base class of message boxes: icon, instruction, explanation, answers and buttons. It protects against accidental
// answers: a click counts only after the mouse has moved, or on the second press; the letters of buttons count only
// after a pause; Enter does nothing until a button has the focus, except as the first key where it saves changes or
// takes the first choice, which is the recommended one; the first Tab or arrow key focuses the last button, which
// changes nothing.
// Up and Down do the same in boxes without choices, since the user may have meant the command history.
class QuestionBox : public CKvUiDialog {
 public:
  explicit QuestionBox(CWnd* parent = nullptr);
  int DoModal() override;
  OdString announcement() const override;
  BOOL PreTranslateMessage(MSG*) override;

 protected:
  struct Choice {
    int id;
    OdString text, note;
  };
  BOOL OnInitDialog() override;
  virtual void chosen(int id) = 0;
  virtual void checked(bool) {}

  OdString title_, instruction_, explanation_, checkText_;  // title_ is empty: title of the parent dialog
  std::vector<Choice> choices_, buttons_;
  int width_ = 400;  // with choices; otherwise the text determines it
  int icon_ = -1;    // a SystemIcon; -1: chosen automatically
  int checkId_ = 1000;
  int enterId_ = 0;  // the answer to Enter; 0: none, as after other keys, which may belong to a command
  bool isChecked_ = false;

 private:
  bool isQuestion() const { return choices_.size() + buttons_.size() > 1; }

  const CWnd* above_;
  DWORD lastKey_ = 0;            // tick count of the last key, or when the question opened
  std::optional<CPoint> mouse_;  // position when the question opened; reset once the mouse moves or is pressed again
};

class CKvSelectMessageboxDlg : public QuestionBox {
 public:
  using QuestionBox::QuestionBox;
  void SetWindowWidth(int width) { width_ = width; }
  void SetIconResId(int icon) { icon_ = icon ? 2 : -1; }
  void SetTitleText(std::wstring_view text) { title_ = text; }
  void SetWarnningText(std::wstring_view text) { instruction_ = text; }
  void SetWarnningDescription(std::wstring_view text) { explanation_ = text; }
  void AddSelectedItem(std::wstring_view text, std::wstring_view note = {});
  void SetCheckButtonText(std::wstring_view text) { checkText_ = text; }
  // Called at each click on the check box.
  void SetOnCheckChange(std::function<void()> changed) { changed_ = std::move(changed); }
  bool IsCheck() const { return isChecked_; }
  void EnableSelectedItem(int index, bool on);                              // only while the box is open
  void SetOkButtonText(std::wstring_view text) { okText_ = text; }          // for boxes without choices
  void SetCancelButtonText(std::wstring_view text) { cancelText_ = text; }  // empty: no Cancel button

  int DoModal() override;  // IDOK if a choice or OK was clicked
  int SelectResult() const { return result_; }

 private:
  void chosen(int id) override;
  void checked(bool) override;
  OdString okText_, cancelText_ = L"Cancel";
  std::function<void()> changed_;
  int result_ = -1;
};

class CKvUiTaskDialog : public QuestionBox {
 public:
  enum Buttons { kOkButton = 1, kYesButton = 2, kNoButton = 4, kCancelButton = 8 };

  CKvUiTaskDialog(std::wstring_view title, std::wstring_view instruction, std::wstring_view content, int buttons = 0);
  void AddCommandLink(int id, std::wstring_view text, std::wstring_view note = {}) {
    choices_.push_back({id, OdString(text), OdString(note)});
  }
  void SetWidth(int width) { width_ = width; }

 private:
  void chosen(int id) override { EndDialog(id); }
};
