#pragma once
#include <optional>

#include "database/object.h"
#include "geometry/matrix.h"

class OdDbBlockReference;
class OdDbEntity;
struct OdGiClipBoundary;

// The clip of a block reference: "SPATIAL" in the dictionary "ACAD_FILTER" of its extension dictionary.
class OdDbSpatialFilter : public OdDbObject {
  ODRX_CLASS(OdDbSpatialFilter, OdDbObject)
 public:
  struct Definition {
    OdGePoint2dArray points;  // in clip space; two: opposite corners of a rectangle
    OdGeVector3d normal{0, 0, 1};
    OdGePoint3d origin;
    OdGeMatrix3d worldToClip;
    OdGeMatrix3d worldToBlock;          // inverse of the reference's block transform when it was clipped
    std::optional<double> front, back;  // along the clip space's Z
    bool drawBoundary = true;
  };

  const Definition& definition() const { return definition_; }
  OdResult setDefinition(const Definition& definition, bool enabled = true);
  bool isEnabled() const { return enabled_; }
  bool isInverted() const { return inverted_; }  // the inside is hidden
  void setFilterInverted(bool inverted);
  OdGeMatrix3d getClipSpaceToWCSMatrix() const { return definition_.worldToClip.inverse(); }

  // What a drawing of the block's contents has to be clipped by: the clip moves with the reference.
  OdGiClipBoundary boundaryInBlock() const;

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OdGePoint2dArray outlineForOthers() const;  // around an inverted clip; empty when there is none

  Definition definition_;
  bool enabled_ = true, inverted_ = false;
};

// Null when the object has no clip, also a disabled one counts.
OdDbObjectId spatialFilterOf(const OdDbObject& reference);
void setSpatialFilter(OdDbObject& reference, std::unique_ptr<OdDbSpatialFilter> filter);  // over the one it has

// Whether a part of the block lies wholly where the clip shows nothing.
bool isBeyond(const OdGiClipBoundary& clip, const OdDbEntity& part);
// Takes out what lies where the reference shows nothing, from the given place on. What runs along the clip shows.
void removeClippedAway(const OdDbBlockReference& reference, OdGePoint3dArray& points, size_t from = 0);
