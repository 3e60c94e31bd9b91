/*
 * Implements the layer's own properties and their forms in DXF and extended data. Most properties
 * are fields that are written as DXF groups, with one table of rows shared by reading and writing.
 * Transparency and the unreconciled flag are fields as well, but pass as extended data: xData()
 * adds them, setXData() takes them out again, and subClose() registers their application names.
 * The description has no field and is looked up in the extended data each time.
 */
#include "database/styles/layer_record.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/stored_values.h"

ODRX_DEFINE(OdDbLayerTableRecord, OdDbSymbolTableRecord, L"LAYER")

void OdDbLayerTableRecord::setIsOff(bool off) { change(off_, off); }
void OdDbLayerTableRecord::setIsLocked(bool locked) { change(locked_, locked); }
void OdDbLayerTableRecord::setIsPlottable(bool plottable) { change(plottable_, plottable); }
bool OdDbLayerTableRecord::isOnPages() const { return plottable_ && !equalNoCase(getName(), L"Defpoints"); }
void OdDbLayerTableRecord::setVPDFLT(bool frozen) { change(frozenInNewViewports_, frozen); }
void OdDbLayerTableRecord::setIsReconciled(bool reconciled) { change(reconciled_, reconciled); }
void OdDbLayerTableRecord::setColor(const OdCmColor& color) { change(color_, color); }
void OdDbLayerTableRecord::setLinetypeObjectId(OdDbObjectId id) { change(linetype_, id); }
void OdDbLayerTableRecord::setLineWeight(OdDb::LineWeight weight) { change(lineWeight_, weight); }
void OdDbLayerTableRecord::setTransparency(OdCmTransparency transparency) { change(transparency_, transparency); }
void OdDbLayerTableRecord::setMaterialId(OdDbObjectId id) { change(material_, id); }
void OdDbLayerTableRecord::setPlotStyleName(OdDbObjectId id) { change(plotStyle_, id); }

OdResult OdDbLayerTableRecord::setIsFrozen(bool frozen) {
  // The id is tested before database() is used, as a layer without an id isn't compared with the
  // current one. Thawing is never refused.
  if (frozen && objectId() && database()->clayer() == objectId()) return eInvalidInput;
  change(frozen_, frozen);
  return eOk;
}

void OdDbLayerTableRecord::setIsHidden(bool hidden) {
  // The state is part of the name, so without this test hiding "*Notes" again would give
  // "**Notes".
  if (hidden == isHidden()) return;
  setName(hidden ? OdString(L"*" + getName()) : OdString(getName().substr(1)));
}

OdString OdDbLayerTableRecord::plotStyleName() const { return nameOfPlotStyle(plotStyle_); }

// Falls back to "Normal" if there is no database, no dictionary or no entry for the id, so the
// result is never empty.
OdString OdDbLayerTableRecord::nameOfPlotStyle(OdDbObjectId id) const {
  auto styles =
      database() ? open<OdDbDictionary>(database()->getPlotStyleNameDictionaryId(false)) : Opened<OdDbDictionary>();
  const OdString name = styles ? styles->nameAt(id) : OdString();
  return name.empty() ? OdString(L"Normal") : name;
}

OdResult OdDbLayerTableRecord::setPlotStyleName(const OdString& name) {
  if (!database()) return eNoDatabase;
  auto styles = database()->getPlotStyleNameDictionary();
  const OdDbObjectId id = styles ? styles->getAt(name) : OdDbObjectId();
  if (!id) return eKeyNotFound;
  setPlotStyleName(id);
  return eOk;
}

// Stored as extended data in the form that other programs use.
static constexpr const wchar_t* descriptionData = L"AcAecLayerStandard";
OdString OdDbLayerTableRecord::description() const {
  OdString text;
  for (const OdResBuf& item : xData(descriptionData)) {
    if (item.type == 1000) text = item.text();  // the second of two texts counts
  }
  return text;
}

void OdDbLayerTableRecord::setDescription(const OdString& text) {
  // Extended data needs a registered application name, so this comes before setXData().
  if (database()) registerApplication(database(), descriptionData);
  // The name without further items removes the application's data, which is how an empty text
  // clears the description. "Walls" is stored as an empty text followed by "Walls", since
  // description() returns the last one.
  OdResBufList data{{1001, descriptionData}};
  if (!text.empty()) {
    data.push_back({1000, L""});
    data.push_back({1000, text});
  }
  setXData(data);
}

