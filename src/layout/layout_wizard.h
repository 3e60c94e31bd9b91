// State that the pages of the layout wizard share: the layout, which is created on first use, and the settings for its
// contents.
#pragma once
#include "database/layout.h"
#include "database/open.h"
#include "database/styles/annotation_scale.h"
#include "entities/viewport.h"

class CPropertyPage;

class CKvLayoutWizData {
 public:
  CKvLayoutWizData();

  const OdString& layoutName();  // default: the next unused name
  void setLayoutName(const OdString& name);
  bool isLayoutNameTaken(const OdString& name) const;
  Opened<OdDbLayout> openLayout(OdDb::OpenMode mode = OdDb::kForRead);  // creates the layout on first use
  bool isLandscape();
  void applyOrientation(bool landscape);

  enum TitleBlock { kNoTitleBlock, kAsBlock, kAsReference };
  TitleBlock titleBlock = kNoTitleBlock;
  OdString titleBlockPath;
  enum Arrangement { kNoViewports = 5, kSingle, kStandardViews, kArray };
  int arrangement = kSingle;
  int rows = 0, columns = 0;
  double rowSpacing = 0, columnSpacing = 0;
  double scale = 0;  // paper units per drawing unit; 0 scales to fit
  std::vector<OdDbAnnotationScale> newScales;  // to add to the drawing's scale list

  HostStatus pickViewportLocation();  // returns RTREJ if the area is invalid
  bool isLocationPicked() const { return isPicked_; }
  void finishLayout();

 private:
  void makeCurrent();
  void insertTitleBlock();
  void createViewports();
  void keepClearOfTitleBlock();
  void createViewport(const OdGePoint3d& low, const OdGePoint3d& high, const OdDbViewport::View& view,
                      OdDb::OrthographicView ucs = OdDb::kNonOrthoView) const;

  OdString name_;
  OdDbObjectId layout_;
  OdDbViewport::View modelView_;
  OdGePoint3d low_, high_;
  bool isPicked_ = false, hasTitleBlock_ = false;
};

using WizardPages = std::vector<std::unique_ptr<CPropertyPage>>;
void addSetupPages(WizardPages& pages, CKvLayoutWizData& data);      // name, device, paper size, orientation
// Title block, viewports, viewport location, finish.
void addFinishingPages(WizardPages& pages, CKvLayoutWizData& data);
