// The outlines of viewports that are no rectangles: objects on the sheet.
#pragma once
#include "drag/polyline_jig.h"

class OdDbEntity;

enum class ClipObject { kUnusable, kViewport, kUsable, kOpen, kTooFewVertices };
ClipObject classifyClipObject(const OdDbEntity* entity);

// The old outline goes with it, unless it is to stay.
HostStatus applyClipEntity(OdDbObjectId viewport, OdDbObjectId outline, bool keepsOld = false);
void warnOfNoArea(OdDbObjectId outline);

// Draws an outline. However it is ended, it is closed.
class CKvVpClipPlineJig final : public CKvEdPLineJig {
 public:
  CKvVpClipPlineJig() { setConvertTo2d(false); }

 private:
  HostStatus closePolyline(bool close) override;
  void undoVertex() override;
};
