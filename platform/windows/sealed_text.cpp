#include "windows/sealed_text.h"

#include <memory>

#include "core/guid.h"
#include "core/profile.h"

#include <glib.h>  // last: it defines TRUE

static std::string ownKey() {
  constexpr wchar_t name[] = L"Key";
  const ProfileKey seals = fixedProfile() / L"Seals";
  if (!seals.hasValue(name)) seals.setText(name, newGuid() + newGuid()), saveProfile();
  return utf8(seals.text(name));
}

OdString sealed(const OdString& text, const OdString& place) {
  const std::string key = ownKey(), where = utf8(place);
  const std::string said =
      std::to_string(where.size()) + "|" + where + utf8(text);  // nothing of one reads as the other
  const std::unique_ptr<char, decltype(&g_free)> sum(
      g_compute_hmac_for_string(G_CHECKSUM_SHA256, reinterpret_cast<const guchar*>(key.data()), key.size(), said.data(),
                                gssize(said.size())),
      g_free);
  return place + L"|" + fromUtf8(sum.get());
}

OdString placeOfSeal(const OdString& seal) { return seal.substr(0, seal.rfind(L'|')); }
bool isSealOf(const OdString& seal, const OdString& text) { return sealed(text, placeOfSeal(seal)) == seal; }
