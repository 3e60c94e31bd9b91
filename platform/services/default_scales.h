// Annotation scales of new drawings. The module that implements annotation scales registers its dialog for the default
// list and the function that fills the list of a new drawing.
#pragma once
#include "database/insertion_units.h"
#include "database/styles/annotation_scale.h"

class OdDbDatabase;
class OdDbLayout;

void setScaleListEditDialogFun(void (*show)());  // null: no dialog
bool editDefaultScaleList();                     // false if there is no dialog

void setScalesOfNewDrawings(void (*add)(OdDbDatabase&));  // null: only 1:1
void addStandardScales(OdDbDatabase& newDrawing);
void addMissingScales(OdDbDatabase& drawing);  // for files from simple programs without a scale list

// Scales for a drawing in `unit` on paper in `paper` units, largest first; drawings in inches and feet also have
// 1/4" = 1'-0". Names contain the unit if it isn't the drawing's: "1:50 m". Scales that the drawing's list lacks have
// no identifier.
std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit,
                                              OdDb::UnitsValue paper);
void addScales(OdDbDatabase& drawing, const std::vector<OdDbAnnotationScale>& scales);  // at the start of its list
// Called after the user has changed the drawing unit: adds the scales for the new one. A drawing created here also
// switches its paper to inches or millimetres, as long as it has no objects or settings with a size on paper.
void changeScalesToUnit(OdDbDatabase& drawing, OdDb::UnitsValue before);
void changeLayoutUnit(OdDbLayout& newLayout, OdDb::UnitsValue unit);  // inches or millimetres
