#include "core/color.h"

#include <climits>
#include <cstdlib>

#include "core/color_books.h"
#include "core/short_name.h"

static constexpr uint32_t indexedColors[256] = {
    0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF, 0x0000FF, 0xFF00FF, 0xFFFFFF, 0x808080, 0xC0C0C0, 0xFF0000,
    0xFF7F7F, 0xA50000, 0xA55252, 0x7F0000, 0x7F3F3F, 0x4C0000, 0x4C2626, 0x260000, 0x261313, 0xFF3F00, 0xFF9F7F,
    0xA52900, 0xA56752, 0x7F1F00, 0x7F4F3F, 0x4C1300, 0x4C2F26, 0x260900, 0x261713, 0xFF7F00, 0xFFBF7F, 0xA55200,
    0xA57C52, 0x7F3F00, 0x7F5F3F, 0x4C2600, 0x4C3926, 0x261300, 0x261C13, 0xFFBF00, 0xFFDF7F, 0xA57C00, 0xA59152,
    0x7F5F00, 0x7F6F3F, 0x4C3900, 0x4C4226, 0x261C00, 0x262113, 0xFFFF00, 0xFFFF7F, 0xA5A500, 0xA5A552, 0x7F7F00,
    0x7F7F3F, 0x4C4C00, 0x4C4C26, 0x262600, 0x262613, 0xBFFF00, 0xDFFF7F, 0x7CA500, 0x91A552, 0x5F7F00, 0x6F7F3F,
    0x394C00, 0x424C26, 0x1C2600, 0x212613, 0x7FFF00, 0xBFFF7F, 0x52A500, 0x7CA552, 0x3F7F00, 0x5F7F3F, 0x264C00,
    0x394C26, 0x132600, 0x1C2613, 0x3FFF00, 0x9FFF7F, 0x29A500, 0x67A552, 0x1F7F00, 0x4F7F3F, 0x134C00, 0x2F4C26,
    0x092600, 0x172613, 0x00FF00, 0x7FFF7F, 0x00A500, 0x52A552, 0x007F00, 0x3F7F3F, 0x004C00, 0x264C26, 0x002600,
    0x132613, 0x00FF3F, 0x7FFF9F, 0x00A529, 0x52A567, 0x007F1F, 0x3F7F4F, 0x004C13, 0x264C2F, 0x002609, 0x135817,
    0x00FF7F, 0x7FFFBF, 0x00A552, 0x52A57C, 0x007F3F, 0x3F7F5F, 0x004C26, 0x264C39, 0x002613, 0x13581C, 0x00FFBF,
    0x7FFFDF, 0x00A57C, 0x52A591, 0x007F5F, 0x3F7F6F, 0x004C39, 0x264C42, 0x00261C, 0x135858, 0x00FFFF, 0x7FFFFF,
    0x00A5A5, 0x52A5A5, 0x007F7F, 0x3F7F7F, 0x004C4C, 0x264C4C, 0x002626, 0x135858, 0x00BFFF, 0x7FDFFF, 0x007CA5,
    0x5291A5, 0x005F7F, 0x3F6F7F, 0x00394C, 0x26427E, 0x001C26, 0x135858, 0x007FFF, 0x7FBFFF, 0x0052A5, 0x527CA5,
    0x003F7F, 0x3F5F7F, 0x00264C, 0x26397E, 0x001326, 0x131C58, 0x003FFF, 0x7F9FFF, 0x0029A5, 0x5267A5, 0x001F7F,
    0x3F4F7F, 0x00134C, 0x262F7E, 0x000926, 0x131758, 0x0000FF, 0x7F7FFF, 0x0000A5, 0x5252A5, 0x00007F, 0x3F3F7F,
    0x00004C, 0x26267E, 0x000026, 0x131358, 0x3F00FF, 0x9F7FFF, 0x2900A5, 0x6752A5, 0x1F007F, 0x4F3F7F, 0x13004C,
    0x2F267E, 0x090026, 0x171358, 0x7F00FF, 0xBF7FFF, 0x5200A5, 0x7C52A5, 0x3F007F, 0x5F3F7F, 0x26004C, 0x39267E,
    0x130026, 0x1C1358, 0xBF00FF, 0xDF7FFF, 0x7C00A5, 0x9152A5, 0x5F007F, 0x6F3F7F, 0x39004C, 0x42264C, 0x1C0026,
    0x581358, 0xFF00FF, 0xFF7FFF, 0xA500A5, 0xA552A5, 0x7F007F, 0x7F3F7F, 0x4C004C, 0x4C264C, 0x260026, 0x581358,
    0xFF00BF, 0xFF7FDF, 0xA5007C, 0xA55291, 0x7F005F, 0x7F3F6F, 0x4C0039, 0x4C2642, 0x26001C, 0x581358, 0xFF007F,
    0xFF7FBF, 0xA50052, 0xA5527C, 0x7F003F, 0x7F3F5F, 0x4C0026, 0x4C2639, 0x260013, 0x58131C, 0xFF003F, 0xFF7F9F,
    0xA50029, 0xA55267, 0x7F001F, 0x7F3F4F, 0x4C0013, 0x4C262F, 0x260009, 0x581317, 0x000000, 0x656565, 0x666666,
    0x999999, 0xCCCCCC, 0xFFFFFF,
};

