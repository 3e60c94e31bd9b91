#include "services/shown_files.h"

#include "annotation/followers.h"
#include "annotation/hatch.h"
#include "annotation/multileader.h"
#include "annotation/remote_text.h"
#include "blocks/block_reference.h"
#include "blocks/dynamic_block.h"
#include "blocks/proxy_entity.h"
#include "core/missing_files.h"
#include "core/path.h"
#include "core/real_path.h"
#include "core/short_list.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/dictionary.h"
#include "database/draw_order.h"
#include "database/drawing_file.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/files/support_files.h"
#include "database/follow_up.h"
#include "database/followed_files.h"
#include "database/id_set.h"
#include "database/layout.h"
#include "database/objects_of_class.h"
#include "database/stand_ins.h"
#include "database/styles/layer_record.h"
#include "database/styles/material.h"
#include "editor/imported_tool.h"
#include "entities/curve.h"
#include "entities/light.h"
#include "entities/picture.h"
#include "entities/previews.h"
#include "entities/solid.h"
#include "entities/spatial_index.h"
#include "graphics/draw.h"
#include "images/raster_definition.h"
#include "images/raster_image.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"
#include "services/references.h"
#include "tables/data_link.h"
#include "tables/table_style.h"
#include "tables/text_fields.h"
#include "windows/choice_box.h"
#include "windows/read_files.h"

