#include "view/view_history.h"

#include <deque>
#include <map>

#include "app/variable_store.h"
#include "database/database.h"

static constexpr size_t mostViews = 20;

static std::deque<ViewState>& viewsOfViewport() {
  auto& all = KvGlobalVarManager::instance().getOrCreateObject<std::map<OdDbObjectId, std::deque<ViewState>>>(
      KvGlobalVarManager::kPerDocument, L"keyViewQueueManager");
  const OdDbDatabase* database = curDatabase();
  return all[database ? database->activeViewportId() : OdDbObjectId()];
}

void keepView(const ViewState& view) {
  auto& views = viewsOfViewport();
  if (views.size() >= mostViews) views.pop_front();
  views.push_back(view);
}

std::optional<ViewState> takePreviousView() {
  auto& views = viewsOfViewport();
  if (views.empty()) return {};
  const ViewState view = views.back();
  views.pop_back();
  return view;
}
