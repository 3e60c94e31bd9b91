// Highlights the object under the cursor while a prompt waits for objects. A command can replace this by a preview of
// its result, e.g. TRIM shows the part that would be removed: it derives a class from KvSelectionPreview and creates
//
//   const PreviewWhileSelecting shown(preview);  // for the prompts of this scope
#pragma once
#include "core/scoped_value.h"
#include "editor/monitors.h"
#include "editor/selection_set.h"
#include "editor/session.h"
#include "entities/subentity.h"

class KvSelectionPreview {
 public:
  virtual ~KvSelectionPreview() = default;
  virtual bool isActive() const { return true; }
  // `under` is the object under the cursor or null, `cursor` is in WCS. Returns true if it has drawn its own preview.
  virtual bool preview(const SelectedObject* under, const OdGePoint3d& cursor) = 0;
};

class PreviewWhileSelecting {
 public:
  explicit PreviewWhileSelecting(KvSelectionPreview& preview);
  ~PreviewWhileSelecting();
  PreviewWhileSelecting(const PreviewWhileSelecting&) = delete;

 private:
  KvSelectionPreview* const before_;
};

// While the user selects faces or edges of solids: highlights those already chosen and the one under the cursor.
class PartMarks final : public KvSelectionPreview {
 public:
  PartMarks(OdDb::SubentType type, const OdArray<OdDbFullSubentPath>& chosen);
  ~PartMarks() override;
  PartMarks(const PartMarks&) = delete;

 private:
  bool preview(const SelectedObject* under, const OdGePoint3d& cursor) override;
  void mark(const OdArray<OdDbFullSubentPath>& hovered);

  const OdDb::SubentType type_;
  const OdArray<OdDbFullSubentPath> chosen_;
  OdArray<OdDbFullSubentPath> hovered_;
  const PreviewWhileSelecting shown_{*this};
};

// Highlights the object under the cursor during a prompt for objects. Doesn't affect the highlighting of the selection.
class HoveredObject final : public KvEdInputPointMonitor {
 public:
  explicit HoveredObject(const SelectionSet& selected);
  ~HoveredObject() override;
  static void cursorLeft();           // call when the mouse leaves the drawing; removes the highlighting
  static OdDbObjectId underCursor();  // even if it is selected

 private:
  int monitorInputPoint(const KvEdInputPoint& input, KvEdInputPointMonitorResult& result) override;
  void highlight(OdDbObjectId id);

  EditorSession& session_;  // stored, since another drawing may become the current one
  const SelectionSet& selected_;
  const ScopedValue<bool> box_;
  OdDbObjectId shown_, under_;
  HoveredObject* const outer_;
};
