#include "editor/ucs_icon.h"

#include <algorithm>

#include "core/profile.h"

static ProfileKey key() { return currentProfile() / L"UcsIcon"; }

UcsIconSettings ucsIconSettings() {
  const UcsIconSettings usual;
  const auto number = [](const wchar_t* name, int fallback, int least, int most) {
    return std::clamp(int(key().integer(name, fallback)), least, most);
  };
  return {number(L"ModelColor", usual.modelColor, 1, 255),
          number(L"SheetColor", usual.layoutColor, 1, 255),
          number(L"Is3d", usual.is3d, 0, 1) != 0,
          number(L"LineWidth", usual.lineWidth, 1, 3),
          number(L"Size", usual.size, 5, 95),
          number(L"OneColor", usual.hasOneColor, 0, 1) != 0};
}

void setUcsIconSettings(const UcsIconSettings& settings) {
  key().setInteger(L"ModelColor", settings.modelColor);
  key().setInteger(L"SheetColor", settings.layoutColor);
  key().setInteger(L"Is3d", settings.is3d);
  key().setInteger(L"LineWidth", settings.lineWidth);
  key().setInteger(L"Size", settings.size);
  key().setInteger(L"OneColor", settings.hasOneColor);
}
