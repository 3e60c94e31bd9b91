// Properties palette: shows and edits the properties of the selected objects, or settings of the drawing if nothing is
// selected. It refreshes when the selection or an object changes. Typed values apply to all selected objects
// immediately.
#pragma once
#include <unordered_set>

#include "core/resumable_task.h"
#include "properties/selected_objects.h"
#include "services/palette_set.h"
#include "windows/controls.h"
#include "windows/property_tree.h"

// Identifies an attribute by its tag and, as tags can repeat, by the number of earlier attributes with the same tag.
struct AttributeOfRow {
  OdString tag;
  int repeat = 0;
  // Null if the reference doesn't have it.
  const class OdDbAttribute* of(const class OdDbBlockReference& reference) const;
};

class CKvPropertiesPaletteSet final : public CKvRxPaletteSet {
 public:
  CKvPropertiesPaletteSet();
  ~CKvPropertiesPaletteSet() override;
  static CKvPropertiesPaletteSet* instancePtr();  // null if the palette doesn't exist

  CSize GetMinimumSize() const override { return {240, 200}; }
  const OdDbObjectIdArray& shownObjects() const { return ids_; }
  // The multiline attribute to edit with PEDITMTEXT; has an empty tag if there is none.
  const AttributeOfRow& editedAttribute() const { return editedAttribute_; }
  // Disables the palette while the user picks a point for a property. Returns false if no point was requested.
  bool beginPointRequest(OdGePoint3d& now);
  void endPointRequest(const OdGePoint3d* point);  // null if the user cancelled

  void pickfirstModified() override { selectionChanged_ = true; }

 private:
  int OnCreate() override;
  void OnDestroy() override;
  void OnSize(UINT type, int width, int height) override;
  BOOL OnEraseBkgnd(CDC& dc) override;
  void OnRButtonDown(UINT flags, CPoint point) override;
  void layOut();
  void SetSysState(bool) override { selectionChanged_ = true; }
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

  void sysVarChanged(const OdString& name, bool done) override;
  void objectModified(const OdDbDatabase*, const OdDbObject* object) override;
  void objectErased(const OdDbDatabase*, const OdDbObject* object, bool erased) override;
  void objectAppended(const OdDbDatabase* drawing, const OdDbObject* object) override {
    objectModified(drawing, object);
  }
  void documentActivated(KvApDocument*) override { selectionChanged_ = true; }
  void documentDestroyed(const OdString&) override;
  void processPendingUpdates() override;
  void OnTimer(uintptr_t timer) override;
  bool isShown(const OdDbObject& object);

  static void startCommand(const OdString& name);
  ResumableTask readingSelection();
  void showKinds(const ObjectKind& kept);
  int viewportsOnly() const;
  int chosenGroup() const;
  void kindChosen();
  void fill();
  void noteFolded();
  PropertyRecord recordOf(const SharedValue& shown, const OdDbDatabase& drawing);
  PropertyRecord recordOf(const PropertyLine& setting, const PropertyValue& value, const OdDbDatabase& drawing);
  using Records = std::vector<std::pair<const PropertyLine*, PropertyRecord>>;
  bool showNewValues(const Records& records);
  void addRecords(const Records& records);
  bool put(const CommonProperty& property, const OdString& typed);
  std::function<bool(OdString&)> pickerOf(const SharedValue& shown, bool isInDrawing);
  bool calculate(const PropertyLine& line, const PropertyValue& held, OdString& value);
  bool stepVertex(const ObjectProperty* own, int step, OdString& value) const;
  void markVertex();
  bool readPoint(const ObjectProperty* own, OdGePoint3d& point) const;
  void givePoint(const ObjectProperty* own, const OdGePoint3d& point);
  void updatePickAdd() const;

  CComboBox kinds_;
  CButton pickAdd_, selectObjects_, quickSelect_;
  struct Rows final : CPropTree {
    void OnRButtonDown(UINT flags, CPoint point) override;  // opens the palette's context menu
  } tree_;
  OdDbObjectIdArray selected_, ids_;  // ids_: those of the chosen object type
  OdDbObjectIdArray layers_;          // layers of the objects in ids_, or the current layer if nothing is selected
  OdDbObjectIdArray selectAgain_;     // U clears the selection: objects to select again afterwards
  std::optional<std::unordered_set<OdDbObjectId>> shown_;  // ids_ for fast lookup; created on first use by isShown()
  struct Group {
    ObjectKind kind;
    OdString name;
    OdDbObjectIdArray ids;
  };
  std::vector<Group> groups_;                    // by object type, largest group first
  ResumableTask reading_;                        // coroutine that reads the selection into groups_
  std::vector<std::pair<int, int>> categories_;  // category and row of each heading
  struct Row {
    int id = 0;
    OdString name;
    std::vector<OdString> choices;
    bool readOnly = false, onlyPicked = false, hasButton = false, hasList = false;
    const ObjectProperty* vertices = nullptr;  // the vertex list that the row belongs to
    bool looksLike(const Row& other) const;
  };
  static Row rowOf(const PropertyLine& line, const PropertyRecord& record);
  std::vector<Row> rows_;               // in display order
  OdString kindName_;                   // empty if several types are shown
  std::map<OdString, int> scrolledTo_;  // scroll position for each object type
  const ObjectProperty* pointRequest_ = nullptr;
  AttributeOfRow editedAttribute_;
  ChosenVertices vertices_;
  std::optional<OdGePoint3d> marked_;  // vertex that is marked in the drawing
  bool keepsKind_ = false;             // whether the next refresh keeps the chosen object type
  bool selectionChanged_ = true, refreshNeeded_ = false, busy_ = false;
};
