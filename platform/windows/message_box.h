// Message boxes. Like every modal window they can be answered by the user or by a script.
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

// Button captions that say what happens, instead of "Yes" and "No" or "OK". Scripts may still answer "Yes" and "No".
struct MessageVerbs {
  OdString yes{}, no{};
  bool isYesForEnter = false;  // for questions whether to save changes
};

// Returns IDOK, IDCANCEL, IDYES or IDNO. The first line of the text is the headline. The default caption is that of the
// parent dialog, the running command or the product.
int KvUiMessageBox(const wchar_t* caption, const wchar_t* text, UINT type = MB_OK, const MessageVerbs& verbs = {});
int AfxMessageBox(const wchar_t* text, UINT type = MB_OK);
