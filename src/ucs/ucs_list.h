// A working copy of the drawing's coordinate systems. Commands and dialogs change the copy; commit() writes it to the
// drawing.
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
  kUcsAdded = 8,  // a formerly unnamed one that has got a name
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
  std::map<int, BaseOrigin> baseOrigins{};            // origins of the six orthographic systems, by OrthographicView
  OdDb::OrthographicView view = OdDb::kNonOrthoView;  // for orthographic ones: the side
  UcsEntry* base = nullptr;                           // for orthographic ones: the base UCS
  UcsEntry* linkedOrthographic = nullptr;             // inverse of `base`
  UcsEntry* frozenFrom = nullptr;                     // for unnamed ones: the orthographic one that it is a copy of
  bool isCurrent = false;

  bool isDeleted() const { return flags & kUcsDeleted; }
  bool canBeRenamed() const { return kind == kNamedUcs || kind == kUnnamedUcs; }
  bool canBeDeleted() const { return !isDeleted() && (kind == kNamedUcs || flags & kUcsAdded); }

  // The orthographic UCS of a side relative to this one. False if there is no origin for it.
  bool orthographicMatrix(OdDb::OrthographicView view, OdGeMatrix3d& ucs) const;
  // Like orthographicMatrix(), at a distance from the origin of this UCS. kNonOrthoView moves this UCS itself along Z.
  bool orthographicMatrixAtDepth(double depth, OdDb::OrthographicView view, OdGeMatrix3d& ucs) const;
  bool depthOfPoint(const OdGePoint3d& point, OdDb::OrthographicView view, double& depth) const;
  HostStatus makeCurrent() const;  // applies immediately, without commit()
};

OdString orthographicViewName(OdDb::OrthographicView view);

// Orthographic systems based on the erased one are then based on World.
void eraseUcs(OdDbObjectId saved);
bool isNameOfWorld(const OdString& name);

class UcsList {
 public:
  void load();    // loads from the current drawing
  void commit();  // writes all changes

  // Order: named ones alphabetically, Previous, World, then the current one if it is unnamed or orthographic.
  const std::vector<std::unique_ptr<UcsEntry>>& entries() const { return entries_; }
  UcsEntry* current() const { return current_; }  // null if the drawing can't be read
  UcsEntry* world() const { return world_; }
  const OdString& baseName() const { return baseName_; }  // base of the orthographic systems
  UcsEntry* base() const { return findEntry(baseName_); }
  UcsEntry* findEntry(const OdString& name) const;  // also accepts "." and "*World*"
  UcsEntry* findNamedEntry(const OdString& name, bool namedOnly = false) const;

  void setCurrent(UcsEntry* entry);
  void setOrthographic(OdDb::OrthographicView view);  // makes it current
  // If the current UCS is orthographic, it stays in place and becomes unnamed.
  void setBaseName(const OdString& name);
  bool renameEntry(UcsEntry* entry, const OdString& name);
  bool deleteEntry(const OdString& name);  // the current UCS stays in use without a name
  void setBaseOrigin(const OdString& name, const OdGePoint3d& point, OdDb::OrthographicView view);
  bool resetBaseOrigin(const OdString& name, OdDb::OrthographicView view);  // to the origin of the base UCS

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