void OdDbLayerTableRecord::forgetOthersData() {
  // Calls the base class directly, so transparency and the unreconciled flag, which this class's
  // xData() would add, are neither listed nor reset. An item with just the name removes that
  // application's data.
  for (const OdResBuf& item : OdDbSymbolTableRecord::xData())
    if (item.type == 1001 && !equalNoCase(item.text(), descriptionData)) OdDbSymbolTableRecord::setXData({item});
  // The loop runs over a temporary list of the entries, so erasing from the dictionary doesn't
  // disturb it.
  const auto dictionary = open<OdDbDictionary>(extensionDictionary(), OdDb::kForWrite);
  for (const auto& [name, id] : dictionary ? dictionary->entries() : std::vector<OdDbDictionary::Entry>())
    if (!isLayerOverride(name)) dictionary->eraseAt(name);
}

// ---- Serialisation ----

template <class Self, class Row>
void OdDbLayerTableRecord::storedValues(Self& s, const Row& row) {
  // Used for both directions, so the groups can't differ between them: dxfOutFields() calls it
  // once, dxfInFields() for each group it meets.
  row(6, s.linetype_, byName<NameOf::kLinetype>);
  row(290, s.plottable_, unless(true));
  row(370, s.lineWeight_);
  row(390, s.plotStyle_, always);
  row(347, s.material_, always);
}

OdResult OdDbLayerTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  // Bits 1, 2 and 4: a frozen and locked layer gives 5. dxfInFields() lists the flags in the same
  // order.
  wrHead(filer, L"AcDbLayerTableRecord", frozen_ | frozenInNewViewports_ << 1 | locked_ << 2);
  filer.wrInt16(62, int16_t(off_ ? -color_.colorIndex() : color_.colorIndex()));  // negative if the layer is off
  if (color_.isByColor()) filer.wrInt32(420, int32_t(color_.rgb()));
  if (color_.hasBookName()) filer.wrString(430, color_.getDictionaryKey());
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbLayerTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbLayerTableRecord")) return eBadDxfSequence;
  // Group 290 is left out when the value is true, so true has to be set before reading.
  plottable_ = true;
  while (int group = filer.nextItem()) {
    if (group == 2) rdName(filer);
    if (group == 70) ReadRow{filer, group}.bits(70, {&frozen_, &frozenInNewViewports_, &locked_});
    if (group == 62) {
      // Undoes the sign from dxfOutFields(): -3 means color 3 on a layer that is off.
      off_ = filer.rdInt16() < 0;
      color_ = OdCmEntityColor::fromIndex(std::abs(filer.rdInt16()));
    }
    // These refine the color that group 62 has set. They have to come after it, as 62 replaces
    // color_ as a whole.
    if (group == 420 || group == 430) filer.rdColor(color_);
    storedValues(*this, ReadRow{filer, group});
  }
  return eOk;
}

// Transparency and the unreconciled flag are stored as extended data.
static constexpr const wchar_t *transparencyData = L"AcCmTransparency", *unreconciledData = L"CAD_LAYER_IS_NEW";

OdResBufList OdDbLayerTableRecord::xData(const OdString& application) const {
  OdResBufList data = OdDbSymbolTableRecord::xData(application);
  const auto add = [&](const wchar_t* name, OdResBuf value) {
    if (application.empty() || equalNoCase(application, name))
      data.insert(data.end(), {{1001, name}, std::move(value)});
  };
  // Only values other than the defaults give an entry; a reconciled layer with alpha 255 adds
  // nothing. An empty application asks for all entries.
  if (transparency_.alpha() != 255) add(transparencyData, {1071, int64_t(transparency_.serializeOut())});
  if (!reconciled_) add(unreconciledData, {1070, 1});
  return data;
}

OdResult OdDbLayerTableRecord::setXData(const OdResBufList& data) {
  OdResBufList others;
  OdString application;
  assertWriteEnabled();
  for (const OdResBuf& item : data) {
    const bool isName = item.type == 1001;
    // The name applies to all items up to the next name.
    if (isName) application = item.text();
    if (equalNoCase(application, transparencyData)) {
      // The name alone resets the transparency, and the item after it sets the new value. Data
      // with only the name thus clears it.
      transparency_ = isName ? OdCmTransparency::fromPercent(0) : OdCmTransparency(uint32_t(item.integer()));
    } else if (equalNoCase(application, unreconciledData)) {
      // Works the same way: the name sets reconciled, and a following 1 turns it off again.
      reconciled_ = isName || !item.integer();
    } else {
      others.push_back(item);
    }
  }
  return OdDbSymbolTableRecord::setXData(others);
}

void OdDbLayerTableRecord::subClose() {
  // The conditions must match those in xData(), so that the names it returns are registered.
  if (transparency_.alpha() != 255) registerApplication(database(), transparencyData);
  if (!reconciled_) registerApplication(database(), unreconciledData);
}

// "Defpoints" gives 1 when it is on and thawed, even if isPlottable() is true, since isOnPages()
// decides.
int howItShows(const OdDbLayerTableRecord& layer) {
  return layer.isOff() || layer.isFrozen() ? 0 : layer.isOnPages() ? 2 : 1;
}
