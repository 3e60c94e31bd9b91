// The dialog to choose files or folders.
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
  OdString folder{};  // shown when the user chooses this type, and not remembered
};
using CNavFilterArray = std::vector<CNavFilter>;

class CKvUiNavDialog : public CKvUiDialog {
 public:
  explicit CKvUiNavDialog(CNavFilterArray filters = {}, CWnd* parent = nullptr);
  ~CKvUiNavDialog() override;

  CNavFilterArray filters;
  void SetDialogCaption(std::wstring_view caption) { caption_ = caption; }
  void SetCreatingFile(bool on) { creating_ = on; }  // save dialog: the file needn't exist
  bool GetCreatingFile() const { return creating_; }
  void SetConfirmReplace(bool on) { confirms_ = on; }  // ask before overwriting a file
  void SetInitialFileName(std::wstring_view name) { name_ = name; }
  void SetForceInitialFolder(std::wstring_view folder) { folder_ = folder; }
  // Used if no folder is remembered.
  void SetDefaultInitialFolder(std::wstring_view folder) { defaultFolder_ = folder; }
  void SetDefaultFileExtension(std::wstring_view extension) { extension_ = extension; }
  void SetAcceptAnyFileExtension(bool on) { anyExtension_ = on; }
  void SetForceFilterIndex(int index) { filter_ = index; }
  // Overrides the sort order that the user chose in other file dialogs.
  void SetNewestFirst(bool on) { newestFirst_ = on; }
  void SetSeveralFiles(bool on) { several_ = on; }  // multiple selection; names are separated by ";"
  // Shows a thumbnail of the selected file, rendered by `preview`.
  void SetPreview(std::function<HBITMAP(const OdString& path, int width, int height)> preview) { preview_ = preview; }
  void SetFolder(bool on) { folderOnly_ = on; }  // choose a folder instead of files

  int DoModal() override;
  // Full paths of the chosen files; none if cancelled.
  int GetCount() const { return int(chosen_.size()); }
  const OdString& GetData(int index) const { return chosen_[size_t(index)]; }
  const std::vector<OdString>& GetDataArray() const { return chosen_; }
  int GetFilterIndex() const { return filter_; }

 protected:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void OnSize(UINT type, int width, int height) override;  // gives additional width to the name column
  // Called when the user confirms the files in GetDataArray; true keeps the dialog open. The base implementation shows
  // a message and refuses files that can't be opened or written.
  virtual bool OnFileNameOK();

 private:
  struct Entry;
  void showFolder(const OdString& folder);
  void showEntries();
  const Entry* selectedEntry() const;
  std::vector<OdString> selectedNames() const;  // selected files, or folders in a folder dialog
  void offerFolders();
  bool takeTypedFolder();
  void typeChanged();
  void followExtension(const OdString& typed);
  void entryChosen();
  void showPreview();
  OdString completed(const OdString& typed) const;
  bool accepts(const OdString& path);

  OdString caption_, name_, folder_, defaultFolder_, extension_;
  OdString folderBefore_;  // while the folder of a file type is shown
  bool creating_ = false, confirms_ = false, anyExtension_ = false, several_ = false, folderOnly_ = false;
  int filter_ = 0;
  std::vector<Entry> entries_;  // contents of the current folder
  int sortedBy_ = 0;
  bool newestFirst_ = false;
  bool descends_ = false;
  std::vector<OdString> chosen_;
  std::function<HBITMAP(const OdString& path, int width, int height)> preview_;
};

enum FileDialogFlags : int { kNewFile = 1, kFolderOnly = 0x800, kSeveralFiles = 0x1000 };  // other bits are ignored
// Returns RTNORM and one string per file, or RTERROR if cancelled. `extensions` is a list such as "dwg;dxf".
HostStatus kvedGetFileNavDialog(std::wstring_view title, std::wstring_view defaultName, std::wstring_view extensions,
                                std::wstring_view dialogName, int flags, OdResBufList& files);
HostStatus kvedGetFileD(std::wstring_view title, std::wstring_view defaultName, std::wstring_view extensions, int flags,
                        OdResBuf& file);
