// Layer overrides in single viewports, stored as xrecords in the layer's extension dictionary: one per property, with
// {viewport, value} pairs. Not cached, since other code may replace the xrecords.
#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/styles/layer_record.h"

namespace {
// Where an overridden property is stored: the key of its xrecord in the extension dictionary, and
// the text that opens the braces around each viewport's entry.
struct Property {
  const wchar_t *key, *opening;
  int group;  // group of the value
};
constexpr Property color{L"ADSK_XREC_LAYER_COLOR_OVR", L"{ADSK_LYR_COLOR_OVERRIDE", 420};
constexpr Property linetype{L"ADSK_XREC_LAYER_LINETYPE_OVR", L"{ADSK_LYR_LINETYPE_OVERRIDE", 343};
constexpr Property lineWeight{L"ADSK_XREC_LAYER_LINEWT_OVR", L"{ADSK_LYR_LINEWT_OVERRIDE", 91};
constexpr Property plotStyle{L"ADSK_XREC_LAYER_PLOTSTYLE_OVR", L"{ADSK_LYR_PLOTSTYLE_OVERRIDE", 345};
constexpr Property transparency{L"ADSK_XREC_LAYER_ALPHA_OVR", L"{ADSK_LYR_ALPHA_OVERRIDE", 440};
// Each property has to be listed here. hasOverrides() and removeViewportOverrides() go through
// this list, and forgetOthersData() erases xrecords whose key isn't in it.
constexpr Property all[] = {color, linetype, lineWeight, plotStyle, transparency};
// Precedes the value in each entry; find() and changed() depend on that order.
constexpr int viewportGroup = 335;

// Empty if the layer has no extension dictionary or no such xrecord. Nothing is created here, so
// asking for an override doesn't change the drawing.
Opened<OdDbXrecord> record(const OdDbLayerTableRecord& layer, const Property& property, OdDb::OpenMode mode) {
  auto dictionary = open<OdDbDictionary>(layer.extensionDictionary());
  return dictionary ? dictionary->getAt<OdDbXrecord>(property.key, mode) : Opened<OdDbXrecord>();
}

// The override for a viewport; null if there is none.
const OdResBuf* find(const OdResBufList& data, const Property& property, OdDbObjectId viewport) {
  // A viewport id applies to the values after it, up to the next id. With 335 A, 420 5, 335 B, 420
  // 7, a search for B skips 5 and returns 7. The result points into `data` and is valid only as
  // long as that is.
  bool isOurs = false;
  for (const OdResBuf& item : data) {
    if (item.type == viewportGroup) isOurs = idOf(item) == viewport;
    if (item.type == property.group && isOurs) return &item;
  }
  return nullptr;
}

// Returns a copy, which outlives the opened xrecord. A null viewport has no overrides, so the
// callers then return the layer's own value.
std::optional<OdResBuf> valueOf(const OdDbLayerTableRecord& layer, const Property& property, OdDbObjectId viewport) {
  auto stored = record(layer, property, OdDb::kForRead);
  const OdResBuf* value = stored && viewport ? find(stored->rbChain(), property, viewport) : nullptr;
  return value ? std::optional(*value) : std::nullopt;
}

// Replaces the value for a viewport, or removes it if `value` is null.
OdResBufList changed(const OdResBufList& data, const Property& property, OdDbObjectId viewport,
                     const OdResBuf::Value* value) {
  OdResBufList result;
  bool isGone = false;
  for (size_t i = 0; i < data.size(); ++i) {
    const bool opens = data[i].type == 102 && data[i].text().starts_with(L'{');
    // The viewport is the item right after the opening brace, so looking one item ahead decides
    // whether the whole entry is left out, including its opening.
    if (opens) isGone = i + 1 < data.size() && data[i + 1].type == viewportGroup && idOf(data[i + 1]) == viewport;
    if (!isGone) result.push_back(data[i]);
    // Must follow the line that copies the item, so that the closing brace of a dropped entry is
    // dropped too. If A and B have four items each, removing A leaves exactly the four of B.
    if (data[i].type == 102 && !opens) isGone = false;
  }
  // Empty if the viewport had the only entry, which remove() takes as the sign to erase the
  // xrecord.
  if (!value) return result;
  result.insert(result.end(),
                {{102, property.opening}, idGroup(viewportGroup, viewport), {property.group, *value}, {102, L"}"}});
  return result;
}

OdResult set(OdDbLayerTableRecord& layer, const Property& property, OdDbObjectId viewport, OdResBuf::Value value) {
  // Both checks precede the creation of the extension dictionary, so a refused call leaves the
  // layer as it was.
  if (!viewport) return eNullObjectId;
  if (!layer.database()) return eNoDatabase;
  layer.createExtensionDictionary();
  auto dictionary = open<OdDbDictionary>(layer.extensionDictionary(), OdDb::kForWrite);
  auto stored = dictionary->getAt<OdDbXrecord>(property.key, OdDb::kForWrite);
  if (!stored) stored = dictionary->setAt(property.key, std::make_unique<OdDbXrecord>());
  // Called explicitly, since an override changes the xrecord and none of the layer's own fields.
  layer.assertWriteEnabled();
  stored->setFromRbChain(changed(stored->rbChain(), property, viewport, &value));
  return eOk;
}

// Succeeds without touching the layer if there is no override for the viewport.
OdResult remove(OdDbLayerTableRecord& layer, const Property& property, OdDbObjectId viewport) {
  auto stored = record(layer, property, OdDb::kForWrite);
  if (!stored || !find(stored->rbChain(), property, viewport)) return eOk;
  layer.assertWriteEnabled();
  const OdResBufList rest = changed(stored->rbChain(), property, viewport, nullptr);
  // The xrecord goes with its last override, so no empty one stays behind.
  if (rest.empty()) return stored->erase();
  stored->setFromRbChain(rest);
  return eOk;
}
}  // namespace

