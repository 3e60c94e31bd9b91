// Creates, copies, renames and deletes the layouts of a drawing. A null drawing means the current one.
#pragma once
#include <functional>

#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;

class KvApLayoutManager {
 public:
  // Name of the current layout. Without `allowModel`, while the Model tab is current, that of the last current layout.
  OdString activeLayoutName(bool allowModel, OdDbDatabase* drawing = nullptr) const;
  OdDbObjectId findLayout(const OdString& name, OdDbDatabase* drawing = nullptr) const;  // null if there is none
  OdString nextDefaultName(OdDbDatabase* drawing = nullptr) const;                       // "Layout3"

  OdResult setCurrentLayout(const OdString& name, OdDbDatabase* drawing = nullptr);
  OdResult setCurrentLayout(OdDbObjectId layout);
  // The new layout doesn't become current. eDuplicateKey if the name is taken, eInvalidInput if it is invalid.
  OdResult createLayout(const OdString& name, OdDbObjectId& layout, OdDbObjectId& block,
                        OdDbDatabase* drawing = nullptr);
  OdResult copyLayout(const OdString& name, const OdString& newName, OdDbDatabase* drawing = nullptr);
  OdResult renameLayout(const OdString& name, const OdString& newName, OdDbDatabase* drawing = nullptr);
  // Deleting the current layout makes the Model tab current. A drawing has at least one layout: the last one is
  // replaced with an empty one.
  OdResult deleteLayout(const OdString& name, OdDbDatabase* drawing = nullptr);

  // Whether a layout gets a viewport automatically when it is first shown. Switched off by callers that create their
  // own.
  void setMakesViewports(bool on) { makesViewports_ = on; }

  void refreshTabs() const {
    if (tabsChanged) tabsChanged();
  }
  std::function<void()> tabsChanged;  // set by the user interface that shows the layout tabs

 private:
  bool makesViewports_ = true;
};
KvApLayoutManager* layoutManager();
