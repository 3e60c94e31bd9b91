// Opens files, web pages and mail with the programs of the desktop. Arguments can't be mistaken for commands or
// options. All functions return false if there is no suitable program or it failed.
#pragma once
#include "core/text.h"

// Opens a web page, a new mail or an existing file. For a file that isn't a document, opens its folder.
bool openAddress(const OdString& address);
// For addresses from a drawing: opens web pages and mail at once, and asks the user before anything else. Also returns
// true if the user declines.
bool openAddressOfDrawing(const OdString& address);
// Opens a new mail for the user to complete. The attachment must exist until it is sent.
bool composeMail(const OdString& subject, const OdString& attachment, const OdString& text = {});
