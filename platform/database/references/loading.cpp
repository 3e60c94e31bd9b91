#include "database/references/inside.h"

#include "core/failures.h"
#include "core/held.h"
#include "core/path.h"
#include "core/real_path.h"
#include "core/result_text.h"
#include "core/short_list.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "database/draw_order.h"
#include "database/drawing_file.h"
#include "database/filer.h"
#include "database/files/support_files.h"
#include "database/followed_files.h"
#include "database/own_change.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "database/transactions.h"

using namespace references;

void (*referencesLoaded)(OdDbDatabase&) = nullptr;

namespace references {
using Way = std::vector<OdString>;  // files that are being shown around one another, where they really lie
static Way wayTo(const OdDbDatabase& drawing) { return {realPath(drawing.getFilename())}; }

// DXF files tell it by extended data only.
static void recallUnloaded(const std::vector<OdDbObjectId>& references) {
  for (OdDbObjectId id : references) {
    auto block = open<OdDbBlockTableRecord>(id);
    const bool isForgotten = !block->isUnloaded() && !block->xData(unloadedReferenceData).empty();
    if (isForgotten && block.upgradeOpen() == eOk) block->setUnloaded(true);
  }
}

// The reference notes folders that have moved with its file, as far as that names others there, and where they are now,
// seen from it: the path that has told it may get another one.
static void noteMoves(OdDbObjectId id, const OdDbDatabase& file) {
  OdResBufList note{{1001, noteOfMoves}};
  std::set<std::pair<OdString, OdString>> moves;
  for (const PathIn& place : filesNamedIn(file))
    for (const auto& move : movesAround(storedPath(place), file)) moves.insert(move);
  for (const auto& [before, now] : moves) note.insert(note.end(), {{1000, before}, {1000, pathFrom(file, now)}});
  setNote(id, note);
}

// A drawing in C:\new that names C:\old\refs\a.dwg and has found it in C:\new\refs tells where all of C:\old is now.
using MovedFolders = decltype(DrawingState::movedFolders);
static void addMove(const OdDbBlockTableRecord& block, const OdString& file, MovedFolders& moved) {
  const OdString folder = folderOf(block.database()->getFilename()), path = block.pathName();
  const OdString before = absolutePath(path), end = relativePath(folder, file).mid(1);  // "\refs\a.dwg"
  if (isAbsolutePath(path) && !isSamePath(path, file) && equalNoCase(before.right(end.size()), end))
    moved.emplace(before.left(before.size() - end.size() + 1), folder);
}
static MovedFolders movesToldBy(const std::vector<OdDbObjectId>& references) {
  MovedFolders moved;
  for (OdDbObjectId id : references) {
    const auto block = open<OdDbBlockTableRecord>(id);
    if (!isAbsolutePath(block->pathName()) || fileExists(block->pathName())) continue;
    if (const OdString file = fileOf(*block, *id.database()); !file.empty()) addMove(*block, file, moved);
  }
  return moved;
}
// What the others beside it tell counts as well, also when it is loaded anew.
static MovedFolders movedWith(const OdDbBlockTableRecord& block, const OdString& file,
                              const MovedFolders& toldByOthers) {
  const OdDbDatabase& host = *block.database();
  if (isNamedByOthers(block.objectId()))
    for (OdDbObjectId id : showersOf(host, block.objectId()))
      if (const OdDbDatabase* known = fileWithin(id, block.objectId())) return known->state().movedFolders;
  MovedFolders moved = host.state().movedFolders;
  addMove(block, file, moved);
  const OdResBufList note = block.xData(noteOfMoves);
  for (size_t i = 1; i + 1 < note.size(); i += 2)
    moved.emplace(note[i].text(), joinPath(folderOf(file), note[i + 1].text()));
  moved.insert(toldByOthers.begin(), toldByOthers.end());
  if (const OdDbDatabase* before = block.xrefDatabase())
    moved.insert(before->state().movedFolders.begin(), before->state().movedFolders.end());
  return moved;
}
}  // namespace references

// A copy in another drawing has another path there.
static void bringMoves(OdDbObjectId copy, OdDbObjectId source, const MovedFolders& toldByOthers) {
  const auto block = open<OdDbBlockTableRecord>(source);
  const OdString file = findReferenceFile(source);
  OdResBufList note{{1001, noteOfMoves}};
  if (!file.empty())
    for (const auto& [before, now] : movedWith(*block, file, toldByOthers))
      note.insert(note.end(), {{1000, before}, {1000, relativePath(folderOf(file), now)}});
  setNote(copy, note);
}

void followMoves(OdDbObjectId id, OdDbDatabase& file) {
  const auto block = open<OdDbBlockTableRecord>(id);
  const bool isLoaded = block->xrefDatabase();
  file.state().movedFolders = movedWith(*block, file.getFilename(),
                                        isLoaded ? MovedFolders() : movesToldBy(insertedReferences(*id.database())));
}
void forgetMoves(OdDbObjectId id) { setNote(id, {{1001, noteOfMoves}}); }

