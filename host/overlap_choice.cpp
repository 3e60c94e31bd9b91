#include "overlap_choice.h"

#include "blocks/block_reference.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/styles/layer_record.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "editor/picking.h"
#include "entities/display.h"
#include "popup_list.h"
#include "windows/dialog.h"
#include "windows/main_window.h"
#include "windows/message_loop.h"

static PopupList::Row rowOf(OdDbObjectId id) {
  const auto entity = open<OdDbEntity>(id);
  if (!entity) return {};
  OdString name = lmutads::getAcdbCurveName(entity.get());
  if (name == name.upper()) name = name.left(1) + name.mid(1).lower();  // for example "HATCH"
  if (const auto* block = castTo<OdDbBlockReference>(entity.get()))
    if (const auto definition = open<OdDbBlockTableRecord>(block->blockTableRecord())) name = definition->getName();
  const auto layer = open<OdDbLayerTableRecord>(entity->layerId());
  return {name, layer ? layer->getName() : OdString()};
}

// Position of the list: beside the mouse, or always in the same corner of the drawing.
static CPoint placeFor(CSize list) {
  const CRect drawing = drawingView()->GetWindowRect();
  if (shortVariable(L"SELCYCDOCKFIXED")) return {drawing.left + 8, drawing.top + 8};
  const int away = shortVariable(L"SELCYCDOCKOFFSET"), quadrant = shortVariable(L"SELCYCDOCKQUAD");
  enum { kLeft = 1, kBelow = 2 };  // bits of the quadrant
  const CPoint mouse = GetCursorPos();
  const CPoint place{quadrant & kLeft ? mouse.x - away - list.cx : mouse.x + away,
                     quadrant & kBelow ? mouse.y + away : mouse.y - away - list.cy};
  return {std::clamp(place.x, drawing.left, std::max(drawing.right - list.cx, drawing.left)),
          std::clamp(place.y, drawing.top, std::max(drawing.bottom - list.cy, drawing.top))};
}

static int chooseOverlapping(const OdArray<SelectedObject>& objects) {
  static constexpr Text title{0, L"Selection"};
  PopupList list;
  std::vector<PopupList::Row> rows;
  for (const SelectedObject& object : objects) rows.push_back(rowOf(object.id));
  int chosen = -1;
  OdDbObjectId shown;
  const OdDbObjectIdArray selected = highlightedEntities();
  const auto highlight = [&](OdDbObjectId id) {
    if (shown && !selected.contains(shown)) kvedRedraw(shown, kUnhighlightEntity);
    shown = id;
    if (shown) kvedRedraw(shown, kHighlightEntity);
  };
  list.pointed = [&](int row) { highlight(row < 0 ? OdDbObjectId() : objects[row].id); };
  list.chosen = [&](int row) {
    chosen = row;
    list.close();
  };
  const OdString heading = shortVariable(L"SELCYCSHOWTITLE") ? OdString(title) : OdString();
  const CPoint corner = placeFor(list.sizeFor(rows, heading));
  list.open(std::move(rows), corner, false, heading);
  runModal(list.m_hWnd, [&] { return !list.isOpen(); });
  highlight({});
  list.DestroyWindow();
  return chosen;
}

void offerOverlappingObjects(bool on) { chooseObject = on ? chooseOverlapping : nullptr; }
