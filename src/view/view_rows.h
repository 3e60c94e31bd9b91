// What the View Manager shows of a view: rows that take new values at once.
#pragma once
#include "database/styles/view_records.h"
#include "windows/property_tree.h"

class ViewRows {
 public:
  std::function<void()> changed;  // the user gave a new value

  explicit ViewRows(CPropTree& list) : list_(list) {}
  void clear();
  void showCurrent();
  void showPreset();  // what all presets follow
  void showNamed(OdDbObjectId view);

 private:
  using Value = std::function<OdString()>;
  using Put = std::function<void(const OdString& typed)>;
  struct Source {  // of the values that saved views and viewports have in common
    std::function<ViewValues()> read;
    std::function<void(const std::function<void(ViewValues&)>&)> change;
  };
  void add(const OdString& name, const Value& value, const Put& put = {}, const std::vector<OdString>& choices = {});
  void addView(const Source& source);
  void addClipping(const Source& source);
  void addAnimation();
  void addGeneral(OdDbObjectId view, bool onSheet);
  void refresh() const;

  CPropTree& list_;
  std::vector<std::pair<int, Value>> rows_;
};

std::vector<OdString> viewCategories();  // "<None>" first
OdString ucsOfView(const OdDbViewTableRecord& view);
void setUcsOfView(OdDbViewTableRecord& view, const OdString& name);  // "Unnamed": the one in use
std::vector<OdString> newViewUcsChoices(OdString& current);          // the saved ones and that in use
