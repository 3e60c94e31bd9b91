#pragma once
#include <optional>

#include "database/object.h"
#include "geometry/matrix.h"

class OdDbBlockReference;
class OdDbEntity;
struct OdGiClipBoundary;

// The clip of a block reference, stored as "SPATIAL" in the dictionary "ACAD_FILTER" of its extension dictionary.
class OdDbSpatialFilter : public OdDbObject {
  ODRX_CLASS(OdDbSpatialFilter, OdDbObject)
 public:
  struct Definition {
    OdGePoint2dArray points;  // in clip coordinates; two points are opposite corners of a rectangle
    OdGeVector3d normal{0, 0, 1};
    OdGePoint3d origin;
    OdGeMatrix3d worldToClip;
    OdGeMatrix3d worldToBlock;          // inverse of the reference's block transform when the clip was defined
    std::optional<double> front, back;  // along the Z axis of the clip coordinates
    bool drawBoundary = true;
  };

  const Definition& definition() const { return definition_; }
  OdResult setDefinition(const Definition& definition, bool enabled = true);
  bool isEnabled() const { return enabled_; }
  bool isInverted() const { return inverted_; }  // hides the inside instead of the outside
  void setFilterInverted(bool inverted);
  OdGeMatrix3d getClipSpaceToWCSMatrix() const { return definition_.worldToClip.inverse(); }

  // The boundary in block coordinates, so that the clip moves with the reference.
  OdGiClipBoundary boundaryInBlock() const;

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OdGePoint2dArray outlineForOthers() const;  // outline for other programs; empty if there is none

  Definition definition_;
  bool enabled_ = true, inverted_ = false;
};

// Also returns a disabled clip. Null if there is none.
OdDbObjectId spatialFilterOf(const OdDbObject& reference);
void setSpatialFilter(OdDbObject& reference, std::unique_ptr<OdDbSpatialFilter> filter);  // replaces an existing one

// Whether an entity of the block is completely hidden by the clip.
bool isBeyond(const OdGiClipBoundary& clip, const OdDbEntity& part);
// Removes points that the clip hides, starting at index `from`. Points on the boundary are kept.
void removeClippedAway(const OdDbBlockReference& reference, OdGePoint3dArray& points, size_t from = 0);
