// Extracts properties of objects from drawings: scans for types of objects, then reads the chosen properties.
//
//   Extraction data;
//   data.scan(drawings, settings);                  // finds object types and property names
//   data.types[…].checked = true;
//   data.readValues({{L"General", L"Layer"}});      // one row for each object
#pragma once
#include <map>
#include <memory>
#include <set>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "core/translation.h"
#include "database/external_references.h"
#include "database/id.h"
#include "geometry/matrix.h"

class OdDbDatabase;
class OdDbTable;
class SourceDrawing;

struct ExtractionSettings {
  bool nested = true;            // objects inside blocks
  bool references = true;        // objects inside external references
  bool referencesCount = false;  // references are listed as blocks
  bool modelSpaceOnly = false;
  bool allSpaces = true;  // else only the one that was current when saved
};

struct PropertyName {
  OdString category, name;  // independent of the language
  OdString shownCategory = {}, shown = name;
  bool operator==(const PropertyName& other) const { return category == other.category && name == other.name; }
  auto operator<=>(const PropertyName& other) const {
    return std::tie(category, name) <=> std::tie(other.category, other.name);
  }
};

struct ObjectTypeRecord {
  OdString name, displayName;  // name of the block, or "Line"
  bool isBlock = false, hasAttributes = false, isXref = false;
  bool present = false;                   // found in the drawings
  bool isCounted = true;                  // false: an external reference that isn't listed as a block
  OdString sourceDrawing;                 // first drawing with such an object
  bool checked = false, userSet = false;  // userSet: checked or unchecked by the user
  bool isListed = true;                   // false: hidden by a filter and not extracted
  OdString shownName() const { return isBlock ? name : translatedCaption(name); }
  bool isWanted() const { return checked && present && isListed; }
  using Places = std::vector<OdGeMatrix3d>;
  struct Occurrence {
    int drawing;
    OdDbHandle handle;
    int times = 1;                           // number of insertions
    std::shared_ptr<const Places> places{};  // one for each insertion; null if there are too many
    auto order() const { return std::tuple(drawing, handle, times); }
  };
  std::vector<Occurrence> occurrences;
  std::vector<PropertyName> properties;  // sorted
};

class Extraction {
 public:
  std::vector<ObjectTypeRecord> types;   // entity types, then blocks
  bool unitsDiffer = false;              // from those of the current drawing
  std::vector<OdString> unreadable;      // source drawings
  std::set<OdString> missingReferences;  // references that are missing or can't be read
  std::set<OdString> countedOnce;        // MINSERT blocks, whose contents aren't extracted

  // Both discard former results, but keep display names and checks. False: cancelled.
  bool scan(const std::vector<OdString>& drawings, const ExtractionSettings& settings);
  void scan(const OdDbObjectIdArray& objects, const ExtractionSettings& settings);

  std::vector<PropertyName> propertiesOfChecked() const;  // sorted

  // Reads one row for each object of the checked types, unless they were read before. False: cancelled.
  struct Cell {
    int column, text;  // indices into `columns` and `texts`
    bool operator==(const Cell&) const = default;
  };
  struct Row {
    int type, count;
    std::vector<Cell> cells;  // sorted by column, without missing properties
  };
  bool readValues(const std::vector<PropertyName>& wanted);
  std::vector<Row> rows;
  std::vector<PropertyName> columns;  // properties that were read
  std::vector<OdString> texts;
  std::set<OdString> hiddenLayers;       // layers that are off or frozen, with extracted objects
  int textNumber(const OdString& text);  // its index in `texts`

 private:
  class Scan;
  void begin();
  void finish();
  int drawingNumber(const OdString& path);
  void printLeftOut(const OdString& path, const SourceDrawing& drawing);
  ObjectTypeRecord& type(const OdString& name, bool isBlock);

  std::vector<OdString> drawings_;
  std::set<OdString> damaged_;  // already reported
  std::unordered_map<std::wstring, int> typeNumbers_, textNumbers_;
  std::vector<int> readTypes_;
  std::vector<std::shared_ptr<Scan>> scans_;  // kept until finish()
  std::map<OdString, Scan*> references_;      // by file
  struct Chosen {
    OdString displayName;
    std::optional<bool> checked;
  };
  std::map<OdString, Chosen> chosen_;  // user's choices, also for types that are missing now
};

// The current drawing or a file read into its own database. Null if unreadable.
class SourceDrawing {
 public:
  explicit SourceDrawing(const OdString& path);
  ~SourceDrawing();
  OdDbDatabase* get() const { return drawing_; }
  const OdString& leftOut() const { return leftOut_; }  // what a damaged file has lost

 private:
  OdString leftOut_;
  std::unique_ptr<OdDbDatabase> own_;
  OdDbDatabase* drawing_ = nullptr;
};
