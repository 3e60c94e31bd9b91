// SELECTSIMILAR: selects all objects similar to the selected ones.
#include <set>
#include <unordered_map>

#include "annotation/dimension.h"
#include "app/command.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "editor/document.h"
#include "editor/selection.h"
#include "entities/viewport.h"
#include "objects/property_line.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

namespace {

constexpr Text askObjects{48055, L"\nSelect objects or [SEttings]: "};
constexpr Keywords options{L"SEttings"};
constexpr wchar_t modeVariable[] = L"SELECTSIMILARMODE";

enum Alike {
  kColor = 0x1,
  kLayer = 0x2,
  kLinetype = 0x4,
  kLinetypeScale = 0x8,
  kLineweight = 0x10,
  kPlotStyle = 0x20,
  kStyle = 0x40,
  kName = 0x80
};
constexpr int firstCheckBox = 41387, checkBoxes = 8;

class CKvSimilarSetDlg final : public CKvUiDialog {
 public:
  CKvSimilarSetDlg() : CKvUiDialog(41383) {
    on(BN_CLICKED, 41385, &CKvSimilarSetDlg::OnOK);
    on(BN_CLICKED, 41386, &CKvSimilarSetDlg::OnCancel);
  }

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    for (int i = 0; i < checkBoxes; ++i) CheckDlgButton(firstCheckBox + i, (shortVariable(modeVariable) >> i) & 1);
    return TRUE;
  }
  void OnOK() override {
    int mode = shortVariable(modeVariable);
    for (int i = 0; i < checkBoxes; ++i) {
      mode = IsDlgButtonChecked(firstCheckBox + i) ? mode | 1 << i : mode & ~(1 << i);
    }
    lmutads::setVar(modeVariable, mode);
    CKvUiDialog::OnOK();
  }
};

// Combines all relevant properties into a string; objects with equal strings are similar.
class SimilarityKey {
 public:
  explicit SimilarityKey(int mode) : mode_(curDatabase()->plotStyleMode() ? mode & ~kPlotStyle : mode) {}
  OdString of(const OdDbEntity& entity);

 private:
  struct Naming {  // properties that contain the style and name of a class
    const ObjectProperty *style = nullptr, *textStyle = nullptr, *name = nullptr;
  };
  const Naming& namingOf(const OdRxClass* type);

  const int mode_;
  std::unordered_map<const OdRxClass*, Naming> namings_;
};

const SimilarityKey::Naming& SimilarityKey::namingOf(const OdRxClass* type) {
  const auto [at, isNew] = namings_.try_emplace(type);
  if (!isNew) return at->second;
  at->second.style = findProperty(type, L"StyleName");
  at->second.textStyle = findProperty(type, L"DIMTXSTY");
  for (const wchar_t* name : {L"EffectiveName", L"ImageName", L"ItemName"}) {
    if (!at->second.name) at->second.name = findProperty(type, name);
  }
  return at->second;
}

void addValue(OdString& key, const ObjectProperty* property, const OdDbEntity& entity) {
  PropertyValue value;
  if (property && property->getValue(&entity, value)) key += shownValue(*property, value);
  key += L'\n';
}

OdString SimilarityKey::of(const OdDbEntity& entity) {
  const ObjectKind kind = kindOf(entity);
  OdString key = kind.type->name();
  key += kind.isExternal ? L"External\n" : L"\n";
  if (mode_ & kColor) key += formatText(L"%d\n", entity.colorIndex());
  if (mode_ & kLayer) key += formatText(L"%llX\n", entity.layerId().asOldId());
  if (mode_ & kLinetype) key += formatText(L"%llX\n", entity.linetypeId().asOldId());
  if (mode_ & kLinetypeScale) key += formatText(L"%.17g\n", entity.linetypeScale());
  if (mode_ & kLineweight) key += formatText(L"%d\n", int(entity.lineWeight()));
  if (mode_ & kPlotStyle) key += entity.plotStyleName().lower() + L"\n";
  const Naming& naming = namingOf(kind.type);
  if (mode_ & kStyle) {
    addValue(key, naming.style, entity);
    addValue(key, naming.textStyle, entity);
    if (castTo<OdDbDimension>(&entity)) {
      for (const OdResBuf& item : entity.xData(L"ACAD")) {
        if (item.type == 1070) key += formatText(L",%d", int(item.integer()));
      }
    }
  }
  if (mode_ & kName) addValue(key, naming.name, entity);
  return key.makeLower();
}

class CKvSelectsimilarCmd final : public RxCommand {
  int execute() override;
  static HostStatus askSources(SelectionSet& sources);
};

HostStatus CKvSelectsimilarCmd::askSources(SelectionSet& sources) {
  SelectionPrompts prompts{askObjects, askObjects, options, {}, {}};
  prompts.keyword = [](const OdString&) {
    CKvSimilarSetDlg().DoModal();
    return SelectionReply{};
  };
  return kvedSSGet(L":$:K", prompts, sources);
}

// Whether the user can select the object.
bool isShown(const OdDbEntity& entity) {
  if (entity.visibility() == OdDb::kInvisible) return false;
  const auto* viewport = castTo<OdDbViewport>(&entity);
  return !viewport || !viewport->isPaperSpaceViewport();
}

int CKvSelectsimilarCmd::execute() {
  SelectionSet sources = kvedSSGetFirst();
  if (sources.isEmpty()) {
    if (const HostStatus status = askSources(sources); status != RTNORM) return status;
  }
  SimilarityKey likeness(shortVariable(modeVariable));
  std::set<OdString> wanted;
  for (OdDbObjectId id : sources.ids()) {
    if (const auto entity = open<OdDbEntity>(id)) wanted.insert(likeness.of(*entity));
  }
  SelectionSet candidates;
  if (wanted.empty() || kvedSSGet(L"A:C:P", candidates) != RTNORM) return RTERROR;
  std::unordered_map<OdDbObjectId, bool> hidden;  // by layer
  SelectionSet alike;
  for (const SelectedObject& object : candidates) {
    const auto entity = open<OdDbEntity>(object.id);
    if (!entity || !isShown(*entity)) continue;
    const auto [layer, isNew] = hidden.try_emplace(entity->layerId());
    if (isNew) {
      const auto record = open<OdDbLayerTableRecord>(entity->layerId());
      layer->second = !record || record->isOff() || record->isFrozen();
    }
    if (layer->second || !wanted.count(likeness.of(*entity))) continue;
    const auto* viewport = castTo<OdDbViewport>(entity.get());
    if (viewport && viewport->isNonRectClipOn()) alike.add(viewport->nonRectClipEntityId());
    alike.add(object.id);
  }
  kvedSSSetFirst(alike);
  return RTNORM;
}

REGISTER_COMMAND(CKvSelectsimilarCmd);

}  // namespace
