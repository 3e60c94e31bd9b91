// The Enhanced Attribute Editor: values, text and properties of a reference's attributes. Changes show in the drawing
// at once; Cancel takes back what was not applied.
#pragma once
#include "attribute/attribute_pages.h"
#include "database/transactions.h"
#include "tables/field_text.h"

class OdDbAttribute;

// The attributes of one reference, and the one at hand.
class EditedReference {
 public:
  EditedReference() {
    edited.changed = [this] { write(); };
  }
  void load(OdDbObjectId reference, OdDbObjectId attribute);
  void reload();
  void select(int row);  // none: the first
  void keep();           // as it is now: later changes can be taken back to here
  void restore();
  OdString blockName() const;
  bool hasAnnotativeBlock() const;

  struct Row {
    OdDbObjectId attribute;
    OdString tag, prompt;
  };
  std::vector<Row> rows;  // as their definitions stand in the block
  int current = 0;
  EditedAttribute edited;
  FieldText field;  // of its value
  bool isAnnotative = false, isChanged = false;
  std::function<void()> changed;

 private:
  void write();
  std::unique_ptr<Transaction> trial_;  // what isn't kept when it goes is taken back
};

// Asks for a reference with attributes that can be edited. The attribute is the one that was picked, or null.
HostStatus selectAttributedBlock(OdDbObjectId& reference, OdDbObjectId& attribute, bool tryPickFirst);
void runEattedit(OdDbObjectId reference, OdDbObjectId attribute = {});
