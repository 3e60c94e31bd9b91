// Collects the text that FIND searches: in the drawing, in blocks and external references, attributes and hyperlinks.
#pragma once
#include <memory>
#include <set>
#include <unordered_set>

#include "core/array.h"
#include "database/id.h"
#include "geometry/matrix.h"
#include "tables/field_text.h"
#include "text/text_search.h"

class OdDbBlockReference;
class OdDbEntity;

struct FindSettings {
  OdString wanted;
  SearchOptions options;
  bool xrefs = false, blocks = true, ignoreHidden = true;
  bool blockAttributes = true, dimensions = true, texts = true, tables = true, linkDescriptions = true,
       linkUrls = false;
  bool hasKinds() const { return blockAttributes || dimensions || texts || tables || linkDescriptions || linkUrls; }
};

// A text with its matches.
struct FoundText {
  enum Kind { kText, kUrl, kDescription, kReferencePath };
  Kind kind = kText;
  OdDbObjectId object{};
  OdDbObjectId owner{};  // outermost block reference that contains it; null outside blocks
  OdString location{}, type{};
  bool inReference = false, inBlock = false;  // in an external reference; in a block, but not an attribute
  size_t index = 0;                           // of the cell or hyperlink
  OdGeMatrix3d toWorld{};                     // from block coordinates
  SearchedText text{};
  std::optional<FieldText> field{};  // the original fields in the text
  bool hasLostField = false;         // a replacement has destroyed a field

  OdDbObjectId shownObject() const { return owner ? owner : object; }
};

struct FindResult {
  std::shared_ptr<FoundText> in;
  int match = 0;
  bool replaced = false;
};

class TextFinder {
 public:
  enum Scope { kDrawing, kCurrentSpace, kSelection };
  void start(const FindSettings& settings, Scope scope, const OdDbObjectIdArray& selection);
  void stop() { *this = {}; }
  bool isStarted() const { return started_; }
  void findNext();  // continues to the next object with a match
  void findAll();
  std::vector<FindResult> results;
  std::set<OdString> inFiles;  // remote text files: their content isn't part of the drawing

 private:
  struct Place {
    OdDbObjectId object;
    size_t location;
  };
  void addSpace(OdDbObjectId block);
  void search(const Place& place);
  void searchReference(const OdDbBlockReference& reference, FoundText found);
  void searchBlock(OdDbObjectId block, const FoundText& found);
  void searchTexts(const OdDbEntity& entity, const FoundText& found);
  void searchLinks(const OdDbEntity& entity, const FoundText& found);
  void add(FoundText found, const OdString& contents, bool hasCodes);
  bool isHidden(const OdDbEntity& entity) const;

  FindSettings settings_;
  std::vector<Place> places_;
  std::vector<OdString> locations_;
  std::unordered_set<OdDbObjectId> searchedBlocks_;
  size_t next_ = 0;
  bool started_ = false;
};

// Layout name as shown to the user.
OdString locationOf(OdDbObjectId block);
