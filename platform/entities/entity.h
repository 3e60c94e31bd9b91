// Base class of everything that can be drawn: common properties (layer, colour, linetype…) and the operations that
// commands use on any entity. They also work on free entities, on the stack or in a std::unique_ptr, that aren't in a
// drawing.
#pragma once
#include <functional>
#include <memory>

#include "core/color.h"
#include "database/object.h"
#include "entities/subentity.h"
#include "geometry/matrix.h"

class OdDbEntity;
class OdGeCurve3d;
class OdGePlane;
using OdDbEntityArray = OdArray<std::unique_ptr<OdDbEntity>>;

namespace OdDb {
enum Visibility : uint8_t { kVisible = 0, kInvisible = 1 };
enum Planarity { kNonPlanar = 0, kPlanar = 1, kLinear = 2 };
enum Intersect { kOnBothOperands = 0, kExtendThis = 1, kExtendArg = 2, kExtendBoth = 3 };
enum PlotStyleNameType : uint8_t {
  kPlotStyleByLayer = 0,
  kPlotStyleByBlock = 1,
  kPlotStyleDefault = 2,
  kPlotStyleById = 3
};
enum OsnapMode {
  kSnapEnd = 1,
  kSnapMiddle = 2,
  kSnapCenter = 3,
  kSnapNode = 4,
  kSnapQuadrant = 5,
  kSnapInsertion = 7,
  kSnapPerpendicular = 8,
  kSnapTangent = 9,
  kSnapNearest = 10,
  kSnapStart = 13,
  kSnapGeometricCenter = 14,  // centroid of a closed polyline
  kSnapIntersection = 32      // self-intersections
};
}  // namespace OdDb

// The common properties as one value, for copying them together.
struct EntityProperties {
  // Properties that few entities have. Immutable and shared between copies of an entity, to save memory.
  struct Rare {
    OdDbObjectId material, plotStyleName, visualStyle;
    OdString colorName, bookName;
    int shadowMode = 0;
    bool operator==(const Rare&) const = default;
  };
  OdDbObjectId layer;     // null: layer "0"
  OdDbObjectId linetype;  // null: by layer
  OdCmEntityColor color;
  OdCmTransparency transparency;
  double linetypeScale = 1;
  int16_t lineWeight = OdDb::kLnWtByLayer;
  OdDb::Visibility visibility = OdDb::kVisible;
  OdDb::PlotStyleNameType plotStyle = OdDb::kPlotStyleByLayer;
  std::shared_ptr<const Rare> rare;  // null: all defaults
};

class OdDbEntity : public OdDbObject {
  ODRX_DECLARE(OdDbEntity)
 public:
  // Common properties. doSubents: also changes the vertices, attributes etc. that the entity owns.
  OdString layer() const;
  OdDbObjectId layerId() const override;
  OdResult setLayer(OdDbObjectId id, bool doSubents = true, bool allowHiddenLayer = false);
  OdResult setLayer(const OdString& name, bool doSubents = true, bool allowHiddenLayer = false);
  OdCmColor color() const;
  int colorIndex() const { return properties_.color.colorIndex(); }  // 0: by block, 256: by layer
  OdResult setColor(const OdCmColor& color, bool doSubents = true);
  OdResult setColorIndex(int index, bool doSubents = true);
  OdString linetype() const;
  OdDbObjectId linetypeId() const;
  OdResult setLinetype(OdDbObjectId id, bool doSubents = true);
  OdResult setLinetype(const OdString& name, bool doSubents = true);
  double linetypeScale() const { return properties_.linetypeScale; }
  OdResult setLinetypeScale(double scale, bool doSubents = true);
  OdDb::LineWeight lineWeight() const { return OdDb::LineWeight(properties_.lineWeight); }
  OdResult setLineWeight(OdDb::LineWeight weight, bool doSubents = true);
  OdString plotStyleName() const;
  OdDb::PlotStyleNameType getPlotStyleNameId(OdDbObjectId& id) const;  // null unless the type is kPlotStyleById
  OdResult setPlotStyleName(const OdString& name, bool doSubents = true);
  OdResult setPlotStyleName(OdDb::PlotStyleNameType type, OdDbObjectId id = {}, bool doSubents = true);
  OdString material() const;
  OdDbObjectId materialId() const;  // null: by layer
  OdResult setMaterial(OdDbObjectId id, bool doSubents = true);
  OdResult setMaterial(const OdString& name, bool doSubents = true);
  OdCmTransparency transparency() const { return properties_.transparency; }
  OdResult setTransparency(OdCmTransparency transparency, bool doSubents = true);
  OdDb::Visibility visibility() const { return properties_.visibility; }
  OdResult setVisibility(OdDb::Visibility visibility, bool doSubents = true);
  int shadowMode() const { return properties_.rare ? properties_.rare->shadowMode : 0; }
  OdResult setShadowMode(int mode, bool doSubents = true);
  const EntityProperties& properties() const { return properties_; }
  OdResult setProperties(const EntityProperties& properties, bool doSubents = true);
  OdDbObjectId blockId() const;  // the block record that holds the entity, also for a vertex or an attribute

