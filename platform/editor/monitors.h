// Watching prompts. Watchers stand at a document; taking one away that is not there is harmless.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

// Where the cursor is while a prompt is open.
struct KvEdInputPoint {
  OdGePoint3d computedPoint;  // WCS, after snaps and ortho
  bool pointComputed = true;
};
struct KvEdInputPointMonitorResult {
  OdString tooltip;
};

class KvEdInputPointMonitor {
 public:
  virtual ~KvEdInputPointMonitor() = default;
  virtual int monitorInputPoint(const KvEdInputPoint&, KvEdInputPointMonitorResult&) { return 0; }
  // True keeps an object out of the object snaps.
  virtual bool excludeFromOsnapCalculation(OdDbObjectId) { return false; }
};

class KvEdInputContextReactor {
 public:
  virtual ~KvEdInputContextReactor() = default;
  // After every prompt for a point, distance or angle, every drag and every corner of a selection. Picked: RTNORM with
  // the point. A keyword or any typed value: RTKWORD with the text, whatever the prompt itself answers.
  virtual void endGetPoint(HostStatus, const OdGePoint3d& /*pointWcs*/, const OdString& /*text*/) {}
};
