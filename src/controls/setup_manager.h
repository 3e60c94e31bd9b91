// The dialog that lists named setups, whatever they are for: to make, rename, change and delete them.
#pragma once
#include <functional>

#include "controls/kept_setups.h"
#include "windows/controls.h"
#include "windows/label_edit.h"

struct SetupStore {
  struct Controls {
    int dialog, list, create, rename, modify, remove, description, user;
    int newDialog, newName, newBase;
  } ids;
  std::function<std::vector<OdString>()> names;
  std::function<OdString(const OdString&name)> description, tip;
  std::function<void(const OdString& name, const OdString& newName)> rename;
  std::function<void(const OdString& name)> remove;
  std::function<bool(CWnd* parent, const OdString& name)> modify;  // false: the user gave up
  std::function<bool(CWnd* parent, const OdString& name, const OdString& base)> create;
};
// For setups of any type, from where they are kept and the dialog that changes one. The tip of a list's entry tells
// what the setup does.
template <class Setup>
SetupStore setupStore(const SetupStore::Controls& ids, const KeptSetups<Setup>& setups,
                      bool (*edit)(CWnd* parent, Setup& setup), OdString (*tip)(const Setup& setup)) {
  const auto kept = [&setups](const OdString& name) {
    Setup setup;
    setups.read(name, setup);
    return setup;
  };
  const auto change = [&setups, edit](CWnd* parent, Setup setup) {
    return edit(parent, setup) && (setups.write(setup), true);
  };
  return {.ids = ids,
          .names = [&setups] { return setups.names(); },
          .description = [=](const OdString& name) { return kept(name).description; },
          .tip = [=](const OdString& name) { return tip(kept(name)); },
          .rename =
              [=, &setups](const OdString& name, const OdString& newName) {
                Setup setup = kept(name);
                setup.name = newName;
                setups.remove(name), setups.write(setup);
              },
          .remove = [&setups](const OdString& name) { setups.remove(name); },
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
  void rename();  // in its place
  void modify();
  void remove();

 protected:
  BOOL PreTranslateMessage(MSG* message) override;
  OdString GetToolTip(CPoint point) const override;

 private:
  void fill(const OdString& current) const;
  void openMenu(CPoint onScreen);

  const SetupStore* store_ = nullptr;
  std::function<void()> selected_;
  LabelEdit newName_;
};
void manageSetups(CWnd* parent, const SetupStore& store, OdString& current);  // the selected one
OdString userName();                                                          // of the system
