// Properties of the next primitives: colour, layer, linetype etc. An entity sets its own in subSetAttributes and may
// change them while it draws.
#pragma once
#include "core/color.h"
#include "database/id.h"

enum OdGiFillType { kOdGiFillAlways = 1, kOdGiFillNever = 2 };

class OdGiDrawableTraits {
 public:
  const OdCmEntityColor& trueColor() const { return color_; }
  void setTrueColor(OdCmEntityColor color) { color_ = color; }
  int color() const { return color_.colorIndex(); }
  void setColor(int index) { color_.setColorIndex(index); }
  OdCmTransparency transparency() const { return transparency_; }
  void setTransparency(OdCmTransparency transparency) { transparency_ = transparency; }
  OdDbObjectId layer() const { return layer_; }
  void setLayer(OdDbObjectId id) { layer_ = id; }
  OdDbObjectId lineType() const { return lineType_; }  // null: continuous
  void setLineType(OdDbObjectId id) { lineType_ = id; }
  double lineTypeScale() const { return lineTypeScale_; }
  void setLineTypeScale(double scale) { lineTypeScale_ = scale; }
  OdDb::LineWeight lineWeight() const { return lineWeight_; }
  void setLineWeight(OdDb::LineWeight weight) { lineWeight_ = weight; }
  int plotStyleNameType() const { return plotStyleNameType_; }
  OdDbObjectId plotStyleNameId() const { return plotStyleName_; }
  void setPlotStyleName(int type, OdDbObjectId id = {}) {
    plotStyleNameType_ = type;
    plotStyleName_ = id;
  }
  OdDbObjectId material() const { return material_; }
  void setMaterial(OdDbObjectId id) { material_ = id; }
  double thickness() const { return thickness_; }  // along the normal passed to the primitive
  void setThickness(double thickness) { thickness_ = thickness; }
  OdGiFillType fillType() const { return fillType_; }  // for polygons; the visual style decides about shells
  void setFillType(OdGiFillType fill) { fillType_ = fill; }
  bool isVisible() const { return visible_; }
  void setVisible(bool visible) { visible_ = visible; }
  // Identifies the part of the entity that the next primitives belong to; returned by hit tests.
  int selectionMarker() const { return marker_; }
  void setSelectionMarker(int marker) { marker_ = marker; }

 private:
  OdCmEntityColor color_;
  OdCmTransparency transparency_;
  OdDbObjectId layer_, lineType_, plotStyleName_, material_;
  double lineTypeScale_ = 1, thickness_ = 0;
  OdDb::LineWeight lineWeight_ = OdDb::kLnWtByLayer;
  OdGiFillType fillType_ = kOdGiFillAlways;
  int plotStyleNameType_ = 0, marker_ = 0;
  bool visible_ = true;
};
using OdGiSubEntityTraits = OdGiDrawableTraits;
