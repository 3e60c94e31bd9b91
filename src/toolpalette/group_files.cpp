#include "toolpalette/group_files.h"

#include "core/path.h"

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

}  // namespace

OdString exportedFolder(const YbTcPalette& palette, const OdString& folder) {
  OdString name;
  for (wchar_t c : palette.name()) name += OdString(L"\\/:*?\"<>|").find(c) == OdString::npos ? c : L'_';
  name.trim(L" .");
  return joinPath(folder, name.empty() ? palette.id() : name);
}

OdString exportPalette(const YbTcPalette& palette, const OdString& folder) {
  const OdString target = exportedFolder(palette, folder);
  if (!createFolder(target)) return target;
  YbTcScheme scheme(target);
  scheme.paletteTab().insertItem(-1, YbTcObject::clone(palette, scheme));
  const OdString file = joinPath(target, catalogFileName);
  return scheme.writeScheme(file) ? OdString() : file;
}

bool importPalettes(const OdString& folder, YbTcScheme& into) {
  YbTcScheme scheme(folder, true);
  if (!scheme.readScheme(joinPath(folder, catalogFileName)) && !scheme.readScheme(joinPath(folder, L"YbTpCatalog.qcz")))
    return false;
  const auto palettes = scheme.paletteTab().itemsOf<YbTcPalette>();
  return !palettes.empty() && into.paletteTab().insertItem(-1, YbTcObject::clone(*palettes.front(), into));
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
