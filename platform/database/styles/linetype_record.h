// Linetypes: patterns of dashes, gaps and dots, with embedded texts and shapes.
#pragma once
#include "database/symbol_tables.h"

class OdDbLinetypeTableRecord : public OdDbSymbolTableRecord {
  ODRX_CLASS(OdDbLinetypeTableRecord, OdDbSymbolTableRecord)
 public:
  struct Dash {
    double length = 0;  // > 0 dash, < 0 gap, 0 dot
    OdString text;
    int shapeNumber = 0;
    OdDbObjectId style;  // text style, or the one that represents the shape file
    OdGeVector2d offset;
    double rotation = 0, scale = 1;
    bool ucsOriented = false;  // the rotation is absolute instead of relative to the line
    bool readable = false;     // rotated by 180° if it would be upside down
    bool operator==(const Dash&) const = default;
  };

  const OdString& comments() const { return comments_; }
  void setComments(const OdString& text);
  double patternLength() const { return patternLength_; }
  void setPatternLength(double length);

  // Invalid indices throw OdError(eInvalidIndex).
  int numDashes() const { return dashes_.length(); }
  void setNumDashes(int count);
  const Dash& dashAt(int i) const { return dashes_[i]; }
  void setDashAt(int i, const Dash& dash);
  double dashLengthAt(int i) const { return dashes_[i].length; }
  void setDashLengthAt(int i, double length);
  const OdString& textAt(int i) const { return dashes_[i].text; }
  OdDbObjectId shapeStyleAt(int i) const { return dashes_[i].style; }
  OdGeVector2d shapeOffsetAt(int i) const { return dashes_[i].offset; }
  double shapeRotationAt(int i) const { return dashes_[i].rotation; }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  using OdDbObject::change;
  Dash& change(int i);

  OdString comments_;
  double patternLength_ = 0;
  bool scaledToFit_ = false;
  OdArray<Dash> dashes_;
};
