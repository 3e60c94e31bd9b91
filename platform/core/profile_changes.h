// For those who keep what they read from the settings.
#pragma once
#include <cstdint>
#include <map>
#include <string>

#include "core/profile.h"

uint64_t profileChanges();  // how often any setting was written: older values may be out of date

// Other sessions write into the same file: what it holds by now, for several threads. Numbers are texts, too.
std::string versionOfSettings();
std::map<OdString, OdString> textsInSettings(const ProfileKey& key);