namespace references {
// Plans that show one another do so on purpose.
static void tellLeftOut(const OdString& name, const OdDbDatabase& drawing) {
  kvutPrintf(Text{0, L"\nThe reference \"%s\" in %s leads back to a drawing around it and is left out."}, name,
             fileName(drawing.getFilename()));
}

// Named layers, styles, linetypes and blocks: users may want them whether the drawing shows them or not.
std::vector<OdDbObjectId> ownSymbols(const OdDbDatabase& drawing) {
  std::vector<OdDbObjectId> symbols;
  for (OdDbObjectId table : {drawing.getLayerTableId(), drawing.getLinetypeTableId(), drawing.getTextStyleTableId(),
                             drawing.getDimStyleTableId(), drawing.getBlockTableId()}) {
    for (OdDbObjectId id : open<OdDbSymbolTable>(table)->newIterator()) {
      const auto record = open<OdDbSymbolTableRecord>(id);
      const auto* block = castTo<OdDbBlockTableRecord>(record.get());
      const bool isUnnamed = record->getName().empty() || record->getName()[0] == L'*';
      if (!isUnnamed && !record->isDependent() && !(block && block->isFromExternalReference())) symbols.push_back(id);
    }
  }
  return symbols;
}

// What one request to load references brings: each file is read once, however many ways lead to it. What it shows on
// the first way and leads back there is left out on all: one drawing can't show both within each other.
struct Loading {
  explicit Loading(const OdDbDatabase& host) : host(host) {}
  // What its file has shown here until now is only away for a moment, whatever is called alike.
  bool isAway(OdDbObjectId id) const {
    const OdString file = id.database()->getFilename();
    return !fileExists(joinPath(folderOf(file), storedPath(id))) &&
           std::ranges::any_of(referencesOf(host), [&](OdDbObjectId one) {
             const auto outer = open<OdDbBlockTableRecord>(one);
             return equalNoCase(fileName(outer->pathName()), fileName(file)) &&
                    notedNested(*outer).contains(nameOfObject(id));
           });
  }