namespace {

struct ShownFile {
  OdDbObjectId id;  // of what shows it
  NamedFile named;
};

std::vector<ShownFile> textsIn(const OdDbDatabase& drawing) {
  std::vector<ShownFile> files;
  for (OdDbObjectId id : objectsOfClass(drawing, RText::desc()))
    if (const auto text = open<RText>(id); !text->isStringExpression()) files.push_back({id, text->file()});
  return files;
}

// Unloaded references leave theirs behind: of these nothing shows.
template <class T, class Shown>
void addDefinitions(const OdDbDatabase& drawing, OdDbObjectId (Shown::*definitionOf)() const,
                    std::vector<ShownFile>& files) {
  IdSet used;
  for (OdDbObjectId id : objectsOfClass(drawing, Shown::desc())) used.add((*open<Shown>(id).*definitionOf)());
  for (OdDbObjectId id : objectsOfClass(drawing, T::desc()))
    if (const auto definition = open<T>(id); definition->isLoaded() && used.has(id))
      files.push_back({id, asNamedBy(workOf(drawing), {workNaming(*definition), definition->foundFile()})});
}

// Of a reference, those that another one shows, or the drawing itself.
std::vector<OdDbObjectId> insertionsWithin(OdDbObjectId outer, OdDbObjectId inner) {
  std::vector<OdDbObjectId> found = open<OdDbBlockTableRecord>(inner)->getBlockReferenceIds();
  std::erase_if(found, [&](OdDbObjectId id) {
    const auto around = open<OdDbBlockTableRecord>(open<OdDbEntity>(id)->ownerId());
    if (!outer) return !around->isLayout();
    return around->objectId() != outer && referenceBehind(*outer.database(), around->getName()) != outer;
  });
  return found;
}

// Those that no way leads to but through files that don't pass, and insertions that show others on such a way. A
// missing file leads nowhere.
std::vector<ShownFile> referencesIn(OdDbDatabase& drawing, const FileTest& passes) {
  OdDbXrefGraph graph;
  OdDbXrefGraph::getFrom(&drawing, graph, true);
  const auto named = [&](const OdDbXrefGraphNode& outer, const OdDbXrefGraphNode& inner) {
    const OdDbObjectId there = nestedBehind(inner.btrId, outer.btrId);
    const OdString& read = inner.database->state().originalFile;  // its name may lead elsewhere by now
    return asNamedBy(
        workOf(drawing),
        {.work = workNaming(*open<OdDbObject>(there ? there : inner.btrId)), .file = read, .isLoaded = true});
  };
  std::vector<const OdDbXrefGraphNode*> usable{graph.rootNode()};
  const auto isLeft = [&](const auto& node) { return std::ranges::find(usable, &*node) == usable.end(); };
  for (size_t i = 0; i < usable.size(); ++i)
    for (const OdDbXrefGraphNode* inner : usable[i]->outgoing)
      if (isLeft(inner) && (!inner->database || (usable[i]->database && passes(named(*usable[i], *inner)))))
        usable.push_back(inner);
  std::vector<std::pair<const OdDbXrefGraphNode*, const OdDbXrefGraphNode*>> refused;
  for (const OdDbXrefGraphNode* outer : usable)
    for (const OdDbXrefGraphNode* inner : outer->outgoing)
      if (outer->btrId && outer->database && inner->database && !isLeft(inner) && !passes(named(*outer, *inner)))
        refused.emplace_back(outer, inner);
  std::vector<ShownFile> files;
  for (const auto& [outer, inner] : refused)
    for (OdDbObjectId id : insertionsWithin(outer->btrId, inner->btrId)) files.push_back({id, named(*outer, *inner)});
  for (const auto& node : graph.nodes()) {
    if (!isLeft(node)) continue;
    const size_t before = files.size();
    for (const OdDbXrefGraphNode* outer : node->incoming)
      if (node->database && outer->database) files.push_back({node->btrId, named(*outer, *node)});
    if (files.size() == before) files.push_back({node->btrId, {}});  // no file that is there names it
  }
  return files;
}

std::vector<ShownFile> shownFiles(OdDbDatabase& drawing, const FileTest& passes) {
  std::vector<ShownFile> files = textsIn(drawing);
  addDefinitions<OdDbRasterImageDef>(drawing, &OdDbRasterImage::imageDefId, files);
  addDefinitions<OdDbUnderlayDefinition>(drawing, &OdDbUnderlayReference::definitionId, files);
  std::erase_if(files, [&](const ShownFile& one) { return !fileExists(one.named.file) || passes(one.named); });
  std::ranges::move(referencesIn(drawing, passes), std::back_inserter(files));
  return files;
}

// References that only others show, and which of these names them.
std::map<OdDbObjectId, Work> nestedIn(OdDbDatabase& drawing) {
  OdDbXrefGraph graph;
  OdDbXrefGraph::getFrom(&drawing, graph, true);
  std::map<OdDbObjectId, Work> nested;
  for (const auto& node : graph.nodes()) {
    if (!node->btrId || std::ranges::find(node->incoming, graph.rootNode()) != node->incoming.end()) continue;
    const OdDbDatabase* outer = node->incoming.empty() ? nullptr : node->incoming[0]->database;
    nested.emplace(node->btrId, outer ? workOf(*outer) : Work());
  }
  return nested;
}

// What keeps names of files in the drawing itself.
std::vector<PathIn> namesIn(OdDbDatabase& drawing) {
  const std::map<OdDbObjectId, Work> nested = nestedIn(drawing);
  std::vector<PathIn> places = filesNamedBy(drawing);
  std::erase_if(places, [&](const PathIn& place) { return nested.contains(place.id) || storedPath(place).empty(); });
  return places;
}

NamedFile fileNamedIn(const PathIn& place, const Work& work) {
  const OdRxClass* type = place.id.objectClass();
  return {.work = work, .file = fileMeant(place), .isText = type == RText::desc() || type == OdDbDataLink::desc()};
}

std::vector<NamedFile> filesNamedIn(OdDbDatabase& drawing) {
  std::vector<NamedFile> files;
  for (const PathIn& place : namesIn(drawing))
    files.push_back(fileNamedIn(place, workNaming(*open<OdDbObject>(place.id), place.index)));
  return files;
}

// What is missing may turn up beside the drawing.
bool isOfProject(const Work& work, const NamedFile& named) {
  return named.work == work || belongsTo(work, {named.work, named.file.empty() ? named.work.path : named.file});
}

// Who counts as the one who named it, from what its work may do with it.
Namer namerFor(const NamedFile& named) {
  if (named.file.empty() || !mayUse(named)) return Namer::kOther;
  return named.isText && !mayWrite(named) ? Namer::kOtherButRead : Namer::kUser;
}

std::vector<NamedFile> namesOf(const std::vector<ShownFile>& files) {
  std::vector<NamedFile> names;
  for (const ShownFile& file : files) names.push_back(file.named);
  return names;
}

std::vector<NamedFile> namedAtWork() {
  OdDbDatabase* const drawing = workingDatabase();
  if (!drawing) return {};
  std::vector<NamedFile> files = filesNamedIn(*drawing);
  std::ranges::move(namesOf(shownFiles(*drawing, mayUse)), std::back_inserter(files));
  return files;
}

class BlocksOf final : public OdDbDwgFiler {
 public:
  explicit BlocksOf(const OdDbObject& object) { object.dxfOutFields(*this); }
  std::vector<OdDbObjectId> blocks, others;

