// Draws a polyline point by point, with lines and arcs: the base of PLINE and of everything that asks for a polygon.
//
//   CKvEdPLineJig jig;
//   if (jig.run() == RTNORM) use(jig.polylineId());
//
// polyline_jig.cpp has the loop and the lines, polyline_jig_arcs.cpp the arcs.
#pragma once
#include "drag/common_jig.h"
#include "drag/drawn_polyline.h"

class CKvEdPLineJig : public CKvCommonJig {
 public:
  CKvEdPLineJig();
  // RTNORM: the polyline stands in the drawing; RTNONE: nothing was drawn; else the status that ended it.
  HostStatus run() override;
  void setStartPrompt(const OdString& prompt) { startPrompt_ = prompt; }
  void setConvertTo2d(bool on) { polyline_.setConvertTo2d(on); }  // on: as PLINETYPE says
  bool convertTo2d() const { return polyline_.convertTo2d(); }
  OdDbObjectId polylineId() const { return polyline_.objectId(); }

 protected:
  enum State { kLineMode = 1, kArcMode = 2, kFinished = 3, kCancelled = 4, kNothingDrawn = 5 };
  enum ArcOption {
    kTangentArc = 0,
    kRadiusArc = 1,
    kDirectionArc = 2,
    kSecondPointArc = 3,
    kAngleArc = 4,
    kCenterArc = 5
  };
  // One for each vertex; Undo goes back by them.
  struct PLinePntStyle {
    bool isArc;              // the segment that ends here
    double width;            // for drags that know widths
    OdGeVector3d direction;  // in which the polyline leaves the vertex, WCS
    OdGePoint3d vertex;      // WCS
  };

  bool update() override;
  // One prompt with its drag, then what the answer asks for.
  virtual HostStatus dragLineSegment();
  virtual HostStatus dragArcSegment();
  virtual HostStatus appendLineVertex();
  virtual HostStatus appendArcVertex();
  virtual HostStatus onLineKeyword(int keyword);  // its place in the list, from 1
  virtual HostStatus onArcKeyword(int keyword);
  virtual void undoVertex();
  virtual HostStatus closePolyline(bool close);  // ends the input
  // Brings the preview up to date first. RTNONE: the point is the last vertex; RTERROR: there is no such arc. The
  // option is over either way.
  virtual HostStatus validateArcPoint();

  virtual HostStatus askStartPoint(OdGePoint3d& start);  // UCS
  virtual void begin(const OdGePoint3d& startUcs);       // first vertex and preview
  void end();                                            // without the preview
  void prepare(const OdString& prompt, const OdString& keywords, AcquireMode mode, bool rubberBand, int controls);
  virtual void prepareLineStep();
  virtual void prepareArcStep();
  // The preview becomes a segment. The new vertex is the end of the preview.
  HostStatus fixSegment(bool isArc, const OdGeVector3d& direction);
  void setArcOption(ArcOption option, int step = 0) { arcOption_ = option, step_ = step; }

  int vertexCount() const { return int(styles_.size()); }
  OdGePoint3d applyElevation(const OdGePoint3d& point) const;  // into the plane of the polyline, along its normal
  OdGePoint3d lastVertexUcs() const;
  OdGePoint3d polarPoint(const OdGeVector3d& direction, double distance) const;  // from the last vertex; WCS
  OdGePoint3d polarPointFromLast(double distance) const;  // in the present direction; LASTPOINT follows
  double turnTo(const OdGePoint3d& point) const;          // from the present direction, seen from the last vertex
  bool isAlongDirection(const OdGePoint3d& point) const;  // straight ahead or behind: no tangent arc
  double currentBulge() const;
  OdGeVector3d arcEndDirection() const;  // in which the previewed arc ends; WCS
  void currentFromPreview() { preview_->getPointAt(1, currentPoint_); }

  State state_ = kLineMode;
  ArcOption arcOption_ = kTangentArc;
  int step_ = 0;                           // within the option; in line mode 1 drags a length in lengthDirection_
  CKvCustomPLine polyline_;                // the drawn one
  std::unique_ptr<OdDbPolyline> preview_;  // from the last vertex to the cursor
  OdGeVector3d normal_;
  double elevation_ = 0;  // along the normal
  // Of an arc by its second point, basePoint_ is that point.
  OdGePoint3d startPoint_, lastVertex_, arcCenter_;  // WCS
  double includedAngle_ = 0, radius_ = 0;
  OdGeVector3d direction_, lengthDirection_;  // WCS
  double turnSign_ = 1;                       // -1: clockwise
  double radiusSign_ = 1;                     // -1: the larger arc
  int polylineType_ = 2;                      // PLINETYPE
  int previewColor_ = 7;
  OdString startPrompt_;
  OdArray<PLinePntStyle> styles_;

 private:
  bool updateArc();
  void updateCenterArc(const OdGePoint3d& cursor);
  void placeArcEnd(const OdGePoint3d& end);
  void showNoArc();
  void placeChordEnd();
  OdGePoint3d rotatedEnd(const OdGePoint3d& center) const;
  bool isOnFirstChord(const OdGePoint3d& point) const;
  HostStatus onArcOptionWord(int keyword);
  HostStatus askIncludedAngle(int bits);
  HostStatus askRadius();
  HostStatus askFlatPoint(const OdString& prompt, OdGePoint3d& point);
  HostStatus askDirection();
  void cancelArcOption();
  void takeDirectionAsAngle();
};
