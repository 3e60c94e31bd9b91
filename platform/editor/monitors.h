// Observers of prompts, registered with a document. Removing one that isn't registered does nothing.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

// Cursor position while a prompt is open.
struct KvEdInputPoint {
  OdGePoint3d computedPoint;  // WCS, after object snap and ortho
  bool pointComputed = true;
};
struct KvEdInputPointMonitorResult {
  OdString tooltip;
};

class KvEdInputPointMonitor {
 public:
  virtual ~KvEdInputPointMonitor() = default;
  virtual int monitorInputPoint(const KvEdInputPoint&, KvEdInputPointMonitorResult&) { return 0; }
  // Return true to exclude an object from object snap.
  virtual bool excludeFromOsnapCalculation(OdDbObjectId) { return false; }
};

class KvEdInputContextReactor {
 public:
  virtual ~KvEdInputContextReactor() = default;
  // Called after every prompt for a point, distance or angle, every drag, and every corner of a selection window. For a
  // picked point: RTNORM and the point. For a keyword or a typed value: RTKWORD and the text, whatever the prompt
  // itself returns.
  virtual void endGetPoint(HostStatus, const OdGePoint3d& /*pointWcs*/, const OdString& /*text*/) {}
};
