// Whatever makes a layer the current one, draws on it or brings something onto it, a command, a restored state, or the
// file that was opened: it is said once, as long as that is so, that pages, or viewports made from now on, leave out
// what lies there, or show it in the colour of the paper. So it is when a layer, or what lies on it, turns white. What
// was hidden elsewhere and shows now is told each time.
#include "annotation/hatch.h"
#include "app/module_part.h"
#include "app/variable_store.h"
#include "blocks/seen_layers.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/follow_up.h"
#include "database/id_set.h"
#include "database/reactors.h"
#include "database/styles/layer_record.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "entities/entity.h"
#include "entities/mtext.h"
#include "entities/viewport.h"
#include "graphics/text_layout.h"
#include "graphics/text_style.h"
#include "layer/layers.h"

namespace {
struct LeftOut {
  IdSet byPages, byPaper, byNewViewports;
};

LeftOut& told() {
  return KvGlobalVarManager::instance().getOrCreateObject<LeftOut>(KvGlobalVarManager::kPerDocument, L"LeftOutLayer");
}

std::set<OdString, SortsBefore> shownNow;  // the layers where it was hidden, or didn't plot
struct Move {
  OdDbObjectId before, now;
  bool isOnSheet;  // no viewport shows it
  bool wasPart;    // of an insertion there, with a layer of its own: only where that was frozen nothing showed
  auto operator<=>(const Move&) const = default;
};
std::set<Move> moved;

bool showsMore(const Move& move) {
  const auto from = open<OdDbLayerTableRecord>(move.before, OdDb::kForRead, kOpenErased);
  const auto to = open<OdDbLayerTableRecord>(move.now);
  if (!from || !to) return false;
  return (!move.wasPart && howItShows(*to) > howItShows(*from)) ||
         (!move.isOnSheet && std::ranges::any_of(viewportsOfSheets(), [&](auto id) {
           const auto viewport = open<OdDbViewport>(id);
           return viewport->isLayerFrozenInViewport(move.before) && !viewport->isLayerFrozenInViewport(move.now);
         }));
}

bool isOnSheet(const OdDbEntity& entity) {
  const auto insertion = open<OdDbEntity>(entity.ownerId());  // of an attribute
  const OdDbObjectId owner = insertion ? insertion->ownerId() : entity.ownerId();
  const auto block = open<OdDbBlockTableRecord>(owner);
  return block && block->isLayout() && owner != owner.database()->getModelSpaceId();
}

// What is typed goes on in the color of the blank before it.
bool hasWhiteLetters(const OdDbMText& text) {
  if (text.contents().lower().find(L"\\c") == OdString::npos) return false;
  return std::ranges::any_of(layOutText({textStyleOf(text.textStyle())}, text.contents()).runs, [](const auto& run) {
    return run.color && isAsPaper(*run.color) && !OdString(run.text).trim().empty();
  });
}

struct ChangedLayers {
  IdSet filled;    // objects of the model and the sheets have come to lie there
  IdSet whitened;  // these, or lines and texts on them, are as white as paper now: white areas are there to cover
};

ChangedLayers changedLayers(const OdDbDatabase& drawing) {
  ChangedLayers changed;
  OdDbObjectId owner;
  bool isShown = false;
  const auto isWhitened = [](const auto* before, const auto& now) {
    return before && isAsPaper(now.color()) && !isAsPaper(before->color());
  };
  for (OdDbObjectId id : changedInCommand(drawing)) {
    const OdDbObject* was = objectBeforeCommand(id);
    if (const auto layer = open<OdDbLayerTableRecord>(id);
        layer && isWhitened(castTo<OdDbLayerTableRecord>(was), *layer)) {
      told().byPaper.remove(id);  // it had another color again
      changed.whitened.add(id);
    }
    const auto entity = open<OdDbEntity>(id);
    if (!entity) continue;
    const auto* before = castTo<OdDbEntity>(was);
    if (!entity->isKindOf(OdDbHatch::desc()) && isWhitened(before, *entity)) changed.whitened.add(entity->layerId());
    const auto *text = castTo<OdDbMText>(entity.get()), *former = castTo<OdDbMText>(was);
    if (text && former && text->contents() != former->contents() && hasWhiteLetters(*text) && !hasWhiteLetters(*former))
      changed.whitened.add(entity->layerId());
    if (before && before->layerId() == entity->layerId()) continue;
    if (before) noteMoved(before->layerId(), *entity);
    if (std::exchange(owner, entity->ownerId()) != entity->ownerId()) {  // attributes belong to their insertion
      const auto block = open<OdDbBlockTableRecord>(owner);
      isShown = block && block->isLayout();
    }
    if (isShown) changed.filled.add(entity->layerId());
  }
  return changed;
}

class LeftOutLayer final : public ModulePart, public OdEditorReactor {
 public:
  LeftOutLayer() { odedEditor()->addReactor(this); }
  ~LeftOutLayer() override { odedEditor()->removeReactor(this); }

 private:
  void commandEnded(const OdString&) override { tell(); }
  void modelessOperationEnded(const OdString&) override { tell(); }

  static void tell() {
    OdDbDatabase* drawing = curDatabase();
    if (!drawing) return;
    const OdCmEntityColor own = drawing->cecolor().entityColor();
    auto [layers, whitened] = changedLayers(*drawing);
    for (const Move& move : std::exchange(moved, {}))
      if (showsMore(move)) noteShownNow(nameOfObject(move.before));
    tellNames(Text{0, L"\nObjects that were off, frozen or not plotted show or plot now. Their layers were: %s"},
              std::exchange(shownNow, {}));
    layers.add(drawing->clayer());
    std::vector<OdString> notPlotted, white, frozen;
    const auto noteOnce = [](IdSet& known, OdDbObjectId layer, bool isLeftOut, std::vector<OdString>& names) {
      if (!isLeftOut)
        known.remove(layer);
      else if (known.add(layer))
        names.push_back(nameOfObject(layer));
    };
    for (OdDbObjectId id : layers.all()) {
      const auto layer = open<OdDbLayerTableRecord>(id);
      if (!layer) continue;
      const bool hasOwnColor = id == drawing->clayer() && !own.isByLayer();
      const OdCmEntityColor color = hasOwnColor ? own : layer->color().entityColor();
      noteOnce(told().byPages, id, !layer->isOnPages(), notPlotted);
      noteOnce(told().byPaper, id, whitened.remove(id) || isAsPaper(color), white);
      if (lmutads::isModelSpace()) noteOnce(told().byNewViewports, id, layer->VPDFLT(), frozen);
    }
    for (OdDbObjectId id : whitened.all()) noteOnce(told().byPaper, id, true, white);
    tellNames(Text{0, L"\nPages leave out what lies on layers that don't plot: %s"}, notPlotted);
    tellNames(Text{0,
                   L"\nWhat is drawn now on these layers is as white as paper, and pages show it only where a plot "
                   L"style gives it another color: %s"},
              white);
    tellNames(Text{0, L"\nNew viewports leave out what lies on layers that are frozen in them: %s"}, frozen);
  }
};
ANNOUNCE_PART(LeftOutLayer);
}  // namespace

void noteShownNow(const OdString& layer) { shownNow.insert(layer); }
void noteMoved(OdDbObjectId layer, const OdDbEntity& now, bool wasPart) {
  moved.insert({layer, now.layerId(), isOnSheet(now), wasPart});
}
