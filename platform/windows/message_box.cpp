#include "windows/message_box.h"

#include "core/text.h"

// Nobody is there to answer yet: the text is printed and the box closes as Escape closes it.
int KvUiMessageBox(const wchar_t* caption, const wchar_t* text, UINT type) {
  const UINT buttons = type & 0xF;
  kvutPrintf(L"\n%s%s%s\n", caption ? caption : L"", caption ? L": " : L"", text);
  return buttons == MB_OK ? IDOK : buttons == MB_YESNO ? IDNO : IDCANCEL;
}

int AfxMessageBox(const wchar_t* text, UINT type) { return KvUiMessageBox(nullptr, text, type); }
