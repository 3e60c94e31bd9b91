// Choosing files and folders.
//
//   CKvUiNavDialog dialog(CNavFilterArray{{L"Drawing exchange files", L"*.dxf"}});
//   dialog.SetCreatingFile(true);
//   if (dialog.DoModal() == IDOK) write(dialog.GetData(0));
#pragma once
#include "core/resbuf.h"
#include "core/result.h"
#include "windows/host_dialog.h"

struct CNavFilter {
  OdString description;
  OdString patterns;  // "*.dwg;*.dxf"
};
using CNavFilterArray = std::vector<CNavFilter>;

class CKvUiNavDialog : public CKvUiDialog {
 public:
  explicit CKvUiNavDialog(CNavFilterArray filters = {}, CWnd* parent = nullptr);
  ~CKvUiNavDialog() override;

  CNavFilterArray filters;
  void SetDialogCaption(std::wstring_view caption) { caption_ = caption; }
  void SetCreatingFile(bool on) { creating_ = on; }  // a new name is welcome
  bool GetCreatingFile() const { return creating_; }
  void SetConfirmReplace(bool on) { confirms_ = on; }  // asks before an existing file is chosen to be written
  void SetInitialFileName(std::wstring_view name) { name_ = name; }
  void SetForceInitialFolder(std::wstring_view folder) { folder_ = folder; }
  void SetDefaultInitialFolder(std::wstring_view folder) { defaultFolder_ = folder; }  // unless one is remembered
  void SetDefaultFileExtension(std::wstring_view extension) { extension_ = extension; }
  void SetAcceptAnyFileExtension(bool on) { anyExtension_ = on; }
  void SetForceFilterIndex(int index) { filter_ = index; }
  void SetNewestFirst(bool on) { newestFirst_ = on; }  // whatever order the user has chosen for others
  void SetSeveralFiles(bool on) { several_ = on; }     // separated by ";"
  // Shows what the selected file looks like, in this size.
  void SetPreview(std::function<HBITMAP(const OdString& path, int width, int height)> preview) { preview_ = preview; }
  void SetFolder(bool on) { folderOnly_ = on; }  // asks for a folder

  int DoModal() override;
  // Full paths; empty when the user gave up.
  int GetCount() const { return int(chosen_.size()); }
  const OdString& GetData(int index) const { return chosen_[size_t(index)]; }
  const std::vector<OdString>& GetDataArray() const { return chosen_; }
  int GetFilterIndex() const { return filter_; }

 protected:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void OnSize(UINT type, int width, int height) override;  // the names get the room
  // Asked about the files in GetDataArray when the user confirms; true keeps the dialog open. The base refuses, with a
  // message, what can't be opened or written.
  virtual bool OnFileNameOK();

 private:
  struct Entry;
  void showFolder(const OdString& folder);
  void showEntries();
  const Entry* selectedEntry() const;
  std::vector<OdString> selectedNames() const;  // of files; of folders where these are chosen
  void offerFolders();
  bool takeTypedFolder();
  void typeChanged();
  void followExtension(const OdString& typed);
  void entryChosen();
  void showPreview();
  OdString completed(const OdString& typed) const;
  bool accepts(const OdString& path);

  OdString caption_, name_, folder_, defaultFolder_, extension_;
  bool creating_ = false, confirms_ = false, anyExtension_ = false, several_ = false, folderOnly_ = false;
  int filter_ = 0;
  std::vector<Entry> entries_;  // of the folder that is shown
  int sortedBy_ = 0;
  bool newestFirst_ = false;
  bool descends_ = false;
  std::vector<OdString> chosen_;
  std::function<HBITMAP(const OdString& path, int width, int height)> preview_;
};

enum FileDialogFlags : int { kNewFile = 1, kFolderOnly = 0x800, kSeveralFiles = 0x1000 };  // other bits mean nothing
// RTNORM and one text for each file, or RTERROR when the user gave up. Extensions: "dwg;dxf".
HostStatus kvedGetFileNavDialog(std::wstring_view title, std::wstring_view defaultName, std::wstring_view extensions,
                                std::wstring_view dialogName, int flags, OdResBufList& files);
HostStatus kvedGetFileD(std::wstring_view title, std::wstring_view defaultName, std::wstring_view extensions, int flags,
                        OdResBuf& file);