  const OdDbDatabase& host;
  std::map<std::string, std::shared_ptr<OdDbDatabase>> files;  // by their names on the disk
  IdSet blocks;                                                // that have their new contents
  MovedFolders moved;              // as the references beside the one that is being loaded tell
  std::vector<OdDbObjectId> came;  // layers that the host hadn't
  int count = 0;
};

static OdResult load(OdDbObjectId id, const Way& way, Loading& loading);
static void leaveShown(OdDbBlockTableRecord& block);

// Of a drawing that is shown in another. Its overlays are for itself alone, with all that these show, and what leads
// back ends here: so does a missing one that has the name of a drawing around it, as partners send what they drew on
// somebody's plan without their copy of that.
static void loadNested(OdDbDatabase& drawing, const Way& way, Loading& loading) {
  const auto leaveOut = [](OdDbObjectId id) {
    for (OdDbObjectId insertion : open<OdDbBlockTableRecord>(id)->getBlockReferenceIds()) eraseAnyway(insertion);
  };
  for (OdDbObjectId id : insertedReferences(drawing))  // before others bring what they show of them
    if (open<OdDbBlockTableRecord>(id)->isFromOverlayReference()) leaveOut(id);
  const std::vector<OdDbObjectId> inserted = insertedReferences(drawing);
  const MovedFolders around = std::exchange(loading.moved, movesToldBy(inserted));
  for (OdDbObjectId id : inserted) {
    const auto block = open<OdDbBlockTableRecord>(id);
    const OdString file = fileName(block->pathName());
    const OdResult result = block->isUnloaded() ? eOk : load(id, way, loading);
    const bool isAround =
        std::ranges::any_of(way, [&](const OdString& one) { return equalNoCase(fileName(one), file); });
    if (isAround && loading.isAway(id)) continue;
    if (result == eFileNotFound && isAround) {
      kvutPrintf(
          Text{0, L"\nThe reference \"%s\" in %s is missing and has the name of a drawing around it: it is left out."},
          block->getName(), fileName(drawing.getFilename()));
    } else if (result == eSelfReference) {
      tellLeftOut(block->getName(), drawing);
    } else {
      continue;
    }
    leaveOut(id);  // with its layers: those of one that is only not inserted count
    leaveShown(*open<OdDbBlockTableRecord>(id, OdDb::kForWrite));
    std::vector<OdDbObjectId> layers = dependents(drawing, nameOfObject(id));
    eraseUnused(drawing, layers);
  }
  loading.moved = around;
}

// What the new contents show, and what shows them, may meet in this drawing only.
static void breakCircles(OdDbObjectId id, const Nested& nested) {
  const OdString name = nameOfObject(id);
  for (const auto& [shown, inner] : nested) {
    if (!usesBlock(shown, name)) continue;
    bool isTold = false;
    for (OdDbObjectId insertion : open<OdDbBlockTableRecord>(shown)->getBlockReferenceIds()) {
      const auto around = blockAround(insertion);
      if (!around || (around->objectId() != id && !around->getName().upper().starts_with(name.upper() + L"|")))
        continue;
      if (!std::exchange(isTold, true)) tellLeftOut(nameOfObject(inner), *inner.database());
      eraseAnyway(insertion);
    }
  }
}

static void tellUnreadable(const OdString& path, const OdString& why) {
  reportFailure(formatText(Text{7120116, L"%s cannot be read: %s"}, shownPath(path), why));
}

// Null when it can't be read: then the result says why.
static std::shared_ptr<OdDbDatabase> readReference(const OdString& path, const MovedFolders& moved, const Way& way,
                                                   Loading& loading, OdResult& result) {
  const auto known = loading.files.find(nativePath(path));
  if (known != loading.files.end()) return result = known->second ? eOk : eNotADrawing, known->second;
  constexpr int most = 5000;
  if (loading.count == most)
    kvutPrintf(Text{0, L"\nThe references lead to more than %d drawings: the rest is left out."}, most);
  if (loading.count++ >= most) return result = eOutOfRange, nullptr;
  constexpr int deepest = 128;  // as blocks
  if (int(way.size()) > deepest) {
    kvutPrintf(Text{0, L"\nMore than %d references show one another in a row: the rest is left out."}, deepest);
    return result = eOutOfRange, nullptr;
  }
  auto file = std::make_shared<OdDbDatabase>(false, true);
  file->state().seen = SeenFile(path);
  OdString problem;
  result = readDrawingFile(*file, path, &problem);
  if (result && !problem.empty()) tellUnreadable(path, problem);
  if (result) return loading.files[nativePath(path)] = nullptr;  // what took long isn't tried again
  if (!problem.empty()) reportFailure(leftOutOfDrawing(shownPath(path), problem)), file->state().isReadInPart = true;
  file->setFilename(path);
  file->state().drawn = fromUtf8(sumOfDrawn(*file));
  file->state().movedFolders = moved;
  recallUnloaded(referencesOf(*file));
  loadNested(*file, way, loading);
  if (referencesLoaded) referencesLoaded(*file);
  return loading.files[nativePath(path)] = file;
}

// Those around others tell where these are.
static std::vector<OdDbObjectId> aroundFirst(std::vector<OdDbObjectId> references) {
  std::ranges::stable_sort(references, {}, [](OdDbObjectId one) { return withThoseAround(one).size(); });
  return references;
}

// Whether what is in this drawing is something else than the file that another one shows.
static bool isOther(OdDbObjectId id, OdDbObjectId around, OdDbObjectId inner) {
  const auto there = open<OdDbBlockTableRecord>(id);
  if (!there || there->isLayout()) return false;
  if (!there->isFromExternalReference() || id == around) return true;
  const OdString file = placeNamed(inner);
  const OdDbDatabase& host = *id.database();
  const bool isShownByOthersOnly = std::ranges::all_of(there->getBlockReferenceIds(), [](OdDbObjectId insertion) {
    const auto outer = blockAround(insertion);
    return outer && belongsToReference(*outer);
  });
  if (isShownByOthersOnly) {  // what the one around and those within it showed until now doesn't count
    for (OdDbObjectId shower : showersOf(host, id)) {  // in this drawing all mean the same file by it
      const OdDbDatabase* shown = isShownBeside(around, shower) ? fileWithin(shower, id) : nullptr;
      if (shown) return !isSamePath(shown->getFilename(), file);
    }
    return false;
  }
  const OdString path = fileOf(*there, host);
  return !path.empty() && !isSamePath(path, file);
}

// References in a file of another one, which the drawing shows beside it, are here with that.
static OdString nameWithAnother(OdDbObjectId inner, const OdDbBlockTableRecord& around, const Cloner::Names& names) {
  for (OdDbObjectId outer : showersOf(*inner.database(), inner)) {
    const OdDbObjectId here =
        names.contains(outer) ? around.database()->getBlockTable()->getAt(names.at(outer)) : OdDbObjectId();
    if (!here || !isShownBeside(around.objectId(), here)) continue;
    const Noted shown = notedNested(*open<OdDbBlockTableRecord>(here));
    const auto known = shown.find(nameOfObject(nestedBehind(inner, outer)));
    if (known != shown.end()) return nameOfObject(known->second);
  }
  return {};
}

// What the references in a file are called here: as before, however the user, or that file, calls them by now, else as
// there. Two drawings may call different files the same: then the one that comes later gets another name.
static Cloner::Names namesHere(const OdDbBlockTableRecord& block, const OdDbDatabase& file) {
  const auto table = block.database()->getBlockTable();
  std::vector<OdDbObjectId> left = aroundFirst(insertedReferences(file));
  Noted noted = notedNested(block);
  Cloner::Names before;
  const auto recall = [&](OdDbObjectId inner, Noted::iterator known) {
    if (known != noted.end()) before.emplace(inner, nameOfObject(known->second)), noted.erase(known);
  };
  for (OdDbObjectId inner : left) {  // names may go to other files
    const OdString place = placeNamed(inner), folder = folderOf(file.getFilename());
    const auto isThere = [&](const auto& one) { return isSamePath(joinPath(folder, storedPath(one.second)), place); };
    recall(inner, std::ranges::find_if(noted, isThere));
  }
  for (OdDbObjectId inner : left)
    if (!before.contains(inner)) recall(inner, noted.find(nameOfObject(inner)));
  std::ranges::stable_partition(left, [&](OdDbObjectId inner) { return before.contains(inner); });
  Cloner::Names names;
  std::set<OdString, LessNoCase> given;
  for (OdDbObjectId inner : left) {
    const OdString name = nameOfObject(inner), known = nameWithAnother(inner, block, names);
    OdString free = before.contains(inner) ? before.at(inner) : known.empty() ? name : known;
    const auto isOfAnother = [&](const auto& one) { return one.first != inner && equalNoCase(one.second, free); };
    const auto isTaken = [&] {
      return given.contains(free) || std::ranges::any_of(before, isOfAnother) ||
             isOther(table->getAt(free), block.objectId(), inner);
    };
    for (int i = 0; isTaken(); ++i) free = i ? formatText(L"%s%d", name, i) : name;
    given.insert(free), names.emplace(inner, free);
  }
  return names;
}

// When its drawing was made, which that keeps through all that is done to it, its base point, what the file holds and
// when it was saved: the reference notes all four, what has changed in it that nothing here has followed so far, and a
// sum of what it shows.
static void noteFile(OdDbObjectId id, const OdDbDatabase& file, FileChange ahead) {
  OdResBufList before = open<OdDbBlockTableRecord>(id)->xData(noteOfFile);
  const bool isPart = file.state().isReadInPart, isNoted = before.size() > 7;
  if (ahead == FileChange::kStandIn || (isPart && isNoted && ahead != FileChange::kNone)) {
    if (isNoted) before[2] = {1010, file.insbase()}, before[4] = {1000, file.state().drawn};
    return setNote(id, before);  // what it shows, not which it is
  }
  setNote(id, {{1001, noteOfFile},
               {1040, file.tdcreate().days},
               {1010, file.insbase()},
               {1070, int(ahead)},
               {1000, file.state().drawn},
               {1071, std::atoi(file.state().seen.contents.c_str())},  // for earlier builds
               {1000, fromUtf8(file.state().seen.contents)},
               isPart && before.size() > 2 ? before.back() : OdResBuf(1040, file.tdupdate().days)});
}
static FileChange aheadOf(const OdDbBlockTableRecord& reference) {
  const OdResBufList note = reference.xData(noteOfFile);
  return note.size() > 3 && note[3].type == 1070 ? FileChange(note[3].integer()) : FileChange::kUnknown;
}
OdString drawnNoted(const OdDbBlockTableRecord& reference) {
  const OdResBufList note = reference.xData(noteOfFile);
  return note.size() > 7 ? note[4].text() : OdString();
}
OdGePoint3d baseNoted(const OdDbBlockTableRecord& reference, const OdDbDatabase& file) {
  const OdResBufList before = reference.xData(noteOfFile);
  return before.size() > 3 && before[2].type == 1010 ? before[2].point() : file.insbase();
}
// Found by its name alone: the file isn't where the drawing says.
static bool hasStandIn(OdDbObjectId id) {
  if (isNamedByOthers(id))
    return std::ranges::any_of(referencesAround(id), [id](OdDbObjectId outer) {
      const OdDbObjectId there = nestedBehind(id, outer);
      return there && hasStandIn(there);
    });
  return !fileBehind(id).empty() && findNamedFile(storedPath(id), drawingBehind(*open<OdDbObject>(id))).empty();
}
FileChange changeSinceNoted(const OdDbBlockTableRecord& reference, const OdDbDatabase& file) {
  const OdResBufList before = reference.xData(noteOfFile);
  if (before.size() < 3 || before[1].type != 1040 || before.back().type != 1040) return FileChange::kUnknown;
  const bool isEarly = before.size() < 5;  // by an earlier build
  const OdResBuf& noted = before[before.size() - 2];
  const std::string contents = noted.type == 1071 ? std::to_string(noted.integer()) : utf8(noted.text());
  if (!isEarly && file.state().seen.contents.starts_with(contents)) return FileChange::kNone;
  const auto isSame = [](const OdResBuf& noted, OdDbDate now) {
    return now.days && std::abs(noted.real() - now.days) < 1e-8;  // some programs write no date, or always the same
  };
  if (!isSame(before[1], file.tdcreate()))
    return hasStandIn(reference.objectId()) ? FileChange::kStandIn : FileChange::kWrittenAnew;
  if (!isSame(before.back(), file.tdupdate())) return FileChange::kEdited;
  return isEarly ? FileChange::kUnknown : FileChange::kWrittenAnew;
}

// Which file the contents came from, and its objects by theirs.
class OtherFile final : public LoggedChange {
 public:
  OtherFile(OdDbDatabase& host, OdDbObjectId id) : host_(host), id_(id), before_(host.state().references.at(id)) {}
  void swap() override { std::swap(host_.state().references.at(id_), before_); }

