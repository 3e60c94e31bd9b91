// The dialog that lists named setups, whatever they are for: to make, rename, change and delete them.
#pragma once
#include <functional>
#include <vector>

#include "core/text.h"

class CWnd;

struct SetupStore {
  struct Controls {
    int dialog, list, create, rename, modify, remove, description, user;
    int newDialog, newName, newBase;
  } ids;
  std::function<std::vector<OdString>()> names;
  std::function<OdString(const OdString& name)> description;
  std::function<void(const OdString& name, const OdString& newName)> rename;
  std::function<void(const OdString& name)> remove;
  std::function<bool(CWnd* parent, const OdString& name)> modify;  // false: the user gave up
  std::function<bool(CWnd* parent, const OdString& name, const OdString& base)> create;
};
void manageSetups(CWnd* parent, const SetupStore& store, OdString& current);  // the selected one
OdString userName();                                                          // of the system
