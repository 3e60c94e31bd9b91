// File dialog for opening existing files, with the same error message as the commands if a file isn't found.
#pragma once
#include "windows/file_dialog.h"

CNavFilter drawingFiles();  // filter "Drawing" with all readable drawing formats
constexpr const wchar_t* picturePatterns =
    L"*.fli;*.flc;*.cal;*.mil;*.rst;*.cg4;*.bil;*.bsq;*.jpg;*.jpeg;*.pct;*.pict;*.rlc;*.tga;*.bmp;*.dib;*.rle;*.pcx;"
    L"*.png;*.ig4;*.gif;*.tif;*.tiff";
CNavFilterArray pictureFilters();  // the first filter contains all formats

class CKvUiCmdNavDialog : public CKvUiNavDialog {
 public:
  explicit CKvUiCmdNavDialog(CNavFilterArray filters = {}, CWnd* parent = nullptr)
      : CKvUiNavDialog(std::move(filters), parent) {}

  bool trimExtension = true;  // omit the extension in the error message
  // Adds a description for a file name, printed at the command line when the user chooses that file. If a name is added
  // twice, the first description is used.
  void addEntry(const CString& name, const CString& description);

 protected:
  bool OnFileNameOK() override;

 private:
  void reportMissing(const CString& name) const;
  std::map<CString, CString> entries_;
};