 private:
  OdDbDatabase& host_;
  const OdDbObjectId id_;
  DrawingState::Reference before_;
};

// A reference that came along with the one around it was loaded there.
static void takeLoaded(OdDbObjectId id, OdDbObjectId source, const OdDbIdMapping& copies) {
  const auto& there = source.database()->state().references;
  const auto loaded = there.find(source);
  if (loaded == there.end()) return;
  DrawingState::Reference& here = id.database()->state().references[id];
  here = {loaded->second.drawing};
  for (const auto& [inner, original] : loaded->second.nested)
    if (const OdDbObjectId copy = copies.find(inner)) here.nested.emplace(copy, original);
}

// Its path is that in the file around it. Earlier builds didn't note the user's own: it is his that leads to a file,
// while the other one doesn't, and has been another one since before that file was last seen here.
static void followPath(OdDbObjectId id, OdDbObjectId source, FileChange around) {
  const auto block = open<OdDbBlockTableRecord>(id);
  const bool isKnown = !block->xData(pathGivenHere).empty(), isOther = storedPath(source) != block->pathName();
  const bool isGiven = !isKnown && isOther && around == FileChange::kNone && findReferenceFile(source).empty() &&
                       !findSupportFile(block->pathName(), id.database()).empty();
  if (!isKnown) notePathGiven(id, isGiven);
  if (isOther && !isGiven) storePath(id, storedPath(source));
}

// Fonts that aren't beside a file may be beside the one that shows it: what only that shows looks as there.
static void followFonts(const OdDbDatabase& file, const Nested& nested) {
  if (nested.empty()) return;
  const OdDbDatabase& host = *nested[0].first.database();
  const auto styles = host.getSymbolTable(host.getTextStyleTableId());
  FoundFiles fonts;
  for (OdDbObjectId there : file.getSymbolTable(file.getTextStyleTableId())->newIterator()) {
    const OdString& name = nameOfObject(there);
    const auto inner = std::ranges::find(nested, referenceBehind(file, name), &Nested::value_type::second);
    if (inner == nested.end() || !isNamedByOthers(inner->first)) continue;
    const OdDbObjectId here = styles->getAt(nameOfObject(inner->first) + name.substr(name.find(L'|')));
    if (here) fonts.note(here, there);
  }
  fonts.leadThere();
}

// Layers and the like that the file had once. What the user has set of them stays: the next version may have it again.
static std::vector<OdDbObjectId> formerlyIn(const OdDbBlockTableRecord& reference, const OdDbIdMapping& mapping) {
  IdSet current;
  for (const OdDbIdPair& pair : mapping) current.add(pair.value);
  std::vector<OdDbObjectId> former = allThatCameWith(reference);
  std::erase_if(former, [&](OdDbObjectId symbol) { return current.has(symbol); });
  const IdSet hidden = hiddenAmong(*reference.database(), former);
  std::erase_if(former, [&](OdDbObjectId id) {
    const auto layer = open<OdDbLayerTableRecord>(id);
    return layer && (hidden.has(id) || isSetHere(*layer));
  });
  return former;
}

// What a file showed once goes with what only that showed. A reference whose layers the user has set stays for these
// alone, without a file: the next version may show it again.
static void leaveFormer(const OdDbDatabase& host, const Noted& former) {
  for (const auto& [name, id] : former) {
    const auto isNoted = [id](OdDbObjectId outer) {  // that one may come later
      const Noted shown = notedNested(*open<OdDbBlockTableRecord>(outer));
      return std::ranges::any_of(shown, [id](const auto& one) { return one.second == id; });
    };
    const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
    if (!block) continue;  // it went with one that showed it
    const OdResBufList path = block->xData(pathGivenHere);
    const bool isOwn = path.size() < 2 || path[1].integer();
    if (isOwn || !block->getBlockReferenceIds().isEmpty() || std::ranges::any_of(referencesOf(host), isNoted)) continue;
    eraseDefinitions(host, block->getName());
    std::vector<OdDbObjectId> came = formerlyIn(*block, {});
    leaveShown(*block), eraseUnused(host, came);
    dependents(host, block->getName()).empty() ? void(block->erase()) : block->setPathName({});
  }
}
static void leaveShown(OdDbBlockTableRecord& block) {
  const Noted former = notedNested(block);
  eraseContents(block), noteNested(block.objectId(), {});
  leaveFormer(*block.database(), former);
}

// Nested ones that are there keep their records, but not what these show. One that isn't found keeps its contents, as
// long as the same file is meant.
static void loadInner(const Nested& nested, const DrawingState::Reference& before, const OdDbIdMapping& mapping,
                      FileChange around, const Way& way, Loading& loading) {
  for (const auto& [inner, there] : nested) {
    if (const OdDbIdPair* pair = mapping.findPair(there); pair && pair->isCloned) {  // with what it shows
      notePathGiven(inner, false);
      takeLoaded(inner, there, mapping);
      continue;
    }
    const auto record = open<OdDbBlockTableRecord>(inner);
    if (loading.blocks.has(inner) || !record || !record->isFromExternalReference()) continue;
    if (shownBy(*inner.database(), *record).byDrawing) continue;
    if (isNamedByOthers(inner)) followPath(inner, there, around);
    if (record->isUnloaded() || load(inner, way, loading) != eFileNotFound) continue;
    const auto source = before.nested.find(inner);
    if (source != before.nested.end() && !isSamePath(placeNamed(source->second), placeNamed(there)))
      leaveShown(*open<OdDbBlockTableRecord>(inner, OdDb::kForWrite));
  }
}

static OdResult loadFile(OdDbObjectId id, Way way, Loading& loading) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  OdDbDatabase& host = *block->database();
  const OdString path = fileOf(*block, host);
  if (path.empty()) return eFileNotFound;
  const OdString real = realPath(path);
  if (std::ranges::find(way, real) != way.end()) return eSelfReference;
  way.push_back(real);
  OdResult readResult = eOk;
  const std::shared_ptr<OdDbDatabase> file =
      readReference(path, movedWith(*block, path, loading.moved), way, loading, readResult);
  if (!file) return readResult;

