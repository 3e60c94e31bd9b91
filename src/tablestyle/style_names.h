// Names for new table styles and cell styles.
#pragma once
#include <functional>

#include "windows/host_dialog.h"

enum class StyleKind { kTableStyle, kCellStyle };

// Shows a message and returns false if the name can't be used.
bool checkStyleName(StyleKind kind, const OdString& name, const std::function<bool()>& isTaken);

// Asks for the name of a new style and the style to copy. Proposes a name until the user types one.
class CKvTableStyleInsert final : public CKvUiDialog {
 public:
  CKvTableStyleInsert(CWnd* parent, StyleKind kind, OdString title, std::vector<OdString> bases, OdString base,
                      std::function<bool(const OdString&)> isTaken);
  OdString base, name;

 private:
  enum Control { kContinue = 3, kBase = 1003, kName, kCancel = 1007 };
  BOOL OnInitDialog() override;
  void OnOK() override;
  void propose();

  const StyleKind kind_;
  const OdString title_;
  const std::vector<OdString> bases_;
  const std::function<bool(const OdString&)> isTaken_;
  OdString proposal_;
};

class OdDbTableStyle;
bool isCellStyleNameTaken(const OdDbTableStyle& style, const OdString& name);
