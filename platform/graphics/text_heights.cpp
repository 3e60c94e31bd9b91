/*
 * Copies a text and multiplies the number after each absolute \H code by the factor, so that with
 * factor 2 "\H2.5;" becomes "\H5;" while "\H0.5x;" stays.
 */
#include "graphics/text_heights.h"

OdString withHeightsScaled(std::wstring_view contents, double factor) {
  OdString scaled;
  while (!contents.empty()) {
    if (contents[0] != '\\' || contents.size() < 2) {
      scaled += contents[0];
      contents.remove_prefix(1);
      continue;
    }
    // Both characters go together, so that the second backslash of "\\H" doesn't start a code.
    scaled += contents.substr(0, 2);
    const bool isHeight = contents[1] == 'H';
    contents.remove_prefix(2);
    if (!isHeight) continue;
    const size_t end = std::min(contents.find_first_not_of(L"+-.0123456789"), contents.size());
    const bool isRelative = end < contents.size() && (contents[end] == 'x' || contents[end] == 'X');
    const OdString number(contents.substr(0, end));
    scaled +=
        isRelative || number.empty() ? number : formatText(L"%.10g", std::wcstod(number.c_str(), nullptr) * factor);
    contents.remove_prefix(end);
  }
  return scaled;
}
