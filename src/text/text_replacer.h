// Replaces the matches of FIND. Asks only once about locked layers, blocks and external references.
#pragma once
#include "text/text_finder.h"

class TextReplacer {
 public:
  void replace(const std::vector<FindResult*>& results, const OdString& text);  // stops at Esc
  bool mayReplace(const FindResult& result) const;
  // If the text of a field's source was replaced after the field itself, restores the field. Returns how many fields
  // have become plain text.
  int saveFields();

  std::unordered_set<OdDbObjectId> changed;  // objects to redraw
  std::unordered_set<OdDbObjectId> changedObjects;
  std::unordered_set<OdDbObjectId> ignored;  // objects in external references
  bool hasToldOfReferences = false;          // report that only once per click

 private:
  enum LockedLayers { kNotAsked = -1, kKeepLocked, kUnlock, kSkip };
  void replaceIn(const std::shared_ptr<FoundText>& in, const std::vector<FindResult*>& matches, const OdString& text);
  bool opensLayer(OdDbObjectId object);
  bool asksBlock(OdDbObjectId reference);
  void reportReference(OdDbObjectId object);

  std::unordered_set<std::shared_ptr<FoundText>> withoutField_;
  int lockedLayers_ = kNotAsked;
  bool allBlocks_ = false;
  OdDbObjectIdArray approved_, declined_;
};

// The setting "Always ignore replacing text in external references", stored by the dialog.
extern bool ignoresReferenceTexts;
