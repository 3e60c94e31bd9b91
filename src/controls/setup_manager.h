// Dialog to manage named presets of any kind: create, rename, edit and delete them.
#pragma once
#include <functional>

#include "controls/preset_store.h"
#include "windows/controls.h"
#include "windows/label_edit.h"

struct PresetActions {
  struct Controls {
    int dialog, list, create, rename, modify, remove, description, user;
    int newDialog, newName, newBase;
    // Only for setups that also serve sheet sets: labels before the user and the sheet set, and the Import button.
    int userLabel = 0, sheetSet = 0, sheetSetLabel = 0, importButton = 0;
    int newUserLabel = 0, newSheetSetLabel = 0, newOwner = 0;
  } ids;
  std::function<std::vector<OdString>()> names;
  std::function<OdString(const OdString&name)> description, tip;
  std::function<void(const OdString& name, const OdString& newName)> rename;
  std::function<void(const OdString& name)> remove;
  std::function<bool(CWnd* parent, const OdString& name)> modify;  // false if cancelled
  std::function<bool(CWnd* parent, const OdString& name, const OdString& base)> create;
  OdString sheetSet{};  // name of the sheet set that the setups are for, instead of the user's drawings
  std::function<OdString(CWnd* parent)> importSetups{};  // returns the name of an imported setup, or an empty string
};
// Creates a PresetActions for presets kept in PresetStore. `edit` is the dialog that edits one; `tip` returns the
// tooltip of its list entry.
template <class Setup>
PresetActions presetActions(const PresetActions::Controls& ids, const PresetStore<Setup>& setups,
                            std::function<bool(CWnd* parent, Setup& setup)> edit, OdString (*tip)(const Setup& setup)) {
  const auto kept = [&setups](const OdString& name) {
    Setup setup;
    setups.read(name, setup);
    return setup;
  };
  const auto change = [&setups, edit](CWnd* parent, Setup setup) {
    if (!edit(parent, setup)) return false;
    setups.write(setup);
    return true;
  };
  return {.ids = ids,
          .names = [&setups] { return setups.names(); },
          .description = [=](const OdString& name) { return kept(name).description; },
          .tip = [=](const OdString& name) { return tip(kept(name)); },
          .rename =
              [=, &setups](const OdString& name, const OdString& newName) {
                Setup setup = kept(name);
                setup.name = newName;
                setups.remove(name);
                setups.write(setup);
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

// List of presets with its commands: called by buttons, by the context menu, and by F2 and Delete.
class SetupListBox : public CListBox {
 public:
  // `selected` is called when the selection changes other than by a click of the user.
  void show(const PresetActions& store, const OdString& current, std::function<void()> selected);
  OdString current() const { return GetCurSel() < 0 ? OdString() : GetText(GetCurSel()); }
  void add();
  void importSetups();
  void rename();  // edits the name in place
  void modify();
  void remove();

 protected:
  BOOL PreTranslateMessage(MSG* message) override;
  OdString GetToolTip(CPoint point) const override;

 private:
  void fill(const OdString& current) const;
  void openMenu(CPoint onScreen);

  const PresetActions* store_ = nullptr;
  std::function<void()> selected_;
  LabelEdit newName_;
};
// `current` is the selected preset, before and after.
void manageSetups(CWnd* parent, const PresetActions& store, OdString& current);
OdString userName();                                                             // login name
OdString nameForCopy(const std::vector<OdString>& names, const OdString& name);  // "Copy of plan", not in `names`
