// Selects a layer from a list or by typing its name. Can create a layer if the name doesn't exist.
#pragma once
#include "windows/host_dialog.h"

class LayerNameDialog : public CKvUiDialog {
 public:
  enum Kind { kDestination = 106, kChangeTo = 240, kMergeInto = 245 };
  explicit LayerNameDialog(Kind kind, CWnd* parent = nullptr);
  OdString layerName;  // result after OK

 protected:
  BOOL OnInitDialog() override;
  void OnOK() override;
  virtual bool mayTake(const OdString&) { return true; }  // whether an existing layer can be selected
  virtual bool makeMissing(const OdString& name);         // asks the user; returns true if the layer was created
  enum { kList = 192 };

 private:
  void typed();
  void chosenInList();
  int nameField() const { return templateNumber() == kDestination ? 191 : 204; }
};

// Shows a message with the characters that aren't allowed in names.
void refuseLayerName(const OdString& title);
