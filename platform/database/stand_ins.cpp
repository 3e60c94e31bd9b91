#include "database/stand_ins.h"

#include "core/short_list.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/files/support_files.h"
#include "database/objects_of_class.h"

using Drawings = std::set<const OdDbDatabase*>;

// With those that it shows.
static void add(const OdDbDatabase& drawing, Drawings& all, std::set<OdString>& standIns) {
  if (!all.insert(&drawing).second) return;
  for (OdDbObjectId id : referencesOf(drawing)) {
    const OdDbDatabase* file = open<OdDbBlockTableRecord>(id)->xrefDatabase();
    if (!file) continue;
    const OdString stored = storedPath(id);
    const bool isGone =
        isSamePath(joinPath(folderOf(drawing.getFilename()), stored), file->getFilename());  // since then
    if (!isGone && hasStandIn(id)) standIns.insert(file->getFilename());
    add(*file, all, standIns);
  }
}

void tellStandIns(const std::set<OdString>& standIns) {
  std::set<OdString> places;
  for (const OdString& file : standIns) places.insert(shownSource(file));
  if (!places.empty())
    kvutPrintf(Text{0, L"\nFiles of the same name stand in for what isn't where it was: %s"}, wholeList(places));
}

bool hasStandIn(OdDbObjectId id) {
  if (isNamedByOthers(id))
    return std::ranges::any_of(referencesAround(id), [id](OdDbObjectId outer) {
      const OdDbObjectId there = nestedBehind(id, outer);
      return there && hasStandIn(there);
    });
  return !fileBehind(id).empty() && findNamedFile(storedPath(id), drawingBehind(*open<OdDbObject>(id))).empty();
}

static std::set<OdString> withFiles(const OdDbDatabase& drawing, const Drawings& naming, std::set<OdString> standIns) {
  for (const wchar_t* type : {L"AcDbRasterImageDef", L"AcDbUnderlayDefinition", L"RText"})
    for (OdDbObjectId id : objectsOfClass(drawing, OdRxClass::find(type)))
      if (naming.contains(drawingBehind(*open<OdDbObject>(id))) && hasStandIn(id)) standIns.insert(fileBehind(id));
  return standIns;
}

std::set<OdString> standInsIn(const OdDbDatabase& drawing) {
  Drawings all;
  std::set<OdString> standIns;
  add(drawing, all, standIns);
  return withFiles(drawing, all, standIns);
}

std::set<OdString> standInsIn(const OdDbObjectIdArray& references) {
  Drawings all;
  std::set<OdString> standIns;
  for (OdDbObjectId id : references)
    if (const OdDbDatabase* file = open<OdDbBlockTableRecord>(id)->xrefDatabase()) add(*file, all, standIns);
  return all.empty() ? standIns : withFiles(*references.first().database(), all, standIns);
}

void tellFound(const std::vector<PathIn>& missing) {
  std::set<OdString> files;
  for (const PathIn& place : missing)
    if (const OdString file = fileBehind(place); !file.empty()) files.insert(file);
  tellStandIns(files);
}
