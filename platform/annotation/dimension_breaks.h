// Breaks: gaps in the lines of a dimension or leader where other objects cross it, or between two points. The break
// data is stored in the extension dictionary of the broken object and is a persistent reactor of the crossing objects.
#pragma once
#include "annotation/nested_entity.h"
#include "database/follow_up.h"
#include "database/object.h"
#include "entities/subentity.h"
#include "geometry/point.h"

struct DimensionPicture;

class OdDbBreakPointRef {
 public:
  enum PointType { kCrossingObject = 0, kTwoPoints = 2 };
  PointType pointType() const { return type_; }
  void setPointType(PointType type) { type_ = type; }
  // 0 and 1 extension lines, 3 dimension line; 0 to 2 for the segments of ordinate dimensions; -1: all lines.
  int lineIndex() const { return line_; }
  void setLineIndex(int index) { line_ = index; }
  // Path to the crossing object from the outermost block reference.
  const OdDbFullSubentPath& breakPointId() const { return path_; }
  OdResult setBreakPointId(const OdDbFullSubentPath& path);
  // Continues the path within an external reference.
  const OdArray<OdDbHandle>& xrefHandles() const { return handles_; }
  void setXrefHandles(const OdArray<OdDbHandle>& handles) { handles_ = handles; }
  bool followBinding(BoundContents& bound) { return bound.remap(path_.objectIds, handles_); }
  bool isSameObject(const OdDbBreakPointRef& other) const {
    return path_.objectIds == other.path_.objectIds && handles_ == other.handles_;
  }
  const OdGePoint3d& breakPoint() const { return first_; }  // in world coordinates
  void setBreakPoint(const OdGePoint3d& point) { first_ = point; }
  const OdGePoint3d& breakPoint2() const { return second_; }
  void setBreakPoint2(const OdGePoint3d& point) { second_ = point; }

 private:
  PointType type_ = kCrossingObject;
  int line_ = -1;
  OdDbFullSubentPath path_;
  OdArray<OdDbHandle> handles_;
  OdGePoint3d first_, second_;
};

class OdDbBreakData : public OdDbObject, public Follower {
  ODRX_CLASS(OdDbBreakData, OdDbObject)
 public:
  static constexpr wchar_t kDictionaryKey[] = L"ACAD_BREAKDATA";

  OdDbObjectId dimObjId() const { return broken_; }
  void setDimObjId(OdDbObjectId id) { change(broken_, id); }
  const std::vector<OdDbBreakPointRef>& getBreakPointRefs() const { return references_; }
  OdResult addBreakPointRef(const OdDbBreakPointRef& reference);
  void setBreakPointRef(size_t index, const OdDbBreakPointRef& reference);

  void followUp() override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  void modified(const OdDbObject* notifier) override;
  void erased(const OdDbObject* notifier, bool erasing) override;

 private:
  OdDbObjectId broken_;
  std::vector<OdDbBreakPointRef> references_;
};

bool hasBreaks(const OdDbObject& dimension);
OdDbObjectId breakDataOf(OdDbObjectId broken);  // null if there is none
// Takes effect at the next call of recomputeDimBlock.
bool addBreak(OdDbObjectId broken, const OdDbBreakPointRef& reference);
// Transforms two-point breaks together with the object.
void transformBreaks(const OdDbObject& dimension, const OdGeMatrix3d& matrix);
// Cuts gaps into the lines of a picture according to the object's break data.
void cutAtBreaks(const OdDbObject& dimension, double gap, DimensionPicture& picture);
