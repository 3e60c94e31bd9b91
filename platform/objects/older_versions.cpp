/*
 * Describes in words what a drawing loses when it is saved in a given DXF or DWG version, and
 * picks a version that loses less. The texts come from two sources: objects that the file leaves
 * out or simplifies, and features such as colors or dictionary entries that an old version can't
 * store. For DXF, changesIn() joins both; for DWG, it hands over to compatibilityReport().
 * formatThatHolds() compares these texts for the drawing's own version and a newer one. An empty
 * string means that nothing is lost, and callers rely on this to leave out separators and whole
 * sentences.
 */
#include "objects/older_versions.h"

#include "annotation/hatch.h"
#include "annotation/remote_text.h"
#include "core/displayed_path.h"
#include "core/path.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/copy_filer.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/files/drawing_files.h"
#include "database/files/drawing_writer.h"
#include "database/insertion_units.h"
#include "database/layout.h"
#include "database/objects_of_class.h"
#include "database/proxy.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "database/styles/linetype_record.h"
#include "entities/viewport.h"
#include "objects/object_property.h"
#include "services/default_scales.h"

// The set drops duplicates and sorts by the names from before translation: two lines and a circle
// give "Circle, Line", each then translated. Objects that can't be opened are skipped, so the
// result can be empty even if there are ids.
OdString kindsOf(const OdDbObjectIdArray& ids) {
  std::set<OdString> kinds;
  for (OdDbObjectId id : ids) {
    if (const auto object = open<OdDbObject>(id)) kinds.insert(kindNameOf(*object));
  }
  OdString all;
  for (const OdString& kind : kinds) all += (all.empty() ? L"" : L", ") + translatedCaption(kind);
  return all;
}

// Compares only the start of the name, so a longer name with a known start gets the same caption.
// No known name starts with another one, so their order doesn't matter. Several dictionaries share
// a caption, which the caller's set then lists once. Unknown names give an empty string, which
// featuresLostInVersion() treats specially.
static OdString captionOf(const OdString& dictionary) {
  static constexpr Text setups{0, L"layout names and page setups"}, styles{0, L"multiline, leader and table styles"};
  static constexpr std::pair<const wchar_t*, Text> known[] = {{L"ACAD_GROUP", {0, L"groups"}},
                                                              {L"ACAD_FIELD", {0, L"fields"}},
                                                              {L"ACAD_FILTER", {0, L"clipping boundaries"}},
                                                              {L"ACAD_DIMASSOC", {0, L"associative dimensions"}},
                                                              {L"AcDbContextDataManager", {0, L"annotative objects"}},
                                                              {L"ACAD_SCALELIST", {0, L"scales"}},
                                                              {L"DWGPROPS", {0, L"drawing properties"}},
                                                              {L"ACAD_LAYOUT", setups},
                                                              {L"ACAD_PLOTSETTINGS", setups},
                                                              {L"ACAD_MLINESTYLE", styles},
                                                              {L"ACAD_MLEADERSTYLE", styles},
                                                              {L"ACAD_TABLESTYLE", styles}};
  for (const auto& [name, caption] : known)
    if (dictionary.starts_with(name)) return caption;
  return {};
}

// Layouts that can be recreated without loss: those with only their own viewport, and the model if it isn't plotted by
// its page setup.
static bool isUnchangedLayout(const OdDbLayout& sheet, bool hasUsualName) {
  // `usual` keeps the settings of a newly constructed object and serves as the standard that the
  // sheet is compared with.
  OdDbPlotSettings setup, usual;
  setup.setSettings(sheet.settings());
  if (sheet.modelType())
    return sheet.getCurrentStyleSheet().empty() && setup.settings().plotType == usual.settings().plotType;
  const auto block = open<OdDbBlockTableRecord>(sheet.getBlockTableRecordId());
  // One entity is the sheet's own viewport. A sheet with more counts as unchanged only if a new
  // drawing has a layout of that name, too, and its page setup equals the default one.
  return !block || block->entityCount() <= 1 || (hasUsualName && isSameByItself(setup, usual));
}

