#include "services/hyperlinks.h"

#include "annotation/hyperlink.h"
#include "core/displayed_path.h"
#include "core/real_path.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/followed_files.h"
#include "database/symbol_tables.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/pick_object.h"
#include "editor/refusal.h"
#include "editor/selection.h"
#include "services/desktop.h"
#include "windows/clipboard.h"
#include "windows/file_dialog.h"
#include "windows/message_box.h"

namespace {

class HyperlinkDialog final : public CKvUiDialog {
 public:
  HyperlinkDialog(const HyperlinkData& link, bool hasLink, CWnd* parent)
      : CKvUiDialog(70011, parent), link(link), hasLink_(hasLink) {
    field(kText, this->link.text);
    field(kAddress, this->link.address);
    field(kPlace, this->link.subLocation);
    on(BN_CLICKED, kFile, [this] {
      CKvUiNavDialog files({}, this);
      if (files.DoModal() == IDOK) SetDlgItemText(kAddress, displayedPath(files.GetData(0)));
    });
    on(BN_CLICKED, kRemove, [this] {
      this->link = {};
      EndDialog(IDOK);
    });
  }
  HyperlinkData link;

 private:
  enum Control { kText = 10, kAddress = 11, kFile = 12, kPlace = 13, kRemove = 14 };

  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    ShowItems({kRemove}, hasLink_);
    GotoDlgCtrl(GetDlgItem(kAddress));
    return FALSE;
  }
  void OnOK() override {
    if (!UpdateData()) return;
    if (link.address.empty() && link.subLocation.empty()) {
      KvUiMessageBox(nullptr, L"A hyperlink needs a file, a web page or a place.", MB_ICONEXCLAMATION);
      return GotoDlgCtrl(GetDlgItem(kAddress));
    }
    if (link.text.empty()) link.text = link.address;
    EndDialog(IDOK);
  }
  const bool hasLink_;
};

OdDbHyperlinkCollection linksOf(OdDbObjectId id, bool ignoreBlock = true) {
  OdDbHyperlinkCollection links;
  const auto object = open<OdDbObject>(id);
  if (const auto* extension = object ? query<OdDbEntityHyperlinkPE>(object.get()) : nullptr)
    extension->getHyperlinkCollection(object.get(), links, false, ignoreBlock);
  return links;
}

// Returns the number of changed objects.
int setLink(const OdDbObjectIdArray& ids, const HyperlinkData& link) {
  OdDbHyperlinkCollection links;
  if (!link.address.empty() || !link.subLocation.empty()) links.append({link.address, link.text, link.subLocation, 0});
  int taken = 0;
  for (OdDbObjectId id : ids) {
    const auto object = open<OdDbObject>(id, OdDb::kForWrite);
    const auto* extension = object ? query<OdDbEntityHyperlinkPE>(object.get()) : nullptr;
    taken += extension && extension->setHyperlinkCollection(object.get(), links) == eOk;
  }
  return taken;
}

HyperlinkData dataOf(const OdDbHyperlink& link) { return {link.description, link.subLocation, link.name}; }
HyperlinkData dataOf(const OdDbObjectIdArray& ids) {
  for (OdDbObjectId id : ids)
    if (const OdDbHyperlinkCollection links = linksOf(id); !links.isEmpty()) return dataOf(links.first());
  return {};
}

bool chooseObjects(RxSelectSet& selection) {
  selection = RxSelectSet::editable();
  return selection.impliedSelect() == kSelected || selection.userSelect() == kSelected;
}

void printChangedCount(int taken, int all) {
  if (taken < all) kvutPrintf(Text{0, L"\n%d of %d objects could not be changed."}, all - taken, all);
}

bool areShown = true;

}  // namespace

void showHyperlinks(bool on) { areShown = on; }
bool areHyperlinksShown() { return areShown; }

std::optional<HyperlinkData> hyperlinkOf(OdDbObjectId id) {
  const OdDbHyperlinkCollection links = linksOf(id, false);
  if (links.isEmpty()) return {};
  return dataOf(links.first());
}

bool editHyperlinkInteractive(OdString& text, OdString& address, CWnd* parent) {
  HyperlinkDialog dialog({text, {}, address}, !address.empty(), parent);
  if (dialog.DoModal() != IDOK) return false;
  text = dialog.link.text;
  address = dialog.link.address;
  return true;
}

