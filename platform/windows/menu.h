// Menus that open over a window.
//
//   CMenu menu;
//   menu.AppendMenu(32771, L"&Delete"), menu.AppendMenu(32772, L"&Rename");
//   menu.EnableMenuItem(32771, false);
//   menu.TrackPopupMenu(point, this);       // the choice arrives as a click: on(BN_CLICKED, 32771, …)
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

class CWnd;

class CMenu {
 public:
  void AppendMenu(int command, std::wstring_view text);
  void AppendSeparator();
  CMenu& AppendSubMenu(std::wstring_view text);
  // Names that users gave show as they are, in any language.
  void AppendName(int command, const OdString& name);
  CMenu& AppendNamedSubMenu(const OdString& name);
  // By command, also inside sub-menus.
  void EnableMenuItem(int command, bool on);
  void CheckMenuItem(int command, bool on);
  void DeleteMenu(int command);

  // Waits for the choice: the command, or 0 when the menu was left. The owner hears of it after this has returned.
  int TrackPopupMenu(CPoint onScreen, CWnd* owner) const;

 private:
  friend class MenuWindow;
  struct Entry {
    int command = 0;  // 0: a line
    OdString text{};
    bool enabled = true, checked = false;
    std::shared_ptr<CMenu> inside{};
  };
  Entry* find(int command);
  std::vector<Entry> entries_;
};
