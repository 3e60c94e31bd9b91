#include "convert/setup.h"

#include "core/path.h"
#include "core/profile.h"
#include "services/folders.h"
#include "windows/resources.h"

namespace {

constexpr Text types[] = {{53053, L"在位（覆盖文件）"},
                          {26387, L"文件夹 (文件集)"},
                          {26388, L"自解压可执行文件 (*.exe)"},
                          {0, L"Zip (*.zip)"}};
struct Usual {
  Text name, description;
  int type;
  bool makesBackup;
};
constexpr Usual usual[] = {
    {{0, L"Standard"}, {0, L""}, ConversionSetup::kZip, false},
    {{53131, L"转换为 2013 格式(在位)"}, {53132, L"将文件转换为 2013 格式(在位)"}, ConversionSetup::kInPlace, true},
    {{53043, L"转换为 2010 格式(在位)"}, {53133, L"将文件转换为 2010 格式(在位)"}, ConversionSetup::kInPlace, true},
    {{53044, L"转换为 2007 格式(在位)"}, {53134, L"将文件转换为 2007 格式(在位)"}, ConversionSetup::kInPlace, true},
    {{53045, L"转换为 2004 格式(在位)"}, {53135, L"将文件转换为 2004 格式(在位)"}, ConversionSetup::kInPlace, true},
    {{53046, L"转换为 2000 格式(文件夹)"},
     {53136, L"将文件转换为 2000 格式“我的文档”"},
     ConversionSetup::kFolder,
     false}};

ProfileKey setupsKey() { return dialogSettings() / L"DwgConvert\\setups"; }

template <class Setup, class Take>
void eachValue(Setup& s, Take take) {
  take(L"CreatBak", s.makesBackup);
  take(L"BindType", s.insertsReferences);
  take(L"BindXref", s.bindsReferences);
  take(L"Description", s.description);
  take(L"DestFile", s.file);
  take(L"DestFileAction", s.fileAction);
  take(L"DestFolder", s.folder);
  take(L"FilePathOption", s.layout);
  take(L"PurgeDatabase", s.purges);
  take(L"Name", s.name);
  take(L"ConvertType", s.type);
  take(L"RootFolder", s.rootFolder);
  take(L"SaveDrawingFormat", s.format);
  take(L"SetPlotterNone", s.plotterNone);
  take(L"UserPassword", s.asksPassword);
  take(L"VisualFidelity", s.visualFidelity);
  take(L"TransformAutograph", s.transforms);
  take(L"CheckRepairError", s.repairs);
  take(L"ReplacePageSetup", s.pageSetup);
}

}  // namespace

TransmittalSetup ConversionSetup::packageSetup() const {
  TransmittalSetup made;
  made.name = name, made.file = file, made.folder = folder, made.rootFolder = rootFolder;
  made.packageType = type == kZip              ? TransmittalSetup::kZip
                     : type == kSelfExtracting ? TransmittalSetup::kSelfExtracting
                                               : TransmittalSetup::kFolder;
  made.fileAction = fileAction, made.layout = layout;
  made.drawingFormat = format + 1;
  made.bindsReferences = bindsReferences, made.insertsReferences = insertsReferences;
  return made;
}

std::vector<OdString> conversionSetupNames() {
  if (!setupsKey().exists()) {
    for (int i = 0; i < int(std::size(usual)); ++i) {
      ConversionSetup setup;
      setup.name = usual[i].name, setup.description = usual[i].description;
      setup.type = usual[i].type, setup.format = i, setup.makesBackup = usual[i].makesBackup;
      setup.folder = setup.rootFolder = kvutGetUserDocumentDir();
      writeConversionSetup(setup);
    }
  }
  std::vector<OdString> names;
  for (const OdString& name : setupsKey().subKeys())
    names.push_back(isStandardSetup(name) ? OdString(L"STANDARD") : name);
  return names;
}

bool readConversionSetup(const OdString& name, ConversionSetup& setup) {
  const ProfileKey key = setupsKey() / name;
  if (name.empty() || !key.exists()) return false;
  eachValue(setup, ProfileReader{key});
  setup.format = std::clamp(setup.format, 0, int(std::size(transmittalVersions)) - 1);
  return true;
}

void writeConversionSetup(const ConversionSetup& setup) {
  eachValue(setup, ProfileWriter{setupsKey() / (isStandardSetup(setup.name) ? OdString(L"Standard") : setup.name)});
}

void deleteConversionSetup(const OdString& name) { (setupsKey() / name).remove(); }

OdString typeName(int type) { return types[std::clamp(type, 0, 3)]; }
