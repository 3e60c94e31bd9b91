// How drawings are converted: to which version, and where the results go. Setups are kept by name.
#pragma once
#include "transmit/setup.h"

struct ConversionSetup {
  enum Type { kInPlace, kFolder, kSelfExtracting, kZip };

  OdString name = L"Standard", description;
  int type = kZip, format = 0;  // of transmittalVersions
  int fileAction = 0, layout = 0;
  OdString file, folder, rootFolder;
  bool makesBackup = false, bindsReferences = false, insertsReferences = false, asksPassword = false;
  int visualFidelity = 1, purges = 0, plotterNone = 0, transforms = 0, repairs = 0, pageSetup = 0;  // kept only

  TransmittalSetup packageSetup() const;  // the same for the making of packages
};

std::vector<OdString> conversionSetupNames();  // the first call makes the usual ones
bool readConversionSetup(const OdString& name, ConversionSetup& setup);
void writeConversionSetup(const ConversionSetup& setup);
void deleteConversionSetup(const OdString& name);
OdString typeName(int type);