 private:
  void wrHardPointerId(OdDbObjectId id) override {
    (id.objectClass() == OdDbBlockTableRecord::desc() ? blocks : others).push_back(id);
  }
};

// Blocks are also shown by dimensions, leaders and tables, as their pictures, arrowheads and contents, by what their
// styles name, and by objects of other programs.
class Holders {
 public:
  explicit Holders(const OdDbDatabase& drawing) {
    for (const wchar_t* type : {L"AcDbDimension", L"AcDbLeader", L"AcDbMLeader", L"AcDbTable", L"AcDbProxyEntity"})
      for (OdDbObjectId id : objectsOfClass(drawing, OdRxClass::find(type))) {
        const BlocksOf own(*open<OdDbObject>(id));
        for (OdDbObjectId block : own.blocks) shownBy_[block].push_back(id);
        for (OdDbObjectId style : own.others)
          for (OdDbObjectId block : blocksOfStyle(style)) shownBy_[block].push_back(id);
      }
  }
  // A file, what comes from it, and all blocks and what shows these around it.
  IdSet of(OdDbObjectId file) const {
    std::vector<OdDbObjectId> left = symbolsOfReference(file);
    IdSet found;
    for (left.push_back(file); !left.empty();) {
      const OdDbObjectId id = left.back();
      left.pop_back();
      if (!found.add(id)) continue;
      if (const auto shown = open<OdDbEntity>(id)) left.push_back(shown->ownerId());
      const auto block = open<OdDbBlockTableRecord>(id);
      if (!block) continue;
      const auto others = shownBy_.find(id);
      for (const auto& around : {std::vector<OdDbObjectId>(block->getBlockReferenceIds()), referencesAround(id),
                                 others == shownBy_.end() ? std::vector<OdDbObjectId>() : others->second})
        left.insert(left.end(), around.begin(), around.end());
    }
    return found;
  }

 private:
  const std::vector<OdDbObjectId>& blocksOfStyle(OdDbObjectId id) {
    const auto [at, isNew] = blocksOfStyles_.try_emplace(id);
    if (const auto style = isNew ? open<OdDbObject>(id) : Opened<OdDbObject>()) at->second = BlocksOf(*style).blocks;
    return at->second;
  }
  std::map<OdDbObjectId, std::vector<OdDbObjectId>> shownBy_, blocksOfStyles_;
};

void leaveOut(OdDbObjectId id) {
  if (const auto image = open<OdDbRasterImageDef>(id, OdDb::kForWrite)) return image->unload(true);
  if (const auto underlay = open<OdDbUnderlayDefinition>(id, OdDb::kForWrite)) return underlay->unload();
  if (const auto shown = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)) return void(shown->erase());
  const OdString name = nameOfObject(id);                                   // it goes along with what showed it
  if (OdDbXRefMan::unload(id) == eOk) emptyBlocksOf(*id.database(), name);  // they may be inserted by themselves
}

std::vector<OdDbObjectId> findRefused(OdDbDatabase& drawing) {
  IdSet refused;
  for (const ShownFile& one : referencesIn(drawing, mayUse))
    if (open<OdDbBlockTableRecord>(one.id)) refused.add(one.id);
  return refused.all();
}

int beingBrought = 0;  // the user will be asked

// The drawing may use them, but not the one that has named them until now.
void markUnasked(OdDbObjectId copy, const OdDbDatabase& source) {
  static const OdRxClass* const types[] = {OdDbLight::desc(), OdDbMaterial::desc(), OdDbDataLink::desc()};
  if (beingBrought || std::ranges::find(types, copy.objectClass()) == std::end(types)) return;
  const Work work = workOf(*copy.database());
  const auto isRefused = [&](const PathIn& place) {
    const NamedFile named = fileNamedIn(place, workOf(source));
    return !named.file.empty() && mayUse({work, named.file}) && !mayUse(named) && !belongsTo(work, named);
  };
  if (isStoredElsewhere(*open<OdDbObject>(copy))) return;
  for (const PathIn& place : pathsIn(copy))
    if (isRefused(place)) setNamer(place, Namer::kOther);
}

