// The dialog that lists named setups, whatever they are for: to make, rename, change and delete them.
#pragma once
#include <functional>
#include <vector>

#include "core/text.h"
#include "windows/controls.h"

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

// What users do with the setups of a list: by buttons, by a menu over it, and by F2 and Delete.
class SetupListBox : public CListBox {
 public:
  // `selected` hears of every choice that isn't the user's own click.
  void show(const SetupStore& store, const OdString& current, std::function<void()> selected);
  OdString current() const { return GetCurSel() < 0 ? OdString() : GetText(GetCurSel()); }
  void add();
  void rename();
  void modify();
  void remove();

 protected:
  BOOL PreTranslateMessage(MSG* message) override;

 private:
  void fill(const OdString& current) const;
  void openMenu(CPoint onScreen);

  const SetupStore* store_ = nullptr;
  std::function<void()> selected_;
};
void manageSetups(CWnd* parent, const SetupStore& store, OdString& current);  // the selected one
OdString userName();                                                          // of the system
