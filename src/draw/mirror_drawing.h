// Symmetric drawing: while it is active, objects drawn with LINE, CIRCLE and other commands are also drawn mirrored.
// Mirror images are previewed during the command and added when it ends.
#pragma once
#include "geometry/plane.h"
#include "services/system.h"

enum MirroredCommand {
  kMirrorLine = 1,
  kMirrorCircle = 2,
  kMirrorRectangle = 4,
  kMirrorPolygon = 8,
  kMirrorRay = 16,
  kMirrorPolyline = 32,  // PLINE and 3DPOLY
  kMirrorEllipse = 64,
  kMirrorArc = 128,
  kMirrorXline = 256,
  kMirrorSpline = 512
};

// For the current drawing.
bool isMirrorDrawing();
void setMirrorDrawing(bool on);
struct CLmMirrDrawSerivce : CLmUnknown {  // service interface for other modules
  virtual bool isMirrorDrawActive() const { return isMirrorDrawing(); }
  virtual void beginMirrorDraw() { setMirrorDrawing(true); }
  virtual void endMirrorDraw() { setMirrorDrawing(false); }
};

int mirroredCommands();
void setMirroredCommands(int commands);
// An axis of the current UCS, or the one selected with PICKMIRRDRAWAXIS.
enum class MirrorAxis { kUcsX, kUcsY, kPicked };
MirrorAxis mirrorAxis();
void setMirrorAxis(MirrorAxis axis);
OdGePlane mirrorPlane();
void setMirrorPlane(const OdGePlane& plane);  // like PICKMIRRDRAWAXIS
