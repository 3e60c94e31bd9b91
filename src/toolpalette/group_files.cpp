#include "toolpalette/group_files.h"

#include <filesystem>

#include "core/file_version.h"
#include "core/path.h"
#include "core/short_list.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "editor/output.h"
#include "toolpalette/block_tool.h"
#include "toolpalette/command_tool.h"
#include "windows/choice_box.h"
#include "windows/read_files.h"

namespace {

void writeGroup(XmlElement& element, const YbTcCatalog& group) {
  XmlElement& made = element.add(L"ToolPaletteGroup");
  addValue(made, L"Name", withDoubledAmpersands(group.name()));
  if (!group.itemCount()) return;
  addValue(made, L"ActivePaletteIndex", std::max(group.indexOf(group.activeChild()), 0));
  XmlElement& contents = made.add(L"Contents");
  for (int i = 0; i < group.itemCount(); ++i) {
    const YbTcObject* item = group.itemAt(i);
    if (const auto* inner = dynamic_cast<const YbTcCatalog*>(item))
      writeGroup(contents, *inner);
    else
      contents.add(L"ToolPalette").set(L"ID", item->id());
  }
}

void readGroup(const XmlElement& element, YbTcCatalog& into) {
  YbTcScheme& scheme = into.scheme();
  if (element.name == L"ToolPalette") {
    auto* palette = dynamic_cast<YbTcPalette*>(scheme.findById(element.get(L"ID").upper()));
    if (palette && &into != &scheme.rootCatalog()) into.insertReference(-1, *palette);
    return;
  }
  OdString name;
  if (element.name != L"ToolPaletteGroup" || !ElementReader(element).read(L"Name", name) || name.empty()) return;
  auto made = std::make_unique<YbTcCatalog>(scheme);
  made->setName(withSingleAmpersands(name));
  auto* group = static_cast<YbTcCatalog*>(into.insertItem(-1, std::move(made)));
  if (!group) return;
  if (const XmlElement* contents = ElementReader(element).next(L"Contents"))
    for (const XmlElement& child : contents->children) readGroup(child, *group);
}

// Drawings and pictures in an exported palette, also what others have put beside them. Links lead to the user's own.
std::set<OdString> filesOfTools(const OdString& folder) {
  namespace fs = std::filesystem;
  std::set<OdString> files;
  std::error_code none;
  for (const wchar_t* name : {L"SourceCache", L"ImageCache"}) {
    const fs::path cache = nativePath(joinPath(folder, name));
    if (fs::is_symlink(cache, none)) continue;
    for (fs::recursive_directory_iterator at(cache, none), end; at != end; at.increment(none))
      if (fs::is_regular_file(at->symlink_status(none))) files.insert(visiblePath(at->path().string()));
  }
  return files;
}

}  // namespace

OdString exportedFolder(const YbTcPalette& palette, const OdString& folder) {
  OdString name;
  for (wchar_t c : palette.name()) name += OdString(L"\\/:*?\"<>|").find(c) == OdString::npos ? c : L'_';
  name.trim(L" .");
  return joinPath(folder, name.empty() ? palette.id() : name);
}

OdString exportPalette(const YbTcPalette& palette, const OdString& folder) {
  const OdString target = exportedFolder(palette, folder);
  if (!createFolderWithin(folder, target)) return target;
  const OdString file = joinPath(target, catalogFileName);
  const std::optional<XmlElement> replaced = readXml(file);
  const OdString exported = replaced ? replaced->get(exportedKey) : OdString();
  const std::set<OdString> before = filesOfTools(target);
  YbTcScheme scheme(target);
  auto* made = dynamic_cast<YbTcPalette*>(scheme.paletteTab().insertItem(-1, YbTcObject::clone(palette, scheme)));
  std::set<OdString> shown;
  if (made)
    for (auto* tool : made->itemsOf<YbTcBlockTool>())
      for (const OdString& file : tool->keepOnlyWhatItInserts()) shown.insert(file);
  const auto contents = [](const OdString& file) { return fromUtf8(SeenFile(file).contents) + L";"; };
  for (const OdString& file : filesOfTools(target))
    if (!before.contains(file)) scheme.exported += contents(file);
  if (!scheme.writeScheme(file)) return file;
  std::vector<OdString> others;
  for (const OdString& there : before)
    if (exported.find(contents(there)) == exported.npos)
      others.push_back(shownSourceFrom(file, there));
    else
      removeFile(there), removeFolder(folderOf(there));
  tellNames(Text{0, L"\nNot part of the palette, but in its folder: %s"}, others);
  std::set<OdString> copied;
  for (const auto* tool : palette.itemsOf<YbTcBlockTool>())
    if (const OdString file = tool->ownersFile(); !file.empty()) copied.insert(file);
  tellFiles(Text{0, L"\nAlso in the palette: %s"}, {}, copied);
  for (const auto* tool : palette.itemsOf<YbTcCommandTool>())
    if (const OdString file = tool->attachedFile(); !file.empty()) shown.insert(file);
  tellFiles(Text{0, L"\nThe palette doesn't hold these files, but tells where they lie: %s"}, {}, shown);
  return {};
}

bool importPalettes(const OdString& folder, YbTcScheme& into) {
  YbTcScheme scheme(folder, true);
  const auto read = [&] {
    return scheme.readScheme(joinPath(folder, catalogFileName)) ||
           scheme.readScheme(joinPath(folder, L"YbTpCatalog.qcz"));
  };
  if (!read()) return false;
  std::vector<NamedFile> files;
  for (const OdString& refused : scheme.refused) files.push_back({scheme.file(), refused});
  if (!files.empty()) askToUse(files), read();
  const auto palettes = scheme.paletteTab().itemsOf<YbTcPalette>();
  if (palettes.empty() || !into.paletteTab().insertItem(-1, YbTcObject::clone(*palettes.front(), into))) return false;
  tellFiles(Text{0, L"\nRead from other files: %s"}, scheme.file(), scheme.taken);
  return true;
}

bool exportGroups(const std::vector<YbTcCatalog*>& groups, const OdString& file) {
  XmlElement root{L"ToolPaletteGroupExport"};
  XmlElement& list = root.add(L"ToolPaletteGroups");
  for (const YbTcCatalog* group : groups) writeGroup(list, *group);
  return writeXml(file, root);
}

bool importGroups(const OdString& file, YbTcScheme& into) {
  const std::optional<XmlElement> root = readXml(file);
  if (!root || root->name != L"ToolPaletteGroupExport") return false;
  if (const XmlElement* list = ElementReader(*root).next(L"ToolPaletteGroups"))
    for (const XmlElement& child : list->children) readGroup(child, into.rootCatalog());
  return true;
}
