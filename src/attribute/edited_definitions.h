// Edits the attribute definitions of one block. Changes are kept in memory until apply().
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
  std::shared_ptr<const OdDbAttributeDefinition> definition;  // copy that isn't in the drawing
  FieldText field{};                                          // the field in its default value
  bool isAnnotative = false, changed = false;
  OdString loadedTag;  // identifies its attributes in the references, together with …
  int occurrence = 0;  // … the number of earlier definitions with the same tag
  int loadedIndex = 0;
  bool hadLines = false;  // whether it was multiline when loaded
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
  // From the definition's position in the block to its position in the block that the reference shows.
  OdGeMatrix3d transform;
};

// Shows an edited definition in all references, and restores them afterwards.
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
