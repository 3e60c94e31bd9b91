// How drawings are converted: to which version, and where the results go. Setups are kept by name.
#pragma once
#include "transmit/setup.h"

struct ConversionSetup : PackageSetup {
  enum Type { kInPlace, kFolder, kSelfExtracting, kZip };

  ConversionSetup() { visualFidelity = 1; }

  int type = kZip, format = 0;  // of transmittalVersions
  bool makesBackup = false;
  int purges = 0, transforms = 0, repairs = 0, pageSetup = 0;  // kept only

  template <class Setup, class Take>
  static void eachValue(Setup& s, Take take) {
    PackageSetup::eachValue(s, take);
    take(L"CreatBak", s.makesBackup);
    take(L"PurgeDatabase", s.purges);
    take(L"ConvertType", s.type);
    take(L"SaveDrawingFormat", s.format);
    take(L"TransformAutograph", s.transforms);
    take(L"CheckRepairError", s.repairs);
    take(L"ReplacePageSetup", s.pageSetup);
  }
  OdDb::DwgVersion version() const;
  TransmittalSetup packageSetup() const;  // the same for the making of packages
};

const KeptSetups<ConversionSetup>& conversionSetups();
OdString typeName(int type);
OdString tipOf(const ConversionSetup& setup);  // all that it does