[[maybe_unused]] const bool isInstalled = (
    refusedReferences = findRefused, markRefusedFiles = markUnasked, namedInDrawing = namedAtWork,
    drawTextsAnew =
        [] {
          if (!workingDatabase()) return;
          for (OdDbObjectId id : objectsOfClass(*workingDatabase(), RText::desc())) open<RText>(id)->regenerate();
        },
    mayLeadTo =
        [](const PathIn& place, const OdString& file) {
          return mayUse({workNaming(*open<OdDbObject>(place.id), place.index), file});
        },
    mayTakeIn =
        [](OdDbObjectId shown) {
          const auto entity = open<OdDbEntity>(shown);
          if (!shown || castTo<OdDbCurve>(entity.get())) return true;
          const std::vector<OdDbObjectId> refused = findRefused(*shown.database());
          if (refused.empty()) return true;
          static std::map<const OdDbDatabase*, Holders> known;  // asked for each point of a dimension
          whenFollowed([] { known.clear(); });
          const Holders& holders = known.try_emplace(shown.database(), *shown.database()).first->second;
          return std::ranges::none_of(refused, [&](OdDbObjectId id) { return holders.of(id).has(shown); });
        },
    true);

}  // namespace

void tellNewStandIns(const OdDbDatabase& drawing, const std::set<OdString>& files) {
  if (const auto left = takeUntold(workOf(drawing), files, standsIn); !left.empty()) tellStandIns(left);
}

void noteNamedFiles(OdDbDatabase& drawing, const IdSet& known) {
  for (const PathIn& place : namesIn(drawing)) {
    if (known.has(place.id)) continue;
    const NamedFile named = fileNamedIn(place, workNaming(*open<OdDbObject>(place.id), place.index));
    if (fileExists(named.file) && mayUse(named)) noteRead(realPath(named.file), workOf(drawing));
  }
}

std::vector<NamedFile> filesOfTexts(const OdDbDatabase& drawing) { return namesOf(textsIn(drawing)); }

static OdDbObjectIdArray showingAny(const std::vector<ShownFile>& shown, const OdDbObjectIdArray& ids,
                                    std::vector<NamedFile>* files) {
  OdDbObjectIdArray parts;
  if (shown.empty()) return parts;
  const Holders holders(*ids[0].database());
  for (const ShownFile& one : shown) {
    const IdSet around = holders.of(one.id);
    const size_t before = parts.size();
    std::ranges::copy_if(ids, std::back_inserter(parts), [&](OdDbObjectId id) { return around.has(id); });
    if (files && parts.size() > before) files->push_back(one.named);
  }
  return parts;
}

OdDbObjectIdArray refusedAmong(const OdDbObjectIdArray& ids, const FileTest& passes, std::vector<NamedFile>* files) {
  return ids.isEmpty() ? ids : showingAny(shownFiles(*ids[0].database(), passes), ids, files);
}

void askToTrace(OdDbObjectIdArray& ids) {
  std::vector<NamedFile> files;
  if (refusedAmong(ids, mayUse, &files).isEmpty()) return;
  askToUse(files);
  IdSet refused;
  for (OdDbObjectId id : refusedAmong(ids, mayUse)) refused.add(id);
  std::erase_if(ids, [&](OdDbObjectId id) { return refused.has(id); });
}

std::set<OdString> filesTakenInWith(const OdDbObjectIdArray& ids) {
  std::vector<NamedFile> shown;
  refusedAmong(
      ids, [](const NamedFile&) { return false; }, &shown);
  std::set<OdString> files;
  for (const NamedFile& one : shown)
    if (one.isText || one.isLoaded || isDrawingFile(one.file)) files.insert(one.file);  // pictures stay in theirs
  return files;
}

void askToTakeIn(OdDbObjectIdArray& ids) {
  askToTrace(ids);
  const std::set<OdString> files = ids.isEmpty() ? std::set<OdString>() : filesTakenInWith(ids);
  if (files.empty()) return;
  tellOutdated(outdatedReferences(*ids[0].database()));
  tellFiles(takenIn, ids[0].database()->getFilename(), files);
}

void askToTakeTexts(OdDbObjectIdArray ids) {
  std::erase_if(ids, [](OdDbObjectId id) { return id.objectClass() != RText::desc(); });
  askToTakeIn(ids);
}

IdSet shownFromElsewhere(OdDbDatabase& drawing, const FileTest& mayShow) {
  IdSet ids;
  for (const ShownFile& one : shownFiles(drawing, mayShow)) {
    ids.add(one.id);
    for (OdDbObjectId id : symbolsOfReference(one.id)) ids.add(id);
  }
  if (ids.isEmpty()) return ids;
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbRasterImage::desc()))
    if (ids.has(open<OdDbRasterImage>(id)->imageDefId())) ids.add(id);
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbUnderlayReference::desc()))
    if (ids.has(open<OdDbUnderlayReference>(id)->definitionId())) ids.add(id);
  return ids;
}

