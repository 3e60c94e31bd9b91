// The default scale lists belong to the module that knows annotation scales: it has their dialog, which the program
// offers, and fills the lists of new drawings.
#pragma once

class OdDbDatabase;

void setScaleListEditDialogFun(void (*show)());  // null: there is none any more
bool editDefaultScaleList();                     // false: there is none

void setScalesOfNewDrawings(void (*add)(OdDbDatabase&));  // null: they have 1:1 alone
void addUsualScales(OdDbDatabase& newDrawing);
void addScalesWhereNoneWere(OdDbDatabase& drawing);  // files of simple programs have no list of them
