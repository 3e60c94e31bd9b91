// Context menus.
//
//   CMenu menu;
//   menu.AppendMenu(32771, L"&Delete"), menu.AppendMenu(32772, L"&Rename");
//   menu.EnableMenuItem(32771, false);
//   menu.TrackPopupMenu(point, this);       // the choice is sent as a click: on(BN_CLICKED, 32771, …)
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

class CWnd;

class CMenu {
 public:
  void AppendMenu(int command, std::wstring_view text);
  void AppendSeparator();
  CMenu& AppendSubMenu(std::wstring_view text);
  // For names given by the user: they aren't translated, and "&" doesn't mark a mnemonic.
  void AppendName(int command, const OdString& name);
  CMenu& AppendNamedSubMenu(const OdString& name);
  // Find items by command, also inside sub-menus.
  void EnableMenuItem(int command, bool on);
  void CheckMenuItem(int command, bool on);
  void DeleteMenu(int command);

  // Shows the menu modally. Returns the chosen command, or 0 if cancelled. The owner is notified after this has
  // returned.
  int TrackPopupMenu(CPoint onScreen, CWnd* owner) const;

 private:
  friend class MenuWindow;
  struct Entry {
    int command = 0;  // 0: a separator, or a heading if there are items inside
    OdString text{};
    bool enabled = true, checked = false;
    std::shared_ptr<CMenu> inside{};
  };
  Entry* find(int command);
  std::vector<Entry> entries_;
};