void setThumbnailFromView(OdDbDatabase& drawing, const FileTest& mayShow) {
  constexpr double longest = 256;
  OdGePoint2d screen(longest, 188);
  lmutads::getVar(L"SCREENSIZE", screen);
  const double scale = longest / std::max({screen.x, screen.y, 1.0});
  const int width = std::max(int(screen.x * scale), 64), height = std::max(int(screen.y * scale), 64);
  const OdDbObjectId block = open<OdDbLayout>(drawing.currentLayoutId())->getBlockTableRecordId();
  if (!extentsOf(block).isValid()) return drawing.setThumbnailBitmap({});
  const IdSet without = shownFromElsewhere(drawing, mayShow);
  PictureOptions options;
  options.without = &without;
  const OdGsView view = viewOfAll(block, width, height);
  drawing.setThumbnailBitmap(packedFromPicture(quickPicture({view, block, width, height, options})));
}

void letUseIn(const OdDbDatabase& drawing, const OdString& file) {
  const NamedFile named{workOf(drawing), file};
  isImportedToolAtWork() ? void(::askToUse({named})) : letUse({named});
}
void letUseHere(const OdString& file) { letUseIn(*workingDatabase(), file); }
void letUseFor(OdDbObjectId id, const OdString& file) {
  if (!fileExists(file)) return;  // it keeps the path that others gave it
  letUseIn(*id.database(), file);
  setNamer(id, Namer::kUser);
}

static std::vector<OdDbObjectId> ownBlocks(const OdDbDatabase& drawing) {
  std::vector<OdDbObjectId> blocks;
  for (OdDbObjectId id : drawing.getBlockTable()->newIterator())
    if (open<OdDbBlockTableRecord>(id)->isOrdinary()) blocks.push_back(id);
  return blocks;
}

// Another one once a block was given other contents.
static OdDbObjectId firstWithin(OdDbObjectId block) {
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(block)->newIterator()) return id;
  return block;
}

std::set<OdString> letCopyUse(const Work& copy, OdDbDatabase& drawing) {
  const Work original = workOf(drawing);
  std::vector<NamedFile> files;
  for (const PathIn& place : namesIn(drawing)) {
    const Namer namer = namerOf(*open<OdDbObject>(place.id), place.index);
    if (namer != Namer::kOther && !isSamePath(copy.path, original.path)) files.push_back(fileNamedIn(place, original));
    if (namer == Namer::kUser) continue;
    // What the user has agreed to meanwhile stays so. A new drawing belongs to a project only now.
    files.push_back(fileNamedIn(place, workOfOthers(original)));
    const auto source = drawing.state().sources.find(place.id);
    const bool isOwn =
        source != drawing.state().sources.end() && isOfProject(copy, {source->second, files.back().file});
    const Unrecorded noting(&drawing);
    setNamer(place, isOwn ? Namer::kUser : std::min(namer, namerFor(files.back())));
  }
  for (OdDbObjectId id : fileExists(original.path) ? std::vector<OdDbObjectId>() : ownBlocks(drawing)) {
    const auto source = drawing.state().sources.find(id);
    const Unrecorded noting(&drawing);
    if (source != drawing.state().sources.end() && isOfProject(copy, {source->second, {}}))
      setNamer(PathIn(id), Namer::kUser);
  }
  letUseToo(copy, files);
  std::set<OdString> known = drawing.state().readFiles;
  for (const NamedFile& named : files) known.insert(named.file);  // also what no view has shown yet
  for (const PathIn& place : filesNamedIn(std::as_const(drawing))) known.insert(fileBehind(place));
  noteKnownToo(copy, original, known);
  return known;
}

static std::vector<std::pair<OdString, OdDbObjectId>> stylesWithTable(const OdDbDatabase& drawing) {
  std::vector<std::pair<OdString, OdDbObjectId>> styles;
  for (const auto& [name, id] : open<OdDbDictionary>(drawing.getTableStyleDictionaryId())->entries())
    if (const auto style = open<OdDbTableStyle>(id); style && style->hasStartingTable()) styles.emplace_back(name, id);
  return styles;
}

static void tellStylesWithTable(const OdDbDatabase& drawing, const IdSet& known) {
  std::vector<OdString> styles;
  for (const auto& [name, id] : stylesWithTable(drawing))
    if (!known.has(id)) styles.push_back(name);
  if (!styles.empty())
    kvutPrintf(Text{0, L"\nTable styles whose starting table goes along unseen: %s"}, shortList(styles));
}

