// Settings for conversions: version and destination. Setups are stored by name.
#pragma once
#include "transmit/setup.h"

struct ConversionSetup : PackageSetup {
  enum Type { kInPlace, kFolder, kSelfExtracting, kZip };

  ConversionSetup() { visualFidelity = 1; }

  int type = kZip, format = 0;  // format: index in saveFormats, .dwg only
  bool makesBackup = false;
  int purges = 0, transforms = 0, repairs = 0, pageSetup = 0;  // not used, only preserved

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
  TransmittalSetup packageSetup() const;  // the equivalent setup for creating packages
};

const PresetStore<ConversionSetup>& conversionSetups();
OdString typeName(int type);
OdString tipOf(const ConversionSetup& setup);  // describes all settings
