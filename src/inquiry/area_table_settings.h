// What AREATABLE does with the areas that it measures. The settings last as long as the program.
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

  // The text in the drawing.
  Content textContent = kArea;
  OdDbObjectId textStyle;
  double textHeight = 0;  // 0: TEXTSIZE
  Placement textPlacement = kCenter;
  OdString number = L"1";  // the next one: digits, or one letter
  OdString areaPrefix, areaSuffix, numberPrefix, numberSuffix;

  bool makeTable = false, linkNumbers = false, addSum = false;
  OdDbObjectId tableStyle;
  OdString title, numberHeading, areaHeading;

  int drawingUnit = 5, areaUnit = 5;       // in the list of units
  double drawingScale = 1, areaScale = 1;  // so much in the drawing is so much in the area unit

  double heightInDrawing() const;  // annotative texts are as high on paper as the settings say
  void stepNumber();
  OdString numberText() const { return numberPrefix + number + numberSuffix; }
  OdString areaText(const OdString& value) const { return areaPrefix + value + areaSuffix; }
};
AreaTableSettings& areaTableSettings();
void noteAreaNumber(OdDbObjectId text, const OdString& number, const OdString& next);  // goes with the text

bool askAreaTableSettings();  // false: the user gave up
