// Base class of TRIM, EXTEND, BTRIM and BEXTEND: selects edges, then repeatedly changes the picked objects. Shift
// switches between trimming and extending.
#pragma once
#include "app/command.h"
#include "core/translation.h"
#include "editor/selection.h"
#include "trim/cut.h"

class CKvTrimCmd : public RxCommand {
 public:
  CKvTrimCmd();

  int projection() const { return projection_; }
  EdgeRules rules() const { return {projection_, edgesExtend_}; }
  const TrimEdges& edges() const { return edges_; }
  bool drawsFence() const { return drawsFence_; }

 protected:
  int execute() override { return run(true); }
  bool rejectSelectedObject(OdDbObjectId id) override { return !TrimEdges::isPossible(id); }
  void reportRejectedObjects(const OdDbObjectIdArray& selected, const OdDbObjectIdArray& newlySelected,
                             const OdDbObjectIdArray& rejected) override;

  int run(bool trims);
  // Repeats until Enter or Esc. `withHelp` enables the preview, and tries a crossing window if a window contained no
  // objects.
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

  int projection_;    // value of PROJMODE
  bool edgesExtend_;  // value of EDGEMODE
  bool isOver_ = false, drawsFence_ = false;
  std::vector<Step> steps_;
};

// Trims selected objects without prompts. Returns true if something changed.
bool trimObjects(const SelectionSet& objects, TrimEdges& edges, const EdgeRules& rules,
                 const std::function<void()>& beforeChange = {});

extern "C" {
// Service for other modules, which look it up by its symbol name.
void extrimEx(OdDbObjectId edge, const SelectionSet& objects);
}
