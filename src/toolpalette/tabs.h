// Vertical tabs of the palettes at the left edge of their window.
#pragma once
#include "windows/window.h"

class CXToolTabCtrl final : public Window {
 public:
  std::function<void(int tab)> chosen;
  std::function<void()> reached;  // the cursor entered the tabs
  enum MenuKind { kTabMenu, kListMenu, kStripMenu };
  std::function<void(MenuKind kind, int tab, CPoint onScreen)> openMenu;

  void show(const std::vector<OdString>& names, int current);  // current: -1 if none
  int current() const { return current_; }
  int hit(CPoint p) const;  // -1 if there is no tab
  int thickness() const;
  CRect placeOf(int tab) const;  // empty if scrolled out of view
  int firstShown() const { return first_; }
  int countShown() const;

  LRESULT respond(UINT message, WPARAM w, LPARAM l) override;
  void paint(CDC& dc) override;
  int itemCount() const override { return int(names_.size()); }
  OdString itemText(int item, int = 0) const override {
    return item >= 0 && item < itemCount() ? names_[size_t(item)] : OdString();
  }
  CRect revealItem(int item, int = 0) override;
  OdString tipAt(CPoint point) const override;
  OdString state() const override { return itemText(current_); }

 private:
  void reveal(int tab);
  int length() const;  // length of one tab
  CRect moreButton() const;
  CRect menuButton() const;
  void press(CPoint p, bool isRight);

  std::vector<OdString> names_;
  int current_ = -1, first_ = 0;
};
