// The list of lineweights: each with a bar as thick as it shows, then its name. In its layout file it is "drawn".
#pragma once
#include "windows/controls.h"

class CKvLWListBox : public CListBox {
 public:
  double displayScale = 2;
  bool metricUnits = true;  // else inches

  // Hundredths of a millimetre. The first three entries are ByLayer, ByBlock and the default, whatever their values.
  int addLineweight(int value) const;
  void setDefaultLineweight(int value) const;
  CString getItemText(int index) const;

 protected:
  void DrawItem(const DRAWITEMSTRUCT& item) override;
};
