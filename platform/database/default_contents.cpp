// The default contents of a drawing.
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/layout.h"
#include "database/styles/annotation_scale.h"
#include "database/styles/dimension_style.h"
#include "database/styles/layer_record.h"
#include "database/styles/linetype_record.h"
#include "database/styles/material.h"
#include "database/styles/mline_style.h"
#include "database/styles/text_style.h"
#include "database/styles/view_records.h"
#include "database/styles/visual_style.h"
#include "database/symbol_names.h"

// The vector is created on first use, so addDefaultContents() can be called while static objects
// of other files are still being initialized, in whatever order. It isn't deleted, so the order of
// destruction at exit doesn't matter either.
static std::vector<void (*)(OdDbDatabase*)>& additions() {
  static auto* all = new std::vector<void (*)(OdDbDatabase*)>;
  return *all;
}
// Functions run in the order in which they were added, once per addMissingContents(). Duplicates
// aren't filtered: a function that is added twice runs twice.
void addDefaultContents(void (*add)(OdDbDatabase*)) { additions().push_back(add); }

void OdDbDatabase::addMissingContainers() {
  if (!getBlockTableId()) addOdDbObject(std::make_unique<OdDbBlockTable>());
  if (!getLayerTableId()) addOdDbObject(std::make_unique<OdDbLayerTable>());
  if (!getLinetypeTableId()) addOdDbObject(std::make_unique<OdDbLinetypeTable>());
  if (!getTextStyleTableId()) addOdDbObject(std::make_unique<OdDbTextStyleTable>());
  if (!getDimStyleTableId()) addOdDbObject(std::make_unique<OdDbDimStyleTable>());
  if (!getUCSTableId()) addOdDbObject(std::make_unique<OdDbUCSTable>());
  if (!getViewTableId()) addOdDbObject(std::make_unique<OdDbViewTable>());
  if (!getViewportTableId()) addOdDbObject(std::make_unique<OdDbViewportTable>());
  if (!getRegAppTableId()) addOdDbObject(std::make_unique<OdDbRegAppTable>());
  if (!getNamedObjectsDictionaryId()) addOdDbObject(std::make_unique<OdDbDictionary>());
}

// Returns the record of that name and creates it if necessary.
template <class Record>
static Opened<Record> record(OdDbObjectId table, const wchar_t* name) {
  auto records = open<OdDbSymbolTable>(table, OdDb::kForWrite);
  // An existing record is returned as it is, but open for writing, so setters that a caller chains
  // to the result also change records that were there before.
  if (OdDbObjectId id = records->getAt(name)) return open<Record>(id, OdDb::kForWrite);
  auto made = std::make_unique<Record>();
  // The table finds its records by name, so the name has to be set before add().
  made->setName(name);
  return records->add(std::move(made));
}

// The style "Standard", otherwise any existing one. Creates it if there is none.
template <class Record>
static OdDbObjectId usualStyle(OdDbObjectId table) {
  const auto records = open<OdDbSymbolTable>(table);
  if (OdDbObjectId id = records->getAt(L"Standard")) return id;
  for (OdDbObjectId id : records->newIterator()) {
    const auto style = open<OdDbSymbolTableRecord>(id);
    // The cast gives null for dimension styles, so the shape file test concerns text styles only.
    // Shape files share the text style table but can't display text. Dependent records belong to
    // external references and are skipped too.
    const auto* text = castTo<OdDbTextStyleTableRecord>(style.get());
    if (!style->isDependent() && !(text && text->isShapeFile())) return id;
  }
  // Reached if the table is empty or holds nothing but dependent records and shape files. A table
  // with just a style "Notes" returns that one and gets no "Standard".
  return record<Record>(table, L"Standard")->objectId();
}

template <class T>
static Opened<T> entry(OdDbObjectId dictionary, const wchar_t* name) {
  // Opened for writing even for a mere lookup, since setAt() may follow. That happens if the name
  // is unknown or its object can't be opened as a T.
  auto entries = open<OdDbDictionary>(dictionary, OdDb::kForWrite);
  if (auto known = open<T>(entries->getAt(name), OdDb::kForWrite)) return known;
  return entries->setAt(name, std::make_unique<T>());
}

// Shows the limits of a new drawing with a margin.
static void showLimits(OdDbViewportTableRecord& viewport) {
  constexpr double margin = 1.1;
  // Takes the initial value of the variable, not the one this drawing has now. With 420 x 297, the
  // center is (210, 148.5), the height 297 * 1.1 = 326.7 and the width 326.7 * 4 / 3 = 435.6. The
  // width follows from the height alone, not from size.x.
  const OdGePoint3d size = VariableName(L"LIMMAX")->initialValue().point();
  auto view = viewport.view();
  view.center = {size.x / 2, size.y / 2};
  view.height = size.y * margin;
  view.width = view.height * 4 / 3;
  // view is a copy, so the changes take effect only with this call.
  viewport.setView(view);
}

static void addLayout(OdDbDatabase& drawing, OdString name, OdDbObjectId block, int order) {
  auto record = open<OdDbBlockTableRecord>(block, OdDb::kForWrite);
  // A block that already has a layout is left alone, so repeated calls add nothing.
  if (open<OdDbLayout>(record->getLayoutId())) return;
  auto layouts = drawing.getLayoutDictionary(OdDb::kForWrite);
  // If the wanted name is taken, "Layout2", "Layout3" and so on are tried until one is free.
  for (int i = 2; layouts->has(name); ++i) name = formatText(L"Layout%d", i);
  auto layout = layouts->setAt(name, std::make_unique<OdDbLayout>());
  layout->setBlockTableRecordId(block);
  layout->setTabOrder(order);
  // Order 0 is the model and is shown in any case. A sheet with one viewport and nothing else
  // gives 1 > 1 and stays hidden; with an additional line it is 2 > 1 and shown.
  layout->setShown(order == 0 || record->entityCount() > record->viewports().length());  // it contains entities
  // Layout and block refer to each other. The test at the top of this function relies on this
  // direction.
  record->setLayoutId(layout->objectId());
}

