// Whoever makes a layer the current one, a command, a restored state, or the file that was opened: it is said once, as
// long as that is so, that pages, or viewports made from now on, leave out what is drawn, or show it in the colour of
// the paper.
#include "app/module_part.h"
#include "app/variable_store.h"
#include "core/translation.h"
#include "database/database.h"
#include "database/id_set.h"
#include "database/reactors.h"
#include "database/styles/layer_record.h"
#include "editor/current_space.h"
#include "editor/document.h"

namespace {
struct LeftOut {
  IdSet byPages, byPaper, byNewViewports;
};

class LeftOutLayer final : public ModulePart, public OdEditorReactor {
 public:
  LeftOutLayer() { odedEditor()->addReactor(this); }
  ~LeftOutLayer() override { odedEditor()->removeReactor(this); }

 private:
  void commandEnded(const OdString&) override {
    const auto layer = open<OdDbLayerTableRecord>(curDatabase() ? curDatabase()->clayer() : OdDbObjectId());
    if (!layer) return;
    auto& told =
        KvGlobalVarManager::instance().getOrCreateObject<LeftOut>(KvGlobalVarManager::kPerDocument, L"LeftOutLayer");
    const auto tell = [&](IdSet& known, bool isLeftOut, const Text& text) {
      if (!isLeftOut)
        known.remove(layer->objectId());
      else if (known.add(layer->objectId()))
        kvutPrintf(text, layer->getName());
    };
    tell(told.byPages, !layer->isOnPages(),
         {0, L"\nPages leave out what is drawn now: the layer \"%s\" doesn't plot."});
    const OdCmEntityColor own = curDatabase()->cecolor().entityColor(), turns = OdCmEntityColor::fromIndex(7);
    const OdCmEntityColor color = own.isByLayer() ? layer->color().entityColor() : own;
    tell(told.byPaper, color != turns && color.rgb() == turns.rgb(),
         {0,
          L"\nWhat is drawn now on the layer \"%s\" is as white as paper: pages show it only where a plot style gives "
          L"it another color."});
    if (!lmutads::isModelSpace()) return;
    tell(told.byNewViewports, layer->VPDFLT(),
         {0, L"\nNew viewports leave out what is drawn now: the layer \"%s\" is frozen in them."});
  }
};
ANNOUNCE_PART(LeftOutLayer);
}  // namespace
