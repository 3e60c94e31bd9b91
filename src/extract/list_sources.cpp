#include "extract/list_sources.h"

#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/entity_lists.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "datalink/linked_ranges.h"
#include "datalink/update_links.h"
#include "editor/current_ucs.h"
#include "editor/document.h"
#include "extract/folder_options.h"
#include "extract/property_texts.h"
#include "extract/wizard.h"
#include "tables/data_link.h"
#include "tables/table.h"

static constexpr wchar_t noteOfSources[] = L"TARN_LISTED_DRAWINGS";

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

// What its own objects say for the list, of which the note keeps the kinds (4), the columns (5, 6) and where they
// are looked for (70). Whoever compares it may be in another UCS.
static OdString saidByOwn(const OdResBufList& note) {
  std::set<OdString> kinds;
  std::vector<PropertyName> columns;
  ExtractionSettings settings{.references = false};
  for (const OdResBuf& item : note) {
    if (item.type == 70) settings.nested = item.integer() & 1, settings.modelSpaceOnly = item.integer() & 2;
    if (item.type == 4) kinds.insert(item.text());
    if (item.type == 5) columns.push_back({item.text(), {}});
    if (item.type == 6) columns.back().name = item.text();
  }
  const TemporaryUcs world{OdGeMatrix3d()};
  Extraction own;
  own.scan({curDatabase()->getFilename()}, settings);
  for (ObjectTypeRecord& type : own.types) type.checked = kinds.contains(type.name);
  own.readValues(columns);
  std::multiset<OdString> rows;
  for (const Extraction::Row& row : own.rows) {
    OdString cells = formatText(L"\n%d %s", row.count, own.types[size_t(row.type)].name);
    for (const auto& [column, text] : row.cells) cells += formatText(L"|%d %s", column, own.texts[size_t(text)]);
    rows.insert(cells);
  }
  OdString said;
  for (const OdString& cells : rows) said += cells;
  return fromUtf8(sumOf(utf8(said)));
}

// Drawings with rows are noted by their paths, all by what they held: whoever gets the table needn't know which others
// were looked through, maybe all in a folder. What the drawing of the table holds isn't known before it is saved with
// that: copies of the table in others take it for changed. They don't know its references.
void noteListSources(OdDbTable& table, const EattextSheetData& data) {
  const OdDbDatabase& drawing = *table.database();
  const OdString own = absolutePath(drawing.getFilename());
  const auto pathOf = [folder = folderOf(data.dxeFilePath)](const OdString& file) {
    const OdString path = relativePath(folder, file);
    return path.empty() ? file : path;
  };
  std::map<OdString, SeenFile> sources = data.extraction.files;
  std::set<OdString> listed;
  for (const OdString& file : data.extraction.sources) listed.insert(absolutePath(file));
  OdResBufList note;
  if (sources.erase(own)) {
    const ExtractionSettings& settings = data.extraction.settings;
    note = {idGroup(settings.references ? 330 : 331, drawing.getModelSpaceId()),
            {3, pathOf(own)},
            {70, settings.nested + 2 * settings.modelSpaceOnly}};
    for (const OdString& file : settings.references ? filesOfReferences(drawing) : std::set<OdString>())
      sources.try_emplace(file, file), listed.insert(file);
    for (const ObjectTypeRecord& type : data.extraction.types)
      if (type.isWanted() && !data.sourceIsCurrentSelection) note.emplace_back(4, type.name);
    for (const PropertyName& column : data.extraction.columns)
      if (!isOfFile(column)) note.insert(note.end(), {{5, column.category}, {6, column.name}});
    note.emplace_back(7, saidByOwn(note));
  }
  // The table may tell when files were saved, by whom and the like: then it doesn't matter that they look the same.
  const bool tellsFiles = std::ranges::any_of(data.extraction.columns, isOfFile);
  const auto shown = tellsFiles ? std::map<std::string, OdString>() : shownByReferences(drawing);
  for (const auto& [file, seen] : sources) {
    if (listed.contains(file)) note.emplace_back(1, pathOf(file));
    note.emplace_back(listed.contains(file) ? 1 : 2, fromUtf8(seen.contents));
    if (const auto look = shown.find(seen.contents); look != shown.end()) note.emplace_back(2, look->second);
  }
  table.createExtensionDictionary();
  auto record = std::make_unique<OdDbXrecord>();
  record->setFromRbChain(note);
  open<OdDbDictionary>(table.extensionDictionary(), OdDb::kForWrite)->setAt(noteOfSources, std::move(record));
}

// What the next update looks through there, also what has come since the last one.
static std::set<OdString> inFollowedFolders(const OdString& list) {
  std::set<OdString> files;
  SavedChoices choices;
  choices.read(list);
  FolderOptions folder;
  for (const std::vector<OdString>& line : choices.pages[kSourcePage]) {
    if (line[0] == L"folder" && line.size() == 4) {
      folder = savedFolder(line);
      if (folder.followsNew && mayUse({list, folder.folder, true}))
        for (const OdString& file : folder.files(list, false)) files.insert(joinPath(folder.folder, file));
    }
    if (line[0] == L"file" && line.back() == L"0") files.erase(joinPath(folder.folder, line[1]));
  }
  return files;
}

static std::set<OdString> changedSources(const OdDbDatabase& drawing, const OdResBufList& note,
                                         const NamedFile& choices) {
  const OdString& list = choices.file;
  const bool isOwn = !note.empty() && idOf(note[0]) == drawing.getModelSpaceId();
  std::set<OdString> files = mayUse(choices) ? inFollowedFolders(list) : std::set<OdString>(), changed;
  if (isOwn && note[0].type == 330) files.merge(filesOfReferences(drawing));
  std::set<std::string> known{SeenFile().contents};  // that of a missing file
  for (const OdResBuf& item : note) {                // what a file held leads to none
    known.insert(utf8(item.text()));
    const OdString file = absolutePath(joinPath(folderOf(list), item.text()));
    if ((item.type == 1 || (item.type == 3 && !isOwn)) && mayUse({list, file})) files.insert(file);
  }
  if (isOwn) files.erase(absolutePath(drawing.getFilename()));
  const auto said = std::ranges::find(note, 7, &OdResBuf::type);
  if (isOwn && &drawing == curDatabase() && said != note.end() && said->text() != saidByOwn(note))
    changed.insert(drawing.getFilename());
  const auto shown = shownByReferences(drawing);
  for (const OdString& file : files) {
    const std::string contents = SeenFile(file).contents;
    const auto look = shown.find(contents);
    if (!known.contains(contents) && (look == shown.end() || !known.contains(utf8(look->second)))) changed.insert(file);
  }
  return changed;
}

[[maybe_unused]] static const bool comparesSources = [] {
  compareListSources = [](OdDbObjectId link, OldTables& old) {
    const NamedFile list{.work = workNaming(*open<OdDbDataLink>(link)), .file = fileBehind(link), .isText = true};
    for (OdDbObjectId id : collectTablesUsingDataLink(link)) {
      const auto table = open<OdDbTable>(id);
      const auto hung = open<OdDbDictionary>(table->extensionDictionary());
      const auto note = hung ? hung->getAt<OdDbXrecord>(noteOfSources, OdDb::kForRead) : Opened<OdDbXrecord>();
      if (list.file.empty())
        old.gone.insert(joinPath(folderOf(link.database()->getFilename()), storedPath(link)));
      else if (!note)  // it was extracted by an earlier build
        old.unknown.insert(list.file);
      else
        old.plans.merge(changedSources(*table->database(), note->rbChain(), list));
    }
  };
  return true;
}();
