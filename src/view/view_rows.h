// The properties of a view in the View Manager, as rows whose changes apply immediately.
#pragma once
#include "controls/live_rows.h"
#include "database/styles/view_records.h"

class ViewRows : public LiveRows {
 public:
  using LiveRows::LiveRows;
  void showCurrent();
  void showPreset();  // settings common to all preset views
  void showNamed(OdDbObjectId view);

 private:
  struct Source {  // access to the values that saved views and viewports have in common
    std::function<ViewValues()> read;
    std::function<void(const std::function<void(ViewValues&)>&)> change;
  };
  void addView(const Source& source);
  void addClipping(const Source& source);
  void addAnimation();
  void addGeneral(OdDbObjectId view, bool onLayout);
};

std::vector<OdString> viewCategories();  // starts with "<None>"
OdString ucsOfView(const OdDbViewTableRecord& view);
void setUcsOfView(OdDbViewTableRecord& view, const OdString& name);  // "Unnamed" is the current UCS
std::vector<OdString> newViewUcsChoices(OdString& current);          // saved ones and the current one
OdDb::OrthographicView sideNamed(const OdString& name);
