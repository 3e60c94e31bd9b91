// AIOBJECTSCALEADD and AIOBJECTSCALEREMOVE: add the current annotation scale to selected objects, or remove it.
#include "core/translation.h"
#include "editor/selection.h"
#include "scales/drawing_scales.h"
#include "scales/object_scales.h"

namespace {

class CurrentScaleCommand : public ObjectScaleCommand {
 public:
  int execute() override {
    const OdString name = currentScaleName();
    beginUndoGroup();
    SelectionSet selection;
    const HostStatus status = selectObjects(selection);
    if (status == RTNORM) {
      const Highlighted highlighted(selection);
      change(selection, name);
    }
    return status;
  }

 private:
  virtual void change(const SelectionSet& selection, const OdString& name) = 0;
};

class CKvAiObjectScaleAddCmd final : public CurrentScaleCommand {
  void change(const SelectionSet& selection, const OdString& name) override {
    ObjectScales scales;
    scales.addNames = {name};
    scales.applyToSelection(selection);
    kvutPrintf(L"%s\n", formatText(objectsUpdated, selection.length(), name));
  }
};

class CKvAiObjectScaleRemoveCmd final : public CurrentScaleCommand {
  void change(const SelectionSet& selection, const OdString& name) override {
    ObjectScales scales;
    scales.removeNames = {name};
    scales.applyToSelection(selection);
    reportDeletion(scales, selection.length(), name);
  }
};

}  // namespace
REGISTER_COMMAND(CKvAiObjectScaleAddCmd);
REGISTER_COMMAND(CKvAiObjectScaleRemoveCmd);
