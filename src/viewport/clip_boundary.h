// Clipping objects of non-rectangular viewports.
#pragma once
#include "drag/polyline_jig.h"

class OdDbEntity;

enum class ClipObject { kUnusable, kViewport, kUsable, kOpen, kTooFewVertices };
ClipObject classifyClipObject(const OdDbEntity* entity);

// Erases the old clipping object unless keepsOld is set.
HostStatus applyClipEntity(OdDbObjectId viewport, OdDbObjectId outline, bool keepsOld = false);
void warnOfNoArea(OdDbObjectId outline);

// Draws a polygon as clipping object. Always closes it.
class CKvVpClipPlineJig final : public CKvEdPLineJig {
 public:
  CKvVpClipPlineJig() { setConvertTo2d(false); }

 private:
  HostStatus closePolyline(bool close) override;
  void undoVertex() override;
};
