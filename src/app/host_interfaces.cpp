// The objects through which other modules reach dialogs and editors of this one. The work is done in the areas: what
// they haven't announced yet answers false.
#include "services/module_interfaces.h"

#include "app/command.h"
#include "services/hyperlinks.h"

namespace {

template <class... A>
bool call(const char* name, A... arguments) {
  auto* function = announced<bool(A...)>(name);
  return function && function(arguments...);
}

struct CKvTextStyle final : CLmTextStyle {
  bool runTextStyleDialog() override { return runCommandObject("CKvDDStyleCmdDlg"); }
};

struct CKvEditInteractive final : CLmEditInteractive {
  bool editTolerance(OdDbFcf* tolerance) override { return call<OdDbFcf*>("editToleranceInteractive", tolerance); }
  bool editAttributes(OdDbBlockReference* reference) override {
    return call<OdDbBlockReference*>("runEnhancedAttributeEditor", reference);
  }
  bool editHyperlink(OdString& address, OdString& text, CWnd* parent) override {
    return editHyperlinkInteractive(text, address, parent);
  }
  bool insertBlock(const OdString& nameOrFile, bool isFile) override {
    return call<const OdString&, bool>("insertBlockInteractive", nameOrFile, isFile);
  }
};

struct CKvDimAssoc final : CLmDimAssoc {
  using Records = OdArray<DimAssocPointRef>;
  bool recordPointRef(Records& records, int point, int definingPoint, int subentity) override {
    return call<Records&, int, int, int>("recordPickedPointRef", records, point, definingPoint, subentity);
  }
  bool createAssociativity(OdDbObjectId dimension, const Records& records, bool transSpatial) override {
    return call<OdDbObjectId, const Records&, bool>("createDimAssociativity", dimension, records, transSpatial);
  }
};

ANNOUNCE_CLASS(CKvTextStyle, CLmUnknown);
ANNOUNCE_CLASS(CKvEditInteractive, CLmUnknown);
ANNOUNCE_CLASS(CKvDimAssoc, CLmUnknown);

}  // namespace
