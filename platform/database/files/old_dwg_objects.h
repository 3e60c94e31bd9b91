// The entities, records of tables and header variables of .dwg files before release 13, each described by a function
// that reads its values in the order of the file as DXF groups.
#pragma once
#include "database/files/dwg_source.h"

enum OldTable { kBlocks, kLayers, kStyles, kLinetypes, kViews, kSystems, kViewports, kApplications, kDimstyles };
// Identifies a table record for DwgRecords, since old files have no handles for records.
inline uint64_t oldRecord(OldTable table, unsigned number) { return uint64_t(table) << 32 | number; }

// Values with a `bit` are only stored if the entity has that flag. Values without a group code are skipped.
class OldDwgReader {
 public:
  OldDwgReader(DwgSource& source, int release, unsigned has = 0, bool isFlat = false)
      : source(source), release_(release), has_(has), isFlat_(isFlat) {}
  DwgSource& source;

  bool since(int release) const { return release_ >= release; }
  bool has(unsigned bit) const { return !bit || has_ & bit; }
  int byte(int group = 0, unsigned bit = 0);
  int int16(int group = 0, unsigned bit = 0);
  void real(int group, unsigned bit = 0);
  void angle(int group, unsigned bit = 0);
  void text(int group = 0, unsigned bit = 0);
  void fixedText(int group, size_t size);
  void point2d(int group, unsigned bit = 0);
  void flatPoint(int group, unsigned bit = 0);     // with the elevation of the entity as Z coordinate
  void spatialPoint(int group, unsigned bit = 0);  // with a Z coordinate of its own
  void point(int group) { since(100) && !isFlat_ ? spatialPoint(group) : flatPoint(group); }
  void centerHeight(unsigned bit);  // Z coordinate for the previous point
  void name(int group, OldTable table, unsigned bit = 0);

 private:
  const int release_;  // 14 is 1.4, and 100 is 10
  const unsigned has_;
  const bool isFlat_;
};

struct OldDwgClass {
  std::string_view type;
  void (*read)(OldDwgReader&) = nullptr;
};
std::span<const OldDwgClass> oldDwgEntities();  // indexed by type number
std::span<const OldDwgClass> oldDwgRecords();   // indexed by OldTable

// `count`: how many variables the header has.
void readOldDwgVariables(DwgSource& source, int release, size_t count);
