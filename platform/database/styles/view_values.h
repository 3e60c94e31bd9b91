// View and viewport settings shared by saved views, the Model tab and layout viewports.
#pragma once
#include "database/database.h"

// A view: everything that a saved view stores except its name.
struct ViewValues {
  OdGePoint2d center;                // display coordinates
  double height = 297, width = 396;  // about the size of an A3 sheet
  OdGePoint3d target;
  OdGeVector3d direction{0, 0, 1};  // from the target to the camera
  double twist = 0, lensLength = 50, frontClip = 0, backClip = 0;
  bool perspective = false, frontClipOn = false, backClipOn = false, frontClipAtEye = false;
  OdDbObjectId visualStyle;
  int renderMode = 0;
  OdGePoint3d ucsOrigin;
  OdGeVector3d ucsXAxis{1, 0, 0}, ucsYAxis{0, 1, 0};
  double ucsElevation = 0;
  OdDb::OrthographicView ucsView = OdDb::kNonOrthoView;
  OdDbObjectId ucsId;
  bool operator==(const ViewValues&) const = default;
};

// Settings of a viewport that aren't part of the view.
struct ViewportValues {
  OdGePoint2d lowerLeft, upperRight{1, 1};  // as fractions of the drawing window
  OdGePoint2d snapBase, snapSpacing{10, 10}, gridSpacing{10, 10};
  double snapAngle = 0;
  int snapPair = 0, gridFlags = 3, gridMajor = 5, circleSides = 1000;
  bool snapOn = false, isometricSnap = false, gridOn = false;
  bool iconOn = true, iconAtOrigin = true, ucsFollows = false, ucsPerViewport = true;
  bool operator==(const ViewportValues&) const = default;
};