bool isLayerOverride(const OdString& name) { return std::ranges::find(all, name, &Property::key) != std::end(all); }

OdCmColor OdDbLayerTableRecord::color(OdDbObjectId viewport, bool& isOverride) const {
  // Inside the class, plain `color` would mean the member function, hence the `::`. The same goes
  // for lineWeight and transparency.
  const auto value = valueOf(*this, ::color, viewport);
  isOverride = value.has_value();
  return isOverride ? OdCmColor(OdCmEntityColor(uint32_t(value->integer()))) : color_;
}
OdResult OdDbLayerTableRecord::setColor(const OdCmColor& color, OdDbObjectId viewport) {
  // The 32 bits are stored as a signed number: 0xC2FF0000 becomes -1023475712, and the cast to
  // uint32_t in color() restores the same bits. Nothing else of the color is stored, so an
  // override has no book name.
  return set(*this, ::color, viewport, int64_t(int32_t(color.color())));
}

OdDbObjectId OdDbLayerTableRecord::linetypeObjectId(OdDbObjectId viewport, bool& isOverride) const {
  const auto value = valueOf(*this, linetype, viewport);
  isOverride = value.has_value();
  return isOverride ? idOf(*value) : linetype_;
}
OdResult OdDbLayerTableRecord::setLinetypeObjectId(OdDbObjectId id, OdDbObjectId viewport) {
  // Only the value of the temporary item is used. Its group 0 is a placeholder, as changed() adds
  // the group of the property.
  return set(*this, linetype, viewport, idGroup(0, id).value);
}

OdDb::LineWeight OdDbLayerTableRecord::lineWeight(OdDbObjectId viewport, bool& isOverride) const {
  const auto value = valueOf(*this, ::lineWeight, viewport);
  isOverride = value.has_value();
  return isOverride ? OdDb::LineWeight(value->integer()) : lineWeight_;
}
OdResult OdDbLayerTableRecord::setLineWeight(OdDb::LineWeight weight, OdDbObjectId viewport) {
  return set(*this, ::lineWeight, viewport, int64_t(weight));
}

OdDbObjectId OdDbLayerTableRecord::plotStyleNameId(OdDbObjectId viewport, bool& isOverride) const {
  const auto value = valueOf(*this, plotStyle, viewport);
  isOverride = value.has_value();
  return isOverride ? idOf(*value) : plotStyle_;
}
OdString OdDbLayerTableRecord::plotStyleName(OdDbObjectId viewport, bool& isOverride) const {
  // Resolves the id first, so the name belongs to the override if there is one and to the layer's
  // own plot style otherwise; isOverride is set on the way.
  return nameOfPlotStyle(plotStyleNameId(viewport, isOverride));
}
OdResult OdDbLayerTableRecord::setPlotStyleName(OdDbObjectId id, OdDbObjectId viewport) {
  return set(*this, plotStyle, viewport, idGroup(0, id).value);
}
OdResult OdDbLayerTableRecord::setPlotStyleName(const OdString& name, OdDbObjectId viewport) {
  auto styles = database() ? database()->getPlotStyleNameDictionary() : Opened<OdDbDictionary>();
  const OdDbObjectId id = styles ? styles->getAt(name) : OdDbObjectId();
  // An unknown name sets nothing. A layer without a database ends here too, with the same error.
  return id ? setPlotStyleName(id, viewport) : eKeyNotFound;
}

OdCmTransparency OdDbLayerTableRecord::transparency(OdDbObjectId viewport, bool& isOverride) const {
  const auto value = valueOf(*this, ::transparency, viewport);
  isOverride = value.has_value();
  return isOverride ? OdCmTransparency(uint32_t(value->integer())) : transparency_;
}
OdResult OdDbLayerTableRecord::setTransparency(OdCmTransparency transparency, OdDbObjectId viewport) {
  return set(*this, ::transparency, viewport, int64_t(transparency.serializeOut()));
}

bool OdDbLayerTableRecord::hasOverrides(OdDbObjectId viewport) const {
  // Without an extension dictionary there can't be any override, so the lookups for the single
  // properties are skipped.
  return extensionDictionary() &&
         std::any_of(std::begin(all), std::end(all), [&](auto& p) { return valueOf(*this, p, viewport).has_value(); });
}

OdResult OdDbLayerTableRecord::removeViewportOverrides(OdDbObjectId viewport) {
  // Properties without an override for this viewport are passed over, as remove() does nothing for
  // them.
  for (const Property& property : all) remove(*this, property, viewport);
  return eOk;
}
OdResult OdDbLayerTableRecord::removeColorOverride(OdDbObjectId viewport) { return remove(*this, ::color, viewport); }
OdResult OdDbLayerTableRecord::removeLinetypeOverride(OdDbObjectId viewport) {
  return remove(*this, linetype, viewport);
}
OdResult OdDbLayerTableRecord::removeLineWeightOverride(OdDbObjectId viewport) {
  return remove(*this, ::lineWeight, viewport);
}
OdResult OdDbLayerTableRecord::removePlotStyleOverride(OdDbObjectId viewport) {
  return remove(*this, plotStyle, viewport);
}
OdResult OdDbLayerTableRecord::removeTransparencyOverride(OdDbObjectId viewport) {
  return remove(*this, ::transparency, viewport);
}
