// What is extracted from drawings: which objects were found, which of their properties are wanted, and what these say.
//
//   Extraction data;
//   data.scan(drawings, settings);                  // kinds of objects, and the names of their properties
//   data.types[…].checked = true;
//   data.readValues({{L"General", L"Layer"}});      // a row for each object of these kinds
#pragma once
#include <map>
#include <memory>
#include <set>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "core/file_version.h"
#include "core/translation.h"
#include "database/external_references.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbTable;
class SourceDrawing;

struct ExtractionSettings {
  bool nested = true;            // also objects inside blocks
  bool references = true;        // and of external references
  bool referencesCount = false;  // these count as blocks
  bool modelSpaceOnly = false;
  bool allSpaces = true;  // else the one that was open when the drawing was saved
};

struct PropertyName {
  OdString category, name;  // the same in any language
  OdString shownCategory = {}, shown = name;
  bool operator==(const PropertyName& other) const { return category == other.category && name == other.name; }
  auto operator<=>(const PropertyName& other) const {
    return std::tie(category, name) <=> std::tie(other.category, other.name);
  }
};

struct ObjectTypeRecord {
  OdString name, displayName;  // of a block, or the kind of object: "Line"
  bool isBlock = false, hasAttributes = false, isXref = false;
  bool present = false;                   // some were found
  bool isCounted = true;                  // false: an external reference that doesn't count as a block
  OdString sourceDrawing;                 // the first one with such an object
  bool checked = false, userSet = false;  // by the user
  bool isListed = true;                   // false: a filter hides it, and it isn't extracted
  OdString shownName() const { return isBlock ? name : translatedCaption(name); }
  bool isWanted() const { return checked && present && isListed; }
  // How blocks and references around an object show it, at worst. What is read is as it was drawn.
  enum Placing : uint8_t { kAsDrawn, kMoved, kScaled };
  struct Occurrence {
    int drawing;
    OdDbHandle handle;
    int times = 1;  // it is seen, within blocks that are inserted several times
    Placing placing = kAsDrawn;
    auto operator<=>(const Occurrence&) const = default;
  };
  std::vector<Occurrence> occurrences;
  std::set<OdString> hiddenLayers;       // off or frozen, with blocks and references around some of them
  std::vector<PropertyName> properties;  // what the first ones have, sorted
};

class Extraction {
 public:
  std::vector<ObjectTypeRecord> types;  // kinds of objects, then blocks
  bool unitsDiffer = false;             // in one of the drawings
  std::vector<OdString> unreadable;     // drawings that were left out
  std::set<OdString> unread;            // names of these, and of references that are missing or may not be read
  std::set<OdString> countedOnce;       // blocks in rows and columns: without these and what they hold
  std::set<OdString> clipped;           // blocks and references
  std::map<OdString, SeenFile> files;   // drawings that were looked through, as they were before
  bool withReferences = false;          // looked through as well

  // Both forget what was found before, except the display names. False: the user has stopped it.
  bool scan(const std::vector<OdString>& drawings, const ExtractionSettings& settings);
  void scan(const OdDbObjectIdArray& objects, const ExtractionSettings& settings);

  std::vector<PropertyName> propertiesOfChecked() const;  // sorted

  // A row for each object of the checked types, with how often it is seen. What was read before isn't read again.
  // False: the user has stopped it.
  struct Cell {
    int column, text;  // places among the wanted properties and in `texts`
    bool operator==(const Cell&) const = default;
  };
  struct Row {
    int type, count;
    std::vector<Cell> cells;  // in the order of the columns; there are none for properties that it lacks
  };
  bool readValues(const std::vector<PropertyName>& wanted);
  std::vector<Row> rows;
  std::vector<PropertyName> columns;  // of the rows
  std::vector<OdString> texts;
  std::set<OdString> sources;            // the drawings of the rows
  std::set<OdString> hiddenLayers;       // off or frozen, with some of these objects
  std::set<OdString> measuredApart;      // drawings and blocks whose numbers aren't those of this drawing
  std::set<OdString> doubled;            // blocks that lie exactly on others of their kind
  std::set<OdString> countedForEach;     // drawings that several of those looked through show
  int textNumber(const OdString& text);  // its place there

 private:
  class Scan;
  void begin(const ExtractionSettings& settings);
  void finish();
  int drawingNumber(const OdString& path);
  void tellLeftOut(const OdString& path, const SourceDrawing& drawing);
  ObjectTypeRecord& type(const OdString& name, bool isBlock);

  std::vector<OdString> drawings_;
  std::set<OdString> damaged_;    // that were told
  std::set<int> shownBySeveral_;  // of those that were to be looked through
  std::unordered_map<std::wstring, int> typeNumbers_, textNumbers_;
  std::vector<int> readTypes_;
  std::vector<std::shared_ptr<Scan>> scans_;  // until it is known how often each drawing is shown
  std::map<OdString, Scan*> references_;      // by file
  // Layers of files that are off or frozen where these are shown, by their names there, with those that they have here.
  std::map<OdString, std::map<OdString, OdString, LessNoCase>> hiddenOfFiles_;
  struct Chosen {
    OdString displayName;
    std::optional<bool> checked;
  };
  std::map<OdString, Chosen> chosen_;  // by the user, also of types that aren't there now
};

// The drawing of a path: the open one, or the file read into a database of its own. Null when it can't be read.
class SourceDrawing {
 public:
  explicit SourceDrawing(const OdString& path);
  ~SourceDrawing();
  OdDbDatabase* get() const { return drawing_; }
  const OdString& leftOut() const { return leftOut_; }  // of a damaged one

 private:
  OdString leftOut_;
  std::unique_ptr<OdDbDatabase> own_;
  OdDbDatabase* drawing_ = nullptr;
};
