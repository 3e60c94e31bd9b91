// While it is on for a drawing, what LINE, CIRCLE and other commands draw appears mirrored as well: shown while the
// command runs, drawn when it ends.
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

// In the current drawing.
bool isMirrorDrawing();
void setMirrorDrawing(bool on);
struct CLmMirrDrawSerivce : CLmUnknown {  // the same for other modules
  virtual bool isMirrorDrawActive() const { return isMirrorDrawing(); }
  virtual void beginMirrorDraw() { setMirrorDrawing(true); }
  virtual void endMirrorDraw() { setMirrorDrawing(false); }
};

int mirroredCommands();
void setMirroredCommands(int commands);
// An axis of the UCS, whatever that is by then, or the one that PICKMIRRDRAWAXIS took.
enum class MirrorAxis { kUcsX, kUcsY, kPicked };
MirrorAxis mirrorAxis();
void setMirrorAxis(MirrorAxis axis);
OdGePlane mirrorPlane();
void setMirrorPlane(const OdGePlane& plane);  // as if it had been picked
