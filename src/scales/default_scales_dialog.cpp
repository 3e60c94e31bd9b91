// Dialog for the user's default scale lists, one for metric and one for imperial drawings. Also fills the scale list of
// new drawings.
#include "app/module_part.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/styles/annotation_scale.h"
#include "scales/scale_list_dialog.h"
#include "services/default_scales.h"

namespace {

class CKvDefScaleDlg final : public ScaleListDialog {
 public:
  CKvDefScaleDlg()
      : ScaleListDialog(55501, {55502, 55510, 55503, 55504, 55505, 55506, 55507, 55508}),
        isMetric_(shortVariable(L"MEASUREMENT") != 0) {
    on(BN_CLICKED, {kMetric, kImperial}, [this](int id) {
      isMetric_ = id == kMetric;
      fill(0);
    });
  }

 private:
  enum { kMetric = 55511, kImperial = 55512 };
  ScaleList& scales() override { return isMetric_ ? lists_.metric : lists_.imperial; }
  bool isProtected(const ScaleListEntry& scale) const override { return scale.inUse; }
  bool isReferenced(const OdString& name) const override {
    const ScaleList& list = isMetric_ ? lists_.metric : lists_.imperial;
    const int at = findScale(list, name);
    return at >= 0 && isProtected(list[size_t(at)]);
  }
  bool isMetric() const override { return isMetric_; }
  void reset() override {
    scales() = isMetric_ ? builtInMetricScales() : builtInImperialScales();
    fill(0);
  }
  BOOL OnInitDialog() override {
    const BOOL result = ScaleListDialog::OnInitDialog();
    CheckRadioButton(kMetric, kImperial, isMetric_ ? kMetric : kImperial);
    return result;
  }
  void OnOK() override {
    saveDefaultScaleList(lists_);
    EndDialog(IDOK);
  }

  DefaultScales lists_ = loadDefaultScaleList();
  bool isMetric_;
};

class DefaultScaleLists final : public ModulePart {
 public:
  DefaultScaleLists() {
    setScaleListEditDialogFun([] { CKvDefScaleDlg().DoModal(); });
    setScalesOfNewDrawings(addDefaultScales);
  }
  ~DefaultScaleLists() override {
    setScaleListEditDialogFun(nullptr);
    setScalesOfNewDrawings(nullptr);
  }

 private:
  static void addDefaultScales(OdDbDatabase& drawing) {
    ScaleList list = buildDefaultScales(drawing.measurement() ? DefaultUnits::kMetric : DefaultUnits::kImperial);
    // The built-in list ends at 1:100, which is too large for site plans.
    const auto smallest = std::ranges::max_element(
        list, {}, [](const ScaleListEntry& scale) { return scale.drawingUnits / scale.paperUnits; });
    if (smallest->name == L"1:100") list.insert(smallest + 1, {{L"1:200", {}, 1, 200}, {L"1:500", {}, 1, 500}});
    OdDbObjectContextCollection scales(&drawing);
    for (const ScaleListEntry& scale : list)
      scales.addContext({scale.name, scale.paperUnits, scale.drawingUnits});  // fails for 1:1, which exists already
  }
};

}  // namespace
REGISTER_PART(DefaultScaleLists);
