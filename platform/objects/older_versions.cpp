#include "objects/older_versions.h"

#include "annotation/hatch.h"
#include "annotation/remote_text.h"
#include "core/path.h"
#include "core/short_list.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "database/dictionary.h"
#include "database/drawing_file.h"
#include "database/external_references.h"
#include "database/group.h"
#include "database/insertion_units.h"
#include "database/layout.h"
#include "database/objects_of_class.h"
#include "database/proxy.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "entities/viewport.h"
#include "objects/object_property.h"
#include "windows/read_files.h"

OdString nameOfDxfVersion(int wanted) {
  for (auto [name, version] : dxfVersions) {
    if (version >= wanted && wanted != OdDb::kShared) return name;
  }
  return std::rbegin(dxfVersions)->first;
}

OdString kindsOf(const OdDbObjectIdArray& ids) {
  std::set<OdString> kinds;
  for (OdDbObjectId id : ids) {
    if (const auto object = open<OdDbObject>(id)) kinds.insert(kindNameOf(*object));
  }
  OdString all;
  for (const OdString& kind : kinds) all += (all.empty() ? L"" : L", ") + translatedCaption(kind);
  return all;
}

OdString partsLacking(const OdDbDatabase& drawing, OdDb::DwgVersion version) {
  bool hasWeights = false, hasExactColors = false, hasTransparency = false, hasOutlines = false, hasGradients = false;
  bool hasUnprinted = false, hasGroups = false, hasFields = false, hasMore = false;
  const auto look = [&](const OdCmEntityColor& color, OdCmTransparency transparency, int lineWeight) {
    hasWeights |= lineWeight >= 0 && version < OdDb::k2000;
    hasExactColors |=
        color.isByColor() && version < OdDb::k2004 && OdCmEntityColor::lookUpRGB(color.colorIndex()) != color.rgb();
    hasTransparency |= transparency.isByAlpha() && transparency.alpha() < 255 && version < OdDb::k2004;
  };
  for (OdDbObjectId id : version < OdDb::k2004 ? drawing.objectIds() : OdDbObjectIdArray()) {
    const auto object = open<OdDbObject>(id);
    if (!object || isStoredElsewhere(*object)) continue;
    const auto* layer = castTo<OdDbLayerTableRecord>(object.get());
    if (const auto* entity = castTo<OdDbEntity>(object.get())) {
      look(entity->properties().color, entity->properties().transparency, entity->properties().lineWeight);
      // Viewports get theirs anew.
      const auto hung =
          open<OdDbDictionary>(castTo<OdDbViewport>(entity) ? OdDbObjectId() : entity->extensionDictionary());
      hasMore |= version == OdDb::kR12 && hung && hung->numEntries();
    } else if (layer) {
      look(layer->color(), layer->transparency(), layer->lineWeight());
    }
    hasUnprinted |=
        version < OdDb::k2000 && layer && !layer->isPlottable() && !equalNoCase(layer->getName(), L"Defpoints");
    hasGroups |= version == OdDb::kR12 && castTo<OdDbGroup>(object.get()) != nullptr;
    hasFields |= version == OdDb::kR12 && dxfNameOf(*object) == L"FIELD";
    const auto* hatch = castTo<OdDbHatch>(object.get());
    hasGradients |= version == OdDb::kR12 && hatch && hatch->hatchObjectType() == OdDbHatch::kGradientObject;
    const auto* viewport = castTo<OdDbViewport>(object.get());
    hasOutlines |= version == OdDb::kR12 && viewport && viewport->isNonRectClipOn();
  }
  OdArray<OdString> states;
  if (version == OdDb::kR12) drawing.getLayerStateManager()->getLayerStateNames(states, false, false);
  OdString all;
  const auto add = [&](bool isThere, const Text& name) {
    if (isThere) all += (all.empty() ? L"" : L", ") + OdString(name);
  };
  add(hasWeights, Text{7134152, L"lineweights"});
  add(hasExactColors, Text{7134153, L"exact colors"});
  add(hasTransparency, Text{7134154, L"transparency"});
  add(hasOutlines, Text{7134155, L"outlines of viewports"});
  add(hasGradients, Text{7134156, L"gradients"});
  add(hasUnprinted, Text{0, L"which layers are not printed"});
  add(states.length() > 0, Text{0, L"layer states"});
  add(hasGroups, Text{0, L"groups"});
  add(hasFields, Text{0, L"fields"});
  add(hasMore, Text{0, L"what is associative or annotative"});
  return all;
}

