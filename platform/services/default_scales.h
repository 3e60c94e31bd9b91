// The default scale lists belong to the module that knows annotation scales: it has their dialog, which the program
// offers, and fills the lists of new drawings.
#pragma once
#include "database/insertion_units.h"
#include "database/styles/annotation_scale.h"

class OdDbDatabase;
class OdDbLayout;

void setScaleListEditDialogFun(void (*show)());  // null: there is none any more
bool editDefaultScaleList();                     // false: there is none

void setScalesOfNewDrawings(void (*add)(OdDbDatabase&));  // null: they have 1:1 alone
void addUsualScales(OdDbDatabase& newDrawing);
void addScalesWhereNoneWere(OdDbDatabase& drawing);  // files of simple programs have no list of them

// In a drawing in metres "1:50 m" is what everybody calls 1:50, and one in feet has 1/4" = 1'-0", too: the largest
// first. None where the paper counts in the same unit; without an identifier those that the drawing's list lacks.
std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit,
                                              OdDb::UnitsValue paper);
void addScales(OdDbDatabase& drawing, const std::vector<OdDbAnnotationScale>& scales);  // they come first in its list
// When somebody has chosen another unit, its scales join the list. A drawing that was begun here counts its paper in
// inches for inches or feet, as long as nothing that has a size there was made or set.
void takeUnit(OdDbDatabase& drawing, OdDb::UnitsValue before);
void drawSheetIn(OdDbLayout& newSheet, OdDb::UnitsValue unit);  // inches or millimetres: it stays as large on paper
