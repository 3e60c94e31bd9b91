// Scales of drawings whose unit differs from that of their layouts, such as metres and millimetres. In files from other
// programs, 1:100 then often means 100 drawing units on one layout unit. Such a list stays as it is until the user
// chooses one of its scales, or draws something at the current one.
#pragma once
#include "database/styles/annotation_scale.h"

class OdDbDatabase;

// The scale with this name, or null. To be called when the user chooses a scale: in metric drawings, first corrects the
// scale list with adaptMetricScales().
std::unique_ptr<OdDbAnnotationScale> chosenScale(OdDbDatabase& drawing, const OdString& name);
std::unique_ptr<OdDbAnnotationScale> scaleOfNewObjects(OdDbDatabase& drawing);  // the current one, in the same way

// Makes 1:100 mean 1:100 on paper, for scales that were right with `fullSizeBefore` layout units per drawing unit. Does
// nothing if one of these scales is already used.
void adaptScales(OdDbDatabase& drawing, double fullSizeBefore);
// The same for metric drawings from other programs. Leaves out drawings in inches, as many were in fact drawn in
// millimetres.
void adaptMetricScales(OdDbDatabase& drawing);
