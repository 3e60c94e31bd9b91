// The dialog that puts a block into cells: which one, how large, how turned, where in the cell.
#pragma once
#include "block/block_source_dialog.h"
#include "tables/table.h"

class CKvTableInsert final : public BlockSourceDialog {
 public:
  explicit CKvTableInsert(const TableContent* present = nullptr, int alignment = 1);  // a block that is there already

  // After OK. Null: there is no such block.
  OdDbObjectId block() const { return blockOfSource(false); }
  const OdString& file() const { return file_; }
  TableContent content;  // without its attributes
  int alignment = 1;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void sourceChanged() override;
  OdString proposedName() const override;
  Redefinition askRedefine() override;

  const bool isEdited_;
};
