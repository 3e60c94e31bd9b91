// The coordinate systems of the drawing as a working copy: commands and dialogs change it as they like, the drawing
// follows with commit().
#pragma once
#include <map>
#include <memory>
#include <vector>

#include "database/database.h"
#include "geometry/matrix.h"

enum UcsEntryKind { kWorldUcs = 1, kNamedUcs, kUnnamedUcs, kPreviousUcs, kOrthographicUcs };
enum UcsEntryFlags {
  kUcsRenamed = 1,
  kUcsDeleted = 2,
  kUcsCurrentChanged = 4,
  kUcsAdded = 8,  // an unnamed one that was given a name
  kUcsBaseOriginsChanged = 16
};

struct UcsEntry {
  struct BaseOrigin {
    OdGePoint3d point;  // WCS
    bool isChanged = false;
  };
  UcsEntryKind kind = kNamedUcs;
  int flags = 0;
  OdDbObjectId recordId{};
  OdString name{};
  OdGeMatrix3d system{};
  std::map<int, BaseOrigin> baseOrigins{};            // of the six orthographic systems, by their view
  OdDb::OrthographicView view = OdDb::kNonOrthoView;  // of an orthographic one, …
  UcsEntry* base = nullptr;                           // … and what it stands on
  UcsEntry* linkedOrthographic = nullptr;             // the other way
  UcsEntry* frozenFrom = nullptr;                     // an unnamed one that keeps an orthographic one as it was
  bool isCurrent = false;

  bool isDeleted() const { return flags & kUcsDeleted; }
  bool canBeRenamed() const { return kind == kNamedUcs || kind == kUnnamedUcs; }
  bool canBeDeleted() const { return !isDeleted() && (kind == kNamedUcs || flags & kUcsAdded); }

  // The orthographic system of a view about this one. False without a base origin for it.
  bool orthographicMatrix(OdDb::OrthographicView view, OdGeMatrix3d& ucs) const;
  // Its plane at a distance from the origin of this one; no view gives the system itself, moved up.
  bool orthographicMatrixAtDepth(double depth, OdDb::OrthographicView view, OdGeMatrix3d& ucs) const;
  bool depthOfPoint(const OdGePoint3d& point, OdDb::OrthographicView view, double& depth) const;
  HostStatus makeCurrent() const;  // at once
};

OdString orthographicViewName(OdDb::OrthographicView view);

// Where orthographic systems stand on it, they stand on World from now on.
void eraseUcs(OdDbObjectId saved);
bool isNameOfWorld(const OdString& name);

class UcsList {
 public:
  void load();    // from the current drawing
  void commit();  // all changes into it

  // The named ones in order, Previous, World, then the unnamed or orthographic current one.
  const std::vector<std::unique_ptr<UcsEntry>>& entries() const { return entries_; }
  UcsEntry* current() const { return current_; }  // null when the drawing can't be read
  UcsEntry* world() const { return world_; }
  const OdString& baseName() const { return baseName_; }  // what orthographic systems stand on
  UcsEntry* base() const { return findEntry(baseName_); }
  UcsEntry* findEntry(const OdString& name) const;  // "." and "*World*" too
  UcsEntry* findNamedEntry(const OdString& name, bool namedOnly = false) const;

  void setCurrent(UcsEntry* entry);
  void setOrthographic(OdDb::OrthographicView view);  // becomes current
  // An orthographic current system stays where it is, without a name.
  void setBaseName(const OdString& name);
  bool renameEntry(UcsEntry* entry, const OdString& name);
  bool deleteEntry(const OdString& name);  // the current one stays in use without a name
  void setBaseOrigin(const OdString& name, const OdGePoint3d& point, OdDb::OrthographicView view);
  bool resetBaseOrigin(const OdString& name, OdDb::OrthographicView view);  // to the origin of the base

 private:
  UcsEntry* add(UcsEntryKind kind, const OdString& name, const OdGeMatrix3d& system);
  void loadNamed(const OdDbDatabase& database);
  void dropOrthographic();
  void placeOrthographic(OdDb::OrthographicView view);
  void commitNames() const;
  void commitNamed(UcsEntry& entry) const;
  void commitAdded(UcsEntry& entry) const;

  std::vector<std::unique_ptr<UcsEntry>> entries_;
  UcsEntry *current_ = nullptr, *world_ = nullptr, *orthographic_ = nullptr, *frozen_ = nullptr;
  OdString baseName_, loadedBaseName_;
};