  const Noted shownBefore = notedNested(*block);
  const bool wasUnloaded = block->isUnloaded();
  const auto names = namesHere(*block, *file);
  const std::vector<OdDbObjectId> shown = aroundFirst(insertedReferences(*file));

  const FileChange change = changeSinceNoted(*block, *file);
  LoadedFile last{std::max(change, aheadOf(*block)),
                  change > FileChange::kNone && file->state().drawn != drawnNoted(*block), block->blockInsertUnits(),
                  baseNoted(*block, *file)};

  Transaction transaction(&host);
  for (OdDbObjectId inner : shown)
    if (const OdString& name = names.at(inner); !host.getBlockTable()->has(name)) makePartsOwn(host, name);
  const LayersThere layers = layersThere(*block, *file, names);
  const IdSet renamed = followLayers(*block, *file, layers);
  if (&host == &loading.host) tellGone(*block, layers, renamed);
  eraseContents(*block);
  eraseDefinitions(host, block->getName());
  block->setOrigin(file->insbase());
  block->setUnloaded(false);
  block->setBlockInsertUnits(file->insunits());
  const OdDbObjectIdArray ids = entitiesInDrawOrder(file->getModelSpaceId());
  OdDbIdMapping mapping;
  Cloner cloner(host, mapping, OdDb::kDrcIgnore);
  cloner.setReference(*block), cloner.nameReferences(names);
  for (OdDbObjectId symbol : ownSymbols(*file)) cloner.counterpart(symbol);
  for (OdDbObjectId inner : shown) {  // those that are here already bring theirs themselves
    if (host.getBlockTable()->has(names.at(inner)) || open<OdDbBlockTableRecord>(inner)->isUnloaded()) continue;
    cloner.counterpart(inner);  // before its layers: without it they would be none of a reference
    for (OdDbObjectId symbol : dependents(*file, nameOfObject(inner))) cloner.counterpart(symbol);
  }
  renewDefinitions(id, *file, cloner);
  if (OdResult result = cloner.clone(ids, id)) return tellUnreadable(path, reasonOf(result)), result;
  for (const OdDbIdPair& pair : mapping) followNames(pair);
  host.getLayerStateManager()->takeStatesOfReference(block->getName(), *file, cloner);
  std::vector<OdDbObjectId> unused = formerlyIn(*block, mapping);
  for (const OdDbIdPair& pair : mapping)
    if (&host == &loading.host && pair.isCloned && pair.value.objectClass() == OdDbLayerTableRecord::desc())
      loading.came.push_back(pair.value);
  Nested nested;
  Noted noted;
  for (OdDbObjectId inner : shown)
    if (const OdDbObjectId here = host.getBlockTable()->getAt(names.at(inner)))
      nested.emplace_back(here, inner), noted.emplace(nameOfObject(inner), here);
  const IdSet changed = change == FileChange::kStandIn ? IdSet() : noteOrigins(*block, layers, nested);
  block.close();
  noteNested(id, noted), noteMoves(id, *file);
  eraseUnused(host, unused);
  leaveFormer(host, shownBefore);
  transaction.end();
  if (id.isErased()) return eOk;  // where two show each other it goes with the other one
  if (host.state().references.contains(id)) keepForUndo(host, std::make_unique<OtherFile>(host, id));
  DrawingState::Reference& loaded = host.state().references[id];
  const DrawingState::Reference before = std::move(loaded);  // its styles have stayed since
  loaded = {file};
  loaded.nested.insert(nested.begin(), nested.end());
  for (const OdDbIdPair& pair : mapping) {
    if (pair.isCloned || before.originals.contains(pair.value)) loaded.originals.emplace(pair.value, pair.key.handle());
    const auto inner = open<OdDbBlockTableRecord>(pair.isCloned ? pair.value : OdDbObjectId());
    if (inner && inner->isFromExternalReference()) host.state().cameAs[pair.value] = inner->getName();
  }
  noteLayersAsTheyCame(mapping);
  last.newlyShown = before.last.newlyShown;  // what nobody has told yet: one request may load it twice
  loaded.last = last;
  noteFile(id, *file, last.change);
  loading.blocks.add(id);
  loadInner(nested, before, mapping, last.change, way, loading);
  if (id.isErased()) return eOk;
  breakCircles(id, nested);  // what these have shown until now doesn't count
  for (const auto& [here, inner] : nested) {
    const auto before = shownBefore.find(nameOfObject(inner));
    const auto now = host.state().references.find(here);
    if (before == shownBefore.end() || before->second == here || now == host.state().references.end()) continue;
    LoadedFile& last = now->second.last;  // what the block noted was of another file: nothing to compare with
    last = {last.change, true, now->second.drawing->insunits(), now->second.drawing->insbase(), last.newlyShown};
  }
  followFonts(*file, nested);
  const bool isKnown = wasUnloaded || change > FileChange::kUnknown;
  if (isKnown && &host == &loading.host)
    tellOtherwiseShown(id, shownBefore, layers, changed);  // not in the files of others
  return eOk;
}

