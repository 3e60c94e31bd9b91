// Addresses that hang on entities and blocks.
//
//   if (auto* links = query<OdDbEntityHyperlinkPE>(object)) links->getHyperlinkCollection(object, all);
#pragma once
#include "database/object.h"

struct OdDbHyperlink {
  OdString name;         // the address
  OdString description;  // what is shown
  OdString subLocation;  // a place in the document
  int flags = 0;
  bool operator==(const OdDbHyperlink&) const = default;
};
using OdDbHyperlinkCollection = OdArray<OdDbHyperlink>;

class OdDbEntityHyperlinkPE : public OdRxObject {
  ODRX_DECLARE(OdDbEntityHyperlinkPE)
 public:
  // Without an address of its own a block reference has that of its block, unless that is to be ignored.
  virtual OdResult getHyperlinkCollection(const OdDbObject* object, OdDbHyperlinkCollection& links,
                                          bool firstOnly = false, bool ignoreBlockDefinition = true) const;
  virtual OdResult setHyperlinkCollection(OdDbObject* object, const OdDbHyperlinkCollection& links) const;
};
