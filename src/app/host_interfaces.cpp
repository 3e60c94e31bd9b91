// Interfaces that give other modules access to dialogs and editors of this module.
#include "services/module_interfaces.h"

#include "app/command.h"
#include "services/hyperlinks.h"

namespace {

struct CKvTextStyle final : CLmTextStyle {
  bool runTextStyleDialog() override { return runCommandObject("CKvDDStyleCmdDlg"), true; }
};

struct CKvEditInteractive final : CLmEditInteractive {
  bool editTolerance(OdDbFcf* tolerance) override {
    return announced<bool(OdDbFcf*)>("editToleranceInteractive")(tolerance);
  }
  bool editAttributes(OdDbBlockReference* reference) override {
    return announced<bool(OdDbBlockReference*)>("runEnhancedAttributeEditor")(reference);
  }
  bool editHyperlink(OdString& address, OdString& text, CWnd* parent) override {
    return editHyperlinkInteractive(text, address, parent);
  }
  bool insertBlock(const OdString& nameOrFile, bool isFile) override {
    return announced<bool(const OdString&, bool)>("insertBlockInteractive")(nameOrFile, isFile);
  }
};

struct CKvDimAssoc final : CLmDimAssoc {
  using Records = OdArray<DimAssocPointRef>;
  bool recordPointRef(Records& records, int point, int definingPoint, int subentity) override {
    return announced<bool(Records&, int, int, int)>("recordPickedPointRef")(records, point, definingPoint, subentity);
  }
  bool createAssociativity(OdDbObjectId dimension, const Records& records, bool transSpatial) override {
    return announced<bool(OdDbObjectId, const Records&, bool)>("createDimAssociativity")(dimension, records,
                                                                                         transSpatial);
  }
};

ANNOUNCE_CLASS(CKvTextStyle, CLmUnknown);
ANNOUNCE_CLASS(CKvEditInteractive, CLmUnknown);
ANNOUNCE_CLASS(CKvDimAssoc, CLmUnknown);

}  // namespace