// What goes wrong as nobody has foreseen costs this reference, not the drawing around it.
static OdResult load(OdDbObjectId id, const Way& way, Loading& loading) {
  const OdString name = nameOfObject(id);
  try {
    return loadFile(id, way, loading);
  } catch (...) {
    return tellUnreadable(name, reasonOfFailure()), eNotADrawing;
  }
}
}  // namespace references

IdSet makeWayFor(const OdDbObjectIdArray& ids, const OdDbDatabase& drawing) {
  IdSet coming;
  const auto first = open<OdDbObject>(ids.isEmpty() ? OdDbObjectId() : ids.first());
  if (!first || first->database() == &drawing) return coming;
  for (OdDbObjectId id : referencesOf(*first->database()))
    for (OdDbObjectId insertion : open<OdDbBlockTableRecord>(id)->getBlockReferenceIds(false))
      if (open<OdDbObject>(insertion)->ownerId() == first->ownerId()) coming.add(id);
  for (size_t i = 0; i < coming.all().size(); ++i) {
    const auto reference = open<OdDbBlockTableRecord>(coming.all()[i]);
    for (const auto& [name, nested] : notedNested(*reference)) coming.add(nested);
    const OdString name = nameOfReferenceIn(drawing, *reference);
    if (!drawing.getBlockTable()->has(name)) makePartsOwn(drawing, name);
  }
  return coming;
}

