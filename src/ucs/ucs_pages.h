// What the pages of the UCS dialog have in common.
#pragma once
#include <memory>

#include "ucs/ucs_list.h"
#include "windows/pictures.h"
#include "windows/tab_dialog.h"

std::unique_ptr<CKvUiTabChildDialog> namedUcsPage(UcsList& list);
std::unique_ptr<CKvUiTabChildDialog> orthographicUcsPage(UcsList& list);
std::unique_ptr<CKvUiTabChildDialog> ucsSettingsPage();

void showUcsDetails(const UcsEntry& entry, const UcsList& list, CWnd* parent);  // in a dialog of their own
OdString currentUcsText(const UcsList& list);                                   // "Current UCS: World"
HBITMAP pictureOfUcs(OdDb::OrthographicView side = OdDb::kNonOrthoView);        // as lists show it; no side: World
OdString depthText(double depth);                                               // long ones in scientific form
