// Interfaces that give other modules access to dialogs and editors of this module.
#include "services/module_interfaces.h"

#include "app/command.h"
#include "services/hyperlinks.h"

namespace {

struct CKvTextStyle final : CLmTextStyle {
  bool runTextStyleDialog() override {
    runCommandObject("CKvDDStyleCmdDlg");
    return true;
  }
};

struct CKvEditInteractive final : CLmEditInteractive {
  bool editTolerance(OdDbFcf* tolerance) override {
    return findRegistered<bool(OdDbFcf*)>("editToleranceInteractive")(tolerance);
  }
  bool editAttributes(OdDbBlockReference* reference) override {
    return findRegistered<bool(OdDbBlockReference*)>("runEnhancedAttributeEditor")(reference);
  }
  bool editHyperlink(OdString& address, OdString& text, CWnd* parent) override {
    return editHyperlinkInteractive(text, address, parent);
  }
  bool insertBlock(const OdString& nameOrFile, bool isFile) override {
    return findRegistered<bool(const OdString&, bool)>("insertBlockInteractive")(nameOrFile, isFile);
  }
};

struct CKvDimAssoc final : CLmDimAssoc {
  using Records = OdArray<DimAssocPointRef>;
  bool recordPointRef(Records& records, int point, int definingPoint, int subentity) override {
    return findRegistered<bool(Records&, int, int, int)>("recordPickedPointRef")(records, point, definingPoint,
                                                                                 subentity);
  }
  bool createAssociativity(OdDbObjectId dimension, const Records& records, bool transSpatial) override {
    return findRegistered<bool(OdDbObjectId, const Records&, bool)>("createDimAssociativity")(dimension, records,
                                                                                              transSpatial);
  }
};

REGISTER_CLASS(CKvTextStyle, CLmUnknown);
REGISTER_CLASS(CKvEditInteractive, CLmUnknown);
REGISTER_CLASS(CKvDimAssoc, CLmUnknown);

}  // namespace