void references::leaveName(OdDbObjectId reference) {
  const OdString name = nameOfObject(reference);
  OdString free;
  for (int i = 1; OdDbXRefMan::rename(reference, free = formatText(L"%s%d", name, i)) == eDuplicateKey;) ++i;
  kvutPrintf(Text{0, L"\n\"%s\" is called \"%s\" here: another reference or block has its name."}, name, free);
}

// What only other references show makes way for a file that the user gives its name.
static bool makesWay(OdDbObjectId id, const OdString& path) {
  const auto block = open<OdDbBlockTableRecord>(id);
  if (!block || !block->isFromExternalReference() || isShownByDrawing(id)) return false;
  const OdString file = fileOf(*block, *id.database());
  return !file.empty() && !isSamePath(file, path);
}

OdResult attachReference(OdDbDatabase& drawing, const OdString& path, const OdString& name, bool overlay,
                         OdDbObjectId& id) {
  id = {};
  Transaction transaction(&drawing);
  OdDbObjectId known = drawing.getBlockTable()->getAt(name);
  if (makesWay(known, path)) references::leaveName(std::exchange(known, {}));
  if (!known) {
    auto made = std::make_unique<OdDbBlockTableRecord>();
    if (OdResult result = made->setName(name)) return result;
    made->setReference(true, overlay);
    makePartsOwn(drawing, name);  // what the drawing itself has called like some
    const auto added = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(made));
    if (!added) return added.status();
    added->setUnloaded(true);  // so far it shows nothing
    known = added->objectId();
  }
  if (!open<OdDbBlockTableRecord>(known)->isFromExternalReference()) return eDuplicateKey;
  const bool isNested = isNamedByOthers(known);
  givePath(known, path);  // else it may go while it is loaded
  open<OdDbBlockTableRecord>(known, OdDb::kForWrite)->setReference(true, overlay);
  if (OdResult result = OdDbXRefMan::load(known)) return result;
  hideAsWhereUnloaded(known, path);
  if (isNested) notePathGiven(known, false);  // when it is detached, the others name it again
  transaction.end();
  return id = known, eOk;
}

