// Encodes single objects for standard .dwg files. Their values are those of DXF, but in a fixed
// order without group numbers.
#pragma once
#include <map>
#include <unordered_map>

#include "core/thread_lock.h"
#include "database/files/bit_output.h"
#include "database/files/dxf_format.h"
#include "database/files/group_buffer.h"

struct DwgClassLayout;

// Index of a drawing's objects: owners, neighbours, table records and class numbers.
class DwgIndex {
 public:
  DwgIndex(std::span<const BufferedObject> objects, std::wstring_view codePage, bool isPaged);
  const bool isPaged;  // version 2004 instead of 2000

  bool isHeld(uint64_t handle) const { return rows_.contains(handle); }
  const DwgClassLayout* rowOf(const BufferedObject& object) const;
  int classNumber(std::string_view type) const;
  int lastClass() const { return firstClass + int(classes_.size()) - 1; }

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
  Neighbours neighbours(uint64_t entity) const;
  uint64_t record(std::string_view table, std::string_view name) const;  // 0 if there is none
  const std::vector<const BufferedObject*>& records(std::string_view table) const;
  uint64_t table(std::string_view name) const;
  uint64_t viewportRecord(uint64_t viewport) const;  // 0 for viewports of other layouts

  std::string encoded(std::string_view text) const;
  int codePage() const { return codePage_; }
  uint64_t modelSpace = 0, paperSpace = 0;
  uint64_t byLayer = 0, byBlock = 0, continuous = 0;
  uint64_t plotStyle = 0;  // default plot style of layers

 private:
  static constexpr int firstClass = 500;
  void addEntity(const BufferedObject& object);
  void addSpecial(const BufferedObject& object);

  DxfText text_;
  mutable ThreadLock<> encoding_;  // objects are written on several threads
  int codePage_;
  std::unordered_map<uint64_t, const DwgClassLayout*> rows_;
  std::unordered_map<uint64_t, Contents> contents_;
  std::unordered_map<uint64_t, Neighbours> neighbours_;
  std::unordered_map<std::string_view, std::vector<const BufferedObject*>> tables_;
  std::unordered_map<std::string_view, std::map<OdString, uint64_t, LessNoCase>> names_;  // by table
  std::unordered_map<uint64_t, uint64_t> viewportRecords_;
  std::unordered_map<std::string_view, uint64_t> tableHandles_;
  std::unordered_map<std::string_view, int> classes_;
};

// An encoded object, preceded by its size and followed by its checksum.
std::string dwgObject(const DwgIndex& drawing, const BufferedObject& object);

bool hasDwgForm(std::wstring_view type);  // for entities, by DXF name
int numberOfCodePage(std::wstring_view name);
int dwgLineWeight(int64_t hundredths);
