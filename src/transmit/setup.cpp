#include "transmit/setup.h"

#include "windows/resources.h"

namespace {

constexpr Text formats[] = {{53130, L"2018 图形格式"}, {264229, L"2013 图形格式"}, {26390, L"2010 图形格式"},
                            {26391, L"2007 图形格式"}, {26392, L"2004 图形格式"},  {26393, L"2000 图形格式"},
                            {53051, L"R14 图形格式"},  {0, L"For all programs"}};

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

OdString formatName(int format) { return formats[std::clamp(format, 0, int(std::size(formats)) - 1)]; }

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

void deleteTransmittalSetup(const OdString& name) { (setupsKey() / name).remove(); }

TransmittalSetup& currentTransmittalSetup() {
  static TransmittalSetup setup;
  return setup;
}
