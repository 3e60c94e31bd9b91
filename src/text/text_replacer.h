// Replacing what FIND has found. Locked layers, blocks and external references are asked about once.
#pragma once
#include "text/text_finder.h"

class TextReplacer {
 public:
  bool replace(FindResult& result, const OdString& text);
  bool mayReplace(const FindResult& result) const;

  std::unordered_set<OdDbObjectId> changed;  // what shows the new texts
  std::unordered_set<OdDbObjectId> changedObjects;
  std::unordered_set<OdDbObjectId> ignored;  // in external references
  bool hasToldOfReferences = false;          // once for each click is enough

 private:
  enum LockedLayers { kNotAsked = -1, kKeepLocked, kUnlock, kSkip };
  bool opensLayer(OdDbObjectId object);
  bool asksBlock(OdDbObjectId reference);
  void tellReference(OdDbObjectId object);

  int lockedLayers_ = kNotAsked;
  bool allBlocks_ = false;
  OdDbObjectIdArray approved_, declined_;
};

// "Always ignore replacing text in external references", kept by the dialog.
extern bool ignoresReferenceTexts;
