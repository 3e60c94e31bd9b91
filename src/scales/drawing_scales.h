// Edits the annotation scales of the current drawing.
#pragma once
#include "scales/scale_list.h"

class DrawingScaleList {
 public:
  DrawingScaleList();

  ScaleList scales;                      // in display order
  std::vector<OdString> usedScaleNames;  // used by annotative objects and viewports

  void loadDrawingScales();
  bool hasScaleNamed(const OdString& name) const { return findScale(scales, name) >= 0; }
  // True for scales that are in use, the current one, and 1:1.
  bool isProtected(const ScaleListEntry& scale) const;

  // These change the drawing immediately.
  bool addDrawingScale(ScaleListEntry& scale);  // returns false if a hidden scale has the same name
  void redefineScaleByName(const ScaleListEntry& typed);
  bool deleteDrawingScale(const ScaleListEntry& scale);  // returns false if it is in use
  void applyScaleList(const ScaleList& edited);          // replaces the drawing's list
  void resetDrawingScales(const ScaleList& defaults);    // keeps scales that are in use

 private:
  bool isHidden(const OdString& name) const;

  bool hidesReferenceScales_;
};

OdString currentScaleName();  // CANNOSCALE
// The current scale, followed by the scales of annotative objects and of viewports, without duplicates.
std::vector<OdString> collectScalesInUse();
