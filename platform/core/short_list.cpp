#include "core/short_list.h"

#include "core/translation.h"

OdString shortList(const std::vector<OdString>& names) {
  constexpr size_t most = 10;
  OdString list;
  for (size_t i = 0; i < names.size() && i < most; ++i) list += (i ? L", " : L"") + names[i];
  return names.size() > most ? formatText(Text{0, L"%s and %d more"}, list, int(names.size() - most)) : list;
}
