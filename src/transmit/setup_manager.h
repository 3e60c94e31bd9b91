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
// For setups of any type, from the functions that keep one by its name and the dialog that changes one.
template <class Setup>
SetupStore setupStore(const SetupStore::Controls& ids, std::vector<OdString> (*names)(),
                      bool (*read)(const OdString& name, Setup& setup), void (*write)(const Setup& setup),
                      void (*remove)(const OdString& name), bool (*edit)(CWnd* parent, Setup& setup)) {
  const auto kept = [read](const OdString& name) {
    Setup setup;
    read(name, setup);
    return setup;
  };
  const auto change = [=](CWnd* parent, Setup setup) { return edit(parent, setup) && (write(setup), true); };
  return {.ids = ids,
          .names = names,
          .description = [=](const OdString& name) { return kept(name).description; },
          .rename =
              [=](const OdString& name, const OdString& newName) {
                Setup setup = kept(name);
                setup.name = newName;
                remove(name), write(setup);
              },
          .remove = remove,
          .modify = [=](CWnd* parent, const OdString& name) { return change(parent, kept(name)); },
          .create =
              [=](CWnd* parent, const OdString& name, const OdString& base) {
                Setup setup = kept(base);
                setup.name = name;
                return change(parent, setup);
              }};
}
void manageSetups(CWnd* parent, const SetupStore& store, OdString& current);  // the selected one
OdString userName();                                                          // of the system
