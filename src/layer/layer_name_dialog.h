// Choosing a layer from a list, or by typing the beginning of its name. A name that no layer has can become a new one.
#pragma once
#include "windows/host_dialog.h"

class LayerNameDialog : public CKvUiDialog {
 public:
  enum Kind { kDestination = 106, kChangeTo = 240, kMergeInto = 245 };
  explicit LayerNameDialog(Kind kind, CWnd* parent = nullptr);
  OdString layerName;  // after OK

 protected:
  BOOL OnInitDialog() override;
  void OnOK() override;
  virtual bool mayTake(const OdString&) { return true; }  // a layer that exists
  virtual bool makeMissing(const OdString& name);         // asks; true when there is such a layer now
  enum { kList = 192 };

 private:
  void typed();
  void chosenInList();
  int nameField() const { return templateNumber() == kDestination ? 191 : 204; }
};

// Says which characters a name can't have.
void refuseLayerName(const OdString& title);
