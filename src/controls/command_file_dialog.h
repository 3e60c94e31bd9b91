// Choosing a file that exists. A name that nothing is found under is refused in the words of the commands.
#pragma once
#include "windows/file_dialog.h"

CNavFilter drawingFiles();  // "Drawing": what may be read as one

class CKvUiCmdNavDialog : public CKvUiNavDialog {
 public:
  explicit CKvUiCmdNavDialog(CNavFilterArray filters = {}, CWnd* parent = nullptr)
      : CKvUiNavDialog(std::move(filters), parent) {}

  bool trimExtension = true;  // in that refusal
  // A name with a remark, which the command line shows when the user chooses it. Names keep their case; the first
  // counts.
  void addEntry(const CString& name, const CString& description);

 protected:
  bool OnFileNameOK() override;

 private:
  void tellMissing(const CString& name) const;
  std::map<CString, CString> entries_;
};