static void addScales(OdDbDatabase& drawing) {
  auto scales = drawing.getScaleListDictionary(OdDb::kForWrite);
  // Has to be noted before the scale is added, because the list isn't empty afterwards.
  knownFile(drawing).lacksScales = scales->numEntries() == 0;
  if (!knownFile(drawing).lacksScales) return;
  auto scale = scales->setAt(L"A0", std::make_unique<OdDbScale>());
  scale->setScaleName(L"1:1");
}

static void addPlotStyles(OdDbDatabase& drawing) {
  const wchar_t* key = L"ACAD_PLOTSTYLENAME";
  if (drawing.getDictionaryId(key)) return;
  auto names =
      drawing.getNamedObjectsDictionary(OdDb::kForWrite)->setAt(key, std::make_unique<OdDbDictionaryWithDefault>());
  // A dictionary with default returns its default entry for unknown keys, so "Normal" has to be in
  // it before its id can be set.
  names->setDefaultId(names->setAt(L"Normal", std::make_unique<OdDbPlaceHolder>())->objectId());
}

// Fills gaps and keeps what exists, so it suits new drawings as well as those with contents. The
// order matters: containers come first, linetypes before the layers that need "Continuous", and
// text styles before the dimension styles that use them.
void OdDbDatabase::addMissingContents() {
  addMissingContainers();
  record<OdDbRegAppTableRecord>(getRegAppTableId(), L"ACAD");
  record<OdDbLinetypeTableRecord>(getLinetypeTableId(), L"ByBlock");
  record<OdDbLinetypeTableRecord>(getLinetypeTableId(), L"ByLayer");
  record<OdDbLinetypeTableRecord>(getLinetypeTableId(), L"Continuous")->setComments(Text{0, L"Solid line"});
  record<OdDbLayerTableRecord>(getLayerTableId(), L"0");
  for (OdDbObjectId id : getLayerTable()->newIterator()) {
    // Opened for reading first and upgraded only if the linetype is null, so that other layers
    // aren't opened for writing.
    auto layer = open<OdDbLayerTableRecord>(id);
    if (layer && !layer->linetypeObjectId() && layer.upgradeOpen() == eOk)
      layer->setLinetypeObjectId(getLinetypeContinuousId());
  }
  const OdDbObjectId textStyle = usualStyle<OdDbTextStyleTableRecord>(getTextStyleTableId());
  const OdDbObjectId dimStyle = usualStyle<OdDbDimStyleTableRecord>(getDimStyleTableId());
  for (OdDbObjectId id : getSymbolTable(getDimStyleTableId())->newIterator()) {
    auto style = open<OdDbDimStyleTableRecord>(id);
    if (style && !style->dimtxsty() && style.upgradeOpen() == eOk) style->setDimtxsty(textStyle);
  }
  // record() doesn't tell whether it found or created the viewport. Without this test, the view of
  // an existing one would be overwritten.
  if (!getViewportTable()->has(L"*Active"))
    showLimits(*record<OdDbViewportTableRecord>(getViewportTableId(), L"*Active"));
  const OdDbObjectId model = record<OdDbBlockTableRecord>(getBlockTableId(), L"*Model_Space")->objectId();
  const OdDbObjectId paper = record<OdDbBlockTableRecord>(getBlockTableId(), L"*Paper_Space")->objectId();

  getGroupDictionaryId();
  addLayout(*this, L"Model", model, 0);
  addLayout(*this, L"Layout1", paper, 1);
  // Tabs count from 0, so with "Model" and "Layout1" in the dictionary the next sheet gets order
  // 2.
  int order = getLayoutDictionary()->numEntries();
  for (OdDbObjectId id : getBlockTable()->newIterator()) {  // layouts that are missing in the layout dictionary
    const auto block = open<OdDbBlockTableRecord>(id);
    // An iterator that is done at once means an empty block, which gets no layout. Neither does a
    // block that is inserted somewhere, as it serves as an ordinary block.
    const bool isSheet = symbol::isLayoutBlockName(block->getName()) && !block->newIterator().done();
    if (isSheet && !open<OdDbLayout>(block->getLayoutId()) && block->getBlockReferenceIds().isEmpty())
      addLayout(*this, L"Layout1", id, order++);
  }
  addScales(*this);
  addPlotStyles(*this);
  // Only a style without elements is filled: two parallel lines, 0.5 on either side of the axis
  // and thus 1 apart. addElement() returns an index that isn't needed here.
  if (auto style = entry<OdDbMlineStyle>(getMLStyleDictionaryId(), L"Standard"); !style->numElements()) {
    int index;
    style->setName(L"Standard");
    style->addElement(index, 0.5, OdCmColor(), getLinetypeByLayerId());
    style->addElement(index, -0.5, OdCmColor(), getLinetypeByLayerId());
  }
  for (const wchar_t* name : {L"ByBlock", L"ByLayer", L"Global"}) {
    if (auto material = entry<OdDbMaterial>(getMaterialDictionaryId(), name)) material->setName(name);
  }
  addVisualStyles(*this);
  resolveHeader(textStyle, dimStyle);  // the following functions depend on these values
  for (auto add : additions()) add(this);
  // The added functions can change the whole drawing, so the header is resolved again after them.
  resolveHeader(textStyle, dimStyle);
}
