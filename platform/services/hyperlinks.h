// The dialogs and prompts for addresses that hang on objects. How they are stored: annotation/hyperlink.h.
#pragma once
#include <optional>

#include "core/text.h"
#include "database/id.h"

class CWnd;

struct HyperlinkData {
  CString text;         // what is shown; the address when the user gave no other
  CString subLocation;  // a place in the document
  CString address;
};

// That of an object, or of the block that it shows.
std::optional<HyperlinkData> hyperlinkOf(OdDbObjectId id);
// Whether the cursor, a tip and a menu tell of the link under the mouse.
void showHyperlinks(bool on);
bool areHyperlinksShown();

// HYPERLINK, -HYPERLINK, HYPERLINKOPEN and PASTEASHYPERLINK.
void hyperlinkDlg();
void hyperlink();
void hyperlinkopen();
void pasteashyperlink();

// One link without an object. False: the user gave up.
bool editHyperlinkInteractive(OdString& text, OdString& address, CWnd* parent);
// One link for all of these objects and blocks, at first that of the first one; an empty address takes it away.
bool hyperlinkBlkDlg(const OdDbObjectIdArray& ids, HyperlinkData& link);
