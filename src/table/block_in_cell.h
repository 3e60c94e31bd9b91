// Dialog to insert a block into table cells or to edit an inserted one: block, scale, rotation and alignment.
#pragma once
#include "block/block_source_dialog.h"
#include "tables/table.h"

class CKvTableInsert final : public BlockSourceDialog {
 public:
  // `present` is the block content to edit, or null.
  explicit CKvTableInsert(const TableContent* present = nullptr, int alignment = 1);

  // Results after OK. block() is null if the block doesn't exist.
  OdDbObjectId block() const { return blockOfSource(false); }
  const OdString& file() const { return file_; }
  TableContent content;  // attributes aren't set
  int alignment = 1;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void sourceChanged() override;
  void sourceMissing(const OdString& file) override;
  OdString proposedName() const override;
  Redefinition askRedefine() override;

  const bool isEdited_;
  int missed_ = 0;  // names that were neither a block nor a file
};
