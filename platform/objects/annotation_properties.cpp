// Palette properties that several annotation classes share: annotation scales, associativity, text columns, inspection
// marks and jogs of dimensions, shadows.
#include "annotation/angular_dimension.h"
#include "annotation/annotative.h"
#include "annotation/dimension_association.h"
#include "annotation/feature_control_frame.h"
#include "annotation/hatch.h"
#include "annotation/leader.h"
#include "annotation/linear_dimension.h"
#include "annotation/metric_scales.h"
#include "annotation/multileader.h"
#include "annotation/ordinate_dimension.h"
#include "annotation/radial_dimension.h"
#include "blocks/associative_array.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/named_tables.h"
#include "database/symbol_names.h"
#include "entities/mtext.h"
#include "entities/viewport.h"
#include "objects/object_access.h"

namespace {

// ---- Annotation scale ----

template <class T>
Row<T> annotative() {
  // The getter gives a plain bool, so this row has a value for objects that aren't annotative too,
  // unlike the rows built on whenAnnotative.
  return {L"Annotative", [](const T& object) { return getObjectAnnotative(&object); },
          [](T& object, bool on) {
            // The annotative state is changed through a protocol extension of the object's class,
            // not through the object. A class without that extension gets eNotApplicable.
            auto* all = query<OdDbAnnotativeObjectPE>(&object);
            return all ? all->setAnnotative(&object, on) : eNotApplicable;
          }};
}

// Calls get only for an annotative object and otherwise returns an empty optional, meaning that
// the property has no value. The callables passed in can therefore read the scale without testing
// for it themselves.
template <class V, class T, class Get>
std::optional<V> whenAnnotative(const T& object, Get get) {
  return getObjectAnnotative(&object) ? std::optional<V>(get()) : std::nullopt;
}

template <class T>
Row<T> annotationScale() {
  // Read-only, as the row has no setter. Two empty cases differ: an object that isn't annotative
  // has no value, while an annotative one without a current scale shows an empty name.
  return {L"AnnotationScale", [](const T& object) {
            return whenAnnotative<OdString>(object, [&] {
              const auto scale = getObjectCurrentAnnotataiveScale(&object);
              return scale ? scale->getName() : OdString();
            });
          }};
}

// Returns nullopt where the property doesn't apply and false where it applies but is off, which
// includes annotative objects without an orientation extension. The block reference row below
// calls it too, with the block record as the object.
template <class T>
std::optional<bool> matchesLayoutOrientation(const T& object) {
  // Attributes follow the orientation of their block.
  if (castTo<OdDbAttributeDefinition>(&object)) return std::nullopt;
  return whenAnnotative<bool>(object, [&] {
    const auto* orientation = query<OdDbPaperOrientationPE>(&object);
    return orientation && orientation->paperOrientation(&object);
  });
}
template <class T>
Row<T> matchOrientation() {
  // The getter is the function above, so whether the row has a value is decided there. The setter
  // reports eNotApplicable if the class has no orientation extension.
  return {L"MatchOrientation", matchesLayoutOrientation<T>, [](T& object, bool on) {
            auto* orientation = query<OdDbPaperOrientationPE>(&object);
            return orientation ? orientation->setPaperOrientation(&object, on) : eNotApplicable;
          }};
}

// Paper units per drawing unit at the object's current annotation scale.
double paperFactor(const OdDbObject& object) {
  // Stays 1 if the object has no current scale, so that paper and model sizes are then equal and
  // the division in the setter of onPaper has a usable divisor.
  double factor = 1;
  if (const auto scale = getObjectCurrentAnnotataiveScale(&object)) scale->getScale(factor);
  return factor;
}

// An editable size on the sheet. The corresponding size in model space is shown read-only.
template <class T>
Row<T> onPaper(const wchar_t* name, double (T::*get)() const, OdResult (T::*set)(double), double least,
               typename Row<T>::Test editable = {}) {
  // Converts in both directions with paperFactor. At 1:50 the factor is 0.02: a stored height of
  // 125 is shown as 2.5, and entering 5 stores 5 / 0.02 = 250.
  return {name,
          [get](const T& object) {
            return whenAnnotative<double>(object, [&] { return (object.*get)() * paperFactor(object); });
          },
          [set, least](T& object, double size) {
            // The limit is compared with the size as entered on paper, before the conversion to
            // model units. A size equal to the limit is accepted.
            return size < least ? eOutOfRange : (object.*set)(size / paperFactor(object));
          },
          editable};
}
template <class T>
Row<T> inModel(const wchar_t* name, double (T::*get)() const) {
  return {name, [get](const T& object) { return whenAnnotative<double>(object, [&] { return (object.*get)(); }); }};
}
// The test in onPaper is "size < least", so a limit of 0 would let zero through. This tiny
// positive limit refuses zero and negative sizes but no size of practical use.
constexpr double aboveZero = 1e-99;

const Rows<OdDbText> text{annotative<OdDbText>(), annotationScale<OdDbText>(), matchOrientation<OdDbText>(),
                          onPaper(L"PaperHeight", &OdDbText::height, &OdDbText::setHeight, aboveZero),
                          inModel(L"ModelHeight", &OdDbText::height)};
using Definition = OdDbAttributeDefinition;
// The class is given explicitly because a pointer to an inherited member has the type of the class
// that declares it, and deduction would then build rows for that base class. There is no
// orientation row, since matchesLayoutOrientation has no value for attribute definitions.
const Rows<Definition> definition{
    annotative<Definition>(), annotationScale<Definition>(),
    onPaper<Definition>(L"PaperHeight", &Definition::height, &Definition::setHeight, aboveZero),
    inModel<Definition>(L"ModelHeight", &Definition::height)};
const Rows<OdDbDimension> annotativeDimension{annotative<OdDbDimension>(), annotationScale<OdDbDimension>()};
const Rows<OdDbLeader> annotativeLeader{annotative<OdDbLeader>(), annotationScale<OdDbLeader>()};
const Rows<OdDbMLeader> multileader{annotative<OdDbMLeader>(), annotationScale<OdDbMLeader>()};
const Rows<OdDbFcf> tolerance{annotative<OdDbFcf>(), annotationScale<OdDbFcf>()};
const Rows<OdDbHatch> hatch{annotative<OdDbHatch>(), annotationScale<OdDbHatch>()};

// False for arrays and external references, which have no annotative property. Other references follow their block.
bool followsBlock(const OdDbBlockReference& reference) {
  // An array is a block reference controlled by an action body, so finding such a body is enough
  // to recognise it.
  if (OdDbAssocArrayActionBody::getControllingActionBody(&reference)) return false;
  const auto block = open<OdDbBlockTableRecord>(reference.blockTableRecord());
  // A block that can't be opened counts as an ordinary one, so the reference keeps its annotative
  // property.
  return !block || !block->isFromExternalReference();
}
const Rows<OdDbBlockReference> reference{{L"Annotative",
                                          [](const OdDbBlockReference& r) {
                                            // An empty optional means that the reference has no
                                            // such property, which is different from false for a
                                            // reference whose block simply isn't annotative.
                                            return followsBlock(r) ? std::optional<bool>(getObjectAnnotative(&r))
                                                                   : std::nullopt;
                                          }},
                                         annotationScale<OdDbBlockReference>(),
                                         {L"MatchOrientation", [](const OdDbBlockReference& r) {
                                            // The orientation is looked up on the block record,
                                            // not on the reference, and can't be changed here
                                            // because the row has no setter.
                                            const auto block = open<OdDbBlockTableRecord>(r.blockTableRecord());
                                            return block ? matchesLayoutOrientation(*block) : std::nullopt;
                                          }}};

// Changing the annotation scale of a viewport also changes its view scale.
const Rows<OdDbViewport> viewport{{L"AnnotationScale",
                                   [](const OdDbViewport& v) {
                                     const auto scale = v.annotationScale();
                                     return scale ? scale->getName() : OdString(L"1:1");
                                   },
                                   [](OdDbViewport& v, const OdString& name) {
                                     // The name and its factor are both resolved before the
                                     // viewport is touched, so an unknown name leaves the viewport
                                     // as it was.
                                     const auto scale = chosenScale(*v.database(), name);
                                     double factor = 0;
                                     // getScale returns a result code, where nonzero means
                                     // failure, and delivers the factor through its argument.
                                     if (!scale || scale->getScale(factor)) return eKeyNotFound;
                                     v.setAnnotationScale(scale.get());
                                     return v.setCustomScale(factor);
                                   },
                                   [](const OdDbViewport& v) { return !v.isLocked(); }}};

// ---- Multiline text ----

int columnsOf(const OdDbMText& text) {
  int type = OdDbMText::kNoColumns;
  text.getColumnType(type);
  return type;
}
// New columns get the width of the text.
OdResult setColumns(OdDbMText& text, int type) {
  // Works on a copy of the column settings and writes it back in one call. A width that is already
  // positive is kept, so switching between column types doesn't lose it.
  OdDbMText::Columns columns = text.columns();
  if (type != OdDbMText::kNoColumns && columns.width <= 0) {
    // Text without a defined width has 0 here, so the measured width is used instead. The gutter
    // follows from it: a width of 60 gives a gutter of 10.
    columns.width = text.width() > 0 ? text.width() : text.actualWidth();
    columns.gutter = columns.width / 6;
  }
  // Dynamic columns without individual heights share one automatic height and start with a count
  // of 0. For the other column types, and for dynamic columns with their own heights, a count of 0
  // or 1 is raised to 2, while 3 stays 3.
  const bool areOfOneHeight = type == OdDbMText::kDynamicColumns && columns.heights.empty();
  if (areOfOneHeight)
    columns.count = 0;  // as many as needed
  else if (type != OdDbMText::kNoColumns && columns.count < 2)
    columns.count = 2;
  // A failure here returns before the type is changed, so the text keeps its previous column type.
  if (const OdResult result = text.setColumns(columns)) return result;
  if (areOfOneHeight) text.setColumnAutoHeight(true);
  return text.setColumnType(type);
}
// Serves as the edit condition of PaperWidth: with columns, the width of the text as a whole can't
// be edited in that row.
bool hasNoColumns(const OdDbMText& text) { return columnsOf(text) == OdDbMText::kNoColumns; }
// Text without columns and static columns qualify without regard to the automatic flag, which
// matters for dynamic columns alone. The result is the edit condition of the two height rows.
bool hasOneHeight(const OdDbMText& text) {  // false for columns with individual heights
  bool automatic = true;
  text.getColumnAutoHeight(automatic);
  return columnsOf(text) != OdDbMText::kDynamicColumns || automatic;
}

// DefinedHeight has a value only for text that isn't annotative, and the paper and model heights
// only for text that is, so the two forms don't appear together. Width and defined height use a
// limit of 0 and so accept zero, whereas the text height must be positive.
const Rows<OdDbMText> mtext{
    annotative<OdDbMText>(),
    annotationScale<OdDbMText>(),
    matchOrientation<OdDbMText>(),
    onPaper(L"PaperHeight", &OdDbMText::textHeight, &OdDbMText::setTextHeight, aboveZero),
    inModel(L"ModelHeight", &OdDbMText::textHeight),
    {L"BackgroundMask", &OdDbMText::backgroundFillOn, &OdDbMText::setBackgroundFill},
    onPaper(L"PaperWidth", &OdDbMText::width, &OdDbMText::setWidth, 0, hasNoColumns),
    inModel(L"ModelWidth", &OdDbMText::width),
    {L"DefinedHeight",
     [](const OdDbMText& t) { return getObjectAnnotative(&t) ? std::nullopt : std::optional<double>(t.height()); },
     [](OdDbMText& t, double height) { return height < 0 ? eOutOfRange : t.setHeight(height); }, hasOneHeight},
    onPaper(L"PaperDefinedHeight", &OdDbMText::height, &OdDbMText::setHeight, 0, hasOneHeight),
    inModel(L"ModelDefinedHeight", &OdDbMText::height),
    {L"Columns", columnsOf, setColumns}};

// ---- Dimensions ----

int liveReferences(const OdDbDimAssoc& association) {
  // Looks at four fixed slots, which may be empty. A slot counts if it holds a reference that is
  // attached and whose target isn't gone, so the result lies between 0 and 4.
  int count = 0;
  for (int i = 0; i < 4; ++i) {
    const auto* reference = association.pointRef(i);
    count += reference && association.isAttached(*reference) && !reference->isGone();
  }
  return count;
}
// The number of live references at which a dimension counts as fully associative. Kinds not listed
// need 0, so for them a single live reference is enough.
int neededReferences(const OdDbDimension& dimension) {
  if (castTo<OdDb2LineAngularDimension>(&dimension)) return 4;
  if (castTo<OdDb3PointAngularDimension>(&dimension) || castTo<OdDbArcDimension>(&dimension)) return 3;
  return dynamic_cast<const LinearDimension*>(&dimension) ? 2 : 0;
}
// The Associative row passes these values on as plain integers, so their order is part of what the
// row delivers.
enum Associativity { kFollows, kStandsAlone, kFollowsInPart };
int associativityOf(const OdDbDimension& dimension) {
  const auto association = open<OdDbDimAssoc>(kvdbGetDimAssocId(&dimension));
  const int live = association ? liveReferences(*association) : 0;
  // Zero is tested first, because a kind that needs 0 references would otherwise count as
  // following with none. With 3 live references, a two-line angular dimension, which needs 4,
  // follows in part, and a three-point one follows.
  return !live ? kStandsAlone : live < neededReferences(dimension) ? kFollowsInPart : kFollows;
}

// Reads a value from extended data of the form {application} {variable} {value}, possibly preceded by others. If the
// dimension has none, its dimension style is used.
std::optional<OdResBuf> extraValue(const OdDbObject* object, const wchar_t* application, int variable) {
  // A null object is allowed and gives an empty list, which lets jogHeight pass a style that
  // couldn't be opened.
  const OdResBufList data = object ? object->xData(application) : OdResBufList();
  // The condition i + 1 < size ensures that a value follows the variable. Written as an addition
  // it also holds for an empty list, where size - 1 would wrap around.
  for (size_t i = 0; i + 1 < data.size(); ++i) {
    if (data[i].type == 1070 && data[i].integer() == variable) return data[i + 1];
  }
  return std::nullopt;
}
// Replaces the value in place if the variable is already stored with the same type, leaving the
// other entries alone. Otherwise it writes a new list in which the entries of "before" precede the
// variable.
OdResult setExtraValue(OdDbDimension& dimension, const wchar_t* application, int variable, const OdResBuf& value,
                       const OdResBufList& before = {}) {
  OdResBufList data = dimension.xData(application);
  for (size_t i = 0; i + 1 < data.size(); ++i) {
    if (data[i].type != 1070 || data[i].integer() != variable || data[i + 1].type != value.type) continue;
    data[i + 1] = value;
    return dimension.setXData(data);
  }
  // Extended data can only be attached under a registered application name, so the name is
  // registered before setXData.
  kvdbRegApp(application);
  // The new list replaces what was read. For a jog height of 2 it is 1001 with the application
  // name, 1070 387, 1070 1, 1070 388 and 1040 2.0.
  data = {{1001, application}};
  data.insert(data.end(), before.begin(), before.end());
  data.push_back({1070, variable});
  data.push_back(value);
  return dimension.setXData(data);
}
constexpr wchar_t alignmentData[] = L"ACAD_DSTYLE_DIMTALN", jogData[] = L"ACAD_DSTYLE_DIMJAG";

double jogHeight(const OdDbDimension& dimension) {
  const auto style = open<OdDbDimStyleTableRecord>(dimension.dimensionStyle());
  // The dimension's own value wins over that of its style, and 1.5 applies if neither has one.
  const auto own = extraValue(&dimension, jogData, 388), common = extraValue(style.get(), jogData, 388);
  return own ? own->real() : common ? common->real() : 1.5;
}
template <class T>
Row<T> jogRow() {
  return {L"JogHeight", [](const T& d) { return d.jogSymbolOn() ? std::optional<double>(jogHeight(d)) : std::nullopt; },
          [](T& d, double factor) {
            // Written as a negation so that NaN is refused along with zero and negative factors.
            if (!(factor > 0)) return eOutOfRange;
            return setExtraValue(d, jogData, 388, {1040, factor}, {{1070, 387}, {1070, 1}});
          }};
}
const Rows<OdDbAlignedDimension> aligned{jogRow<OdDbAlignedDimension>()};
const Rows<OdDbRotatedDimension> rotated{jogRow<OdDbRotatedDimension>()};

// Shown only if the dimension has an inspection mark.
Row<OdDbDimension> inspectionText(const wchar_t* name, const OdString& (OdDbDimension::*get)() const,
                                  OdResult (OdDbDimension::*set)(const OdString&), int bit) {
  return {name,
          [get](const OdDbDimension& d) { return d.inspection() ? std::optional<OdString>((d.*get)()) : std::nullopt; },
          [set, bit](OdDbDimension& d, const OdString& text) {
            // The bit in the frame records whether this text is shown, so it must change together
            // with the text: an empty text clears it, another one sets it, and the remaining bits
            // stay.
            const int frame = d.inspectionFrame();
            d.setInspectionFrame(text.empty() ? frame & ~bit : frame | bit);
            return (d.*set)(text);
          }};
}
// The three lowest bits of the inspection frame hold the shape, and the setter of InspectionShape
// replaces only these. Shape 4 in a frame of 10 gives (10 & ~7) | 4 = 12, so the bit of value 8 is
// kept.
constexpr int frameShape = 7;

const Rows<OdDbDimension> dimension{
    {L"Associative", associativityOf},
    {L"TextDirection", [](const OdDbDimension& d) { return int(d.dimtxtdirection()); },
     [](OdDbDimension& d, int direction) { return d.setDimtxtdirection(direction == 1); }},
    {L"ToleranceAlignment",
     [](const OdDbDimension& d) {
       // Unlike the jog height, this value isn't looked up in the dimension style. Without own
       // data the row shows 0.
       const auto value = extraValue(&d, alignmentData, 392);
       return value ? int(value->integer()) : 0;
     },
     [](OdDbDimension& d, int how) {
       return setExtraValue(d, alignmentData, 392, {1070, how});
     }},
    {L"InspectionShape",
     [](const OdDbDimension& d) {
       return d.inspection() ? std::optional<int>(d.inspectionFrame() & frameShape) : std::nullopt;
     },
     [](OdDbDimension& d, int shape) { return d.setInspectionFrame((d.inspectionFrame() & ~frameShape) | shape); }},
    inspectionText(L"InspectionLabel", &OdDbDimension::inspectionLabel, &OdDbDimension::setInspectionLabel,
                   OdDbDimension::kLabelShown),
    inspectionText(L"InspectionRate", &OdDbDimension::inspectionRate, &OdDbDimension::setInspectionRate,
                   OdDbDimension::kRateShown)};

// Tests only that an association exists. Its references aren't counted as they are for dimensions.
const Rows<OdDbLeader> leader{{L"Associative", [](const OdDbLeader& l) { return !kvdbGetDimAssocId(&l).isNull(); }}};

// ---- Extension arcs of radial dimensions ----

OdString linetypeName(OdDbObjectId id) { return id ? nameOfObject(id) : OdString(L"ByBlock"); }
// Reverses linetypeName, where a null ID is shown as ByBlock. An object that isn't in a database
// also gets a null ID, as there is no table to search.
OdDbObjectId linetypeNamed(const OdDbObject& object, const OdString& name) {  // null: by block
  return object.database() ? namedObject(*object.database(), NameOf::kLinetype, name, false) : OdDbObjectId();
}
template <class T>
bool hasExtensionArc(const T& d) {
  // The dimension variable suppresses the line, so its meaning is inverted here and again in the
  // setter of ExtLineShown.
  return !d.dimse1();
}
template <class T>
Rows<T> extensionArc() {
  // Used as the edit condition of the rows below: they keep showing their values while the arc is
  // hidden, but can be edited only while it is shown.
  const typename Row<T>::Test shown = hasExtensionArc<T>;
  return {{L"ExtLineShown", hasExtensionArc<T>, [](T& d, bool on) { return d.setDimse1(!on); }},
          {L"ExtLineColor", [](const T& d) { return d.dimclre(); },
           [](T& d, const OdCmColor& color) { return d.setDimclre(color); }, shown},
          {L"ExtLineLineweight", [](const T& d) { return d.dimlwe(); },
           [](T& d, int weight) { return d.setDimlwe(weight); }, shown},
          {L"ExtLineLinetype", [](const T& d) { return linetypeName(d.dimltex1()); },
           [](T& d, const OdString& name) { return d.setDimltex1(linetypeNamed(d, name)); }, shown},
          {L"ExtLineExtension", [](const T& d) { return d.dimexe(); },
           [](T& d, double size) { return d.setDimexe(size); }, shown},
          {L"ExtLineOffset", [](const T& d) { return d.dimexo(); }, [](T& d, double size) { return d.setDimexo(size); },
           shown}};
}
const Rows<OdDbRadialDimension> radius = extensionArc<OdDbRadialDimension>();
const Rows<OdDbDiametricDimension> diameter = extensionArc<OdDbDiametricDimension>();
const Rows<OdDbRadialDimensionLarge> jogged = extensionArc<OdDbRadialDimensionLarge>();
// Ordinate dimensions use the linetype variable of the second extension line, whereas the radial
// kinds above use that of the first.
const Rows<OdDbOrdinateDimension> ordinate{
    {L"ExtLineLinetype", [](const OdDbOrdinateDimension& d) { return linetypeName(d.dimltex2()); },
     [](OdDbOrdinateDimension& d, const OdString& name) { return d.setDimltex2(linetypeNamed(d, name)); }}};

// ---- Shadows ----

const Rows<OdDbEntity> shadow{
    {L"ShadowDisplay", &OdDbEntity::shadowMode, [](OdDbEntity& e, int mode) { return e.setShadowMode(mode); }}};

}  // namespace
