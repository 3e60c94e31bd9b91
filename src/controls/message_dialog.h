// Message box used by commands: a headline, paragraphs, custom button captions and an optional check box.
//
//   CKvMessageDlg message;
//   message.setTitle(title);
//   message.addParagraph(question);
//   message.addParagraph(explanation);
//   if (message.DoModal() != IDOK) return;
#pragma once
#include "windows/choice_box.h"

class CKvMessageDlg : public QuestionBox {
 public:
  explicit CKvMessageDlg(CWnd* parent = nullptr);

  void addParagraph(const CString& text) { paragraphs_.push_back(text); }  // the first paragraph is the headline
  void setTitle(const CString& text) { title_ = text; }
  void setOkCaption(const CString& text) { okCaption_ = text; }
  void setCancelCaption(const CString& text) { cancelCaption_ = text; }
  void setCheckBoxCaption(const CString& text) { checkBoxCaption_ = text; }
  void setShowOkButton(bool on) { showOkButton_ = on; }
  void setShowCheckBox(bool on) { showCheckBox_ = on; }
  void setAllowClose(bool on) { allowClose_ = on; }  // false: only the buttons close it

  bool getCheckState() const { return isChecked_; }  // also valid after DoModal

  int DoModal() override;
  OdString announcement() const override;
  BOOL PreTranslateMessage(MSG* message) override;
  BOOL OnInitDialog() override;

 private:
  void chosen(int id) override { EndDialog(id); }

  std::vector<OdString> paragraphs_;
  OdString okCaption_, cancelCaption_, checkBoxCaption_;
  bool showOkButton_ = true, showCheckBox_ = false, allowClose_ = true;
};
