// Settings for packages: included files, file versions and destination. Setups are stored by name.
#pragma once
#include "controls/preset_store.h"
#include "core/translation.h"
#include "objects/save_formats.h"

// Settings shared by transmittals and conversions.
struct PackageSetup {
  enum FileAction { kAskForName, kOverwrite, kAddNumber };
  enum Layout { kOrganized, kOneFolder, kSourceFolders };

  OdString name = L"Standard", description;
  int fileAction = kAskForName, layout = kOrganized;
  OdString file, folder, rootFolder;  // an empty folder means that of the drawing
  bool bindsReferences = false, insertsReferences = false, asksPassword = false;
  int plotterNone = 0, visualFidelity = 0;  // not used, only preserved

  template <class Setup, class Take>
  static void eachValue(Setup& s, Take take) {
    take(L"BindXref", s.bindsReferences);
    take(L"BindType", s.insertsReferences);
    take(L"Description", s.description);
    take(L"DestFile", s.file);
    take(L"DestFileAction", s.fileAction);
    take(L"DestFolder", s.folder);
    take(L"FilePathOption", s.layout);
    take(L"Name", s.name);
    take(L"RootFolder", s.rootFolder);
    take(L"SetPlotterNone", s.plotterNone);
    take(L"UserPassword", s.asksPassword);
    take(L"VisualFidelity", s.visualFidelity);
  }
};

struct TransmittalSetup : PackageSetup {
  enum PackageType { kFolder, kSelfExtracting, kZip };

  int packageType = kZip;
  int drawingFormat = 0;  // 0: keep the version of each drawing; otherwise index in saveFormats, from 1
  bool includesFonts = false, includesDataLinks = false, includesTextures = false, includesWebFiles = false,
       includesUnloaded = false, includesSheetSetFiles = true;
  bool sendsMail = false;

  template <class Setup, class Take>
  static void eachValue(Setup& s, Take take) {
    PackageSetup::eachValue(s, take);
    take(L"IncludeDateLinkFile", s.includesDataLinks);
    take(L"IncludeFont", s.includesFonts);
    take(L"IncludeMaterialTextures", s.includesTextures);
    take(L"IncludePhotometricWebFile", s.includesWebFiles);
    take(L"IncludeUnloadXref", s.includesUnloaded);
    take(L"IncludeSSFiles", s.includesSheetSetFiles);
    take(L"PackageType", s.packageType);
    take(L"SaveDrawingFormat", s.drawingFormat);
    take(L"SendMail", s.sendsMail);
  }
  OdDb::DwgVersion chosenVersion() const {
    return saveFormats[std::clamp(drawingFormat - 1, 0, dwgFormatCount - 1)].version;
  }
};

OdString formatName(int format);  // as shown in lists; `format` is an index in saveFormats below dwgFormatCount

const PresetStore<TransmittalSetup>& transmittalSetups();
TransmittalSetup& currentTransmittalSetup();  // not stored; lasts until the program ends
