// TRIM, EXTEND and their kin: edges first, then one pick after another; with Shift the pick does the other.
#pragma once
#include "app/command.h"
#include "core/translation.h"
#include "editor/selection.h"
#include "trim/cut.h"

class CKvTrimCmd : public RxCommand {
 public:
  CKvTrimCmd();

  EdgeRules rules() const { return {projection_, edgesExtend_}; }
  const TrimEdges& edges() const { return edges_; }
  bool drawsFence() const { return drawsFence_; }

 protected:
  int execute() override { return run(true); }
  bool rejectSelectedObject(OdDbObjectId id) override { return !TrimEdges::isPossible(id); }
  void reportRejectedObjects(const OdDbObjectIdArray& selected, const OdDbObjectIdArray& newlySelected,
                             const OdDbObjectIdArray& rejected) override;

  int run(bool trims);
  // Until Enter or Esc. Without help a window that catches nothing is not tried again, and nothing is previewed.
  void changeObjects(bool trims, bool withHelp);

  TrimEdges edges_;

 private:
  struct Step {
    enum Kind { kOperation, kProjection, kEdgeMode } kind;
    int old;
  };
  void mark(Step::Kind kind, int old = 0);
  void undoLastStep();
  void trim(const SelectionSet& objects);
  void extend(const SelectionSet& objects);

  OdString settings() const;
  SelectionReply option(const OdString& keyword);
  SelectionReply askProjection();
  SelectionReply askEdgeMode();
  SelectionReply eraseObjects();

  int projection_;    // PROJMODE
  bool edgesExtend_;  // EDGEMODE
  bool isOver_ = false, drawsFence_ = false;
  std::vector<Step> steps_;
};

// Trims objects that were selected with a fence or picked, without any question. True when something changed.
bool trimObjects(const SelectionSet& objects, TrimEdges& edges, const EdgeRules& rules,
                 const std::function<void()>& beforeChange = {});

extern "C" {
// For other modules, which find it in the module's library by name.
void extrimEx(OdDbObjectId edge, const SelectionSet& objects);
}
