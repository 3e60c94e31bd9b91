#include "services/shown_files.h"

#include "annotation/remote_text.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "database/objects_of_class.h"
#include "images/raster_definition.h"
#include "images/underlay_definition.h"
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

template <class T>
void addDefinitions(const OdDbDatabase& drawing, std::vector<ShownFile>& files) {
  for (OdDbObjectId id : objectsOfClass(drawing, T::desc()))
    if (const auto definition = open<T>(id); definition->isLoaded())
      files.push_back({id, {nameOfWork(*drawingBehind(*definition)), definition->foundFile()}});
}

std::vector<ShownFile> shownFiles(OdDbDatabase& drawing) {
  std::vector<ShownFile> files = textsIn(drawing);
  addDefinitions<OdDbRasterImageDef>(drawing, files), addDefinitions<OdDbUnderlayDefinition>(drawing, files);
  OdDbXrefGraph graph;
  OdDbXrefGraph::getFrom(&drawing, graph, true);
  for (const auto& node : graph.nodes())
    for (const OdDbXrefGraphNode* outer : node->incoming)
      if (node->database && outer->database)
        files.push_back({node->btrId, {nameOfWork(*outer->database), node->database->getFilename()}});
  return files;
}

std::vector<NamedFile> namesOf(const std::vector<ShownFile>& files) {
  std::vector<NamedFile> names;
  for (const ShownFile& file : files) names.push_back(file.named);
  return names;
}

void leaveOut(OdDbObjectId id) {
  if (const auto image = open<OdDbRasterImageDef>(id, OdDb::kForWrite)) return image->unload(true);
  if (const auto underlay = open<OdDbUnderlayDefinition>(id, OdDb::kForWrite)) return underlay->unload();
  if (const auto text = open<RText>(id, OdDb::kForWrite, kOpenOnLockedLayer)) return void(text->erase());
  OdDbXRefMan::unload(id);
  // Its blocks may be inserted by themselves.
  const OdString start = open<OdDbBlockTableRecord>(id)->getName().upper() + L"|";
  for (OdDbObjectId blockId : id.database()->getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(blockId);
    if (!block->getName().upper().starts_with(start)) continue;
    for (OdDbObjectId entity : block->newIterator())
      open<OdDbObject>(entity, OdDb::kForWrite, kOpenOnLockedLayer)->erase();
  }
}

}  // namespace

std::vector<NamedFile> filesOfTexts(const OdDbDatabase& drawing) { return namesOf(textsIn(drawing)); }

std::vector<NamedFile> filesNamedIn(OdDbDatabase& drawing) {
  std::vector<NamedFile> files = namesOf(shownFiles(drawing));
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbDataLink::desc()))
    files.push_back({nameOfWork(drawing), fileBehind(id)});
  return files;
}

void letUseHere(const OdString& file) { letUse({nameOfWork(*workingDatabase()), file}); }

WithoutRefusedFiles::WithoutRefusedFiles(OdDbDatabase& drawing) {
  const std::vector<ShownFile> shown = shownFiles(drawing);
  if (askToSend(namesOf(shown))) return;
  without_.emplace(drawing);
  for (const ShownFile& one : shown)
    if (!mayUse(one.named)) leaveOut(one.id);
}
