// How a package is made: which files come along, in what form, and where it goes. Setups are kept by name.
#pragma once
#include <vector>

#include "core/profile.h"
#include "core/text.h"
#include "database/filer.h"

// Read and write the values of a setup, by their names.
struct ProfileReader {
  ProfileKey key;
  void operator()(const wchar_t* name, int& value) const { value = int(key.integer(name, value)); }
  void operator()(const wchar_t* name, bool& value) const { value = key.integer(name, value); }
  void operator()(const wchar_t* name, OdString& value) const { value = key.text(name); }
};
struct ProfileWriter {
  ProfileKey key;
  void operator()(const wchar_t* name, int value) const { key.setInteger(name, value); }
  void operator()(const wchar_t* name, const OdString& value) const { key.setText(name, value); }
};

struct TransmittalSetup {
  enum PackageType { kFolder, kSelfExtracting, kZip };
  enum FileAction { kAskForName, kOverwrite, kAddNumber };
  enum Layout { kOrganized, kOneFolder, kSourceFolders };

  OdString name = L"Standard", description;
  int packageType = kZip, fileAction = kAskForName, layout = kOrganized;
  OdString file, folder, rootFolder;
  int drawingFormat = 0;  // 0: as each drawing is; else the place of the version in transmittalVersions, from 1
  bool bindsReferences = false, insertsReferences = false;
  bool includesFonts = false, includesDataLinks = false, includesTextures = false, includesWebFiles = false,
       includesUnloaded = false, includesSheetSetFiles = true;
  bool sendsMail = false, asksPassword = false;
  int plotterNone = 0, visualFidelity = 0;  // kept only
};

struct TransmittalVersion {
  OdDb::DwgVersion version;
  const wchar_t* name;
};
constexpr TransmittalVersion transmittalVersions[] = {
    {OdDb::k2018, L"2018"}, {OdDb::k2013, L"2013"}, {OdDb::k2010, L"2010"}, {OdDb::k2007, L"2007"},
    {OdDb::k2004, L"2004"}, {OdDb::k2000, L"2000"}, {OdDb::kR14, L"R14"},   {OdDb::kShared, L"For all programs"}};
OdString formatName(int format);  // as lists show one of them

// The first call makes the standard setup, which is listed in capitals and can't be renamed or deleted.
std::vector<OdString> transmittalSetupNames();
bool isStandardSetup(const OdString& name);
bool readTransmittalSetup(const OdString& name, TransmittalSetup& setup);  // what isn't stored stays as it is
void writeTransmittalSetup(const TransmittalSetup& setup);
void deleteTransmittalSetup(const OdString& name);

TransmittalSetup& currentTransmittalSetup();  // as long as the program runs
