// Questions whose answers are whole sentences to click on, and the look that all messages share.
#pragma once
#include <optional>

#include "windows/host_dialog.h"

// Titles messages that have neither a title nor a dialog below; empty: the name of the product does.
extern OdString (*subjectOfWork)();
// A name or path that others have written takes one line of a message, whatever it holds: nothing in it reads as if the
// program said it.
OdString inOneLine(const OdString& name);

// What every message shows: an icon, an instruction, an explanation, answers, and buttons. Nobody answers a question by
// what was meant for something else: the mouse has to move first, or be pressed once more. Letters answer only with
// Alt, none of the answers is chosen for Enter when it opens, and the first Tab or arrow leads to the last button,
// which changes nothing. So do all that bring back typed lines.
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

  OdString title_, instruction_, explanation_, checkText_;  // without a title it has that of the dialog below it
  std::vector<Choice> choices_, buttons_;
  int width_ = 400;  // with choices; otherwise it is as wide as its text
  int icon_ = -1;    // a SystemIcon; otherwise what fits
  int checkId_ = 1000;
  bool isChecked_ = false;

 private:
  bool isQuestion() const { return choices_.size() + buttons_.size() > 1; }

  const CWnd* above_;
  std::optional<CPoint> mouse_;  // where it was when a question opened, until it moves or is pressed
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
  void SetOnCheckChange(std::function<void()> changed) { changed_ = std::move(changed); }  // at each click
  bool IsCheck() const { return isChecked_; }
  void EnableSelectedItem(int index, bool on);                              // while it is open
  void SetOkButtonText(std::wstring_view text) { okText_ = text; }          // for a box without choices
  void SetCancelButtonText(std::wstring_view text) { cancelText_ = text; }  // empty: no such button

  int DoModal() override;  // IDOK when a choice or OK was clicked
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
