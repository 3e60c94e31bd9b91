// The attribute definitions of one block while they are edited: nothing changes in the drawing until they are applied.
#pragma once
#include <memory>
#include <vector>

#include "core/text.h"
#include "database/id.h"
#include "geometry/matrix.h"
#include "tables/field_text.h"

class OdDbAttribute;
class OdDbAttributeDefinition;

struct EditedDefinition {
  std::shared_ptr<const OdDbAttributeDefinition> definition;  // a free copy
  FieldText field{};                                          // of its default value
  bool isAnnotative = false, changed = false;
  OdString loadedTag;  // finds the attributes in the references, …
  int occurrence = 0;  // … with the number of earlier ones of the same tag
  int loadedIndex = 0;
  bool hadLines = false;  // several, when it was loaded
};

class EditedDefinitions {
 public:
  void load(OdDbObjectId block);
  bool hasChanges() const;
  void remove(size_t row);
  void apply(bool alsoReferences);

  std::vector<EditedDefinition> rows;
  OdDbObjectId block() const { return block_; }

 private:
  struct Stored;
  std::vector<Stored> storedIn(OdDbObjectId block, OdDbObjectIdArray& ids) const;

  OdDbObjectId block_;
  std::vector<EditedDefinition> removed_;
};

struct MatchingAttribute {
  OdDbObjectId id;
  OdGeMatrix3d way;  // from where the definition lies in the block to where it does in what the reference shows
};

// The references show a definition that is being edited; afterwards they are as before.
class DefinitionPreview {
 public:
  DefinitionPreview(OdDbObjectId block, const EditedDefinition& edited);
  ~DefinitionPreview() { restore(); }
  DefinitionPreview(const DefinitionPreview&) = delete;
  void show(const OdDbAttributeDefinition& definition);
  void restore();

 private:
  std::vector<std::pair<MatchingAttribute, std::unique_ptr<OdDbAttribute>>> kept_;
  bool isShown_ = false;
};
