#include "datalink/list_sources.h"

#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/entity_lists.h"
#include "database/external_references.h"
#include "database/objects_of_class.h"
#include "tables/table.h"

static constexpr wchar_t noteOfSources[] = L"TARN_LISTED_DRAWINGS";
static constexpr int markOfListed = 70;  // behind the path and contents of a drawing: does the table show any of it?

static Opened<OdDbXrecord> noteOf(const OdDbTable& table, OdDb::OpenMode mode) {
  const auto hung = open<OdDbDictionary>(table.extensionDictionary());
  return hung ? hung->getAt<OdDbXrecord>(noteOfSources, mode) : Opened<OdDbXrecord>();
}

static std::set<OdString> filesOfReferences(const OdDbDatabase& drawing) {
  std::set<OdString> files;
  for (OdDbObjectId id : referencesOf(drawing))
    if (const OdDbDatabase* file = open<OdDbBlockTableRecord>(id)->xrefDatabase())
      files.insert(absolutePath(file->getFilename()));
  return files;
}

// What files show, by what they hold.
static std::map<std::string, OdString> shownByReferences(const OdDbDatabase& drawing) {
  std::map<std::string, OdString> shown;
  for (OdDbObjectId id : referencesOf(drawing))
    if (OdDbDatabase* file = open<OdDbBlockTableRecord>(id)->xrefDatabase())
      shown.emplace(file->state().seen.contents, file->state().drawn);
  return shown;
}

// Where the references count the note begins with the model of the drawing: a copy elsewhere doesn't know those there.
void noteListSources(OdDbTable& table, const OdString& list, ListSources sources, bool withReferences,
                     bool tellsFiles) {
  const OdDbDatabase& drawing = *table.database();
  OdResBufList note;
  const bool isOneOfThem = sources.erase(absolutePath(drawing.getFilename()));
  const ListSources listed = sources;
  if (isOneOfThem && withReferences) {
    note.push_back(idGroup(330, drawing.getModelSpaceId()));
    for (const OdString& file : filesOfReferences(drawing)) sources.try_emplace(file, file);
  }
  const auto shown = tellsFiles ? std::map<std::string, OdString>() : shownByReferences(drawing);
  for (const auto& [file, seen] : sources) {
    const OdString path = relativePath(folderOf(list), file);
    note.insert(note.end(), {{1, path.empty() ? file : path}, {1, fromUtf8(seen.contents)}});
    note.emplace_back(markOfListed, listed.contains(file));
    if (const auto look = shown.find(seen.contents); look != shown.end()) note.emplace_back(2, look->second);
  }
  table.createExtensionDictionary();
  auto record = std::make_unique<OdDbXrecord>();
  record->setFromRbChain(note);
  open<OdDbDictionary>(table.extensionDictionary(), OdDb::kForWrite)->setAt(noteOfSources, std::move(record));
}

std::optional<std::set<OdString>> changedListSources(const OdDbTable& table, const OdString& list) {
  const auto record = noteOf(table, OdDb::kForRead);
  if (!record) return {};
  const OdResBufList note = record->rbChain();
  const bool withReferences = !note.empty() && idOf(note[0]) == table.database()->getModelSpaceId();
  std::set<OdString> files = withReferences ? filesOfReferences(*table.database()) : std::set<OdString>(), changed;
  std::set<std::string> known{SeenFile().contents};  // that of a missing file
  for (size_t i = 0; i < note.size(); ++i) {
    if (note[i].type == 2) known.insert(utf8(note[i].text()));
    if (note[i].type != 1 || i + 1 == note.size() || note[i + 1].type != 1) continue;
    const OdString file = absolutePath(joinPath(folderOf(list), note[i].text()));
    if (!list.empty()) files.insert(file);
    known.insert(utf8(note[++i].text()));
  }
  const auto shown = shownByReferences(*table.database());
  for (const OdString& file : files) {
    const std::string contents = SeenFile(file).contents;
    const auto look = shown.find(contents);
    if (!known.contains(contents) && (look == shown.end() || !known.contains(utf8(look->second)))) changed.insert(file);
  }
  return changed;
}

std::optional<std::set<OdString>> listedDrawings(const OdDbTable& table, const OdString& list) {
  const auto record = noteOf(table, OdDb::kForRead);
  if (!record) return {};
  std::set<OdString> drawings;
  const OdResBufList note = record->rbChain();
  for (size_t i = 0; i < note.size(); ++i) {
    if (note[i].type != 1) continue;
    const OdString drawing = absolutePath(joinPath(folderOf(list), note[i++].text()));
    const bool isMarked = i + 1 < note.size() && note[i + 1].type == markOfListed;
    if (!isMarked && note[0].type == 330) return {};  // it may be a mere reference
    if (!isMarked || note[i + 1].integer()) drawings.insert(drawing);
  }
  return drawings;
}

bool removePathsOfListSources(OdDbDatabase& drawing) {
  bool isChanged = false;
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbTable::desc())) {
    const auto record = noteOf(*open<OdDbTable>(id), OdDb::kForWrite);
    if (!record) continue;
    OdResBufList note = record->rbChain();
    for (OdResBuf& item : note)
      if (const OdString name = fileName(item.text()); item.type == 1 && name != item.text())
        item.value = name, isChanged = true;
    record->setFromRbChain(note);
  }
  return isChanged;
}
