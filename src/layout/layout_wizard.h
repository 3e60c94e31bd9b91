// What the pages of the layout wizard share: the sheet, made when it is first needed, and what is to come onto it.
#pragma once
#include "database/layout.h"
#include "database/open.h"
#include "database/styles/annotation_scale.h"
#include "entities/viewport.h"

class CPropertyPage;

class CKvLayoutWizData {
 public:
  CKvLayoutWizData();

  const OdString& layoutName();  // at first the next free one
  void setLayoutName(const OdString& name);
  bool isLayoutNameTaken(const OdString& name) const;
  Opened<OdDbLayout> openLayout(OdDb::OpenMode mode = OdDb::kForRead);  // makes it where there is none
  bool isLandscape();
  void applyOrientation(bool landscape);

  enum TitleBlock { kNoTitleBlock, kAsBlock, kAsReference };
  TitleBlock titleBlock = kNoTitleBlock;
  OdString titleBlockPath;
  enum Arrangement { kNoViewports = 5, kSingle, kStandardViews, kArray };
  int arrangement = kSingle;
  int rows = 0, columns = 0;
  double rowSpacing = 0, columnSpacing = 0;
  double scale = 0;  // paper units for a drawing unit; 0: as it fits
  std::vector<OdDbAnnotationScale> newScales;  // that the drawing's list gets

  HostStatus pickViewportLocation();  // RTREJ: no such area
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
void addSetupPages(WizardPages& pages, CKvLayoutWizData& data);      // name, device, paper, orientation
void addFinishingPages(WizardPages& pages, CKvLayoutWizData& data);  // title block, viewports, their place, the end
