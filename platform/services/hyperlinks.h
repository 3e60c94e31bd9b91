// Dialogs and prompts for the hyperlinks of objects. For their storage see annotation/hyperlink.h.
#pragma once
#include <optional>

#include "core/text.h"
#include "database/id.h"

class CWnd;

struct HyperlinkData {
  CString text;         // displayed text; the address if the user entered none
  CString subLocation;  // a place within the document
  CString address;
};

// Hyperlink of an object, or of the block that it shows.
std::optional<HyperlinkData> hyperlinkOf(OdDbObjectId id);
// Whether the cursor, a tool tip and a menu indicate hyperlinks under the mouse.
void showHyperlinks(bool on);
bool areHyperlinksShown();

// HYPERLINK, -HYPERLINK, HYPERLINKOPEN and PASTEASHYPERLINK.
void hyperlinkDlg();
void hyperlink();
void hyperlinkopen();
void pasteashyperlink();

// Edits a single hyperlink that belongs to no object. False if the user cancelled.
bool editHyperlinkInteractive(OdString& text, OdString& address, CWnd* parent);
// Edits the hyperlink of all these objects and blocks, starting with that of the first one. An empty address removes
// it.
bool hyperlinkBlkDlg(const OdDbObjectIdArray& ids, HyperlinkData& link);
