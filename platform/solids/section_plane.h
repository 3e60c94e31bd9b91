// A section plane of the model: a line, swept up and down into a surface that cuts solids. What lies before it, as one
// looks along the viewing direction, is cut away: in pictures while the section is live, and in what
// generateSectionGeometry() makes of a solid.
#pragma once
#include <array>
#include <functional>
#include <map>

#include "solids/modeller.h"
#include "solids/region.h"
#include "solids/section_settings.h"

// The sections of a drawing.
class OdDbSectionManager : public OdDbObject {
  ODRX_CLASS(OdDbSectionManager, OdDbObject)
 public:
  OdDbObjectIdArray sections() const;  // without erased ones
  OdDbObjectId find(const OdString& name) const;
  OdString getUniqueSectionName(const OdString& base) const;  // "Section Plane (1)" …
  void add(OdDbObjectId section);
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OdDbObjectIdArray sections_;
};
// For write it is made when the drawing has none yet.
Opened<OdDbSectionManager> getSectionManager(OdDbDatabase& drawing, OdDb::OpenMode mode);

class OdDbSection : public OdDbEntity {
  ODRX_CLASS(OdDbSection, OdDbEntity)
 public:
  enum State { kPlane = 1, kBoundary = 2, kVolume = 4 };
  enum Height { kHeightAboveSectionLine = 1, kHeightBelowSectionLine = 2 };

  const OdString& name() const { return name_; }
  OdResult setName(const OdString& name);  // refused when another section of the drawing has it
  int state() const { return state_; }
  OdResult setState(int state);

  // ---- The line, WCS ----
  const OdGePoint3dArray& vertices() const { return vertices_; }
  int numVertices() const { return int(vertices_.size()); }
  OdGePoint3d getVertex(int index) const;
  // A line that closes or crosses itself is refused. A vertex that is set onto the one before it goes.
  OdResult setVertices(const OdGePoint3dArray& points);
  OdResult addVertex(int index, const OdGePoint3d& point);
  OdResult setVertex(int index, const OdGePoint3d& point);
  OdResult removeVertex(int index);
  OdResult createJog(const OdGePoint3d& onLine);  // a step

  double height(int which) const { return which == kHeightAboveSectionLine ? above_ : below_; }
  OdResult setHeight(int which, double height);
  const OdGeVector3d& verticalDirection() const { return vertical_; }
  OdResult setVerticalDirection(const OdGeVector3d& direction);
  OdGeVector3d viewingDirection() const;                        // of sight; square to the line
  OdResult setViewingDirection(const OdGeVector3d& direction);  // turns the line round when it is the other one
  OdGeVector3d normal() const override { return viewingDirection(); }

  bool isLiveSectionEnabled() const { return isLive_; }
  OdResult enableLiveSection(bool on);
  OdDbObjectId getSettings() const { return settings_; }  // made when the section comes into a drawing

  // New free entities of the world, in the look that the settings give the current section type; layers are the
  // caller's. The flat pieces of a 2D section lie in the plane of the first vertex.
  struct Pieces {
    OdDbEntityArray boundary, fill, background, foreground, tangency;
  };
  std::vector<Pieces> generateSectionGeometry(const OdDbEntityArray& sources) const;  // for each source

  // Draws a body as live sections leave it: `drawPart` for what stays, then the cut. Each cuts all that its block
  // shows, where it lies in that block, and nothing around it. While something is picked, the markers are those that
  // the parts had before the cut. False: nothing cuts it.
  using DrawPart = std::function<void(const BodyShape& part, const std::vector<int>& markers)>;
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
  // What a body becomes. The areas are those that the section lays open; the free ends of surfaces are curves.
  struct Cut {
    BodyShape kept, away;
    std::vector<int> keptMarkers, awayMarkers;  // once they were wanted
    std::vector<std::shared_ptr<const OdDbRegion>> areas;
    std::vector<BodyCurve> ends;
  };
  Cut cut(const BodyShape& body) const;
  Cut& cutAt(const OdGeMatrix3d& place, const BodyShape& body) const;  // kept for the next picture
  void drawCut(OdGiWorldDraw* draw, Cut& cut, const OdGeMatrix3d& place, const BodyShape& body,
               const DrawPart& drawPart) const;
  bool cutInTwo(const BodyShape& body, Cut& cut) const;
  BodyShape tool(const OdGeExtents3d& reach) const;  // what is cut away, or what stays of a boundary or volume
  OdGeMatrix3d toCut() const;                        // x along the line, y in the direction of sight, z up
  OdGePoint3dArray backLine() const;
  OdGePlane planeOf(size_t segment) const;  // its normal leads to the viewer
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
  mutable std::map<std::pair<BodyShape, std::array<double, 16>>, Cut> cuts_;  // of live pictures, and where they lie
};