// Viewports that hide them and data of other programs take them along.
static void tellHiddenLayers(const OdDbDatabase& drawing, const IdSet& known) {
  std::vector<OdString> names;
  IdSet inPictures;  // of objects of other programs
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbProxyEntity::desc()))
    for (OdDbObjectId shown : open<OdDbProxyEntity>(id)->shownRecords()) inPictures.add(shown);
  for (OdDbObjectId id : drawing.getLayerTable()->newIterator())
    if (const auto layer = open<OdDbLayerTableRecord>(id);
        id != drawing.clayer() && !known.has(id) && !layer->isDependent() &&
        !equalNoCase(layer->getName(), L"Defpoints") &&
        (!(layer->isInUse() || inPictures.has(id)) || layer->isOff() || layer->isFrozen()))
      names.push_back(layer->getName());
  if (!names.empty()) kvutPrintf(Text{0, L"\nLayers that go along and show nothing: %s"}, shortList(names));
}

// Lines and fills alone, as in arrowheads and handles, tell nothing.
static bool holdsTexts(const OdDbBlockTableRecord& block) {
  return std::ranges::any_of(entitiesInDrawOrder(block.objectId()), [](OdDbObjectId id) {
    const auto entity = open<OdDbEntity>(id);
    const auto* insertion = castTo<OdDbBlockReference>(entity.get());
    if (insertion) return !insertion->attributes().isEmpty();
    return !castTo<OdDbCurve>(entity.get()) && !castTo<OdDbHatch>(entity.get()) && !castTo<OdDbSolid>(entity.get());
  });
}

void tellLeftOvers(const OdDbDatabase& drawing, const OdString& path) {
  OdDbObjectIdArray blocks;
  for (OdDbObjectId id : ownBlocks(drawing)) blocks.append(id);
  if (!blocks.isEmpty()) drawing.purge(blocks);
  std::vector<OdString> names;
  for (OdDbObjectId id : blocks)
    if (const auto block = open<OdDbBlockTableRecord>(id); namerOf(*block) == Namer::kOther)
      if (!block->getName().starts_with(L'_') || holdsTexts(*block)) names.push_back(block->getName());
  tellAllNames(Text{0, L"\nBlocks that go along unseen in %s: %s"}, names, fileName(path));
}

FilesBroughtAlong::FilesBroughtAlong(OdDbDatabase& drawing, const Work& source)
    : drawing_(drawing), source_(source), fonts_(fontsByPath(drawing)), fromReferences_(nestedIn(drawing)) {
  ++beingBrought;
  for (OdDbObjectId id : referencesOf(drawing)) references_.add(id);
  for (const PathIn& place : namesIn(drawing)) known_.add(place.id);
  for (const auto& [name, id] : stylesWithTable(drawing)) known_.add(id);
  for (OdDbObjectId id : drawing.getLayerTable()->newIterator()) known_.add(id);
  for (OdDbObjectId id : ownBlocks(drawing)) known_.add(firstWithin(id));
  for (const OdRxClass* type : {OdDbDataLink::desc(), OdDbLight::desc(), RText::desc(), OdDbRasterImageDef::desc(),
                                OdDbUnderlayDefinition::desc()})
    for (OdDbObjectId id : objectsOfClass(drawing, type))
      if (const auto object = open<OdDbObject>(id); isStoredElsewhere(*object))
        fromReferences_.emplace(id, workOf(*drawingBehind(*object)));
}

FilesBroughtAlong::~FilesBroughtAlong() { --beingBrought; }