// Finds the entries of a dictionary that a new drawing doesn't have, since only these are lost.
static void findAddedEntries(const OdDbDictionary& all, const OdDbDictionary* usual, const OdString& outer,
                             std::set<OdString>& kinds) {
  for (const auto& [name, id] : all.entries()) {
    // The name of the outermost dictionary is kept through the recursion, since only that has a
    // caption: an entry "Doors" in ACAD_GROUP is reported as "groups", not by its own name.
    const OdString& kind = outer.empty() ? name : outer;
    // Stays null if there is no dictionary to compare with; then the entries count as added.
    const OdDbObjectId there = usual ? usual->getAt(name) : OdDbObjectId();
    const auto object = open<OdDbObject>(id);
    if (castTo<OdDbSortentsTable>(object.get())) continue;  // stored as the order of the entities
    const auto* sheet = castTo<OdDbLayout>(object.get());
    // Dictionaries themselves aren't reported, only what is in them, so an added but empty one is
    // no loss. Layouts are examined even if a new drawing has one of that name, as their contents
    // may differ; other entries are compared by name alone.
    if (const auto* inner = castTo<OdDbDictionary>(object.get()))
      findAddedEntries(*inner, open<OdDbDictionary>(there).get(), kind, kinds);
    else if (sheet ? !isUnchangedLayout(*sheet, !there.isNull()) : object && !there && !isStoredElsewhere(*object))
      kinds.insert(captionOf(kind));
  }
}

static bool hasSymbols(const OdDbLinetypeTableRecord& linetype) {
  for (int i = 0; i < linetype.numDashes(); ++i)
    if (const auto& dash = linetype.dashAt(i); !dash.text.empty() || dash.shapeNumber) return true;
  return false;
}

// Collects flags and names in one pass over the objects, then lists them in a fixed order. From
// version 2004 on, none of the tests can succeed and the result is empty.
OdString featuresLostInVersion(const OdDbDatabase& drawing, OdDb::DwgVersion version, bool withLayers,
                               const DwgContents* contents) {
  bool hasWeights = false, hasExactColors = false, hasTransparency = false, hasOutlines = false, hasGradients = false;
  bool hasUnprinted = false, hasScales = false, hasHidden = false;
  std::set<OdDbObjectId> linetypes;
  std::set<OdString> addedEntries;
  if (version == OdDb::kR12) {
    OdDbDatabase usual;
    // Without these, the standard scales of the drawing would be reported as added.
    addStandardScales(usual);
    findAddedEntries(*drawing.getNamedObjectsDictionary(), usual.getNamedObjectsDictionary().get(), {}, addedEntries);
    // Has to precede the loop over the objects: entries without caption that it finds in extension
    // dictionaries stay in the set and are listed as "object data".
    addedEntries.erase(OdString());  // without caption: data that nobody misses
  }
  const auto look = [&](const OdCmEntityColor& color, OdCmTransparency transparency, int lineWeight) {
    // Negative lineweights stand for by layer, by block and default, which aren't weights of the
    // object itself.
    hasWeights |= lineWeight >= 0 && version < OdDb::k2000;
    // An RGB color is lost only if it differs from the palette color of its index: pure red (255,
    // 0, 0) with index 1 survives.
    hasExactColors |=
        color.isByColor() && version < OdDb::k2004 && OdCmEntityColor::lookUpRGB(color.colorIndex()) != color.rgb();
    hasTransparency |= transparency.isByAlpha() && transparency.alpha() < 255 && version < OdDb::k2004;
  };
  for (OdDbObjectId id : version < OdDb::k2004 ? drawing.objectIds() : OdDbObjectIdArray()) {
    const auto object = open<OdDbObject>(id);
    // Skipped objects don't contribute their linetypes either.
    if (!object || (contents && contents->isSame(*object)) || isStoredElsewhere(*object)) continue;
    const auto* viewport = castTo<OdDbViewport>(object.get());
    const auto* layer = withLayers ? castTo<OdDbLayerTableRecord>(object.get()) : nullptr;
    if (const auto* entity = castTo<OdDbEntity>(object.get())) {
      look(entity->properties().color, entity->properties().transparency, entity->properties().lineWeight);
      linetypes.insert(entity->properties().linetype);
      hasScales |= version == OdDb::kR12 && entity->linetypeScale() != 1;
      hasHidden |= version == OdDb::kR12 && entity->visibility() == OdDb::kInvisible;
    } else if (layer && !layer->isDependent()) {
      look(layer->color(), layer->transparency(), layer->lineWeight());
      // Defpoints isn't plotted in any case, so its setting is no loss.
      hasUnprinted |= version < OdDb::k2000 && !layer->isPlottable() && !equalNoCase(layer->getName(), L"Defpoints");
    }
    // Casts again because `layer` is null without `withLayers`, while linetypes used by layers
    // have to be examined in both cases.
    if (const auto* any = castTo<OdDbLayerTableRecord>(object.get())) linetypes.insert(any->linetypeObjectId());
    if (version != OdDb::kR12) continue;
    const auto* block = castTo<OdDbBlockTableRecord>(object.get());
    const bool isReference = block && block->isFromExternalReference();
    const bool isToldElsewhere = isReference || viewport || castTo<OdDbLayout>(object.get()) ||
                                 castTo<OdDbLayerTable>(object.get());  // reported elsewhere or recreated
    // There is no usual dictionary to compare with, so whatever an object carries here counts as
    // added, unless it is stored elsewhere.
    if (const auto own = open<OdDbDictionary>(isToldElsewhere ? OdDbObjectId() : object->extensionDictionary()))
      findAddedEntries(*own, nullptr, {}, addedEntries);
    const auto* hatch = castTo<OdDbHatch>(object.get());
    hasGradients |= hatch && hatch->hatchObjectType() == OdDbHatch::kGradientObject;
    hasOutlines |= viewport && viewport->isNonRectClipOn();
  }
  OdArray<OdString> states;
  if (version == OdDb::kR12) drawing.getLayerStateManager()->getLayerStateNames(states, false, false);
  OdString all;
  const auto add = [&](bool isThere, const OdString& name) {
    if (isThere) all += (all.empty() ? L"" : L", ") + name;
  };
  add(hasWeights, Text{0, L"lineweights"});
  add(hasExactColors, Text{0, L"exact colors"});
  add(hasTransparency, Text{0, L"transparency"});
  add(hasScales, Text{0, L"object linetype scales"});
  add(hasHidden, Text{0, L"object visibility"});
  OdString lettered;
  // Linetypes were collected as a set of ids, so one that many objects use is named once.
  for (OdDbObjectId id : version == OdDb::kR12 ? linetypes : std::set<OdDbObjectId>())
    if (const auto linetype = open<OdDbLinetypeTableRecord>(id); linetype && hasSymbols(*linetype))
      lettered += (lettered.empty() ? L"" : L", ") + linetype->getName();
  add(!lettered.empty(), formatText(Text{0, L"texts and shapes in linetypes (%s)"}, lettered));
  add(hasOutlines, Text{0, L"outlines of viewports"});
  add(hasGradients, Text{0, L"gradients"});
  add(hasUnprinted, Text{0, L"plot settings of layers"});
  add(states.length() > 0, Text{0, L"layer states"});
  for (const OdString& kind : addedEntries) add(true, kind.empty() ? OdString(Text{0, L"object data"}) : kind);
  return all;
}

