// Makes, copies, renames and removes the sheets of a drawing. A null drawing means the current one.
#pragma once
#include <functional>

#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;

class KvApLayoutManager {
 public:
  // Without the Model tab: the sheet that was current last.
  OdString activeLayoutName(bool allowModel, OdDbDatabase* drawing = nullptr) const;
  OdDbObjectId findLayout(const OdString& name, OdDbDatabase* drawing = nullptr) const;  // null when there is none
  OdString nextDefaultName(OdDbDatabase* drawing = nullptr) const;                       // "Layout3"

  OdResult setCurrentLayout(const OdString& name, OdDbDatabase* drawing = nullptr);
  OdResult setCurrentLayout(OdDbObjectId layout);
  // It does not become current. eDuplicateKey when the name is taken, eInvalidInput when it can't be one.
  OdResult createLayout(const OdString& name, OdDbObjectId& layout, OdDbObjectId& block,
                        OdDbDatabase* drawing = nullptr);
  OdResult copyLayout(const OdString& name, const OdString& newName, OdDbDatabase* drawing = nullptr);
  OdResult renameLayout(const OdString& name, const OdString& newName, OdDbDatabase* drawing = nullptr);
  // The Model tab becomes current when it was this one. A drawing keeps at least one sheet: the last one is replaced.
  OdResult deleteLayout(const OdString& name, OdDbDatabase* drawing = nullptr);

  // A sheet that is shown for the first time gets a viewport of its own accord, unless somebody makes his own.
  void setMakesViewports(bool on) { makesViewports_ = on; }

  void refreshTabs() const {
    if (tabsChanged) tabsChanged();
  }
  std::function<void()> tabsChanged;  // set by whoever shows tabs

 private:
  bool makesViewports_ = true;
};
KvApLayoutManager* layoutManager();
