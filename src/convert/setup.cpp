#include "convert/setup.h"

#include "core/path.h"
#include "core/shown_path.h"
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

constexpr Text typeLine{53087, L"转换类型："}, formatLine{53088, L"\n文件格式："}, folderLine{53089, L"\n文件夹："},
    optionsLine{53090, L"\n\n选项：\n"}, backupLine{53094, L"- 创建备份（*.bak）文件(B)\n"},
    bindLine{53095, L"- 绑定外部参照(X)\n"}, passwordLine{53096, L"- 提示输入密码(M)\n"};
constexpr Text layoutLines[] = {{53091, L"- 使用整理后的文件夹结构(O)\n"},
                                {53092, L"- 将所有文件放入一个文件夹(P)\n"},
                                {53093, L"- 保留文件和文件夹的原有结构(K)\n"}};

OdString desktopFolder() {
  const char* home = std::getenv("HOME");
  const OdString desktop = home ? joinPath(visiblePath(home), L"Desktop") : OdString();
  return folderExists(desktop) ? desktop : kvutGetUserDocumentDir();
}

std::vector<ConversionSetup> usualSetups() {
  std::vector<ConversionSetup> setups;
  for (const Usual& one : usual) {
    ConversionSetup& setup = setups.emplace_back();
    setup.name = one.name, setup.description = one.description;
    setup.type = one.type, setup.format = int(setups.size()) - 1, setup.makesBackup = one.makesBackup;
    setup.folder = desktopFolder(), setup.rootFolder = kvutGetUserDocumentDir();
  }
  return setups;
}

}  // namespace

OdDb::DwgVersion ConversionSetup::version() const {
  return transmittalVersions[std::clamp(format, 0, int(std::size(transmittalVersions)) - 1)].version;
}

TransmittalSetup ConversionSetup::packageSetup() const {
  TransmittalSetup made;
  static_cast<PackageSetup&>(made) = *this;
  made.packageType = type == kZip              ? TransmittalSetup::kZip
                     : type == kSelfExtracting ? TransmittalSetup::kSelfExtracting
                                               : TransmittalSetup::kFolder;
  made.drawingFormat = format + 1;
  return made;
}

const KeptSetups<ConversionSetup>& conversionSetups() {
  static const KeptSetups<ConversionSetup> setups(L"DwgConvert", usualSetups());
  return setups;
}

OdString typeName(int type) { return types[std::clamp(type, 0, 3)]; }

OdString tipOf(const ConversionSetup& setup) {
  const bool isInPlace = setup.type == ConversionSetup::kInPlace,
             isFile = setup.type >= ConversionSetup::kSelfExtracting;
  OdString text = OdString(typeLine) + typeName(setup.type) + OdString(formatLine) + formatName(setup.format);
  if (!isInPlace) text += OdString(folderLine) + shownPath(setup.folder);
  text += OdString(optionsLine);
  if (!isInPlace) text += OdString(layoutLines[std::clamp(setup.layout, 0, 2)]);
  if (isInPlace && setup.makesBackup) text += OdString(backupLine);
  if (setup.bindsReferences) text += OdString(bindLine);
  if (isFile && setup.asksPassword) text += OdString(passwordLine);
  return text.trim();
}
