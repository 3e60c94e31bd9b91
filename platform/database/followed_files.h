// The files that a drawing names: found again when the drawing or what names them moves. References, pictures, pages,
// data links, lights and materials keep a path. Fonts, shape files and plot style tables keep their mere name, by which
// other programs find them in folders of their own; where they are is remembered beside it. A name means one file for
// the whole drawing: what comes in and means another one keeps a path, or no name where it means the built-in font.
#pragma once
#include <functional>
#include <map>
#include <set>

#include "core/work.h"
#include "database/id_mapping.h"

class OdDbDatabase;
class OdDbTextStyleTableRecord;

// Where an object keeps a path: materials keep one for each of their textures, text styles for two fonts.
struct PathIn {
  PathIn(OdDbObjectId id, size_t index = 0) : id(id), index(index) {}
  OdDbObjectId id;
  size_t index;
};
std::vector<PathIn> pathsIn(OdDbObjectId id);

OdString storedPath(const PathIn& place);  // as it is written there
OdString fileBehind(const PathIn& place);  // where it is now; empty when it is missing
// The same, but what nobody sees and the drawing may not use it means by its path alone, whether it is there or not: a
// new path, or a mark, would tell who has guessed it which files the user has.
OdString fileMeant(const PathIn& place);
bool leadsTo(const PathIn& place, const OdString& file);               // also from another folder
OdString pathFrom(const OdDbDatabase& drawing, const OdString& file);  // relative where that is possible
OdResult storePath(const PathIn& place, const OdString& path);         // nothing is loaded anew
std::vector<PathIn> filesNamedIn(const OdDbDatabase& drawing);         // also by what its references show
std::vector<PathIn> filesNamedBy(const OdDbDatabase& drawing);         // itself, not by what its references show
std::vector<PathIn> withFonts(std::vector<PathIn> places, const OdDbDatabase& drawing);  // and plot style tables
// Where the project of a reference lay before: its file, read once more, finds what it names there as it does where it
// is shown. Forgotten when all of that has been given a path.
void followMoves(OdDbObjectId reference, OdDbDatabase& file);
void forgetMoves(OdDbObjectId reference);

// A link that the drawing at work lies behind as well is no news to the user.
bool isBehindOtherLink(const OdString& file);

// Who has named the file of an object. What came from another drawing and names a file that this one could not use
// tells so for good, also in later copies and files: the user didn't choose that file, wherever it turns up. So do the
// drawing's own blocks that came from outside its folder.
enum class Namer : uint8_t { kUser, kOtherButRead, kOther };  // he agreed that it is read, not written
Namer namerOf(const OdDbObject& object, size_t index = 0);
void setNamer(const PathIn& place, Namer namer);
void setNamer(OdDbObject& object, Namer namer, size_t index = 0);
// What others have named in a drawing belongs to a work of its own, which lies nowhere.
Work workOf(const OdDbDatabase& drawing);
Work workOfOthers(const Work& work);
Work workNaming(const OdDbObject& object, size_t index = 0);
Work workWriting(const OdDbObject& object);  // into the file

// One that came with the drawing: beside it, or in the folders that packages have for them. Copies of the drawing and
// of its parts elsewhere remember it. Empty when there is none.
OdString findBroughtFile(const OdString& name, const OdDbDatabase& drawing);
void bringFile(OdDbDatabase& drawing, const OdString& file);  // for all of it, unless it has one of that name
// Pictures, pages, fonts and plot style tables are noted when it is saved: a later delivery may hold others.
void noteShownFiles(OdDbDatabase& drawing);
std::map<OdString, OdString> changedShownFiles(OdDbDatabase& drawing);  // and what they hold now
// What came from another drawing keeps its fonts, shapes, plot styles and textures, and gets no file that its source
// may not use.
void followNames(const OdDbIdPair& copy);
extern void (*markRefusedFiles)(OdDbObjectId copy, const OdDbDatabase& source);
// By which texts name fonts within themselves: "\Fromans|c0;", "\fArial|b1|i0;".
std::set<OdString> fontCodesIn(const OdDbDatabase& drawing);
// By which a style of the drawing finds this file: the name, if it leads there, else a path.
OdString fontName(const OdDbDatabase& drawing, const OdString& name, const OdString& file);
struct NamedFont {
  OdString name;
  const OdDbDatabase* drawing;
};
bool isSameFont(const NamedFont& there, const NamedFont& coming);
bool namesSameFont(const OdDbTextStyleTableRecord& there, const OdDbTextStyleTableRecord& coming);

// Own fonts and plot style tables that it finds elsewhere: their paths tell of these folders.
std::set<OdString> fontsByPath(const OdDbDatabase& drawing);
// Whole paths, and such as lead out of a folder: they tell how others are called. Those of a drawing stand anywhere in
// its file, also in notes of other programs. What entities show isn't looked at: everybody sees it.
bool leadsOut(std::wstring_view path);
std::set<OdString> pathsOutOf(const OdDbDatabase& drawing);
// The drawing forgets where it found what came with it, but for these.
bool forgetBroughtFiles(OdDbDatabase& drawing, const std::function<bool(const OdString& file)>& stays);

// A drawing on its way into another file: from there it finds the same files as before. Unless it is kept, its own
// file, the version of that and the paths are put back, whatever has ended the way there.
class MovedDrawing {
 public:
  MovedDrawing(OdDbDatabase& drawing, const OdString& path);
  ~MovedDrawing();
  MovedDrawing(const MovedDrawing&) = delete;
  void keep();

 private:
  OdDbDatabase& drawing_;
  const OdString before_;
  const int version_;
  std::vector<std::pair<PathIn, OdString>> paths_;  // as they were
  std::vector<PathIn> missing_;
  OdString remembered_;
  bool isKept_ = false;
};

// Undo and redo may bring back paths that led from where the drawing lay before: they lead to the same files again.
void followMoves(OdDbDatabase& drawing);

// Files that are found now, through a reference that is about to be bound, are found afterwards too.
class FoundFiles {
 public:
  void note(OdDbObjectId id, OdDbObjectId source);
  void note(OdDbObjectId id) { note(id, id); }
  void noteEntities(const OdDbDatabase& drawing);  // of its references, which may become its own
  void leadThere() const;
  const std::vector<PathIn>& missing() const { return missing_; }

 private:
  std::vector<std::pair<PathIn, OdString>> files_;  // empty: the built-in font, which needs none
  std::vector<PathIn> missing_;
};
