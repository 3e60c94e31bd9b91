#include "link_menu.h"

#include "command_area.h"
#include "core/translation.h"
#include "editor/selection.h"
#include "editor/selection_preview.h"
#include "screen_tip.h"
#include "services/hyperlinks.h"
#include "shortcuts.h"
#include "windows/device_context.h"
#include "windows/menu.h"

static std::optional<HyperlinkData> linkAtMouse() {
  if (!areHyperlinksShown() || session().isBusy()) return {};
  return hyperlinkOf(HoveredObject::underCursor());
}

// Draws a chain symbol beside the crosshairs.
void drawLink(Pixels& screen, CPoint mouse) {
  const auto link = linkAtMouse();
  if (!link || mouse.x < 0) return;
  CDC dc(screen);
  dc.SelectObject(CPen{PS_SOLID, 2, RGB(0, 150, 255)});
  dc.SelectObject(CBrush{.hollow = true});
  const auto [x, y] = mouse;
  dc.Ellipse({x + 8, y + 8, x + 20, y + 16});
  dc.Ellipse({x + 16, y + 8, x + 28, y + 16});
  ScreenTip tip(screen, false);
  OdString target = link->address;
  if (!link->subLocation.empty()) target += (target.empty() ? L"" : L" - ") + link->subLocation;
  if (link->text != target) tip.add(link->text);
  tip.add(target);
  tip.showAt(mouse, true);
}

bool offerLink(CWnd& owner, CPoint onScreen) {
  const OdDbObjectId id = HoveredObject::underCursor();
  if (!linkAtMouse()) return false;
  enum { kOpen = 1, kEdit, kRepeat };
  CMenu menu;
  menu.AppendMenu(kOpen, L"&Open hyperlink");
  menu.AppendMenu(kEdit, L"&Edit hyperlink...");
  menu.AppendSeparator();
  menu.AppendMenu(kRepeat, L"&Repeat the last command");
  menu.EnableMenuItem(kRepeat, !session().lastCommand.empty());
  const int chosen = menu.TrackPopupMenu(onScreen, &owner);
  if (chosen == kRepeat) CommandArea::current()->repeatLast();
  if (chosen != kOpen && chosen != kEdit) return true;
  kvedSSSetFirst(SelectionSet(OdDbObjectIdArray{id}));
  startCommand(chosen == kOpen ? L"HYPERLINKOPEN\n" : L"HYPERLINK\n");
  return true;
}
