// Enhanced Attribute Editor: edits values, text and properties of the attributes of one block reference. Changes show
// in the drawing immediately; Cancel reverts those that weren't applied.
#pragma once
#include "attribute/attribute_pages.h"
#include "database/transactions.h"
#include "tables/field_text.h"

class OdDbAttribute;

// The attributes of one block reference, one of which is being edited.
class EditedReference {
 public:
  EditedReference() {
    edited.changed = [this] { write(); };
  }
  void load(OdDbObjectId reference, OdDbObjectId attribute);
  void reload();
  void select(int row);
  void commit();  // commits the changes: restore() reverts later ones only
  void restore();
  OdString blockName() const;
  bool hasAnnotativeBlock() const;

  struct Row {
    OdDbObjectId attribute;
    OdString tag, prompt;
  };
  std::vector<Row> rows;  // in the order of the definitions in the block
  int current = 0;
  EditedAttribute edited;
  FieldText field;  // the field in the value of the current attribute
  bool isAnnotative = false, isChanged = false;
  std::function<void()> changed;

 private:
  void write();
  std::unique_ptr<Transaction> trial_;  // on destruction, reverts changes since the last commit()
};

// Asks for a block reference whose attributes can be edited. `attribute` is the attribute that was picked, or null. The
// command takes the selected object first, and also accepts tags of multileaders.
HostStatus selectAttributedBlock(OdDbObjectId& reference, OdDbObjectId& attribute, bool isCommand);
void runEattedit(OdDbObjectId reference, OdDbObjectId attribute = {});
