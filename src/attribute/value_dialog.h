// The values of a reference's attributes, eight at a time, or those that a new one of a block gets. Cancel leaves them
// as they were.
#pragma once
#include "controls/field_edit.h"
#include "core/text.h"
#include "database/id.h"
#include "windows/host_dialog.h"

class OdDbMText;

class CKvAtteditDlg final : public CKvUiDialog {
 public:
  explicit CKvAtteditDlg(OdDbObjectId reference);  // or block
  ~CKvAtteditDlg() override;
  void setEditLockedAttributes(bool on) { editsLocked_ = on; }  // also those on locked layers

  BOOL PreTranslateMessage(MSG* message) override;

  // By the attributes, or the definitions of the block.
  using Texts = std::vector<std::pair<OdDbObjectId, OdString>>;
  Texts values() const;
  void setValues(const Texts& texts);

 private:
  struct Value {
    OdDbObjectId attribute;
    OdString tag, prompt, text;
    std::unique_ptr<OdDbMText> lines;  // of several lines
    bool isLocked = false, changed = false;
    FieldText field{};  // in a single line
  };
  static constexpr int rowCount = 8;

  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  void loadAttributes(OdDbObjectId reference);
  void loadDefinitions(OdDbObjectId block);
  void showRows();
  void turnTo(int first);
  void goToRow(int row);
  bool isLastPage() const { return first_ + rowCount >= int(values_.size()); }
  void valueTyped(int edit);
  void editLines(int button);
  void goOn(int row);

  std::vector<Value> values_;
  CKvAttributeEdit rows_[rowCount];
  OdString blockName_;
  int first_ = 0;  // of the values that show
  bool editsLocked_ = false, isShowing_ = false, isNew_ = false;
};

// What the attributes of a block say where it is shown without a reference of its own: as present or defined, or as
// the user wants.
CKvAtteditDlg::Texts askAttributeValues(OdDbObjectId block, bool asks, const CKvAtteditDlg::Texts& present);

// Lets the user fill in the attributes of a new reference, also those on locked layers.
void attEditInvoke(OdDbObjectId reference);
