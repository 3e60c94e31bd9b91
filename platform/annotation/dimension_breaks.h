// Gaps in the lines of a dimension: where other objects cross it, or between two points. The break data hangs in the
// extension dictionary of what is broken and stands among the persistent reactors of the objects that cross it.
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
  // 0 the first extension line, 1 the second, 3 the dimension line; of an ordinate its pieces 0 … 2. -1: any.
  int lineIndex() const { return line_; }
  void setLineIndex(int index) { line_ = index; }
  const OdDbFullSubentPath& breakPointId() const { return path_; }  // containers first, the crossing object last
  OdResult setBreakPointId(const OdDbFullSubentPath& path);
  const OdArray<OdDbHandle>& xrefHandles() const { return handles_; }  // go on below an external reference
  void setXrefHandles(const OdArray<OdDbHandle>& handles) { handles_ = handles; }
  bool followBinding(BoundContents& bound) { return bound.lead(path_.objectIds, handles_); }
  bool isSameObject(const OdDbBreakPointRef& other) const {
    return path_.objectIds == other.path_.objectIds && handles_ == other.handles_;
  }
  const OdGePoint3d& breakPoint() const { return first_; }  // WCS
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
OdDbObjectId breakDataOf(OdDbObjectId broken);  // null: it has none
// It shows with the next recomputeDimBlock.
bool addBreak(OdDbObjectId broken, const OdDbBreakPointRef& reference);
// Those between two points go along with the object.
void transformBreaks(const OdDbObject& dimension, const OdGeMatrix3d& matrix);
// Cuts the lines of a picture as the break data of the object says.
void cutAtBreaks(const OdDbObject& dimension, double gap, DimensionPicture& picture);