// In the DWG branch, `which` is overwritten but `simpler` is appended to, so callers should pass
// an empty array for the latter. Objects that aren't entities count as stored whole.
int countLeftOut(OdDbDatabase& drawing, SaveFormat format, OdDbObjectIdArray* which, OdDbObjectIdArray* simpler) {
  if (format.isDxf) return countLeftOut(drawing, format.version, which, simpler);
  const DwgContents contents(drawing, format.version);
  OdDbObjectIdArray lost;
  for (OdDbObjectId id : drawing.objectIds()) {
    const auto entity = open<OdDbEntity>(id);
    const DwgSupport support = entity ? contents.supportOf(*entity) : DwgSupport::kWhole;
    if (support == DwgSupport::kNone) lost.append(id);
    if (support == DwgSupport::kSimpler && simpler) simpler->append(id);
  }
  if (which) *which = lost;
  return lost.length();
}

// The oldest version has only one layout: the others are lost as a whole.
OdString contentsLostIn(OdDbDatabase& drawing, SaveFormat format, OdDbObjectIdArray* simpler) {
  OdDbObjectIdArray ids;
  // `count` starts with everything left out, and each lost sheet takes its own objects off: if 13
  // are left out and the sheet Second has 12 of them, "the sheet Second and 1 object" remains.
  // With 12 left out, only the sheet is named.
  int count = countLeftOut(drawing, format, &ids, simpler), number = 0;
  if (!count) return {};
  OdString sheets;
  const auto table = drawing.getBlockTable();
  for (OdDbObjectId id : table->newIterator()) {
    const auto record = open<OdDbBlockTableRecord>(id);
    // The model and the current paper space are kept, and blocks that aren't layouts leave their
    // objects in the count. For other versions every record is skipped, so no sheets are named.
    if (format.version != OdDb::kR12 || !record->isLayout() || id == drawing.getModelSpaceId() ||
        id == drawing.getPaperSpaceId()) {
      continue;
    }
    int objects = 0;
    for (auto entities = record->newIterator(); !entities.done(); entities.step()) ++objects;
    const auto layout = open<OdDbLayout>(record->getLayoutId());
    // Sheets without objects aren't mentioned.
    if (!objects || !layout) continue;
    count -= objects;
    sheets += (number++ ? L", " : L"") + layout->getLayoutName();
  }
  OdString all =
      number ? OdString(number == 1 ? Text{0, L"the sheet "} : Text{0, L"the sheets "}) + sheets : OdString();
  if (count <= 0) return all;
  all += formatText(count == 1 ? Text{0, L"%s%d object"} : Text{0, L"%s%d objects"}, number ? Text{0, L" and "} : L"",
                    count);
  if (const OdString kinds = kindsOf(ids); !kinds.empty()) all += L" (" + kinds + L")";
  return all;
}