  // The setters return eNotApplicable if the class has no such property.
  virtual double thickness() const { return 0; }
  virtual OdResult setThickness(double) { return eNotApplicable; }
  virtual double elevation() const { return 0; }
  virtual OdResult setElevation(double) { return eNotApplicable; }
  virtual OdGeVector3d normal() const { return OdGeVector3d::kZAxis; }
  virtual OdResult setNormal(const OdGeVector3d&) { return eNotApplicable; }

  // Applies the drawing's current layer, colour, linetype etc. Null: the entity's drawing, or the working drawing for a
  // free entity.
  virtual void setDatabaseDefaults(OdDbDatabase* database = nullptr, bool doSubents = false);
  // Copies all common properties, but not geometry, thickness, elevation or extended data.
  OdResult setPropertiesFrom(const OdDbEntity* source, bool doSubents = true);
  // Copies the groups of properties (flags of OdDbMatchProperties) that this class and the source have in common.
  virtual void matchProperties(const OdDbEntity& source, uint32_t flags);

  // Returns eCannotScaleNonUniformly if the class can't represent the result. getTransformedCopy then creates an
  // equivalent entity of another class.
  OdResult transformBy(const OdGeMatrix3d& matrix);
  virtual OdResult getTransformedCopy(const OdGeMatrix3d& matrix, std::unique_ptr<OdDbEntity>& copy) const;
  virtual bool cloneMeForDragging() const { return true; }

  // Creates free pieces with the properties of this entity, which stays unchanged.
  OdResult explode(OdDbEntityArray& pieces) const { return subExplode(pieces); }
  virtual OdResult subExplode(OdDbEntityArray& pieces) const;
  OdResult explodeToBlock(OdDbObjectId blockRecord, OdDbObjectIdArray* ids = nullptr) const;

  // Appends the intersection points, ordered along this entity; eNoIntersections if there are none. With a plane, finds
  // apparent intersections as seen along its normal.
  OdResult intersectWith(const OdDbEntity* other, OdDb::Intersect type, OdGePoint3dArray& points) const;
  OdResult intersectWith(const OdDbEntity* other, OdDb::Intersect type, const OdGePlane& projection,
                         OdGePoint3dArray& points) const;

  // The curves that the entity consists of, used for intersections. extended: includes their extensions beyond the
  // ends.
  virtual void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const;

  // Bounding box in world coordinates; unchanged on failure.
  virtual OdResult getGeomExtents(OdGeExtents3d& extents) const;
  virtual OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const;
  bool isPlanar() const;
  virtual OdGeMatrix3d getEcs() const { return OdGeMatrix3d::planeToWorld(normal()); }

  // Segment i of a polyline has the marker i + 1; other curves are one edge with the marker 0 (or 1).
  virtual OdResult getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d& pickPoint,
                                            const OdGeMatrix3d& worldToDisplay,
                                            OdArray<OdDbFullSubentPath>& paths) const;
  virtual OdResult getGsMarkersAtSubentPath(const OdDbFullSubentPath& path, OdArray<int>& markers) const;
  virtual std::unique_ptr<OdDbEntity> subentPtr(const OdDbFullSubentPath& path) const;  // null if there is no such part

  // These append to `points`. Each entity has at least one grip; the first is its base point.
  virtual OdResult getGripPoints(OdGePoint3dArray& points) const;
  virtual OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset);
  virtual OdResult getStretchPoints(OdGePoint3dArray& points) const;
  virtual OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset);
  // Appends nothing if the entity has no snap point of this kind.
  virtual OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint,
                                  const OdGePoint3d& lastPoint, const OdGeMatrix3d& worldToEye,
                                  OdGePoint3dArray& points) const;

  // Called when the annotation scale of an annotative object changes: scales its text, symbols and patterns by the
  // factor about its insertion point. Overridden by classes that also have model-size geometry.
  virtual void resizeAnnotation(double factor);

  void highlight(const OdDbFullSubentPath& part = OdDbFullSubentPath::kNull, bool highlightAll = false) const;
  void unhighlight(const OdDbFullSubentPath& part = OdDbFullSubentPath::kNull, bool highlightAll = false) const;
  void draw() const;                                  // redraws at once instead of waiting for the next update
  void recordGraphicsModified(bool modified = true);  // forces a redraw when the entity is closed
  virtual void regenerate();                          // recalculates derived data and cached graphics

  void list() const;  // prints a description, as the LIST command does

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdDbEntity() = default;

  virtual OdResult subTransformBy(const OdGeMatrix3d& matrix);
  uint32_t subSetAttributes(OdGiDrawableTraits* traits) const override;
  // Geometry lines for list(): names and values.
  using Facts = OdArray<std::pair<OdString, OdString>>;
  virtual void describe(Facts& /*facts*/) const {}
  // Calls `change` with each vertex, attribute etc. that the entity owns, open for write.
  virtual void forEachOwned(const std::function<void(OdDbEntity&)>& /*change*/) {}

 private:
  template <class Change>
  OdResult changeProperties(bool doSubents, Change change);

  EntityProperties properties_;
};
