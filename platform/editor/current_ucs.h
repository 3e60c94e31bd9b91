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

void takeUcsOfViewport();  // call when another viewport has become active
// Tells the user, once per viewport or saved view, that activating it has changed the UCS.
void tellOwnUcs(OdDbObjectId view, const OdGeMatrix3d& before);
// Name of the system variable in the current space: "UCSORG" in the model, "PUCSORG" on a sheet.
OdString ucsVariable(const wchar_t* name);
