// Functions shared by the pages of the UCS dialog.
#pragma once
#include <memory>

#include "ucs/ucs_list.h"
#include "windows/pictures.h"
#include "windows/tab_dialog.h"

std::unique_ptr<CKvUiTabChildDialog> namedUcsPage(UcsList& list);
std::unique_ptr<CKvUiTabChildDialog> orthographicUcsPage(UcsList& list);
std::unique_ptr<CKvUiTabChildDialog> ucsSettingsPage();

void showUcsDetails(const UcsEntry& entry, const UcsList& list, CWnd* parent);  // in a separate dialog
OdString currentUcsText(const UcsList& list);                                   // such as "Current UCS: World"
// The icon of a side in lists. kNonOrthoView means World.
HBITMAP pictureOfUcs(OdDb::OrthographicView side = OdDb::kNonOrthoView);
OdString depthText(double depth);  // long numbers in scientific notation
