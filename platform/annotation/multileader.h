// Multileaders: a text, block or tolerance with any number of leaders. Leaders on the same side share a landing, from
// which a short horizontal line, the dogleg, leads to the content.
#pragma once
#include "annotation/breakable_look.h"
#include "annotation/multileader_style.h"
#include "entities/entity.h"
#include "entities/mtext.h"
#include "geometry/plane.h"

class OdDbBlockReference;
struct DimensionPicture;

class OdDbMLeader : public OdDbEntity, public BreakableLook {
  ODRX_CLASS(OdDbMLeader, OdDbEntity)
 public:
  struct Gap {  // a break in one of its segments
    int segment;
    OdGePoint3d from, to;
  };
  struct Line {
    std::vector<OdGePoint3d> points{};  // from the tip of the arrowhead; the landing follows the last point
    OdDbObjectId arrow{};               // null: determined by the look
    std::vector<Gap> gaps{};            // from a file; DIMBREAK stores its breaks separately
  };
  struct Leader {
    OdGePoint3d landing{};
    OdGeVector3d direction{1, 0, 0};  // from the landing to the content
    std::vector<Line> lines{};
    std::vector<Gap> gaps{};  // in the dogleg
  };

  // Also sets the current style.
  void setDatabaseDefaults(OdDbDatabase* database = nullptr, bool doSubents = false) override;
  OdDbObjectId MLeaderStyle() const { return style_; }
  OdResult setMLeaderStyle(OdDbObjectId id);  // applies all values of the style
  void followStyle();                         // applies the changed style, except for overridden values
  const MLeaderLook& look() const { return look_; }
  OdResult setLook(const MLeaderLook& look);

  OdGePlane plane() const { return {origin_, planeX_, planeY_}; }
  OdResult setPlane(const OdGePlane& plane);
  OdGeVector3d normal() const override { return plane().normal(); }

  const std::vector<Leader>& leaders() const { return leaders_; }
  OdResult setLeaders(std::vector<Leader> leaders);
  int lineCount() const;
  bool hasLinesLike(const std::vector<Leader>& leaders) const;  // as many leaders with as many lines each
  bool isPlacedLike(const OdDbMLeader& other) const;            // the content and the lines, not the landings

  const OdDbMText& text() const { return text_; }  // also used for the text of a tolerance
  OdResult setText(const OdDbMText& text);
  OdString contents() const { return text_.contents(); }
  OdResult setContents(const OdString& contents);
  // Values of the block's attributes, by attribute definition. Empty unless the content is a block with attributes.
  using BlockValues = std::vector<std::pair<OdDbObjectId, OdString>>;
  BlockValues blockValues() const;
  OdResult setBlockValue(OdDbObjectId definition, const OdString& value);
  OdGePoint3d contentPoint() const;  // position of the text, or insertion point of the block
  OdResult setContentPoint(const OdGePoint3d& point);
  struct Frame {  // bounding rectangle of the content, along the axes of the plane
    OdGePoint3d topLeft;
    double width, height;
  };
  Frame contentFrame() const;

  // Moves the landings to the content. Leaders on its other side now connect there. If the text alignment depends on
  // the side, it changes accordingly unless the user has chosen it; the text itself doesn't move.
  void attachLeaders();
  void attachContent();   // moves the content to the first landing
  void contentResized();  // the same, but the text keeps its alignment, and other landings follow the content
  // For a copy of `now` that was resized for another annotation scale, where the multileader was `own` before the
  // change: moves it from there as far as from `before` to `now` at the current scale.
  void moveLike(const OdDbMLeader& own, const OdDbMLeader& before, const OdDbMLeader& now);

  void recomputeBreakPoints() { recordGraphicsModified(); }

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  // The position of the content, then the landing and points of each leader.
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  void matchProperties(const OdDbEntity& source, uint32_t flags) override;
  void resizeAnnotation(double factor) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;

 private:
  friend struct ScaleRepresentationOf;
  struct Box {  // along the axes of the plane, relative to the world origin
    double left, right, bottom, top, level;
  };
  OdGeVector3d planeXAxis() const;
  OdGeVector3d xAxis() const;  // of the content: a text may be rotated within the plane
  OdGeVector3d yAxis() const;
  OdGePoint3d inWorld(double x, double y, double z) const;
  Box contentBox() const;
  double attachmentHeight(const Box& box, bool fromLeft) const;
  OdGePoint3d contentEnd(const Leader& leader) const;  // end point of the dogleg
  double reach() const;                                // from a landing to the end of the dogleg
  void fitText();                                      // applies the look to the text
  bool textFollowsLeader() const;                      // the text is aligned with the last leader segment
  // Aligns it with the last leader segment, rotating it around their connection point.
  void turnText();
  void levelText();  // makes the text horizontal unless it is aligned with the leader
  void moveContent(const OdGeVector3d& offset);
  OdGeVector3d attachmentAxis() const;  // horizontal, or vertical if leaders come from above and below
  void turnLandings();                  // so that the content is on the far side of each, seen from the arrowhead
  void hangContent();                   // moves the content to the end of the first landing
  void alignText(int alignment);        // keeps the position of its box
  int sideOf(const Leader& leader) const;
  void takeLook(const MLeaderLook& look);      // at all annotation scales
  void takeLookHere(const MLeaderLook& look);  // at the current one
  std::unique_ptr<OdDbBlockReference> blockReference() const;
  DimensionPicture picture() const;
  void addLine(DimensionPicture& picture, const Leader& leader, const Line& line) const;
  struct Stored;
  Stored storedContext() const;
  void takeContext(const Stored& stored);
  void writeContext(OdDbDxfFiler& filer) const;
  void readContext(OdDbDxfFiler& filer);
  template <class Self, class Row>
  static void storedValues(Self& s, Stored& stored, const Row& row);
  template <class Self, class Row>
  static void storedContext(Self& s, Stored& stored, const Row& row);
  void writeBlock(OdDbDxfFiler& filer) const;
  OdGePoint3d storedBase() const;
  OdDbObjectId storedLinetype() const;
  bool isStoredAnnotative() const;

  OdDbObjectId style_;
  MLeaderLook look_;
  uint32_t own_ = 0;  // bits of the values that override the style
  OdGePoint3d origin_;
  OdGeVector3d planeX_{1, 0, 0}, planeY_{0, 1, 0};  // as stored in files, possibly not perpendicular
  std::vector<Leader> leaders_;
  OdDbMText text_;  // its own colour is only preserved for files
  OdGePoint3d blockPosition_;
  std::map<OdDbObjectId, OdString> values_;
  // Only preserved for other programs.
  std::map<OdDbObjectId, double> valueWidths_;
  bool isNegative_ = false, reachesText_ = false, wasAnnotative_ = false;
  int editorAlignment_ = 0;
};