// The oldest version has one sheet: that of the others is lost as a whole.
OdString leftOutIn(OdDbDatabase& drawing, OdDb::DwgVersion version, OdDbObjectIdArray* simpler) {
  OdDbObjectIdArray ids;
  int count = countLeftOut(drawing, version, &ids, simpler), number = 0;
  if (!count) return {};
  OdString sheets;
  const auto table = drawing.getBlockTable();
  for (OdDbObjectId id : table->newIterator()) {
    const auto record = open<OdDbBlockTableRecord>(id);
    if (version != OdDb::kR12 || !record->isLayout() || id == drawing.getModelSpaceId() ||
        id == drawing.getPaperSpaceId()) {
      continue;
    }
    int objects = 0;
    for (auto entities = record->newIterator(); !entities.done(); entities.step()) ++objects;
    const auto layout = open<OdDbLayout>(record->getLayoutId());
    if (!objects || !layout) continue;
    count -= objects;
    sheets += (number++ ? L", " : L"") + layout->getLayoutName();
  }
  OdString all = number ? OdString(number == 1 ? Text{7134013, L"the sheet "} : Text{7134014, L"the sheets "}) + sheets
                        : OdString();
  if (count <= 0) return all;
  all += formatText(count == 1 ? Text{7134015, L"%s%d object"} : Text{7134016, L"%s%d objects"},
                    number ? Text{7134017, L" and "} : L"", count);
  if (const OdString kinds = kindsOf(ids); !kinds.empty()) all += L" (" + kinds + L")";
  return all;
}

OdString lostInVersion(OdDbDatabase& drawing, OdDb::DwgVersion version) {
  OdDbObjectIdArray simpler;
  OdString all = leftOutIn(drawing, version, &simpler);
  for (const OdString& others : {kindsOf(simpler), partsLacking(drawing, version)})
    if (!others.empty()) all += (all.empty() ? L"" : L", ") + others;
  return all;
}

OdString simplerInVersion(const OdDbDatabase& drawing, OdDb::DwgVersion version) {
  const OdString name = nameOfDxfVersion(version);
  OdString told;
  OdString parts = partsLacking(drawing, version);
  if (version < OdDb::k2000 && drawing.insunits() != OdDb::kUnitsUndefined)
    parts += (parts.empty() ? L"" : L", ") + OdString(Text{7134157, L"the unit of the drawing"});
  if (!parts.empty())
    told += formatText(Text{7134151, L"\nThe file lacks what version %s has no place for: %s."}, name, parts);
  if (const OdString kinds = kindsOf(newerThanVersion(drawing, version)); !kinds.empty())
    told += formatText(version == OdDb::kR12 ? Text{0, L"\nVersion %s has only simpler shapes for: %s."}
                                             : Text{7134150, L"\nPrograms of version %s may not show: %s."},
                       name, kinds);
  return told;
}

OdString simplerElsewhere(const OdString& simpler) {
  if (simpler.empty()) return {};
  return formatText(Text{7120110, L"\nNothing is lost here, but for other programs %s."}, simpler);
}

static std::set<OdString> filesOfWords(const OdDbDatabase& drawing, const OdString& path, OdDb::DwgVersion version,
                                       bool areRead) {
  std::set<OdString> files;
  if (version != (equalNoCase(fileExtension(path), L".dxf") ? OdDb::kR12 : OdDb::kShared)) return files;
  for (OdDbObjectId id : objectsOfClass(drawing, RText::desc())) {
    const auto text = open<RText>(id);
    if (text->isStringExpression() || isStoredElsewhere(*text)) continue;
    if (const NamedFile one = text->file(); fileExists(one.file) && mayUse(one) == areRead) files.insert(one.file);
  }
  return files;
}
std::set<OdString> filesOfWords(const OdDbDatabase& drawing, const OdString& path, OdDb::DwgVersion version) {
  return filesOfWords(drawing, path, version, true);
}

FittingVersion versionToHold(OdDbDatabase& drawing, OdDb::DwgVersion own) {
  const OdString lost = lostInVersion(drawing, own);
  const OdString lostAnyhow = lost.empty() ? OdString() : lostInVersion(drawing, OdDb::k2018);
  return lost == lostAnyhow ? FittingVersion{own, lost} : FittingVersion{OdDb::k2018, lostAnyhow};
}

void tellUnreadTexts(const OdDbDatabase& drawing, const OdString& path, OdDb::DwgVersion version) {
  tellFiles(Text{0, L"\nFor other programs %s lacks what these files say: %s"}, drawing.getFilename(),
            filesOfWords(drawing, path, version, false), {}, fileName(path));
}
