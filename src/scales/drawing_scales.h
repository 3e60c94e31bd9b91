// The annotation scales of the current drawing, read to be edited and written back.
#pragma once
#include "scales/scale_list.h"

class DrawingScaleList {
 public:
  DrawingScaleList();

  ScaleList scales;                      // in the order of the list
  std::vector<OdString> usedScaleNames;  // by annotative objects and viewports

  void loadDrawingScales();
  // Used by something, the current one, or 1:1.
  bool isProtected(const ScaleListEntry& scale) const;

  // These change the drawing at once.
  bool addDrawingScale(ScaleListEntry& scale);  // false when the name is taken by a scale that isn't listed
  void redefineScaleByName(const ScaleListEntry& scale);
  bool deleteDrawingScale(const ScaleListEntry& scale);  // false for one in use
  void applyScaleList(const ScaleList& edited);          // the drawing's list becomes equal to it
  void resetDrawingScales(const ScaleList& defaults);    // keeps what is in use

 private:
  bool isHidden(const OdString& name) const;

  bool hidesReferenceScales_;
};

OdString currentScaleName();  // CANNOSCALE
// That, then the scales of annotative objects, then those of viewports; each once.
std::vector<OdString> collectScalesInUse();
