// Message boxes. Like every modal window they take their answer from the user or the script.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

enum MessageBoxType : UINT {
  MB_OK = 0,
  MB_OKCANCEL = 1,
  MB_YESNOCANCEL = 3,
  MB_YESNO = 4,
  MB_ICONSTOP = 0x10,
  MB_ICONQUESTION = 0x20,
  MB_ICONEXCLAMATION = 0x30,
  MB_ICONINFORMATION = 0x40,
};

// What the buttons say instead of "Yes" and "No", or "OK": what happens then. Scripts may still answer "Yes" and "No".
struct MessageVerbs {
  OdString yes, no;
};

// IDOK, IDCANCEL, IDYES or IDNO. The first line of the text is its headline. Without a caption the title is that of the
// dialog below, the running command or the product.
int KvUiMessageBox(const wchar_t* caption, const wchar_t* text, UINT type = MB_OK, const MessageVerbs& verbs = {});
int AfxMessageBox(const wchar_t* text, UINT type = MB_OK);
