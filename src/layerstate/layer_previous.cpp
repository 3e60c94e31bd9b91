#include "layerstate/layer_previous.h"

#include "app/module_part.h"
#include "core/profile.h"
#include "core/scoped_value.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/reactors.h"
#include "database/styles/layer_record.h"
#include "editor/document.h"
#include "entities/viewport.h"

void layerpGroup() {}

static ProfileKey settings() { return dialogSettings() / L"LayerTools"; }
bool isLayerPreviousWanted() {
  return settings().integer(L"LayerPMode", settings().hasValue(L"LayerPMode") ? 0 : 1) > 0;
}
void setLayerPreviousWanted(bool on) { settings().setText(L"LayerPMode", on ? L"1" : L"0"); }

namespace {

// The properties of a layer that LAYERP restores. Renaming isn't undone.
struct LayerValues {
  OdCmColor color;
  OdDbObjectId linetype, plotStyle, material;
  OdDb::LineWeight lineWeight;
  OdCmTransparency transparency;
  bool off, frozen, locked, plottable, frozenInNewViewports;
  std::map<OdString, OdResBufList> overrides;  // per-viewport overrides, in their stored form
  bool operator==(const LayerValues&) const = default;

  explicit LayerValues(const OdDbLayerTableRecord& layer)
      : color(layer.color()),
        linetype(layer.linetypeObjectId()),
        plotStyle(layer.plotStyleNameId()),
        material(layer.materialId()),
        lineWeight(layer.lineWeight()),
        transparency(layer.transparency()),
        off(layer.isOff()),
        frozen(layer.isFrozen()),
        locked(layer.isLocked()),
        plottable(layer.isPlottable()),
        frozenInNewViewports(layer.VPDFLT()) {
    const auto dictionary = open<OdDbDictionary>(layer.extensionDictionary());
    if (!dictionary) return;
    for (const auto& [name, id] : dictionary->entries()) {
      const auto record = open<OdDbXrecord>(id);
      if (record && isLayerOverride(name)) overrides[name] = record->rbChain();
    }
  }

  void putInto(OdDbLayerTableRecord& layer) const {
    layer.setColor(color);
    layer.setLinetypeObjectId(linetype);
    layer.setPlotStyleName(plotStyle);
    layer.setMaterialId(material);
    layer.setLineWeight(lineWeight);
    layer.setTransparency(transparency);
    layer.setIsOff(off);
    layer.setIsFrozen(frozen);
    layer.setIsLocked(locked);
    layer.setIsPlottable(plottable);
    layer.setVPDFLT(frozenInNewViewports);
    if (!overrides.empty()) layer.createExtensionDictionary();
    const auto dictionary = open<OdDbDictionary>(layer.extensionDictionary(), OdDb::kForWrite);
    if (!dictionary) return;
    for (const auto& [name, id] : dictionary->entries()) {
      if (isLayerOverride(name) && !overrides.count(name)) open<OdDbXrecord>(id, OdDb::kForWrite)->erase();
    }
    for (const auto& [name, data] : overrides) {
      auto record = dictionary->getAt<OdDbXrecord>(name, OdDb::kForWrite);
      if (!record) record = dictionary->setAt(name, std::make_unique<OdDbXrecord>());
      record->setFromRbChain(data);
    }
  }
};

// State of layers and viewports before a step. settle() removes those that haven't changed since.
struct Step {
  struct Frozen {
    OdDbObjectIdArray before, frozen, thawed;
  };
  std::unordered_map<OdDbObjectId, LayerValues> layers;
  std::unordered_map<OdDbObjectId, Frozen> viewports;
  OdDbObjectId current;

  bool isEmpty() const { return layers.empty() && viewports.empty() && current.isNull(); }
};

void settle(Step& step, const OdDbDatabase& database) {
  std::erase_if(step.layers, [](const auto& entry) {
    const auto layer = open<OdDbLayerTableRecord>(entry.first);
    return !layer || LayerValues(*layer) == entry.second;
  });
  for (auto at = step.viewports.begin(); at != step.viewports.end();) {
    const auto viewport = open<OdDbViewport>(at->first);
    Step::Frozen& change = at->second;
    const OdDbObjectIdArray now = viewport ? viewport->getFrozenLayerList() : change.before;
    change.frozen.clear();
    change.thawed.clear();
    for (OdDbObjectId id : now) {
      if (!change.before.contains(id)) change.frozen.append(id);
    }
    for (OdDbObjectId id : change.before) {
      if (!now.contains(id) && id.isResident()) change.thawed.append(id);
    }
    at = change.frozen.isEmpty() && change.thawed.isEmpty() ? step.viewports.erase(at) : std::next(at);
  }
  if (step.current == database.clayer() || !step.current.isResident()) step.current = {};
}

class History final : public LayerHistory, OdDbDatabaseReactor {
 public:
  explicit History(OdDbDatabase* database) : database_(database) { setOn(isLayerPreviousWanted()); }
  ~History() override { setOn(false); }

