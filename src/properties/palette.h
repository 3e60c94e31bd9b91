// The Properties palette: what the selected objects are like, or the drawing while nothing is selected. It follows the
// selection and every change; what is typed there changes all selected objects at once.
#pragma once
#include <unordered_set>

#include "core/steps.h"
#include "properties/selected_objects.h"
#include "services/palette_set.h"
#include "windows/controls.h"
#include "windows/property_tree.h"

// The attribute of a row: tags may repeat.
struct AttributeOfRow {
  OdString tag;
  int repeat = 0;
  const class OdDbAttribute* of(const class OdDbBlockReference& reference) const;  // null: it has none
};

class CKvPropertiesPaletteSet final : public CKvRxPaletteSet {
 public:
  CKvPropertiesPaletteSet();
  ~CKvPropertiesPaletteSet() override;
  static CKvPropertiesPaletteSet* instancePtr();  // null while there is none

  CSize GetMinimumSize() const override { return {240, 200}; }
  const OdDbObjectIdArray& shownObjects() const { return ids_; }
  // The multiline attribute whose text is to be edited; without a tag: none.
  const AttributeOfRow& editedAttribute() const { return editedAttribute_; }
  // While the user picks the point for a property nothing else can be pressed. False: none is wanted.
  bool beginPointRequest(OdGePoint3d& now);
  void endPointRequest(const OdGePoint3d* point);  // null: the user gave up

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
  Steps readingSelection();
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
    void OnRButtonDown(UINT flags, CPoint point) override;  // the menu is that of the palette
  } tree_;
  OdDbObjectIdArray selected_, ids_;  // all of them, and those of the chosen kind
  OdDbObjectIdArray layers_;          // that these lie on; the current one while nothing is selected
  OdDbObjectIdArray selectAgain_;     // after U, which drops the selection
  std::optional<std::unordered_set<OdDbObjectId>> shown_;  // ids_, once somebody asks: isShown
  struct Group {
    ObjectKind kind;
    OdString name;
    OdDbObjectIdArray ids;
  };
  std::vector<Group> groups_;                    // by kind, the largest first
  Steps reading_;                                // of these, after the selection has changed
  std::vector<std::pair<int, int>> categories_;  // the number of each heading, and its place in the tree
  struct Row {
    int id = 0;
    OdString name;
    std::vector<OdString> choices;
    bool readOnly = false, onlyPicked = false, hasButton = false, hasList = false;
    const ObjectProperty* vertices = nullptr;  // the list that it shows a part of
    bool looksLike(const Row& other) const;
  };
  static Row rowOf(const PropertyLine& line, const PropertyRecord& record);
  std::vector<Row> rows_;               // as they stand in the list
  OdString kindName_;                   // when all are of one kind
  std::map<OdString, int> scrolledTo_;  // where the user left the rows of each kind
  const ObjectProperty* pointRequest_ = nullptr;
  AttributeOfRow editedAttribute_;
  ChosenVertices vertices_;
  std::optional<OdGePoint3d> marked_;  // the vertex of the active row, in the drawing
  bool keepsKind_ = false;             // when the selection is taken again
  bool selectionChanged_ = true, refreshNeeded_ = false, busy_ = false;
};