void FilesBroughtAlong::askToUse(bool tellsLayers) const {
  if (tellsLayers) tellHiddenLayers(drawing_, known_);
  tellStylesWithTable(drawing_, known_);
  const Work work = workOf(drawing_);
  const auto sourceOf = [&](OdDbObjectId id) {
    if (const auto before = fromReferences_.find(id); before != fromReferences_.end()) return before->second;
    for (const auto& [block, reference] : drawing_.state().references)  // binding has made it anew
      if (reference.originals.contains(id)) return workOf(*reference.drawing);
    return source_;
  };
  std::vector<std::pair<PathIn, NamedFile>> files;
  for (const PathIn& place : namesIn(drawing_)) {
    if (known_.has(place.id) || namerOf(*open<OdDbObject>(place.id), place.index) == Namer::kOther) continue;
    NamedFile named = fileNamedIn(place, sourceOf(place.id));
    if (isOfProject(work, named)) continue;
    if (named.file.empty())  // it may come back there, and shows then if it did before
      named.file = joinPath(folderOf(work.path), storedPath(place)), named.isLoaded = !named.isText;
    files.emplace_back(place, named);
  }
  std::vector<NamedFile> asked;
  for (const auto& [place, named] : files) asked.push_back(named);
  letUseToo(work, asked);
  // The drawing may use it, but not the source, nor what came along here before.
  const auto isOpen = [&](const NamedFile& one) {
    NamedFile own = one, ofOthers = one;
    own.work = work, ofOthers.work = workOfOthers(work);
    return fileExists(one.file) && mayUse(own) && !mayUse(ofOthers) && !mayUse(one);
  };
  asked.clear();
  for (const auto& [place, named] : files)  // texts would show the path of their file
    if (isOpen(named) || place.id.objectClass() == RText::desc()) asked.push_back(named);
  std::vector<NamedFile> withReferences = asked;  // that came along, too
  for (const ShownFile& text : textsIn(drawing_))
    if (isStoredElsewhere(*open<OdDbObject>(text.id)) && !fromReferences_.contains(text.id))
      withReferences.push_back(text.named);
  ::askToUse(withReferences);
  letUseToo(work, asked);
  for (const auto& [place, named] : files) {
    setNamer(place, std::max(namerFor(named), namerOf(*open<OdDbObject>(place.id), place.index)));
    drawing_.state().sources[place.id] = named.work;
    if (isOpen(named)) leaveOut(place.id);
  }
  noteNamedFiles(drawing_, known_);
  for (const OdString& font : fontsByPath(drawing_))
    if (!fonts_.contains(font)) noteRead(realPath(font), work);
  for (OdDbObjectId id : ownBlocks(drawing_)) {
    const Work source = sourceOf(id);
    const bool isMarked =
        namerOf(*open<OdDbObject>(id)) == Namer::kOther;  // there already: it was of others there, too
    if (isMarked || known_.has(firstWithin(id)) || isOfProject(work, {source, {}})) continue;
    setNamer(PathIn(id), Namer::kOther);
    drawing_.state().sources[id] = source;
  }
  OdDbObjectIdArray references;  // their files may have changed since they were saved there
  for (OdDbObjectId id : referencesOf(drawing_)) {
    const LoadedFile last = fileLoadedLast(id);
    if (!references_.has(id) && (last.change > FileChange::kNone || !last.newlyShown.empty())) references.append(id);
  }
  tellNewVersions(followReferences(references));
}

// Sheets may show all of the model. The drawing goes on listing references of which it shows nothing any more, or which
// only a missing one shows.
static void leaveThoseOn(const OdDbObjectIdArray& sheets, const OdDbDatabase& drawing, std::vector<ShownFile>& files) {
  if (files.empty()) return;
  const auto isWritten = [&](OdDbObjectId id) {
    const auto block = open<OdDbBlockTableRecord>(id);
    return block && block->isLayout() &&
           (sheets.isEmpty() || id == drawing.getModelSpaceId() || sheets.contains(block->getLayoutId()));
  };
  const auto isOnThem = [&, holders = Holders(drawing)](OdDbObjectId id) {
    return std::ranges::any_of(holders.of(id).all(), isWritten);
  };
  IdSet definitions;
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbRasterImage::desc()))
    if (isOnThem(id)) definitions.add(open<OdDbRasterImage>(id)->imageDefId());
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbUnderlayReference::desc()))
    if (isOnThem(id)) definitions.add(open<OdDbUnderlayReference>(id)->definitionId());
  std::erase_if(files, [&](const ShownFile& one) { return !definitions.has(one.id) && !isOnThem(one.id); });
}

WithoutRefusedFiles::WithoutRefusedFiles(OdDbDatabase& drawing, const OdDbObjectIdArray& sheets) : drawing_(drawing) {
  tellWhatIsOld(drawing);
  const std::vector<OdDbObjectId> asked = findRefused(drawing);
  std::vector<ShownFile> shown = shownFiles(drawing, mayUse);
  leaveThoseOn(sheets, drawing, shown);
  askToSend(namesOf(shown));
  const std::vector<ShownFile> refused = shownFiles(drawing, mayUse);
  OdDbObjectIdArray agreed;
  std::ranges::copy_if(asked, std::back_inserter(agreed),
                       [&](OdDbObjectId id) { return !std::ranges::count(refused, id, &ShownFile::id); });
  {
    const Unrecorded following(&drawing);  // as if he had agreed when the drawing was opened
    const std::vector<ChangedFile> followed = followReferences(agreed);
    if (!followed.empty()) followUpNow(&drawing), tellNewVersions(followed), drawing.state().hasFollowedSince = true;
  }
  takeDrawnFrom(), takeDrawnWithout();  // the window has drawn meanwhile
  if (refused.empty()) return;
  without_.emplace(drawing);
  for (const ShownFile& one : refused) leaveOut(one.id);
}