static bool isMissing(OdDbObjectId id) {
  const auto block = open<OdDbBlockTableRecord>(id);  // gone where the one that showed it shows it no longer
  return block && !block->isUnloaded() && !id.database()->state().references.contains(id);
}

// Nested ones are found through those that show them, which come first: those that are inserted already.
void loadReferences(OdDbDatabase& drawing) {
  recallUnloaded(referencesOf(drawing));
  Loading loading(drawing);
  KnownBefore known(drawing);
  std::vector<OdDbObjectId> next = insertedReferences(drawing);
  loading.moved = movesToldBy(next);
  for (int round = 0; round < 3; ++round, next = referencesOf(drawing))
    for (OdDbObjectId id : next)
      if (isMissing(id)) load(id, wayTo(drawing), loading);
  known.noteNewlyShown(loading.came);
}

// What only others show stays within them: where it shows one of these in turn, it is left out there, not here.
static Way wayTo(OdDbObjectId reference) {
  const OdDbDatabase& drawing = *reference.database();
  Way way = wayTo(drawing);
  if (!isNamedByOthers(reference)) return way;
  for (OdDbObjectId outer : withThoseAround(reference))
    if (outer != reference) way.push_back(realPath(placeNamed(outer)));
  return way;
}

OdResult OdDbXRefMan::load(OdDbObjectId id, OdDbObjectIdArray* loaded) {
  if (!id) return eNullObjectId;
  Loading loading(*id.database());
  DrawingState& drawing = id.database()->state();
  const auto block = open<OdDbBlockTableRecord>(id);
  if (!block) return block.status();
  const Held reloading(drawing.isReloading, !block->isUnloaded() && drawing.references.contains(id));
  KnownBefore known(*id.database());
  const OdResult result = references::load(id, wayTo(id), loading);
  known.noteNewlyShown(loading.came);
  for (OdDbObjectId block : loading.blocks.all())
    if (loaded && block.database() == id.database()) loaded->append(block);
  return result;
}

bool isOutdated(OdDbObjectId id) {
  const auto block = open<OdDbBlockTableRecord>(id);
  const DrawingState::Reference* file = block ? loadedFile(*block) : nullptr;
  return file && file->drawing->state().seen.isReplaced(file->drawing->getFilename());
}

LoadedFile fileLoadedLast(OdDbObjectId id) {
  const auto& references = id.database()->state().references;
  const auto file = references.find(id);
  return file == references.end() ? LoadedFile() : file->second.last;
}

void noteFollowed(OdDbObjectId id) {
  if (const OdDbDatabase* file = open<OdDbBlockTableRecord>(id)->xrefDatabase()) noteFile(id, *file, FileChange::kNone);
}

OdString nameOfReferenceIn(const OdDbDatabase& drawing, const OdDbBlockTableRecord& reference) {
  const OdDbDatabase& source = *reference.database();
  const OdString name = reference.getName();
  const auto isOther = [&](const OdString& free) {
    const auto there = open<OdDbBlockTableRecord>(drawing.getBlockTable()->getAt(free));
    if (!there || !there->isFromExternalReference()) return bool(there);
    const OdString path = fileOf(*there, drawing);
    if (path.empty()) return !equalNoCase(there->pathName(), reference.pathName());
    return !isSamePath(path, placeNamed(reference.objectId()));
  };
  OdString free = name;
  for (int i = 1; isOther(free) || (i > 1 && source.getBlockTable()->has(free)); ++i)
    free = formatText(L"%s%d", name, i);
  return free;
}

void followFiles(OdDbDatabase& drawing, const OdDbIdMapping& mapping) {
  FoundFiles files;
  std::vector<OdDbObjectId> references;
  std::map<const OdDbDatabase*, MovedFolders> moved;  // as the references in each source tell
  for (const OdDbIdPair& pair : mapping) {
    followNames(pair);
    const auto block = open<OdDbBlockTableRecord>(pair.value);
    const bool isReference = block && block->isFromExternalReference();
    // Until now another one may have named a reference that is there already, from its own folder.
    if (pair.isCloned || isReference) files.note(pair.value, pair.key);
    if (!pair.isCloned || !isReference) continue;
    references.push_back(pair.value);
    const auto [told, isNew] = moved.try_emplace(pair.key.database());
    if (isNew) told->second = movesToldBy(insertedReferences(*pair.key.database()));
    bringMoves(pair.value, pair.key, told->second);
  }
  recallUnloaded(references);
  files.leadThere();
  std::ranges::stable_sort(references, {}, [](OdDbObjectId id) {  // those around others tell where these are
    return std::pair(open<OdDbBlockTableRecord>(id)->getBlockReferenceIds().isEmpty(), withThoseAround(id).size());
  });
  Loading loading(drawing);
  KnownBefore known(drawing);
  for (OdDbObjectId id : references)
    if (isMissing(id)) load(id, wayTo(drawing), loading);
  known.noteNewlyShown(loading.came);
}
