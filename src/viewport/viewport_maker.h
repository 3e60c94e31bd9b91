// Makes viewports on the sheet at work.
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
  // New viewports look at the model as the context does, unless they are given a view.
  explicit CKvUtility(OdDbObjectId context = {}) : context_(context) {}
  OdDbObjectId context() const { return context_; }

  // On, with the view fitted into the frame. Null when it could not be made.
  OdDbObjectId createViewport(const OdGePoint3d& center, double width, double height,
                              const OdDbAbstractViewTableRecord* view = nullptr) const;
  // The outlines of the viewports that are no rectangles; RTERROR on the Model tab.
  HostStatus collectViewportClipEntities(OdDbObjectIdArray& outlines) const;
  // Into a block by its name, else into the current space. Null when that failed; the entity is gone then.
  OdDbObjectId appendToBlock(std::unique_ptr<OdDbEntity> entity, const OdString& block = {},
                             OdDbDatabase* database = nullptr) const;

  static void cornersToSize(const OdGePoint3d& a, const OdGePoint3d& b, double& width, double& height,
                            OdGePoint3d& center);

 private:
  OdDbObjectId context_;
};

void showWholeModel(OdDbViewport& viewport);  // from where it looks, as large as it fits