void noteWritten(const OdDbEntity& entity) {
  const auto owner = open<OdDbEntity>(entity.ownerId());
  const OdDbDatabase* const drawing = drawingBehind(owner ? *owner : entity);
  if (drawing != entity.database()) noteDrawnFrom(nameOfWork(*drawing));
}

WithoutRefusedFiles::~WithoutRefusedFiles() {
  const std::set<OdString> shown = takeDrawnFrom();
  std::set<OdString> standIns = standInsIn(drawing_);
  std::erase_if(standIns, [&](const OdString& file) { return !shown.contains(file); });
  tellStandIns(standIns);
  tellFiles(Text{0, L"\nShown from other files: %s"}, drawing_.getFilename(), shown);
}

// The blocks that sheets and the model show, at any depth. Dynamic ones show what they hide in another state.
static IdSet shownBlocks(const OdDbDatabase& drawing, bool withinDynamic) {
  IdSet shown;
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbMLeader::desc()))
    if (const MLeaderLook& look = open<OdDbMLeader>(id)->look(); look.content == MLeaderLook::kBlock)
      shown.add(look.block);
  for (OdDbObjectId id : drawing.getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);  // or the picture of a dimension
    const bool mayBePicture = block->isAnonymous() || belongsToReference(*block);
    if (block->isLayout() || (mayBePicture && block->getBlockReferenceIds().isEmpty())) shown.add(id);
  }
  for (size_t i = 0; i < shown.all().size(); ++i) {
    const auto block = open<OdDbBlockTableRecord>(shown.all()[i]);
    if (!block || (!withinDynamic && (block->isAnonymous() || isDynamic(*block)))) continue;
    for (OdDbObjectId id : block->newIterator())
      if (const auto insertion = open<OdDbBlockReference>(id); insertion && insertion->visibility() == OdDb::kVisible)
        if (shown.add(insertion->blockTableRecord())) shown.add(insertedBlock(*insertion));
  }
  return shown;
}

void noteBegunElsewhere(OdDbDatabase& drawing, const OdString& path) {
  const OdString before = drawing.getFilename();
  const bool isBeside = isSamePath(folderOf(before), folderOf(path));
  if (!fileExists(before) || isBeside || mayUse({path, before}) || mayUse({before, path})) return;
  const Unrecorded noting(&drawing);
  for (OdDbObjectId id : ownBlocks(drawing))
    if (holdsTexts(*open<OdDbBlockTableRecord>(id))) setNamer(PathIn(id), Namer::kOther);
}

static std::set<OdString> clippedBlocks(const OdDbDatabase& drawing) {
  std::set<OdString> names;
  for (OdDbObjectId id : drawing.getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);
    if (block->isFromExternalReference()) continue;  // its file stays where it is
    OdGiClipBoundary clip;
    for (OdDbObjectId insertion : block->getBlockReferenceIds())
      if (const auto shown = open<OdDbBlockReference>(insertion); shown && shown->clipBoundary(clip))
        names.insert(nameOfObject(insertedBlock(*shown)));
  }
  return names;
}

void tellClipped(const OdDbDatabase& part) {
  if (const auto clipped = clippedBlocks(part); !clipped.empty())
    kvutPrintf(Text{0, L"\nClipped blocks go along whole: %s"}, shortList({clipped.begin(), clipped.end()}));
}

void tellUnseen(const OdDbDatabase& part, bool isFile) {
  const IdSet seen = shownBlocks(part, true);
  std::optional<IdSet> seenBefore;
  // Some blocks hide others on purpose: they matter when the user has them before his eyes.
  const auto isSeenBeside = [&](const OdString& name) {
    if (!workingDatabase()) return false;
    if (!seenBefore) seenBefore = shownBlocks(*workingDatabase(), false);
    return seenBefore->has(workingDatabase()->getBlockTable()->getAt(name));
  };
  std::vector<OdString> names;
  for (OdDbObjectId id : part.getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);
    const OdString& name = block->getName();
    if (!seen.has(id) && holdsTexts(*block) && (block->getBlockReferenceIds().isEmpty() || isSeenBeside(name)))
      names.push_back(name);
  }
  if (!names.empty()) kvutPrintf(Text{0, L"\nBlocks that go along unseen: %s"}, shortList(names));
  if (isFile) tellClipped(part);
  if (isFile) tellHiddenLayers(part, {});
  tellStylesWithTable(part, {});
}
