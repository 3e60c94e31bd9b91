// A text, a block or a tolerance with any number of leaders. Those that come from one side share a landing, the point
// from which a short level piece, the dogleg, leads to the content.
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
  struct Gap {  // in one of its segments
    int segment;
    OdGePoint3d from, to;
  };
  struct Line {
    std::vector<OdGePoint3d> points{};  // from the tip of the arrowhead; the landing comes after the last
    OdDbObjectId arrow{};               // null: as the look says
    std::vector<Gap> gaps{};            // as a file has them; DIMBREAK keeps its own
  };
  struct Leader {
    OdGePoint3d landing{};
    OdGeVector3d direction{1, 0, 0};  // from the landing to the content
    std::vector<Line> lines{};
    std::vector<Gap> gaps{};  // in the dogleg
  };

  void setDatabaseDefaults(OdDbDatabase* database = nullptr, bool doSubents = false) override;  // the current style too
  OdDbObjectId MLeaderStyle() const { return style_; }
  OdResult setMLeaderStyle(OdDbObjectId id);  // takes all of its values
  void followStyle();                         // after the style has changed: all but the values of its own
  const MLeaderLook& look() const { return look_; }
  OdResult setLook(const MLeaderLook& look);

  OdGePlane plane() const { return {origin_, planeX_, planeY_}; }
  OdResult setPlane(const OdGePlane& plane);
  OdGeVector3d normal() const override { return plane().normal(); }

  const std::vector<Leader>& leaders() const { return leaders_; }
  OdResult setLeaders(std::vector<Leader> leaders);
  int lineCount() const;

  const OdDbMText& text() const { return text_; }  // also what a tolerance says
  OdResult setText(const OdDbMText& text);
  OdString contents() const { return text_.contents(); }
  OdResult setContents(const OdString& contents);
  // What the attributes of the block say, by their definitions.
  OdResult setBlockValue(OdDbObjectId definition, const OdString& value);
  OdGePoint3d contentPoint() const;  // of the text, or where the block is inserted
  OdResult setContentPoint(const OdGePoint3d& point);
  struct Frame {  // around the content, along the axes of the plane
    OdGePoint3d topLeft;
    double width, height;
  };
  Frame contentFrame() const;

  // The landings go to the content. Leaders that come from its other side now meet it there; a text aligned to one
  // side is aligned to the other then, unless somebody has chosen it, and stays where it is.
  void attachLeaders();
  void hangContent();  // the content goes to the first landing

  void recomputeBreakPoints() { recordGraphicsModified(); }

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  // The place of the content, then of each leader the landing and the points of its lines.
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
  friend struct ScaleLookOf;
  struct Box {  // along the axes of the plane, from the origin of the world
    double left, right, bottom, top, level;
  };
  OdGeVector3d planeXAxis() const;
  OdGeVector3d xAxis() const;  // of the content: a text may be turned in the plane
  OdGeVector3d yAxis() const;
  OdGePoint3d inWorld(double x, double y, double z) const;
  Box contentBox() const;
  double attachmentHeight(const Box& box, bool fromLeft) const;
  OdGePoint3d contentEnd(const Leader& leader) const;  // where its dogleg ends
  double reach() const;                                // from a landing to there
  void fitText();                                      // to the look
  bool textFollowsLeader() const;                      // goes on in the direction of its last segment
  void turnText();                                     // there, around the point where they meet
  void levelText();                                    // unless it follows
  void moveContent(const OdGeVector3d& offset);
  void alignText(int alignment);  // without moving its box
  int sideOf(const Leader& leader) const;
  void takeLook(const MLeaderLook& look);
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
  OdDbObjectId storedLinetype() const;
  bool isStoredAnnotative() const;

  OdDbObjectId style_;
  MLeaderLook look_;
  uint32_t own_ = 0;  // the values that don't follow the style
  OdGePoint3d origin_;
  OdGeVector3d planeX_{1, 0, 0}, planeY_{0, 1, 0};  // as files tell them
  std::vector<Leader> leaders_;
  OdDbMText text_;
  OdGePoint3d blockPosition_;
  std::map<OdDbObjectId, OdString> values_;
  // Kept for other programs.
  std::map<OdDbObjectId, double> valueWidths_;
  bool isNegative_ = false, reachesText_ = false, wasAnnotative_ = false;
  int editorAlignment_ = 0;
};
