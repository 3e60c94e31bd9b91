#include "transmit/setup.h"

namespace {

ProfileKey setupsKey() { return dialogSettings() / L"Etransmit\\setups"; }

// Calls `take` with each stored value and its name.
template <class Setup, class Take>
void eachValue(Setup& s, Take take) {
  take(L"BindXref", s.bindsReferences);
  take(L"BindType", s.insertsReferences);
  take(L"Description", s.description);
  take(L"DestFile", s.file);
  take(L"DestFileAction", s.fileAction);
  take(L"DestFolder", s.folder);
  take(L"FilePathOption", s.layout);
  take(L"IncludeDateLinkFile", s.includesDataLinks);
  take(L"IncludeFont", s.includesFonts);
  take(L"IncludeMaterialTextures", s.includesTextures);
  take(L"IncludePhotometricWebFile", s.includesWebFiles);
  take(L"IncludeUnloadXref", s.includesUnloaded);
  take(L"IncludeSSFiles", s.includesSheetSetFiles);
  take(L"Name", s.name);
  take(L"PackageType", s.packageType);
  take(L"RootFolder", s.rootFolder);
  take(L"SaveDrawingFormat", s.drawingFormat);
  take(L"SendMail", s.sendsMail);
  take(L"SetPlotterNone", s.plotterNone);
  take(L"UserPassword", s.asksPassword);
  take(L"VisualFidelity", s.visualFidelity);
}

}  // namespace

bool isStandardSetup(const OdString& name) { return equalNoCase(name, L"Standard"); }

std::vector<OdString> transmittalSetupNames() {
  if (!setupsKey().exists()) writeTransmittalSetup({});
  std::vector<OdString> names;
  for (const OdString& name : setupsKey().subKeys())
    names.push_back(isStandardSetup(name) ? OdString(L"STANDARD") : name);
  return names;
}

bool readTransmittalSetup(const OdString& name, TransmittalSetup& setup) {
  const ProfileKey key = setupsKey() / name;
  if (name.empty() || !key.exists()) return false;
  eachValue(setup, ProfileReader{key});
  return true;
}

void writeTransmittalSetup(const TransmittalSetup& setup) {
  eachValue(setup, ProfileWriter{setupsKey() / (isStandardSetup(setup.name) ? OdString(L"Standard") : setup.name)});
}

void renameTransmittalSetup(const OdString& name, const OdString& newName) {
  TransmittalSetup setup;
  if (!readTransmittalSetup(name, setup)) return;
  setup.name = newName;
  deleteTransmittalSetup(name);
  writeTransmittalSetup(setup);
}

void deleteTransmittalSetup(const OdString& name) { (setupsKey() / name).remove(); }

TransmittalSetup& currentTransmittalSetup() {
  static TransmittalSetup setup;
  return setup;
}
