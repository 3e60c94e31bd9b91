// The External References palette: the references of the current drawing, and details of the selected one below.
#pragma once
#include <set>

#include "editor/selection.h"
#include "services/palette_set.h"
#include "windows/controls.h"
#include "windows/splitter.h"
#include "xref/details_pane.h"
#include "xref/file_list_pane.h"

struct AttachCommand {  // entries in the menus of the palette
  int command;
  ReferenceKind kind;
  const wchar_t* caption;
};
constexpr AttachCommand attachCommands[] = {{32804, kDrawing, L"Attach DW&G..."},
                                            {32805, kRasterImage, L"Attach &image..."},
                                            {32806, kDwf, L"Attach D&WF..."},
                                            {32807, kDgn, L"Attach DG&N..."},
                                            {32852, kPdf, L"Attach &PDF..."}};

constexpr int kTextDoubleClicked = 1;  // notification from the titles of the panes

class CKvXRefControlPanel final : public CKvRxPaletteSet {
 public:
  CKvXRefControlPanel();
  ~CKvXRefControlPanel() override;
  static CKvXRefControlPanel* instancePtr();

  void refresh();  // updates the tree and keeps the selection
  void selectReference(OdDbObjectId id);

  // ---- Used by the panes
  XrefTreeNode* root() const { return root_.get(); }
  const std::vector<XrefTreeNode*>& selected() const { return selected_; }
  void selectionChanged(std::vector<XrefTreeNode*> selected);
  enum Note { kNoNote, kNestedNote, kRenameNote };
  void showNote(Note note);
  void showDetails(bool on) {
    freezeList(false);
    splitter_.ShowRow(1, on);
  }
  bool areDetailsShown() const { return splitter_.IsRowShown(1); }
  void fold(int row);  // folds a pane to its title, or unfolds it
  void showAsList(bool on) { list_.setViewMode(on); }
  void openMenu(CPoint onScreen);
  // Runs `work` as one undo step and refreshes the palette afterwards.
  void change(const std::function<void()>& work);
  bool rename(const XrefTreeNode& reference, const OdString& name);  // false if it was refused with a message
  void reloadAll();
  void attach(ReferenceKind kind);
  void hide() { ShowPane(false, true, false); }

 private:
  class SaveReactor;
  int OnCreate() override;
  void OnSize(UINT type, int width, int height) override;
  BOOL OnEraseBkgnd(CDC& dc) override;
  void OnRButtonDown(UINT flags, CPoint point) override;
  void OnTimer(uintptr_t id) override;
  CSize GetMinimumSize() const override { return {200, 350}; }
  void SetSysState(bool shown) override;

  void sysVarChanged(const OdString& name, bool done) override;
  void pickfirstModified() override { pickChanged_ = true; }
  void objectModified(const OdDbDatabase*, const OdDbObject* object) override { noteChange(object); }
  void objectErased(const OdDbDatabase*, const OdDbObject* object, bool) override { noteChange(object); }
  void objectAppended(const OdDbDatabase*, const OdDbObject* object) override { noteChange(object); }
  void objectUnAppended(const OdDbDatabase*, const OdDbObject* object) override { noteChange(object); }
  void objectReAppended(const OdDbDatabase*, const OdDbObject* object) override { noteChange(object); }
  void documentActivated(KvApDocument* document) override;
  void documentToBeDeactivated(KvApDocument* document) override;
  void documentDestroyed(const OdString&) override { isStale_ = true; }
  void processPendingUpdates() override;

  void noteChange(const OdDbObject* object);
  void selectPicked();
  void layOut();
  void freezeList(bool on);
  void placePanes();
  void edgeDragged();
  void openAttachMenu();
  void openRefreshMenu();
  void showModes();
  void refreshOrReload();
  void checkFiles();

  CButton attach_, attachMenu_, refresh_, refreshMenu_, help_;
  CStatic note_;
  CSplitterWnd splitter_;
  std::pair<int, int> heights_;  // heights of both panes before one was folded
  bool isListFrozen_ = false;    // the list keeps its height while a note is shown
  bool isFolded_[2] = {};
  CXrefPanelDlg list_{*this};
  CXrefInfoPanelDlg details_{*this};
  ReferenceKind attachMode_ = kDrawing;
  bool reloadsAll_ = false, isStale_ = true, isChanging_ = false, pickChanged_ = false;

  std::unique_ptr<XrefTreeNode> root_;
  std::vector<XrefTreeNode*> selected_;
  OdDbObjectId picked_;  // the reference that was selected because its object is selected in the drawing
  std::unique_ptr<Highlighted> highlighted_;
  std::map<const KvApDocument*, OdDbObjectIdArray> selections_;  // selections of the other open drawings
  std::unique_ptr<SaveReactor> saveReactor_;
};
