// Edit Attributes dialog: shows the attribute values of a block reference, or the default values of a block, in pages
// of eight. Cancel discards all changes.
#pragma once
#include "controls/field_edit.h"
#include "core/text.h"
#include "database/id.h"
#include "windows/host_dialog.h"

class OdDbMText;

class CKvAtteditDlg final : public CKvUiDialog {
 public:
  explicit CKvAtteditDlg(OdDbObjectId reference);  // id of a block reference or a block
  ~CKvAtteditDlg() override;
  void setEditLockedAttributes(bool on) { editsLocked_ = on; }

  BOOL PreTranslateMessage(MSG* message) override;

  // Values by the id of the attribute, or of the definition if the dialog was opened for a block.
  using Texts = std::vector<std::pair<OdDbObjectId, OdString>>;
  Texts values() const;
  void setValues(const Texts& texts);

 private:
  struct Value {
    OdDbObjectId attribute;
    OdString tag, prompt, text;
    std::unique_ptr<OdDbMText> lines;  // null if single-line
    bool isLocked = false, changed = false;
    FieldText field{};  // in single-line values only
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
  int first_ = 0;  // index of the first value on the page
  bool editsLocked_ = false, isShowing_ = false, isNew_ = false;
};

// Returns attribute values for a block that is shown without a block reference. Uses `present`, then the default
// values; with `asks`, the user can change them in a dialog.
CKvAtteditDlg::Texts askAttributeValues(OdDbObjectId block, bool asks, const CKvAtteditDlg::Texts& present);

// Whether an object is a multileader whose block has attributes.
bool isTag(OdDbObjectId id);
void editTag(OdDbObjectId multileader);

// Lets the user fill in the attributes of a new reference, including those on locked layers.
void attEditInvoke(OdDbObjectId reference);
