// Section planes: a line that is extended vertically to a surface, which cuts solids. The part in front of it (seen in
// the viewing direction) is hidden while the live section is on, and left out by generateSectionGeometry().
#pragma once
#include <array>
#include <functional>
#include <map>

#include "solids/modeller.h"
#include "solids/region.h"
#include "solids/section_settings.h"

// List of all sections in a drawing.
class OdDbSectionManager : public OdDbObject {
  ODRX_CLASS(OdDbSectionManager, OdDbObject)
 public:
  OdDbObjectIdArray sections() const;  // without erased ones
  OdDbObjectId find(const OdString& name) const;
  OdString getUniqueSectionName(const OdString& base) const;  // such as "Section Plane (1)"
  void add(OdDbObjectId section);
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OdDbObjectIdArray sections_;
};
// Creates the manager if it is opened for writing and doesn't exist.
Opened<OdDbSectionManager> getSectionManager(OdDbDatabase& drawing, OdDb::OpenMode mode);

// How a live section draws the edges of a part that it leaves.
struct EdgeLook {
  std::optional<OdCmTransparency> transparency = {};  // if it differs from that of the faces
  std::vector<int> leftOut = {};                      // sorted; edges of the cut, which are drawn separately
};

class OdDbSection : public OdDbEntity {
  ODRX_CLASS(OdDbSection, OdDbEntity)
 public:
  enum State { kPlane = 1, kBoundary = 2, kVolume = 4 };
  enum Height { kHeightAboveSectionLine = 1, kHeightBelowSectionLine = 2 };

  const OdString& name() const { return name_; }
  OdResult setName(const OdString& name);  // fails if another section has this name
  int state() const { return state_; }
  OdResult setState(int state);

  // ---- The section line in world coordinates ----
  const OdGePoint3dArray& vertices() const { return vertices_; }
  int numVertices() const { return int(vertices_.size()); }
  OdGePoint3d getVertex(int index) const;
  // Fails if the line would be closed or cross itself. A vertex that is moved onto the previous one is removed.
  OdResult setVertices(const OdGePoint3dArray& points);
  OdResult addVertex(int index, const OdGePoint3d& point);
  OdResult setVertex(int index, const OdGePoint3d& point);
  OdResult removeVertex(int index);
  OdResult createJog(const OdGePoint3d& onLine);  // adds a step to the line

  double height(int which) const { return which == kHeightAboveSectionLine ? above_ : below_; }
  OdResult setHeight(int which, double height);
  const OdGeVector3d& verticalDirection() const { return vertical_; }
  OdResult setVerticalDirection(const OdGeVector3d& direction);
  OdGeVector3d viewingDirection() const;                        // perpendicular to the line
  OdResult setViewingDirection(const OdGeVector3d& direction);  // reverses the line if necessary
  OdGeVector3d normal() const override { return viewingDirection(); }

  bool isLiveSectionEnabled() const { return isLive_; }
  OdResult enableLiveSection(bool on);
  OdDbObjectId getSettings() const { return settings_; }  // created when the section is added to a drawing

  // New entities in world coordinates that aren't in a drawing yet, with the look that the settings define for the
  // current section type. The caller assigns layers. A 2D section is projected onto the plane of the first vertex.
  struct Pieces {
    OdDbEntityArray boundary, fill, background, foreground, tangency;
  };
  std::vector<Pieces> generateSectionGeometry(const OdDbEntityArray& sources) const;  // one element per source

  // Draws a body cut by all live sections that apply: calls drawPart for the remaining part, then draws the cut faces.
  // A section cuts everything inside its own block, nested blocks included. During selection, parts get the markers of
  // the uncut body. Returns false if no section cuts the body.
  using DrawPart = std::function<void(const BodyShape& part, const std::vector<int>& markers, const EdgeLook& look)>;
  static bool drawCut(OdGiWorldDraw* draw, const OdDbEntity& entity, const std::function<BodyShape()>& body,
                      const DrawPart& drawPart);

  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void subAppended() override;
  void subErase(bool erasing) override;
  void describe(Facts& facts) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  // The result of cutting a body. `areas` are the cut faces of solids, `ends` the cut edges of surfaces.
  struct Cut {
    BodyShape kept, away;
    std::vector<int> keptMarkers, awayMarkers;  // computed on demand
    std::vector<int> edges;                     // those of `kept` around the areas
    std::vector<std::shared_ptr<const OdDbRegion>> areas;
    std::vector<BodyCurve> ends;
  };
  Cut cut(const BodyShape& body) const;
  Cut& cutAt(const OdGeMatrix3d& place, const BodyShape& body) const;  // cached for the next drawing
  void drawCut(OdGiWorldDraw* draw, Cut& cut, const OdGeMatrix3d& place, const BodyShape& body,
               const DrawPart& drawPart) const;
  bool cutInTwo(const BodyShape& body, Cut& cut) const;
  BodyShape tool(const OdGeExtents3d& reach) const;  // the body to subtract; for a boundary or volume, the one to keep
  // To coordinates with x along the line, y in the viewing direction, z up.
  OdGeMatrix3d toCut() const;
  OdGePoint3dArray backLine() const;
  OdGePlane planeOf(size_t segment) const;  // the normal points to the viewer
  void addCutPieces(const Cut& cut, const OdDbSectionSettings& settings, Pieces& pieces) const;
  void addFlatPieces(const std::vector<Cut>& cuts, const OdDbSectionSettings& settings,
                     std::vector<Pieces>& pieces) const;
  OdResult setLine(const OdGePoint3dArray& points);
  template <class T, class V>
  void reshape(T& field, V&& value) {
    change(field, std::forward<V>(value));
    cuts_.clear();
  }

  OdString name_;
  int state_ = kPlane, indicatorTransparency_ = 70;
  OdCmColor indicatorColor_;
  bool isLive_ = false;
  OdGeVector3d vertical_ = OdGeVector3d::kZAxis;
  double above_ = 0, below_ = 0;
  OdGePoint3dArray vertices_, back_;
  OdDbObjectId settings_;
  // Cache for drawing, by body and its position.
  mutable std::map<std::pair<BodyShape, std::array<double, 16>>, Cut> cuts_;
};
