// What happens while a network disk doesn't answer: core/network_disk.h.
#pragma once
#include <string>

bool tellOfSilentDisk(const std::string& disk, double seconds, double silentSeconds);  // until Esc is pressed
bool waitBriefly(const std::string& disk, double seconds, double silentSeconds);       // nobody can be told yet
