#include "core/without_controls.h"

OdString withoutControls(std::wstring_view text) {
  OdString plain = text;
  plain.replace(L"\r\n", L"\n");
  for (wchar_t& c : plain) {
    const bool isControl = c < 32 || (c >= 127 && c < 160);
    if (isControl && c != L'\n' && c != L'\t') c = L'\uFFFD';
  }
  return plain;
}