  bool isOn() const override { return on_; }
  void setOn(bool on) override {
    if (on == on_) return;
    on_ = on;
    if (on) {
      database_->addReactor(this);
    } else {
      database_->removeReactor(this);
    }
  }

  bool isMarked() const override { return marked_; }
  void setMarked(bool on) override {
    closeStep();
    marked_ = on;
  }

  void beginStep() {
    if (!marked_) closeStep();
  }
  void setPaused(bool paused) { paused_ = paused; }

  bool undoLastStep() override {
    closeStep();
    while (!steps_.empty()) {
      Step step = std::move(steps_.back());
      steps_.pop_back();
      settle(step, *database_);  // the user may have undone it with U already
      if (step.isEmpty()) continue;
      const ScopedValue pause(paused_, true);
      restore(step);
      return true;
    }
    return false;
  }

 private:
  void closeStep() {
    settle(open_, *database_);
    if (!open_.isEmpty()) steps_.push_back(std::move(open_));
    open_ = {};
  }

  void restore(const Step& step) {
    // Restore the old current layer first: other layers may have to be frozen, which is impossible for the current one.
    if (step.current) {
      const auto values = step.layers.find(step.current);
      if (values != step.layers.end())
        values->second.putInto(*open<OdDbLayerTableRecord>(step.current, OdDb::kForWrite));
      database_->setClayer(step.current);
    }
    for (const auto& [id, values] : step.layers) {
      if (auto layer = open<OdDbLayerTableRecord>(id, OdDb::kForWrite)) values.putInto(*layer);
    }
    for (const auto& [id, change] : step.viewports) {
      auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer);
      if (!viewport) continue;
      if (!change.frozen.isEmpty()) viewport->thawLayersInViewport(change.frozen);
      if (!change.thawed.isEmpty()) viewport->freezeLayersInViewport(change.thawed);
    }
  }

  void objectWillChange(const OdDbDatabase*, const OdDbObject* object) override {
    if (paused_) return;
    if (const auto* layer = castTo<const OdDbLayerTableRecord>(object)) {
      if (!open_.layers.count(layer->objectId())) open_.layers.emplace(layer->objectId(), LayerValues(*layer));
    } else if (const auto* viewport = castTo<const OdDbViewport>(object)) {
      open_.viewports.try_emplace(viewport->objectId(), Step::Frozen{viewport->getFrozenLayerList(), {}, {}});
    }
  }
  void headerSysVarWillChange(const OdDbDatabase*, const OdString& name) override {
    if (!paused_ && equalNoCase(name, L"CLAYER") && open_.current.isNull()) open_.current = database_->clayer();
  }

  OdDbDatabase* const database_;
  std::vector<Step> steps_;
  Step open_;
  bool on_ = false, marked_ = false, paused_ = false;
};

// Keeps one history per drawing and starts a new step with each command.
class LayerPrevious final : public ModulePart, KvApDocManagerReactor, OdEditorReactor {
 public:
  LayerPrevious() {
    instance = this;
    for (const auto& document : kvDocManagerPtr()->documents()) documentCreated(document.get());
    kvDocManagerPtr()->addReactor(this);
    odedEditor()->addReactor(this);
  }
  ~LayerPrevious() override {
    odedEditor()->removeReactor(this);
    kvDocManagerPtr()->removeReactor(this);
    histories_.clear();
    instance = nullptr;
  }
  History* current() const {
    const auto found = histories_.find(curDatabase());
    return found == histories_.end() ? nullptr : found->second.get();
  }
  static inline LayerPrevious* instance = nullptr;

 private:
  void documentCreated(KvApDocument* document) override {
    histories_[document->database()] = std::make_unique<History>(document->database());
  }
  void documentToBeDestroyed(KvApDocument* document) override { histories_.erase(document->database()); }

  // Nested commands belong to the step of the outer command. U and REDO aren't recorded.
  void commandWillStart(const OdString& name) override {
    if (depth_++ > 0 || !current()) return;
    current()->beginStep();
    current()->setPaused(isStepCommand(name));
  }
  void commandOver() {
    if (depth_ > 0 && --depth_ == 0 && current()) current()->setPaused(false);
  }
  void commandEnded(const OdString&) override { commandOver(); }
  void commandCancelled(const OdString&) override { commandOver(); }
  void commandFailed(const OdString&) override { commandOver(); }
  static bool isStepCommand(const OdString& name) {
    return name == L"U" || name == L"UNDO" || name == L"REDO" || name == L"MREDO";
  }
  void modelessOperationWillStart(const OdString&) override {
    if (depth_ == 0 && current()) current()->beginStep();
  }

  std::unordered_map<const OdDbDatabase*, std::unique_ptr<History>> histories_;
  int depth_ = 0;
};

REGISTER_PART(LayerPrevious);

}  // namespace

LayerHistory* layerHistory() { return LayerPrevious::instance ? LayerPrevious::instance->current() : nullptr; }