bool hyperlinkBlkDlg(const OdDbObjectIdArray& ids, HyperlinkData& link) {
  const HyperlinkData now = link.address.empty() ? dataOf(ids) : link;
  HyperlinkDialog dialog(now, !now.address.empty() || !now.subLocation.empty(), CWnd::GetActiveWindow());
  if (dialog.DoModal() != IDOK) return false;
  link = dialog.link;
  printChangedCount(setLink(ids, link), ids.length());
  return true;
}

void hyperlinkDlg() {
  RxSelectSet selection;
  HyperlinkData link;
  if (chooseObjects(selection)) hyperlinkBlkDlg(selection.ids(), link);
}

void hyperlink() {
  kvedInitGet(0, L"Remove Insert");
  OdString option = L"Insert";
  const HostStatus status = kvedGetKword(Text{0, L"\nEnter an option [Remove/Insert] <Insert>: "}, option);
  if (status != RTNORM && status != RTNONE) return;
  RxSelectSet selection;
  if (!chooseObjects(selection)) return;
  HyperlinkData link;
  if (status == RTNONE || option != L"Remove") {
    if (kvedGetString(true, Text{0, L"\nEnter hyperlink <current drawing>: "}, link.address) != RTNORM) return;
    if (kvedGetString(true, Text{0, L"\nEnter named location <none>: "}, link.subLocation) != RTNORM) return;
    if (kvedGetString(true, Text{0, L"\nEnter description <none>: "}, link.text) != RTNORM) return;
    if (link.address.empty() && link.subLocation.empty())
      return kvutPrintf(Text{0, L"\nA hyperlink needs an address or a place."});
    if (link.text.empty()) link.text = link.address;
  }
  const OdDbObjectIdArray ids = selection.ids();
  printChangedCount(setLink(ids, link), ids.length());
}

// Goes to a layout, the Model tab or a saved view of the current drawing.
static void goTo(const OdString& place) {
  const OdDbDatabase* drawing = curDatabase();
  const bool isView = drawing->getSymbolTable(drawing->getViewTableId())->has(place);
  if (lmutads::setVar(L"CTAB", place) == RTNORM) return clearPickfirst();  // the selected objects aren't visible there
  if (isView && kvedCommand(L"_.-VIEW", L"_Restore", place) == RTNORM) return;
  refuse(Text{0, L"\nThe drawing has no sheet or view \"%s\"."}, place);
}

// The hyperlink base of the drawing may be a web page.
static OdString withWebBase(const OdString& address) {
  const OdString base = curDatabase()->hyperlinkBase();
  if (base.find(L"://") == base.npos || address.find(L':') != address.npos) return address;
  return base + (base.ends_with(L'/') || address.starts_with(L'/') ? L"" : L"/") + address;
}

static void follow(const OdDbHyperlink& link) {
  const OdString file = link.name.empty() ? OdString() : linkedFile(*curDatabase(), link.name);
  const OdString extension = fileExtension(file).lower();
  const bool isDrawing = extension == L".dwg" || extension == L".dxf" || extension == L".dwt";
  if (!link.name.empty() && !isDrawing) {
    // Show the target, as links may have any name.
    const OdString address = file.empty() ? withWebBase(link.name) : displayedPath(realPath(file));
    if (!openAddressOfDrawing(address)) refuse(Text{0, L"\n%s cannot be opened."}, address);
    return;
  }
  // OPEN can't run within another command.
  kvDocManagerPtr()->executeInApplicationContext([file, place = link.subLocation] {
    const bool isThere = file.empty() || kvedCommand(L"_.OPEN", file) == RTNORM;
    if (isThere && !place.empty()) goTo(place);
  });
}

void hyperlinkopen() {
  const auto hasLink = [](OdDbObjectId id) {
    return !linksOf(id, false).isEmpty() || refuse(Text{0, L"\nThis object has no hyperlink."});
  };
  const SelectionSet& chosen = kvedSSGetFirst();
  OdDbObjectId id = chosen.length() == 1 ? chosen[0].id : OdDbObjectId();
  const bool isFound =
      id ? hasLink(id)
         : pickObject({Text{0, L"\nSelect an object with a hyperlink: "}}, hasLink, id) == Picked::kObject;
  if (isFound) follow(linksOf(id, false).first());
}

void pasteashyperlink() {
  HyperlinkData link;
  link.address = OdString(clipboardText()).trim();
  if (link.address.empty()) return kvutPrintf(Text{0, L"\nThe clipboard does not contain an address."});
  link.text = link.address;
  RxSelectSet selection;
  if (!chooseObjects(selection)) return;
  const OdDbObjectIdArray ids = selection.ids();
  printChangedCount(setLink(ids, link), ids.length());
}
