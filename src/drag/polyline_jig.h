// Interactive drawing of a polyline with lines and arcs. Base class of PLINE and of all commands that ask for a
// polygon.
//
//   CKvEdPLineJig jig;
//   if (jig.run() == RTNORM) use(jig.polylineId());
//
// The main loop and line segments are in polyline_jig.cpp, arc segments in polyline_jig_arcs.cpp.
#pragma once
#include "drag/common_jig.h"
#include "drag/drawn_polyline.h"

class CKvEdPLineJig : public CKvCommonJig {
 public:
  CKvEdPLineJig();
  // RTNORM: the polyline was added to the drawing; RTNONE: nothing was drawn; otherwise the status that ended the
  // input.
  HostStatus run() override;
  void setStartPrompt(const OdString& prompt) { startPrompt_ = prompt; }
  void setConvertTo2d(bool on) { polyline_.setConvertTo2d(on); }  // true: the type of polyline depends on PLINETYPE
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
  // State at each vertex, for Undo.
  struct PLinePntStyle {
    bool isArc;              // type of the segment that ends here
    double width;            // for subclasses with widths
    OdGeVector3d direction;  // tangent at the vertex toward the next segment, WCS
    OdGePoint3d vertex;      // WCS
  };

  bool update() override;
  // Runs one prompt with its preview, then handles the answer.
  virtual HostStatus dragLineSegment();
  virtual HostStatus dragArcSegment();
  virtual HostStatus appendLineVertex();
  virtual HostStatus appendArcVertex();
  virtual HostStatus onLineKeyword(int keyword);  // 1-based index in the keyword list
  virtual HostStatus onArcKeyword(int keyword);
  virtual void undoVertex();
  virtual HostStatus closePolyline(bool close);  // finishes the polyline
  // Updates the preview and checks the arc. RTNONE: the point equals the last vertex; RTERROR: no arc is possible. Ends
  // the current arc option in any case.
  virtual HostStatus validateArcPoint();

  virtual HostStatus askStartPoint(OdGePoint3d& start);  // UCS
  virtual void begin(const OdGePoint3d& startUcs);       // creates the first vertex and the preview
  void end();                                            // deletes the preview
  void prepare(const OdString& prompt, const OdString& keywords, AcquireMode mode, bool rubberBand, int controls);
  virtual void prepareLineStep();
  virtual void prepareArcStep();
  // Adds the preview as a new segment; its end becomes the new vertex.
  HostStatus fixSegment(bool isArc, const OdGeVector3d& direction);
  void setArcOption(ArcOption option, int step = 0) {
    arcOption_ = option;
    step_ = step;
  }

  int vertexCount() const { return int(styles_.size()); }
  // Projects the point along the normal to the plane of the polyline.
  OdGePoint3d applyElevation(const OdGePoint3d& point) const;
  OdGePoint3d lastVertexUcs() const;
  OdGePoint3d polarPoint(const OdGeVector3d& direction, double distance) const;  // from the last vertex; WCS
  OdGePoint3d polarPointFromLast(double distance) const;  // in the current direction; updates LASTPOINT
  // Angle at the last vertex between the current direction and the point.
  double turnTo(const OdGePoint3d& point) const;
  // The point is on the tangent line, so there is no tangent arc.
  bool isAlongDirection(const OdGePoint3d& point) const;
  double currentBulge() const;
  OdGeVector3d arcEndDirection() const;  // tangent at the end of the previewed arc; WCS
  void currentFromPreview() { preview_->getPointAt(1, currentPoint_); }

  State state_ = kLineMode;
  ArcOption arcOption_ = kTangentArc;
  // Step of the current option; 1 in line mode: drags a length along lengthDirection_.
  int step_ = 0;
  CKvCustomPLine polyline_;                // the polyline drawn so far
  std::unique_ptr<OdDbPolyline> preview_;  // segment from the last vertex to the cursor
  OdGeVector3d normal_;
  double elevation_ = 0;  // along the normal
  // For an arc by its second point, basePoint_ is that point.
  OdGePoint3d startPoint_, lastVertex_, arcCenter_;  // WCS
  double includedAngle_ = 0, radius_ = 0;
  OdGeVector3d direction_, lengthDirection_;  // WCS
  double turnSign_ = 1;                       // -1: clockwise
  double radiusSign_ = 1;                     // -1: the arc larger than 180°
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
