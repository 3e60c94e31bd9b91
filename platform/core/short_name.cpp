#include "core/short_name.h"

#include "core/file_version.h"

OdString shortName(OdString name) {
  constexpr size_t longest = 511, kept = 200;
  if (name.size() > longest) name = name.left(kept) + L'_' + fromUtf8(sha256(utf8(name)).substr(0, 16));
  return name;
}
