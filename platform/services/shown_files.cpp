#include "services/shown_files.h"

#include "annotation/remote_text.h"
#include "blocks/block_reference.h"
#include "core/path.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "database/id_set.h"
#include "database/objects_of_class.h"
#include "database/styles/material.h"
#include "entities/light.h"
#include "images/raster_definition.h"
#include "images/raster_image.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"
#include "tables/data_link.h"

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

// What lies in the folder of the drawing, as the reference does that names it there, is the drawing's own.
NamedFile namedFor(const OdDbDatabase& drawing, const NamedFile& named) {
  const OdString work = nameOfWork(drawing);
  return belongsTo(work, named) ? NamedFile{work, named.file} : named;
}

template <class T>
void addDefinitions(const OdDbDatabase& drawing, std::vector<ShownFile>& files) {
  for (OdDbObjectId id : objectsOfClass(drawing, T::desc()))
    if (const auto definition = open<T>(id); definition->isLoaded())
      files.push_back({id, namedFor(drawing, {nameOfWork(*drawingBehind(*definition)), definition->foundFile()})});
}

// Those that no way leads to but through files that don't pass. A missing file leads nowhere.
std::vector<ShownFile> referencesIn(OdDbDatabase& drawing, const FileTest& passes) {
  OdDbXrefGraph graph;
  OdDbXrefGraph::getFrom(&drawing, graph, true);
  const auto named = [&](const OdDbXrefGraphNode& outer, const OdDbXrefGraphNode& inner) {
    return namedFor(drawing, {nameOfWork(*outer.database), inner.database->getFilename()});
  };
  std::vector<const OdDbXrefGraphNode*> usable{graph.rootNode()};
  const auto isLeft = [&](const auto& node) { return std::ranges::find(usable, &*node) == usable.end(); };
  for (size_t i = 0; i < usable.size(); ++i)
    for (const OdDbXrefGraphNode* inner : usable[i]->outgoing)
      if (isLeft(inner) && (!inner->database || (usable[i]->database && passes(named(*usable[i], *inner)))))
        usable.push_back(inner);
  std::vector<ShownFile> files;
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
  addDefinitions<OdDbRasterImageDef>(drawing, files), addDefinitions<OdDbUnderlayDefinition>(drawing, files);
  std::erase_if(files, [&](const ShownFile& one) { return passes(one.named); });
  std::ranges::move(referencesIn(drawing, passes), std::back_inserter(files));
  return files;
}

// What names files and doesn't show them.
const OdRxClass* const naming[] = {OdDbLight::desc(), OdDbMaterial::desc(), OdDbDataLink::desc()};

std::vector<OdString> filesOf(OdDbObjectId id) {
  std::vector<OdString> files;
  for (const PathIn& place : pathsIn(id)) files.push_back(fileBehind(place));
  return files;
}

std::vector<ShownFile> namedFiles(OdDbDatabase& drawing, const std::function<bool(OdDbObjectId)>& isWanted) {
  std::vector<ShownFile> files = shownFiles(drawing, [](const NamedFile&) { return false; });
  std::erase_if(files, [&](const ShownFile& one) { return !isWanted(one.id); });
  for (const OdRxClass* type : naming)
    for (OdDbObjectId id : objectsOfClass(drawing, type)) {
      if (!isWanted(id)) continue;
      for (const OdString& file : filesOf(id)) files.push_back({id, {nameOfWork(drawing), file}});
    }
  std::erase_if(files, [](const ShownFile& one) { return !fileExists(one.named.file); });
  return files;
}

std::vector<NamedFile> namesOf(const std::vector<ShownFile>& files) {
  std::vector<NamedFile> names;
  for (const ShownFile& file : files) names.push_back(file.named);
  return names;
}

// A file, what comes from it, and all blocks and insertions around these.
IdSet whatHolds(OdDbObjectId file) {
  std::vector<OdDbObjectId> left = symbolsOfReference(file);
  IdSet found;
  for (left.push_back(file); !left.empty();) {
    const OdDbObjectId id = left.back();
    left.pop_back();
    if (!found.add(id)) continue;
    if (const auto insertion = open<OdDbEntity>(id)) left.push_back(insertion->ownerId());
    const auto block = open<OdDbBlockTableRecord>(id);
    if (!block) continue;
    for (const auto& around : {std::vector<OdDbObjectId>(block->getBlockReferenceIds()), referencesAround(id)})
      left.insert(left.end(), around.begin(), around.end());
  }
  return found;
}

void leaveOut(OdDbObjectId id) {
  if (const auto image = open<OdDbRasterImageDef>(id, OdDb::kForWrite)) return image->unload(true);
  if (const auto underlay = open<OdDbUnderlayDefinition>(id, OdDb::kForWrite)) return underlay->unload();
  if (const auto text = open<RText>(id, OdDb::kForWrite, kOpenOnLockedLayer)) return void(text->erase());
  if (std::ranges::find(naming, id.objectClass()) != std::end(naming)) {
    for (const PathIn& place : pathsIn(id)) storePath(place, {});
    return;
  }
  OdDbXRefMan::unload(id);
  emptyBlocksOf(*id.database(), open<OdDbBlockTableRecord>(id)->getName());  // they may be inserted by themselves
}

std::vector<OdDbObjectId> findRefused(OdDbDatabase& drawing) {
  IdSet refused;
  for (const ShownFile& one : referencesIn(drawing, mayUse)) refused.add(one.id);
  return refused.all();
}

