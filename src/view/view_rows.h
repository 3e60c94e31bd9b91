// What the View Manager shows of a view: rows that take new values at once.
#pragma once
#include "controls/live_rows.h"
#include "database/styles/view_records.h"

class ViewRows : public LiveRows {
 public:
  using LiveRows::LiveRows;
  void showCurrent();
  void showPreset();  // what all presets follow
  void showNamed(OdDbObjectId view);

 private:
  struct Source {  // of the values that saved views and viewports have in common
    std::function<ViewValues()> read;
    std::function<void(const std::function<void(ViewValues&)>&)> change;
  };
  void addView(const Source& source);
  void addClipping(const Source& source);
  void addAnimation();
  void addGeneral(OdDbObjectId view, bool onSheet);
};

std::vector<OdString> viewCategories();  // "<None>" first
OdString ucsOfView(const OdDbViewTableRecord& view);
void setUcsOfView(OdDbViewTableRecord& view, const OdString& name);  // "Unnamed": the one in use
std::vector<OdString> newViewUcsChoices(OdString& current);          // the saved ones and that in use
OdDb::OrthographicView sideNamed(const OdString& name);
