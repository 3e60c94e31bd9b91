#include "editor/color_prompt.h"

#include "editor/input.h"
#include "editor/output.h"

namespace {

bool indexFrom(const OdString& text, OdCmColor& color) {
  wchar_t* end = nullptr;
  const long index = std::wcstol(text.c_str(), &end, 10);
  if (text.empty() || *end || index < 1 || index > 255) return false;
  color = OdCmColor(OdCmEntityColor::fromIndex(int(index)));
  return true;
}

bool trueColorFrom(const OdString& text, OdCmColor& color) {
  int parts[3];
  const wchar_t* rest = text.c_str();
  for (int i = 0; i < 3; ++i) {
    wchar_t* end = nullptr;
    parts[i] = int(std::wcstol(rest, &end, 10));
    if (end == rest || parts[i] < 0 || parts[i] > 255 || *end != (i < 2 ? L',' : 0)) return false;
    rest = end + 1;
  }
  color = OdCmColor(OdCmEntityColor(uint8_t(parts[0]), uint8_t(parts[1]), uint8_t(parts[2])));
  return true;
}

bool colorFrom(const OdString& text, bool byLayerAndBlock, OdCmColor& color) {
  static constexpr const wchar_t* names[] = {L"Red", L"Yellow", L"Green", L"Cyan", L"Blue", L"Magenta", L"White"};
  for (int i = 0; i < 7; ++i) {
    if (equalNoCase(text, names[i]) || (text.size() == 1 && foldCase(text[0]) == names[i][0])) {
      color = OdCmColor(OdCmEntityColor::fromIndex(i + 1));
      return true;
    }
  }
  if (byLayerAndBlock && (equalNoCase(text, L"ByLayer") || equalNoCase(text, L"ByBlock"))) {
    color = OdCmColor(OdCmEntityColor::fromIndex(equalNoCase(text, L"ByLayer") ? 256 : 0));
    return true;
  }
  return indexFrom(text, color) || trueColorFrom(text, color);
}

}  // namespace

bool kvedSetColorPromptEx(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock, bool& negative) {
  for (;;) {
    OdString text;
    kvedInitGet(kAnyText);
    const HostStatus status = kvedGetKword(prompt.empty() ? OdString(L"\nColor: ") : prompt, text);
    if (status == RTNONE) return true;
    if (status != RTNORM) return false;
    negative = text.starts_with(L"-");
    if (colorFrom(negative ? text.mid(1) : text, byLayerAndBlock, color)) return true;
    kvedPrompt(L"\nA colour is a number from 1 to 255, a name, or red,green,blue.");
  }
}

bool kvedSetColorPrompt(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock) {
  for (;;) {
    bool negative = false;
    OdCmColor chosen = color;
    if (!kvedSetColorPromptEx(prompt, chosen, byLayerAndBlock, negative)) return false;
    if (negative) continue;
    color = chosen;
    return true;
  }
}