static OdString changesIn(OdDbDatabase& drawing, SaveFormat format) {
  if (!format.isDxf) return compatibilityReport(drawing, format.version);
  OdDbObjectIdArray simpler;
  // Has to come first, since it fills `simpler` for the list below.
  OdString all = contentsLostIn(drawing, format, &simpler);
  // Layer properties are left out here because this program restores them; simplificationsIn()
  // includes them for the sake of other programs.
  for (const OdString& others : {kindsOf(simpler), featuresLostInVersion(drawing, format.version, false)})
    if (!others.empty()) all += (all.empty() ? L"" : L", ") + others;
  return all;
}

// The DXF text expects a list of things, as in "version 2000 cannot hold transparency"; the DWG
// text expects whole clauses, as in "in version 2000 3 multileaders become texts and lines".
static OdString sentence(SaveFormat format, const OdString& changes) {
  const Text text = format.isDxf ? Text{0, L"version %s cannot hold %s"} : Text{0, L"in version %s %s"};
  return changes.empty() ? OdString() : formatText(text, nameOfVersion(format.version), changes);
}

OdString lostIn(OdDbDatabase& drawing, SaveFormat format) { return sentence(format, changesIn(drawing, format)); }

OdString simplificationsIn(const OdDbDatabase& drawing, SaveFormat format) {
  const OdDb::DwgVersion version = format.version;
  const OdString name = nameOfVersion(version);
  if (!format.isDxf) {
    const OdString changes = compatibilityReport(drawing, version);
    return changes.empty() ? OdString() : formatText(Text{0, L"\nIn version %s %s."}, name, changes);
  }
  OdString told;
  OdString parts = featuresLostInVersion(drawing, version);
  // A drawing without a unit has none to lose.
  if (version < OdDb::k2000 && drawing.insunits() != OdDb::kUnitsUndefined)
    parts += (parts.empty() ? L"" : L", ") + OdString(Text{0, L"the unit of the drawing"});
  if (!parts.empty())
    told += formatText(Text{0, L"\nVersion %s does not support these data, which were not saved: %s."}, name, parts);
  if (const OdString kinds = kindsOf(newerThanVersion(drawing, version)); !kinds.empty())
    told += formatText(version == OdDb::kR12 ? Text{0, L"\nVersion %s simplifies these objects: %s."}
                                             : Text{0, L"\nPrograms of version %s may not show: %s."},
                       name, kinds);
  return told;
}

FittingFormat formatThatHolds(OdDbDatabase& drawing, SaveFormat own) {
  // Keeps the kind of file and never goes below the drawing's own version, so `own == newer` means
  // that there is nothing newer to switch to.
  const SaveFormat newer{own.isDxf, std::max(own.version, OdDb::kDefaultVersion)};
  if (!own.isDxf && own == newer) return {own, {}};  // looking at each object would take as long as writing it
  const OdString changes = changesIn(drawing, own);
  if (changes.empty() || own == newer) return {own, sentence(own, changes)};
  // Solids that can't be parsed are stored in their original format version, which newer files can't contain.
  OdDbObjectIdArray here, there;
  // The second count is needed only if the newer version leaves something out; otherwise `there`
  // is empty and `holdsMore` is false anyway.
  if (countLeftOut(drawing, newer, &there)) countLeftOut(drawing, own, &here);
  const std::set<OdDbObjectId> missing(here.begin(), here.end());
  // True if the newer version would drop an object that the own one keeps: with A missing in the
  // own version but A and B in the newer one, B decides for staying.
  const bool holdsMore = std::ranges::any_of(there, [&](OdDbObjectId id) { return !missing.contains(id); });
  const OdString anyhow = changesIn(drawing, newer);
  // The same text for both versions means that switching gains nothing. After a switch, `lost`
  // tells what even the newer version can't hold and may be empty, while `whyNewer` is never
  // empty, as `changes` isn't.
  return holdsMore || changes == anyhow ? FittingFormat{own, sentence(own, changes)}
                                        : FittingFormat{newer, sentence(newer, anyhow), sentence(own, changes)};
}
