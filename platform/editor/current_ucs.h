// The current UCS. Each viewport has its own; with UCSVP 0 it uses that of the previously active viewport. To read it
// and convert points, see editor/coordinates.h.
#pragma once
#include "database/database.h"
#include "database/styles/view_values.h"
#include "editor/coordinates.h"

HostStatus kvedSetCurrentUCS(OdDbObjectId saved);           // a named UCS
HostStatus kvedSetCurrentUCS(OdDb::OrthographicView view);  // relative to the UCS given by UCSBASE
OdDbObjectId currentUcsId();                                // null for an unnamed UCS
OdDb::OrthographicView currentUcsView();                    // orthographic side relative to the base UCS

// RAII guard that sets another UCS for a few prompts and restores the previous one, with its name. If the user clicks
// into another viewport meanwhile, restores that viewport's UCS. Views don't change, and UCS Previous ignores it.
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
  OdDbDatabase* database_;  // null if the UCS couldn't be set
  OdDbObjectId viewport_;
};

OdGeMatrix3d ucsOf(const ViewValues& view);  // the UCS saved with the view

// The plan view of a UCS: parallel projection without clipping planes. The centre of the view stays the same.
ViewValues planOf(ViewValues view, const OdGeMatrix3d& ucs);

void takeUcsOfViewport();  // another viewport has become the active one
// UCSORG, for a sheet PUCSORG: as the drawing calls the value in the space at work.
OdString ucsVariable(const wchar_t* name);
