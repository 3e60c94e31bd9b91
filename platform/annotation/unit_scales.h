// Scales of drawings whose unit isn't that of the paper: in a drawing in metres "1:50 m" is what everybody calls 1:50,
// and one in feet has 1/4" = 1'-0", too.
#pragma once
#include "database/insertion_units.h"
#include "database/styles/annotation_scale.h"

// The largest first, those for builders in feet before the decimal ones. Those that the drawing's list lacks have no
// identifier; takeScale adds them. Where the paper has the same unit only those in feet; none where nobody draws in it.
std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit, bool isPaperInInches);
// To choose from: those in the drawing's unit, then the others of its list.
std::vector<OdDbAnnotationScale> offeredScales(const OdDbDatabase& drawing, bool isPaperInInches);
std::vector<OdDbAnnotationScale> offeredScales(const OdDbDatabase& drawing);  // for the sheet at work
OdDb::UnitsValue unitOfSheet(const OdDbDatabase& drawing);                    // that the one at work is drawn in
// Of the paper at work in one of the drawing; 1 where nobody says what that is.
double paperUnitsInUnit(const OdDbDatabase& drawing);
// Paper units for one of the drawing, which a viewport gets: a scale made for paper in millimetres may be used on a
// sheet in inches, too. 0: the scale is invalid.
double factorOnPaper(const OdDbDatabase& drawing, const OdDbAnnotationScale& scale, bool isPaperInInches);
double scaleOfView(const OdDbDatabase& drawing, const OdDbAnnotationScale& scale);  // on the sheet at work
bool isScaleOfView(const OdDbDatabase& drawing, const OdDbAnnotationScale& scale, double factor);
OdString nameOfRatio(double factor);                              // "1:2.5"
OdString nameInUnit(const OdDbDatabase& drawing, double factor);  // "1:1308 m"; empty where the paper has the same unit
OdString nameOfKnownScale(const OdDbDatabase& drawing, double factor);  // empty: neither the unit nor the list has one
OdDbAnnotationScale takeScale(OdDbDatabase& drawing, const OdDbAnnotationScale& scale);
std::unique_ptr<OdDbAnnotationScale> takeScale(OdDbDatabase& drawing, const OdString& name);  // null: none is offered
