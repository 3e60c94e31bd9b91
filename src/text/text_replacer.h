// Replacing what FIND has found. Locked layers, blocks and external references are asked about once.
#pragma once
#include "text/text_finder.h"

class TextReplacer {
 public:
  void replace(const std::vector<FindResult*>& results, const OdString& text);  // until Esc
  bool mayReplace(const FindResult& result) const;
  // What was replaced first may be a field of something that was replaced after it: then it goes on to be one. The
  // answer is how many are only texts now.
  int keepFields();

  std::unordered_set<OdDbObjectId> changed;  // what shows the new texts
  std::unordered_set<OdDbObjectId> changedObjects;
  std::unordered_set<OdDbObjectId> ignored;  // in external references
  bool hasToldOfReferences = false;          // once for each click is enough

 private:
  enum LockedLayers { kNotAsked = -1, kKeepLocked, kUnlock, kSkip };
  void replaceIn(const std::shared_ptr<FoundText>& in, const std::vector<FindResult*>& matches, const OdString& text);
  bool opensLayer(OdDbObjectId object);
  bool asksBlock(OdDbObjectId reference);
  void tellReference(OdDbObjectId object);

  std::unordered_set<std::shared_ptr<FoundText>> withoutField_;
  int lockedLayers_ = kNotAsked;
  bool allBlocks_ = false;
  OdDbObjectIdArray approved_, declined_;
};

// "Always ignore replacing text in external references", kept by the dialog.
extern bool ignoresReferenceTexts;
