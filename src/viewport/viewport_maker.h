// Creates viewports on the current sheet.
#pragma once
#include <memory>

#include "database/id.h"
#include "geometry/matrix.h"

class OdDbAbstractViewTableRecord;
class OdDbDatabase;
class OdDbEntity;
class OdDbViewport;

class CKvUtility {
 public:
  // `context` is the viewport from which new ones copy the view, unless a view is given.
  explicit CKvUtility(OdDbObjectId context = {}) : context_(context) {}
  OdDbObjectId context() const { return context_; }

  // The viewport is on and its view fits the frame. Null on failure.
  OdDbObjectId createViewport(const OdGePoint3d& center, double width, double height,
                              const OdDbAbstractViewTableRecord* view = nullptr) const;
  // The clipping objects of non-rectangular viewports; RTERROR on the Model tab.
  HostStatus collectViewportClipEntities(OdDbObjectIdArray& outlines) const;
  // Adds the entity to the named block, or to the current space. On failure deletes it and returns null.
  OdDbObjectId appendToBlock(std::unique_ptr<OdDbEntity> entity, const OdString& block = {},
                             OdDbDatabase* database = nullptr) const;

  static void cornersToSize(const OdGePoint3d& a, const OdGePoint3d& b, double& width, double& height,
                            OdGePoint3d& center);
  // From the WCS to the plane of the current view, rotated by the angle. The identity on layouts.
  static OdGeMatrix3d viewPlaneMatrix(double angle = 0);
  static OdGePoint3d transformPoint(const OdGePoint3d& point);  // onto that plane

 private:
  OdDbObjectId context_;
};
