/*
 * Turns header values into text and back. settingText picks the notation by what the value holds,
 * settingValue by the kind of the variable, because the text alone doesn't tell a number from a
 * string.
 */
#include "database/files/setting_text.h"

OdString settingText(const OdResBuf& value) {
  if (const auto* point = std::get_if<OdGePoint3d>(&value.value)) {
    return formatText(L"%.17g,%.17g,%.17g", point->x, point->y, point->z);
  }
  if (std::holds_alternative<double>(value.value)) return formatText(L"%.17g", value.real());
  if (std::holds_alternative<int64_t>(value.value)) return formatText(L"%d", value.integer());
  return value.text();
}

OdResBuf settingValue(HeaderKind kind, const OdString& text) {
  if (kind == HeaderKind::kShort) return OdResBuf(RTSHORT, int(std::wcstol(text.c_str(), nullptr, 10)));
  if (kind == HeaderKind::kReal) return OdResBuf(RTREAL, OdResBuf::Value(std::wcstod(text.c_str(), nullptr)));
  if (kind != HeaderKind::kPoint) return OdResBuf(RTSTR, OdResBuf::Value(text));
  OdGePoint3d point;
  wchar_t* next = const_cast<wchar_t*>(text.c_str());
  for (double* axis : {&point.x, &point.y, &point.z}) {
    *axis = std::wcstod(next, &next);
    // At the end of the text wcstod yields 0 and stays there, so "1,2" becomes the point (1, 2,
    // 0).
    if (*next == L',') ++next;
  }
  return OdResBuf(RT3DPOINT, OdResBuf::Value(point));
}
