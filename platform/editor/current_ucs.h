// The coordinate system at work. Each viewport keeps its own; with UCSVP 0 it shows that of the one before it.
// Reading it and converting points: editor/coordinates.h.
#pragma once
#include "database/database.h"
#include "database/styles/view_values.h"
#include "editor/coordinates.h"

HostStatus kvedSetCurrentUCS(OdDbObjectId saved);           // with its name
HostStatus kvedSetCurrentUCS(OdDb::OrthographicView view);  // about the system that UCSBASE names
OdDbObjectId currentUcsId();                                // null for one without a name
OdDb::OrthographicView currentUcsView();                    // which side of its base it faces

// Another system for a question or two, also when a click leads into another viewport: that one's comes afterwards,
// else the old one with its name. The views stay, and UCS Previous passes over it.
class TemporaryUcs {
 public:
  explicit TemporaryUcs(const OdGeMatrix3d& ucs);
  TemporaryUcs(const TemporaryUcs&) = delete;
  ~TemporaryUcs();
  explicit operator bool() const { return database_; }

 private:
  const OdGeMatrix3d old_;
  const OdDbObjectId oldName_;
  const OdDb::OrthographicView oldView_;
  OdDbDatabase* database_;  // null: it couldn't be set
  OdDbObjectId viewport_;
};

OdGeMatrix3d ucsOf(const ViewValues& view);  // the one that it keeps

// Straight down on a system, in parallel and without clipping planes. What was in the middle stays there.
ViewValues planOf(ViewValues view, const OdGeMatrix3d& ucs);

void takeUcsOfViewport();  // another viewport has become the active one
// UCSORG, for a sheet PUCSORG: as the drawing calls the value in the space at work.
OdString ucsVariable(const wchar_t* name);
