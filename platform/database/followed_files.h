// The files that a drawing names, references, pictures, pages and data links: found again when the drawing or what
// names them moves.
#pragma once
#include "database/id.h"

class OdDbDatabase;

OdString storedPath(OdDbObjectId id);                                  // as it is written there
OdString fileBehind(OdDbObjectId id);                                  // where it is now; empty when it is missing
bool leadsTo(OdDbObjectId id, const OdString& file);                   // also from another folder
OdString pathFrom(const OdDbDatabase& drawing, const OdString& file);  // relative where that is possible
// The path that a reference, a picture or a page keeps; it isn't loaded anew.
OdResult storePath(OdDbObjectId id, const OdString& path);

// A drawing on its way into another file: relative paths lead from there to the same files as before. Unless it is
// kept, its own file and the paths are put back.
class MovedDrawing {
 public:
  MovedDrawing(OdDbDatabase& drawing, const OdString& path);
  ~MovedDrawing();
  MovedDrawing(const MovedDrawing&) = delete;
  void keep() { isKept_ = true; }

 private:
  OdDbDatabase& drawing_;
  const OdString before_;
  std::vector<std::pair<OdDbObjectId, OdString>> paths_;  // as they were
  bool isKept_ = false;
};

// Undo and redo may bring back paths that led from where the drawing lay before: they lead to the same files again.
void followMoves(OdDbDatabase& drawing);

// Files that are found now, through a reference that is about to be bound, are found afterwards too.
class FoundFiles {
 public:
  void note(OdDbObjectId id, OdDbObjectId source) {
    if (OdString file = fileBehind(source); !file.empty()) files_.emplace_back(id, std::move(file));
  }
  void note(OdDbObjectId id) { note(id, id); }
  void leadThere() const {
    for (const auto& [id, file] : files_) {
      if (storedPath(id).empty()) continue;  // a reference that was bound along
      if (!leadsTo(id, file)) storePath(id, pathFrom(*id.database(), file));
    }
  }

 private:
  std::vector<std::pair<OdDbObjectId, OdString>> files_;
};
