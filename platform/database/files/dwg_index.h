// Relations between the objects of a .dwg file, for the functions that write them.
#pragma once
#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "core/thread_lock.h"
#include "database/files/body_section.h"
#include "database/files/dxf_classes.h"
#include "database/files/dxf_format.h"
#include "database/files/group_buffer.h"
#include "database/files/original_file.h"

class UnchangedDwg;
struct DwgClass;
struct FileForm;

// Index of a drawing's objects: owners, neighbours, table records and class numbers.
class DwgIndex {
 public:
  DwgIndex(std::span<const BufferedObject> objects, const FileForm& form);
  bool since(OdDb::DwgVersion first) const { return version_ >= first; }  // whether the file has at least that version
  OdDb::DwgVersion version() const { return version_; }

  bool isHeld(uint64_t handle) const { return std::ranges::binary_search(held_, handle); }
  const DwgClass* rowOf(const BufferedObject& object) const;
  const UnchangedDwg* unchanged() const { return unchanged_; }
  int classNumber(std::string_view type) const;
  std::string_view typeOf(const BufferedObject& object) const;  // for proxies, the type of the original class
  bool hasProxies(std::string_view type) const { return proxyTypes_.contains(type); }
  bool isListed(std::string_view type) const;  // see isDwgClass
  int lastClass() const { return lastClass_; }

  // What an object owns: entities of a block, vertices or attributes.
  struct Contents {
    std::vector<uint64_t> entities;
    const BufferedObject* block = nullptr;  // the BLOCK entity at the beginning
    uint64_t end = 0;                       // handle of the end marker
    std::vector<uint64_t> references;       // block references to it
    std::vector<uint64_t> viewports;
  };
  const Contents& contents(uint64_t handle) const;
  struct Neighbours {
    uint64_t previous = 0, next = 0;
  };
  Neighbours neighbours(uint64_t entity) const;                          // only versions before 2004 store them
  uint64_t record(std::string_view table, std::string_view name) const;  // 0 if there is none
  const std::vector<const BufferedObject*>& records(std::string_view table) const;
  uint64_t table(std::string_view name) const;
  uint64_t viewportRecord(uint64_t viewport) const;  // 0 for viewports of other layouts

  // Since version 2013 modelling data of solids are stored in a section of their own.
  const StoredBodies& bodies() const { return bodies_; }
  bool hasBody(uint64_t solid) const { return solids_.contains(solid); }
  bool hasDataApart(uint64_t object) const;  // a body, or other data in that section of the original file

  // An object of that type below the extension dictionary of `object`, which .dwg files store within the latter, such
  // as the contents of a table. Null if there is none.
  const BufferedObject* addition(uint64_t object, std::string_view type) const;

  std::string encoded(std::string_view text) const;  // in the code page, since 2007 in UTF-16
  int codePage() const { return codePage_; }
  uint64_t modelSpace = 0, paperSpace = 0;
  uint64_t byLayer = 0, byBlock = 0, continuous = 0;
  uint64_t plotStyle = 0;  // default plot style of layers

 private:
  void numberClasses();
  void addEntity(const BufferedObject& object);
  void addSpecial(const BufferedObject& object);
  void addBody(const BufferedObject& record);
  void findAdditions(std::span<const BufferedObject> objects);

  const OdDb::DwgVersion version_;
  const UnchangedDwg* unchanged_;
  const DwgClassNames knownClasses_;  // listed in the original file
  DxfText text_;
  mutable ThreadLock<> encoding_;  // objects are written on several threads
  int codePage_;
  std::vector<uint64_t> held_;  // handles of all objects in the file, sorted
  std::unordered_map<uint64_t, Contents> contents_;
  std::unordered_map<uint64_t, Neighbours> neighbours_;
  std::unordered_map<std::string_view, std::vector<const BufferedObject*>> tables_;
  std::unordered_map<std::string_view, std::map<OdString, uint64_t, LessNoCase>> names_;  // by table
  std::unordered_map<uint64_t, uint64_t> viewportRecords_;
  std::unordered_map<std::string_view, uint64_t> tableHandles_;
  std::vector<std::string_view> allClasses_;
  std::unordered_map<std::string_view, int> classes_;
  int lastClass_ = firstProxyClass - 1;
  std::set<std::string_view> proxyTypes_, keptTypes_;
  std::map<std::pair<uint64_t, std::string_view>, const BufferedObject*> additions_;
  StoredBodies bodies_;
  std::unordered_set<uint64_t> solids_;  // handles of the solids in bodies_
};