int beingBrought = 0;  // the user will be asked

// The drawing may use them, but not the one that has named them until now.
void leaveOutUnasked(OdDbObjectId copy, const OdDbDatabase& source) {
  if (beingBrought || std::ranges::find(naming, copy.objectClass()) == std::end(naming)) return;
  const OdString work = nameOfWork(*copy.database());
  const auto isRefused = [&](const OdString& file) {
    const NamedFile named{nameOfWork(source), file};
    return !file.empty() && mayUse({work, file}) && !mayUse(named) && !belongsTo(work, named);
  };
  if (!isStoredElsewhere(*open<OdDbObject>(copy)) && std::ranges::any_of(filesOf(copy), isRefused)) leaveOut(copy);
}

[[maybe_unused]] const bool isInstalled = (
    refusedReferences = findRefused, leaveOutRefusedFiles = leaveOutUnasked,
    mayTakeIn =
        [](OdDbObjectId shown) {
          const auto entity = open<OdDbEntity>(shown);
          if (!shown || (entity && !castTo<OdDbBlockReference>(entity.get()))) return true;
          return std::ranges::none_of(findRefused(*shown.database()),
                                      [&](OdDbObjectId reference) { return whatHolds(reference).has(shown); });
        },
    true);

}  // namespace

std::vector<NamedFile> filesOfTexts(const OdDbDatabase& drawing) { return namesOf(textsIn(drawing)); }

std::vector<NamedFile> filesNamedIn(OdDbDatabase& drawing) {
  return namesOf(namedFiles(drawing, [](OdDbObjectId) { return true; }));
}

OdDbObjectIdArray refusedAmong(const OdDbObjectIdArray& ids, const FileTest& passes, std::vector<NamedFile>* files) {
  OdDbObjectIdArray parts;
  if (ids.isEmpty()) return parts;
  for (const ShownFile& one : shownFiles(*ids[0].database(), passes)) {
    const IdSet around = whatHolds(one.id);
    const size_t before = parts.size();
    std::ranges::copy_if(ids, std::back_inserter(parts), [&](OdDbObjectId id) { return around.has(id); });
    if (files && parts.size() > before) files->push_back(one.named);
  }
  return parts;
}

void askToTakeIn(OdDbObjectIdArray& ids) {
  std::vector<NamedFile> files;
  if (refusedAmong(ids, mayUse, &files).isEmpty()) return;
  askToUse(files);
  IdSet refused;
  for (OdDbObjectId id : refusedAmong(ids, mayUse)) refused.add(id);
  std::erase_if(ids, [&](OdDbObjectId id) { return refused.has(id); });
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

void letUseHere(const OdString& file) { letUse({{nameOfWork(*workingDatabase()), file}}); }

void letCopyUse(const OdString& copy, OdDbDatabase& drawing) { letCopyUse(copy, drawing, nameOfWork(drawing)); }
void letCopyUse(const OdString& copy, OdDbDatabase& drawing, const OdString& original) {
  if (isSamePath(copy, original)) return;
  std::vector<NamedFile> files = filesNamedIn(drawing);
  std::erase_if(files, [&](const NamedFile& one) { return one.work != nameOfWork(drawing); });
  for (NamedFile& one : files) one.work = original;
  letUseToo(copy, files);
}

FilesBroughtAlong::FilesBroughtAlong(OdDbDatabase& drawing, const OdString& source)
    : drawing_(drawing), source_(source), first_(drawing.handseed()) {
  ++beingBrought;
  for (const OdRxClass* type : {OdDbDataLink::desc(), OdDbLight::desc(), RText::desc()})
    for (OdDbObjectId id : objectsOfClass(drawing, type))
      if (const auto object = open<OdDbObject>(id); isStoredElsewhere(*object))
        fromReferences_.emplace(id, nameOfWork(*drawingBehind(*object)));
}

FilesBroughtAlong::~FilesBroughtAlong() { --beingBrought; }

void FilesBroughtAlong::askToUse() const {
  const OdString work = nameOfWork(drawing_);
  const auto hasCome = [&](OdDbObjectId id) { return id.handle() >= first_ || fromReferences_.contains(id); };
  std::vector<ShownFile> files = namedFiles(drawing_, hasCome);
  std::vector<NamedFile> brought;
  std::erase_if(files, [&](ShownFile& one) {
    const auto before = fromReferences_.find(one.id);
    const bool isNamedHere = one.named.work == work;  // and not by a reference that came along
    if (!isNamedHere || isStoredElsewhere(*open<OdDbObject>(one.id))) return true;
    const NamedFile here = one.named;
    one.named.work = before == fromReferences_.end() ? source_ : before->second;
    brought.push_back(one.named);
    return !mayUse(here) || belongsTo(work, one.named);
  });
  letUseToo(work, brought);
  if (::askToUse(namesOf(files))) return;
  for (const ShownFile& one : files)
    if (!mayUse(one.named)) leaveOut(one.id);
}

WithoutRefusedFiles::WithoutRefusedFiles(OdDbDatabase& drawing) {
  askToSend(namesOf(shownFiles(drawing, mayUse)));
  const std::vector<ShownFile> refused = shownFiles(drawing, mayUse);
  if (refused.empty()) return;
  without_.emplace(drawing);
  for (const ShownFile& one : refused) leaveOut(one.id);
}
