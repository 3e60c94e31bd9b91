// A list of lineweights. Each entry shows a bar of that thickness and its name. In the layout file the list must be
// "drawn".
#pragma once
#include "windows/controls.h"

class CKvLWListBox : public CListBox {
 public:
  double displayScale = 2;
  bool metricUnits = true;  // false: inches

  // Adds a lineweight in 1/100 mm. The first three entries are always ByLayer, ByBlock and Default.
  int addLineweight(int value) const;
  void setDefaultLineweight(int value) const;
  CString getItemText(int index) const;

 protected:
  void DrawItem(const DRAWITEMSTRUCT& item) override;
};