OdCmEntityColor OdCmEntityColor::fromIndex(int index) {
  if (index == 256) return OdCmEntityColor(uint32_t(kByLayer) << 24);
  if (index == 0) return OdCmEntityColor(uint32_t(kByBlock) << 24);
  if (index < 0 || index > 255) return OdCmEntityColor(uint32_t(kNone) << 24);
  return OdCmEntityColor(uint32_t(kByACI) << 24 | uint32_t(index));
}

uint32_t OdCmEntityColor::lookUpRGB(int index) { return indexedColors[index & 255]; }

int OdCmEntityColor::lookUpACI(uint8_t red, uint8_t green, uint8_t blue) {
  int best = 7, bestDistance = INT_MAX;
  for (int i = 1; i < 256; ++i) {
    int r = int(indexedColors[i] >> 16) - red, g = int(indexedColors[i] >> 8 & 255) - green,
        b = int(indexedColors[i] & 255) - blue;
    int distance = r * r + g * g + b * b;
    if (distance < bestDistance) {
      best = i;
      bestDistance = distance;
    }
  }
  return best;
}

int OdCmEntityColor::colorIndex() const {
  switch (colorMethod()) {
    case kByLayer:
      return 256;
    case kByBlock:
      return 0;
    case kByColor:
      return lookUpACI(red(), green(), blue());
    case kByACI:
      return int(packed_ & 0xFFFF);
    default:
      return 257;
  }
}

uint32_t OdCmEntityColor::rgb() const { return isByACI() ? lookUpRGB(int(packed_ & 255)) : packed_ & 0xFFFFFF; }

void OdCmColor::setNamesFromDictionaryKey(const OdString& key) {
  int dollar = key.indexOf(L"$");
  setNames(shortName(key.mid(dollar + 1)), dollar < 0 ? OdString() : shortName(key.left(dollar)));
}

OdString OdCmColor::colorNameForDisplay() const {
  static const wchar_t* const names[] = {L"red", L"yellow", L"green", L"cyan", L"blue", L"magenta", L"white"};
  if (hasBookName()) return getDictionaryKey();
  if (isByLayer()) return L"ByLayer";
  if (isByBlock()) return L"ByBlock";
  if (isByColor()) return formatText(L"%d,%d,%d", red(), green(), blue());
  int index = colorIndex();
  if (index >= 1 && index <= 7) return names[index - 1];
  return index == 257 ? OdString(L"None") : OdString(std::to_wstring(index));
}

bool colorFromText(std::wstring_view typed, bool byLayerAndBlock, OdCmColor& color) {
  static constexpr std::wstring_view names[] = {L"Red", L"Yellow", L"Green", L"Cyan", L"Blue", L"Magenta", L"White"};
  const OdString text = OdString(typed).trim();
  for (int i = 0; i < 7; ++i)
    if (equalNoCase(text, names[i]) || equalNoCase(text, names[i].substr(0, 1))) {
      color = OdCmEntityColor::fromIndex(i + 1);
      return true;
    }
  if (equalNoCase(text, L"ByLayer") || equalNoCase(text, L"ByBlock")) {
    if (byLayerAndBlock) color = OdCmEntityColor::fromIndex(equalNoCase(text, L"ByLayer") ? 256 : 0);
    return byLayerAndBlock;
  }
  if (byLayerAndBlock && (text == L"0" || text == L"256")) {
    color = OdCmEntityColor::fromIndex(text == L"0" ? 0 : 256);
    return true;
  }
  if (const size_t dollar = text.find(L'$'); dollar != text.npos)
    return kvcmGetColorFromColorBookName(color, text.substr(0, dollar), text.substr(dollar + 1));
  const bool isMarked = text.upper().starts_with(L"RGB:");  // the form that settings use
  int parts[3], count = 0;
  const wchar_t* at = text.c_str() + (isMarked ? 4 : 0);
  while (count < 3) {
    wchar_t* end;
    const long part = std::wcstol(at, &end, 10);
    if (end == at || part < 0 || part > 255) return false;
    parts[count++] = int(part);
    if (!*end) break;
    if (*end != L',') return false;
    at = end + 1;
    if (count == 3) return false;
  }
  if (count == 2 || (isMarked && count != 3) || (count == 1 && parts[0] == 0)) return false;
  color = count == 1 ? OdCmEntityColor::fromIndex(parts[0])
                     : OdCmEntityColor(uint8_t(parts[0]), uint8_t(parts[1]), uint8_t(parts[2]));
  return true;
}

const int OdDb::lineWeights[24] = {0,  5,  9,  13, 15, 18,  20,  25,  30,  35,  40,  50,
                                   53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211};

OdDb::LineWeight OdDb::nearestLineWeight(int hundredths) {
  if (hundredths < 0) return LineWeight(hundredths);
  int best = 0;
  for (int w : lineWeights) {
    if (std::abs(w - hundredths) < std::abs(best - hundredths)) best = w;
  }
  return LineWeight(best);
}
