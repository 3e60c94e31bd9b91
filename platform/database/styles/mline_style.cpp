/*
 * Holds the parallel lines of a multiline style, each with offset, colour and linetype, together
 * with fill, flags and cap angles. addElement and setElement keep the elements in descending order
 * of offset, so an index is valid only until the next change. As with materials, the name is the
 * dictionary key, or name_ if there is none. storedValues lists the DXF groups for reading and
 * writing.
 */
#include "database/styles/mline_style.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/stored_values.h"
#include "database/symbol_tables.h"

ODRX_DEFINE(OdDbMlineStyle, OdDbObject, L"MLINESTYLE")

OdResult OdDbMlineStyle::set(const OdDbMlineStyle& source, bool checkLinetypes) {
  // Works on a copy, so this style isn't touched until all linetypes are settled.
  OdArray<Element> elements = source.elements_;
  // A style that isn't in a drawing yet is matched against the working one.
  OdDbDatabase* drawing = database() ? database() : workingDatabase();
  if (checkLinetypes && drawing) {
    auto linetypes = drawing->getSymbolTable(drawing->getLinetypeTableId());
    for (Element& element : elements) {
      auto linetype = open<OdDbSymbolTableRecord>(element.linetype);
      if (linetype && linetype->database() == drawing) continue;
      // An id from another drawing means nothing here, so the linetype of the same name replaces
      // it. If there is none, or the id can't be opened, the element gets ByLayer.
      element.linetype = linetype ? linetypes->getAt(linetype->getName()) : OdDbObjectId();
      if (!element.linetype) element.linetype = drawing->getLinetypeByLayerId();
    }
  }
  assertWriteEnabled();
  name_ = source.name();
  description_ = source.description_;
  fillColor_ = source.fillColor_;
  flags_ = source.flags_;
  startAngle_ = source.startAngle_;
  endAngle_ = source.endAngle_;
  elements_ = elements;
  return eOk;
}

OdString OdDbMlineStyle::name() const {
  const OdString key = nameOfObject(objectId());
  return key.empty() ? name_ : key;
}
OdResult OdDbMlineStyle::setName(const OdString& name) {
  // The dictionary comes first because it can refuse the name, and then name_ must not change.
  if (auto styles = open<OdDbDictionary>(ownerId(), OdDb::kForWrite)) {
    const OdString key = styles->nameAt(objectId());
    if (OdResult result = key == name ? eOk : styles->setName(key, name)) return result;
  }
  change(name_, name);
  return eOk;
}

void OdDbMlineStyle::setDescription(const OdString& text) { change(description_, text); }
void OdDbMlineStyle::setFillColor(const OdCmColor& color) { change(fillColor_, color); }
void OdDbMlineStyle::setFlag(int bit, bool on) { change(flags_, on ? flags_ | bit : flags_ & ~bit); }

// Allows 10° to 170°, as π/18 is 10°. The tolerance admits limits that were rounded in a
// conversion from degrees.
static bool isCapAngle(double angle) { return angle >= OdaPI / 18 - 1e-9 && angle <= OdaPI * 17 / 18 + 1e-9; }

OdResult OdDbMlineStyle::setStartAngle(double angle) {
  if (!isCapAngle(angle)) return eOutOfRange;
  change(startAngle_, angle);
  return eOk;
}
OdResult OdDbMlineStyle::setEndAngle(double angle) {
  if (!isCapAngle(angle)) return eOutOfRange;
  change(endAngle_, angle);
  return eOk;
}

OdResult OdDbMlineStyle::addElement(int& index, double offset, const OdCmColor& color, OdDbObjectId linetype) {
  assertWriteEnabled();
  // Finds the first smaller offset, so an equal one goes behind those present: adding 0 to 0.5, 0,
  // -0.5 returns index 2. The search needs the descending order.
  const auto at = std::partition_point(elements_.begin(), elements_.end(),
                                       [&](const Element& element) { return !(element.offset < offset); });
  index = int(at - elements_.begin());
  elements_.insert(at, {offset, color, linetype});
  return eOk;
}

OdResult OdDbMlineStyle::setElement(int i, double offset, const OdCmColor& color, OdDbObjectId linetype) {
  if (i < 0 || i >= numElements()) return eInvalidIndex;
  assertWriteEnabled();
  elements_[i] = {offset, color, linetype};
  // The changed element may move: with offsets 0.5, 0, -0.5, setting element 0 to -1 puts it at
  // index 2.
  std::stable_sort(elements_.begin(), elements_.end(),
                   [](const Element& a, const Element& b) { return a.offset > b.offset; });
  return eOk;
}

OdResult OdDbMlineStyle::removeElementAt(int i) {
  if (i < 0 || i >= numElements()) return eInvalidIndex;
  assertWriteEnabled();
  elements_.removeAt(i);
  return eOk;
}

// ---- Serialisation ----

template <class Self, class Row>
void OdDbMlineStyle::storedValues(Self& s, const Row& row) {
  // If name_ is "STANDARD" and the key "Standard", the capitals are written. After the key changes
  // to another word, the key is written.
  row.derived(2, [&] {  // some programs write it in capitals, but not in the dictionary
    const OdString name = s.name();
    return equalNoCase(name, s.name_) ? s.name_ : name;
  });
  row.alsoRead(2, s.name_);
  row(70, s.flags_);
  row(3, s.description_);
  // Group 62 is used twice. Before the first element it is the fill colour, afterwards the colour
  // of an element, so reading must stop taking it here once there are elements.
  if (!row.isReading || s.elements_.isEmpty()) row(62, s.fillColor_);
  row(51, s.startAngle_, angle);
  row(52, s.endAngle_, angle);
  row.derived(71, s.numElements());
  row.each(49, s.elements_, [](auto& element, const Row& row) {
    row(49, element.offset);
    row(62, element.color);
    row(6, element.linetype, byName<NameOf::kLinetype>);
  });
}
STORED_BY_ROWS(OdDbMlineStyle, OdDbObject, L"AcDbMlineStyle")
