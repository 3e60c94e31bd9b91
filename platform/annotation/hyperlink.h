// Hyperlinks of entities and blocks:
//
//   if (auto* links = query<OdDbEntityHyperlinkPE>(object)) links->getHyperlinkCollection(object, all);
#pragma once
#include "database/object.h"

struct OdDbHyperlink {
  OdString name;         // address
  OdString description;  // displayed text
  OdString subLocation;  // position within the document
  int flags = 0;
  bool operator==(const OdDbHyperlink&) const = default;
};
using OdDbHyperlinkCollection = OdArray<OdDbHyperlink>;

class OdDbEntityHyperlinkPE : public OdRxObject {
  ODRX_DECLARE(OdDbEntityHyperlinkPE)
 public:
  // A block reference without hyperlinks has those of its block, unless ignoreBlockDefinition is set.
  virtual OdResult getHyperlinkCollection(const OdDbObject* object, OdDbHyperlinkCollection& links,
                                          bool firstOnly = false, bool ignoreBlockDefinition = true) const;
  virtual OdResult setHyperlinkCollection(OdDbObject* object, const OdDbHyperlinkCollection& links) const;
};
