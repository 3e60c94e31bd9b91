// Palette properties of dimensions, leaders and tolerances. Rows named like a dimension variable show that variable.
#include "annotation/angular_dimension.h"
#include "annotation/feature_control_frame.h"
#include "annotation/leader.h"
#include "annotation/linear_dimension.h"
#include "annotation/ordinate_dimension.h"
#include "annotation/radial_dimension.h"
#include "core/translation.h"
#include "database/database.h"
#include "database/named_tables.h"
#include "database/styles/tolerance_method.h"
#include "editor/coordinates.h"
#include "objects/object_access.h"

namespace {

// Selects the dimensions for which a row is shown.
using Which = bool (*)(const OdDbObject&);
// True when the object is of one of the listed classes or of a class derived from one, since
// isKindOf also accepts derived classes. The fold stops at the first match.
template <class... T>
bool isOneOf(const OdDbObject& object) {
  return (object.isKindOf(T::desc()) || ...);
}
// The instantiation is held as a plain function pointer, so it can be called directly and also
// passed as a Which.
constexpr Which isAngular = isOneOf<OdDb2LineAngularDimension, OdDb3PointAngularDimension>;
bool hasTwoLines(const OdDbObject& dimension) {  // have two extension lines: linear, angular and arc length dimensions
  return isAngular(dimension) || isOneOf<OdDbAlignedDimension, OdDbRotatedDimension, OdDbArcDimension>(dimension);
}
// Hides rows about arrowheads and the dimension line, which are of no use for ordinate dimensions.
bool isNotOrdinate(const OdDbObject& d) { return !isOneOf<OdDbOrdinateDimension>(d); }
// Radial, jogged radial and diametric dimensions drop the extension line rows that use this test.
// Ordinate dimensions keep them, which is why hasTwoLines would be too narrow there.
bool isNotRound(const OdDbObject& d) {
  return !isOneOf<OdDbRadialDimension, OdDbRadialDimensionLarge, OdDbDiametricDimension>(d);
}
bool isNotAngular(const OdDbObject& d) { return !isAngular(d); }
// Diametric dimensions pass, as they can have an arrowhead at both ends. Radial ones fail and show
// only the DIMBLK2 row.
bool hasFirstArrow(const OdDbObject& d) {
  return !isOneOf<OdDbOrdinateDimension, OdDbRadialDimension, OdDbRadialDimensionLarge>(d);
}
// Stands in where no restriction is wanted, because variable and zeroBit call their predicate
// without a null check.
bool isAny(const OdDbObject&) { return true; }

// Turns a block name into its place in arrowheadBlocks, 0 to 19, ignoring case. The table must
// keep its order, since write uses the same places to find the name again.
int arrowPlace(const OdString& block) {
  for (int i = 0; i < 20; ++i) {
    if (equalNoCase(arrowheadBlocks[i], block)) return i;
  }
  // Means a block outside the table, that is, a user-defined arrowhead. write does not accept 20
  // as a number; such an arrowhead has to be set by its block name.
  return 20;
}

// Converts a stored setting to the form shown in the palette. The kind of the variable decides
// which alternative is taken out of the value, so kind and stored type must agree, or std::get
// throws.
PropertyValue read(const DimensionSettings& settings, Dim which) {
  const DimensionValue value = settings.value(which);
  switch (dimensionVariable(which).kind) {
    case DimensionVariable::kBool:
      // Switches are stored as int; the comparison makes the property a real bool, and write turns
      // it back into an int.
      return std::get<int>(value) != 0;
    case DimensionVariable::kShort:
      return std::get<int>(value);
    case DimensionVariable::kReal:
      return std::get<double>(value);
    case DimensionVariable::kText:
      return std::get<OdString>(value);
    case DimensionVariable::kColor:
      return std::get<OdCmColor>(value);
    case DimensionVariable::kArrow:
      // The setting holds the id of a block, while the palette works with a place in the list: id
      // to name, then name to place.
      return arrowPlace(nameOfObject(std::get<OdDbObjectId>(value)));
    default: {
      const OdString name = nameOfObject(std::get<OdDbObjectId>(value));
      // Linetypes and text styles are shown by name. Only a linetype without a name is shown as
      // ByBlock; a text style without a name stays empty.
      return name.empty() && dimensionVariable(which).kind == DimensionVariable::kLinetype ? OdString(L"ByBlock")
                                                                                           : name;
    }
  }
}

// The counterpart of read: checks that the value fits the kind of the variable, converts it and
// stores it. A value of the wrong type gives eInvalidInput and leaves the setting alone. The
// drawing may be null unless a linetype or text style has to be found by name.
OdResult write(DimensionSettings& settings, OdDbDatabase* drawing, Dim which, const PropertyValue& value) {
  const auto kind = dimensionVariable(which).kind;
  if (kind == DimensionVariable::kBool) {
    const auto on = fromProperty<bool>(value);
    return on ? settings.setValue(which, int(*on)) : eInvalidInput;
  }
  if (kind == DimensionVariable::kShort) {
    const auto number = fromProperty<int>(value);
    return number ? settings.setValue(which, *number) : eInvalidInput;
  }
  if (kind == DimensionVariable::kReal) {
    const auto number = fromProperty<double>(value);
    return number ? settings.setValue(which, *number) : eInvalidInput;
  }
  if (kind == DimensionVariable::kColor) {
    const auto color = fromProperty<OdCmColor>(value);
    return color ? settings.setValue(which, *color) : eInvalidInput;
  }
  if (kind == DimensionVariable::kArrow) {
    const auto place = fromProperty<int>(value);
    const auto block = fromProperty<OdString>(value);  // a user-defined arrowhead
    // Without a block name there must be a place from 0 to 19. This check also makes it valid to
    // dereference place in the next statement.
    if (!block && (!place || *place < 0 || *place > 19)) return eOutOfRange;
    const OdString name = block ? *block : OdString(arrowheadBlocks[*place]);
    // Arrowheads are set by block name through their own setters, not by id through setValue.
    // Whatever is neither DIMBLK1 nor DIMBLK2 ends up in the leader's arrowhead, so a further
    // arrow variable would need its own branch here.
    return which == Dim::DIMBLK1   ? settings.setDimblk1(name)
           : which == Dim::DIMBLK2 ? settings.setDimblk2(name)
                                   : settings.setDimldrblk(name);
  }
  const auto text = fromProperty<OdString>(value);
  if (!text) return eInvalidInput;
  // Plain text has to return before the database check, since it can be set on an object that is
  // in no drawing.
  if (kind == DimensionVariable::kText) return settings.setValue(which, *text);
  if (!drawing) return eNoDatabase;
  const OdDbObjectId id = namedObject(
      *drawing, kind == DimensionVariable::kLinetype ? NameOf::kLinetype : NameOf::kTextStyle, *text, false);
  // A name that is not found gives a null id. It is reported as eKeyNotFound instead of being
  // stored, so the old linetype or text style remains.
  return id ? settings.setValue(which, id) : eKeyNotFound;
}

// These two variables count only while DIMSAH is on; otherwise both ends use DIMBLK. The getter
// and setter of variable both depend on this.
bool isArrowOfOneEnd(Dim which) { return which == Dim::DIMBLK1 || which == Dim::DIMBLK2; }

// Builds the row for one dimension variable, named after it. The getter returns an empty optional
// when the predicate rejects the object; the setter does not ask the predicate. For the arrowhead
// of one end, the getter shows DIMBLK as long as DIMSAH is off, because that is the block in
// effect.
template <class T>
Row<T> variable(Dim which, Which shown = isAny) {
  return {dimensionVariable(which).name,
          [which, shown](const T& object) {
            if (!shown(object)) return std::optional<PropertyValue>();
            const bool isForBoth = isArrowOfOneEnd(which) && !object.dimsah();
            return std::optional(read(object, isForBoth ? Dim::DIMBLK : which));
          },
          [which](T& object, const PropertyValue& value) {
            if (isArrowOfOneEnd(which) && !object.dimsah()) {  // separate arrowheads: keep that of the other end
              // DIMBLK1 and DIMBLK2 may hold other blocks while DIMSAH is off, so both get the
              // common one before the switch is turned on. With DIMBLK a dot and place 3 chosen
              // for DIMBLK1, both ends first become dots, then write replaces the first; the
              // second stays a dot.
              const DimensionValue both = object.value(Dim::DIMBLK);
              object.setValue(Dim::DIMBLK1, both);
              object.setValue(Dim::DIMBLK2, both);
              object.setDimsah(true);
            }
            return write(object, object.database(), which, value);
          }};
}

// Shows the dimension style by name and applies another one through applyDimensionStyle, for any
// class with a dimensionStyle.
template <class T>
Row<T> styleRow() {
  return {L"StyleName", [](const T& object) { return nameOfObject(object.dimensionStyle()); },
          [](T& object, const OdString& name) {
            // The style is looked up in the object's own drawing. An object without a drawing gets
            // a null id and so the same eKeyNotFound as an unknown name.
            const OdDbObjectId style =
                object.database() ? namedObject(*object.database(), NameOf::kDimStyle, name, false) : OdDbObjectId();
            return style ? applyDimensionStyle(object, style) : eKeyNotFound;
          }};
}

// The text before or after the placeholder of the measured value, as in "ca. <> mm".
Row<OdDbDimension> around(const wchar_t* name, Dim which, const wchar_t* sign, bool before) {
  // The row keeps only the pointer to the sign, so it must outlive the row, as a string literal
  // does. The sign must be two characters long, because the code skips exactly two to reach the
  // suffix.
  return {name,
          [=](const OdDbDimension& d) {
            const OdString text = std::get<OdString>(d.value(which));
            const int at = text.indexOf(sign);
            // For "ca. <> mm" the sign is at 4: the prefix is the first 4 characters, "ca. ", and
            // the suffix starts at 6, " mm". Text without the sign counts entirely as suffix.
            return at < 0 ? (before ? OdString() : text) : before ? text.left(at) : text.mid(at + 2);
          },
          [=](OdDbDimension& d, const OdString& part) {
            const OdString text = std::get<OdString>(d.value(which));
            const int at = text.indexOf(sign);
            // When the suffix is being set and there is no sign, at is -1; std::max makes the kept
            // prefix empty.
            const OdString first = before ? part : text.left(std::max(at, 0));
            const OdString last = !before ? part : at < 0 ? text : OdString(text.mid(at + 2));
            // The sign is needed only to divide off a prefix. Clearing the prefix of "ca. <> mm"
            // stores " mm", which reads back as the suffix; clearing its suffix stores "ca. <>".
            return d.setValue(which, first.empty() ? last : OdString(first + sign + last));
          }};
}

// Suppressed zeros: bit 4 leading, bit 8 trailing. The lowest two bits are for feet and inches; 0 suppresses both.
Row<OdDbDimension> zeroBit(const wchar_t* name, Dim which, int bit, Which shown = isAny) {
  // Shows a single bit of the variable as a switch and leaves the others as they are: clearing 4
  // in 12 stores 8.
  return {name,
          [=](const OdDbDimension& d) {
            return shown(d) ? std::optional((std::get<int>(d.value(which)) & bit) != 0) : std::nullopt;
          },
          [=](OdDbDimension& d, bool on) {
            const int value = std::get<int>(d.value(which));
            return d.setValue(which, on ? value | bit : value & ~bit);
          }};
}
// The two low bits form one code and cannot be switched singly like those of zeroBit: 0 suppresses
// feet and inches, 1 neither, 2 only inches, 3 only feet.
Row<OdDbDimension> zeroUnit(const wchar_t* name, Dim which, bool feet) {
  return {name,
          [=](const OdDbDimension& d) {
            const int low = std::get<int>(d.value(which)) & 3;
            return low == 0 || low == (feet ? 3 : 2);
          },
          [=](OdDbDimension& d, bool on) {
            const int value = std::get<int>(d.value(which)), low = value & 3;
            // Takes the new state for the unit being set and decodes the other from the old code,
            // so that it is kept. With 12, both units are suppressed; turning feet off leaves
            // inches suppressed, code 2, and stores 14.
            const bool noFeet = feet ? on : low == 0 || low == 3, noInches = feet ? low == 0 || low == 2 : on;
            return d.setValue(which, (value & ~3) | (noFeet && noInches ? 0 : noFeet ? 3 : noInches ? 2 : 1));
          }};
}

// Text background: none, the drawing's background colour, or another colour.
OdString fillName(bool isBackground) { return translatedCaption(isBackground ? L"Background" : L"None"); }
// Gives a caption for fill modes 0 and 1 and the colour itself for the rest, so the property
// changes its type with the mode.
PropertyValue textFill(const OdDbDimension& d) {
  return d.dimtfill() < 2 ? PropertyValue(fillName(d.dimtfill() == 1)) : PropertyValue(d.dimtfillclr());
}
// Text selects a mode and a colour selects a coloured fill. Text is compared with the translated
// caption of Background, ignoring case; any other text turns the fill off.
OdResult setTextFill(OdDbDimension& d, const PropertyValue& value) {
  if (const auto* text = std::get_if<OdString>(&value))
    return d.setDimtfill(equalNoCase(*text, fillName(true)) ? 1 : 0);
  const auto* color = std::get_if<OdCmColor>(&value);
  if (!color) return eInvalidInput;
  // The mode changes to 2 only once the colour has been accepted; a failure returns early with the
  // old mode in place.
  if (const OdResult result = d.setDimtfillclr(*color)) return result;
  return d.setDimtfill(2);
}

// A function pointer does not carry default arguments, so calls through this short name must pass
// a predicate, even if it is isAny.
constexpr auto of = variable<OdDbDimension>;
// Rows for dimensions in general; the predicates hide those that don't suit a class. The table is
// built during static initialization, when dimensionVariable is already called for the names. The
// setters of DIMTM and DIMTP hand over the other deviation and the current method as well, so that
// changing one limit keeps the rest.
const Rows<OdDbDimension> dimension{
    styleRow<OdDbDimension>(),
    of(Dim::DIMBLK1, hasFirstArrow),
    of(Dim::DIMBLK2, isNotOrdinate),
    of(Dim::DIMASZ, isNotOrdinate),
    of(Dim::DIMSD1, hasTwoLines),
    of(Dim::DIMSD2, hasTwoLines),
    of(Dim::DIMCLRD, isNotOrdinate),
    of(Dim::DIMLTYPE, isNotOrdinate),
    of(Dim::DIMLWD, isNotOrdinate),
    of(Dim::DIMDLE, hasTwoLines),
    of(Dim::DIMSE1, hasTwoLines),
    of(Dim::DIMSE2, hasTwoLines),
    of(Dim::DIMCLRE, isNotRound),
    of(Dim::DIMLTEX1, hasTwoLines),
    of(Dim::DIMLTEX2, hasTwoLines),
    of(Dim::DIMLWE, isNotRound),
    of(Dim::DIMFXLON, hasTwoLines),
    of(Dim::DIMFXL, hasTwoLines),
    of(Dim::DIMEXO, isNotRound),
    of(Dim::DIMEXE, hasTwoLines),
    {L"DIMTFILLCLR", textFill, setTextFill},
    {L"Measurement", &OdDbDimension::measurement},
    {L"TextOverride", [](const OdDbDimension& d) { return OdString(d.dimensionText()); },
     &OdDbDimension::setDimensionText},
    of(Dim::DIMTXSTY, isAny),
    of(Dim::DIMTXT, isAny),
    of(Dim::DIMCLRT, isAny),
    {L"DIMGAP", [](const OdDbDimension& d) { return std::abs(d.dimgap()); },  // negative for basic dimensions
     [](OdDbDimension& d, double gap) {
       // Keeps the sign that marks a basic dimension: entering 0.2 stores -0.2 there, while the
       // getter goes on showing 0.2.
       return d.setDimgap(toleranceMethod(d) == kBasicTolerance ? -std::abs(gap) : gap);
     }},
    of(Dim::DIMTAD, isAny),
    of(Dim::DIMJUST, hasTwoLines),
    of(Dim::DIMTIH, isAny),
    of(Dim::DIMTOH, isAny),
    {L"TextPosition", &OdDbDimension::textPosition,
     [](OdDbDimension& d, const OdGePoint3d& point) {
       // The point arrives in world coordinates. Only x and y in the user coordinate system are
       // passed on; the present text position and the normal go with them to determine the plane.
       const OdGePoint3d wanted = kvdbWcs2Ucs(point);
       d.setTextPosition(placeInPlane(wanted.x, wanted.y, d.textPosition(), d.normal()));
       // Makes the dimension use the position just set instead of the default place of its text.
       return d.useSetTextPosition();
     }},
    {L"TextRotation", &OdDbDimension::textRotation, &OdDbDimension::setTextRotation},
    of(Dim::DIMSCALE, isAny),
    of(Dim::DIMATFIT, isAny),
    of(Dim::DIMTIX, isAny),
    of(Dim::DIMSOXD, isAny),
    of(Dim::DIMTOFL, isAny),
    of(Dim::DIMTMOVE, isAny),
    of(Dim::DIMLUNIT, isNotAngular),
    of(Dim::DIMDEC, isNotAngular),
    of(Dim::DIMFRAC, isNotAngular),
    {L"DIMDSEP", [](const OdDbDimension& d) { return OdString(1, wchar_t(d.dimdsep())); },
     [](OdDbDimension& d, const OdString& text) {
       // The separator is stored as a character code, so exactly one character is accepted; empty
       // or longer text gives eOutOfRange.
       return text.size() == 1 ? d.setDimdsep(int(text[0])) : eOutOfRange;
     }},
    around(L"DimPrefix", Dim::DIMPOST, L"<>", true),
    around(L"DimSuffix", Dim::DIMPOST, L"<>", false),
    of(Dim::DIMRND, isNotAngular),
    of(Dim::DIMLFAC, isNotAngular),
    of(Dim::DIMMZF, isNotAngular),
    of(Dim::DIMMZS, isNotAngular),
    zeroBit(L"DIMZINLeading", Dim::DIMZIN, 4),
    zeroBit(L"DIMZINTrailing", Dim::DIMZIN, 8),
    zeroUnit(L"DIMZINFeet", Dim::DIMZIN, true),
    zeroUnit(L"DIMZINInches", Dim::DIMZIN, false),
    of(Dim::DIMALT, isAny),
    of(Dim::DIMALTU, isAny),
    of(Dim::DIMALTD, isAny),
    of(Dim::DIMALTF, isAny),
    of(Dim::DIMALTRND, isAny),
    around(L"AltPrefix", Dim::DIMAPOST, L"[]", true),
    around(L"AltSuffix", Dim::DIMAPOST, L"[]", false),
    of(Dim::DIMALTMZF, isAny),
    of(Dim::DIMALTMZS, isAny),
    zeroBit(L"DIMALTZLeading", Dim::DIMALTZ, 4),
    zeroBit(L"DIMALTZTrailing", Dim::DIMALTZ, 8),
    zeroUnit(L"DIMALTZFeet", Dim::DIMALTZ, true),
    zeroUnit(L"DIMALTZInches", Dim::DIMALTZ, false),
    {L"ToleranceKind", toleranceMethod<OdDbDimension>, setToleranceMethod<OdDbDimension>},
    {L"DIMTM", &OdDbDimension::dimtm,
     [](OdDbDimension& d, double lower) { return setDeviations(d, toleranceMethod(d), d.dimtp(), lower); },
     [](const OdDbDimension& d) { return toleranceMethod(d) != kSymmetricalTolerance; }},
    {L"DIMTP", &OdDbDimension::dimtp,
     [](OdDbDimension& d, double upper) { return setDeviations(d, toleranceMethod(d), upper, d.dimtm()); }},
    of(Dim::DIMTDEC, isAny),
    of(Dim::DIMTFAC, isAny),
    of(Dim::DIMTOLJ, isAny),
    zeroBit(L"DIMTZINLeading", Dim::DIMTZIN, 4),
    zeroBit(L"DIMTZINTrailing", Dim::DIMTZIN, 8),
    zeroUnit(L"DIMTZINFeet", Dim::DIMTZIN, true),
    zeroUnit(L"DIMTZINInches", Dim::DIMTZIN, false),
    of(Dim::DIMALTTD, isAny),
    zeroBit(L"DIMALTTZLeading", Dim::DIMALTTZ, 4),
    zeroBit(L"DIMALTTZTrailing", Dim::DIMALTTZ, 8),
    zeroUnit(L"DIMALTTZFeet", Dim::DIMALTTZ, true),
    zeroUnit(L"DIMALTTZInches", Dim::DIMALTTZ, false)};

// Angle units, precision and zero suppression for both angular classes, in place of the length
// rows that isNotAngular hides. A template is needed because rows are typed by class.
template <class T>
Rows<T> angular() {
  return {{L"Measurement", &T::measurement},
          variable<T>(Dim::DIMAUNIT),
          variable<T>(Dim::DIMADEC),
          variable<T>(Dim::DIMAZIN)};
}
const Rows<OdDb2LineAngularDimension> twoLines = angular<OdDb2LineAngularDimension>();
const Rows<OdDb3PointAngularDimension> threePoints = angular<OdDb3PointAngularDimension>();

const Rows<OdDbArcDimension> arcLength{variable<OdDbArcDimension>(Dim::DIMARCSYM),
                                       {L"HasLeader", &OdDbArcDimension::hasLeader, &OdDbArcDimension::setHasLeader}};

// DIMCEN: positive for a centre mark of that size, negative for centre lines.
template <class T>
Row<T> centerMark() {
  // The sign of DIMCEN gives the kind: 0 for a mark, 1 for lines, 2 for neither.
  return {L"CenterMark", [](const T& d) { return d.dimcen() > 0   ? 0
                                                 : d.dimcen() < 0 ? 1
                                                                  : 2; },
          [](T& d, int kind) {
            // Changing the kind keeps the size, so -0.2 becomes 0.2 for a mark. A DIMCEN of 0 has
            // no size to keep, and 0.09 is used: choosing lines then stores -0.09.
            const double size = d.dimcen() ? std::abs(d.dimcen()) : 0.09;
            return d.setDimcen(kind == 0 ? size : kind == 1 ? -size : 0);
          }};
}
template <class T>
Row<T> centerMarkSize() {
  // Shows the size without its sign and keeps the kind when it changes: 0.2 entered over -0.09
  // stores -0.2. From 0, a positive size gives a centre mark; entering 0 makes the kind read as 2.
  return {L"CenterMarkSize", [](const T& d) { return std::abs(d.dimcen()); },
          [](T& d, double size) { return size < 0 ? eOutOfRange : d.setDimcen(d.dimcen() < 0 ? -size : size); }};
}
const Rows<OdDbRadialDimension> radius{centerMark<OdDbRadialDimension>(), centerMarkSize<OdDbRadialDimension>()};
const Rows<OdDbDiametricDimension> diameter{centerMark<OdDbDiametricDimension>(),
                                            centerMarkSize<OdDbDiametricDimension>()};
using Jogged = OdDbRadialDimensionLarge;
const Rows<Jogged> jogged{{L"JogAngle", &Jogged::jogAngle, &Jogged::setJogAngle},
                          {L"OverrideCenter", &Jogged::overrideCenter, &Jogged::setOverrideCenter},
                          {L"JogPoint", &Jogged::jogPoint, &Jogged::setJogPoint}};

// Unlike dimensions, leaders have a single arrowhead, DIMLDRBLK, and their DIMGAP is shown as
// stored, sign included.
const Rows<OdDbLeader> leader{
    styleRow<OdDbLeader>(),
    {L"LeaderType", [](const OdDbLeader& l) { return (l.isArrowHeadEnabled() ? 2 : 0) + (l.isSplined() ? 1 : 0); },
     [](OdDbLeader& l, int type) {
       // LeaderType combines two choices: 2 stands for the arrowhead and 1 for a spline. Type 3 is
       // a spline with an arrowhead, type 2 a straight leader with one.
       l.enableArrowHead(type >= 2);
       return type % 2 ? l.setToSplineLeader() : l.setToStraightLeader();
     }},
    variable<OdDbLeader>(Dim::DIMLDRBLK),
    variable<OdDbLeader>(Dim::DIMASZ),
    variable<OdDbLeader>(Dim::DIMCLRD),
    variable<OdDbLeader>(Dim::DIMLWD),
    variable<OdDbLeader>(Dim::DIMGAP),
    variable<OdDbLeader>(Dim::DIMTAD),
    variable<OdDbLeader>(Dim::DIMSCALE),
    {L"Coordinates", &OdDbLeader::numVertices,
     [](const OdDbLeader& l, int i) {
       // Vertices are stored in world coordinates but shown and edited in the user coordinate
       // system, so the setter has to convert back.
       const OdGePoint3d ucs = kvdbWcs2Ucs(l.vertexAt(i));
       return std::vector<double>{ucs.x, ucs.y, ucs.z};
     },
     [](OdDbLeader& l, int i, const std::vector<double>& numbers) {
       // Reads three numbers without checking the size; the caller must pass x, y and z.
       return l.setVertexAt(i, kvdbUcs2Wcs(OdGePoint3d(numbers[0], numbers[1], numbers[2])));
     },
     nullptr}};

const Rows<OdDbFcf> tolerance{styleRow<OdDbFcf>(),
                              variable<OdDbFcf>(Dim::DIMCLRD),
                              {L"TextString", [](const OdDbFcf& f) { return OdString(f.text()); }, &OdDbFcf::setText},
                              variable<OdDbFcf>(Dim::DIMTXSTY),
                              variable<OdDbFcf>(Dim::DIMTXT),
                              variable<OdDbFcf>(Dim::DIMCLRT),
                              variable<OdDbFcf>(Dim::DIMSCALE),
                              {L"InsertionPoint", &OdDbFcf::location, &OdDbFcf::setLocation},
                              {L"Direction", &OdDbFcf::direction, [](OdDbFcf& f, const OdGeVector3d& direction) {
                                 // setOrientation takes normal and direction together; passing the
                                 // present normal changes only the direction.
                                 return f.setOrientation(f.normal(), direction);
                               }}};

}  // namespace
