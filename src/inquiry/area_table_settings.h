// Settings of AREATABLE, kept until the program ends.
#pragma once
#include "core/text.h"
#include "database/id.h"

struct AreaTableSettings {
  enum Pick { kPoints, kObjects };
  enum Content { kArea, kNumber };
  enum Placement { kCenter, kPickedPoint, kLeader };

  Pick pickMode = kPoints;
  bool exportToFile = false;
  OdString exportPath;

  // ---- Labels ----
  Content textContent = kArea;
  OdDbObjectId textStyle;
  double textHeight = 0;
  Placement textPlacement = kCenter;
  OdString number = L"1";  // next number: digits, or a single letter
  OdString areaPrefix, areaSuffix, numberPrefix, numberSuffix;

  bool makeTable = false, linkNumbers = false, addSum = false;
  OdDbObjectId tableStyle;
  OdString title, numberHeading, areaHeading;

  int drawingUnit = 5, areaUnit = 5;       // indexes of the units in the dialog
  double drawingScale = 1, areaScale = 1;  // drawingScale square drawing units = areaScale area units

  double heightInDrawing() const;  // converts the paper height of annotative text
  void stepNumber();
  OdString numberText() const { return numberPrefix + number + numberSuffix; }
  OdString areaText(const OdString& value) const { return areaPrefix + value + areaSuffix; }
};
AreaTableSettings& areaTableSettings();
// For undo: associates the number with the text.
void noteAreaNumber(OdDbObjectId text, const OdString& number, const OdString& next);

bool askAreaTableSettings();  // false if the user cancelled
