// Header variables of a drawing, accessible by name and through functions. Both use the same storage.
#include "core/by_name.h"
#include "core/code_page.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/current_ucs.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/filer.h"
#include "database/header_variables.h"
#include "database/insertion_units.h"
#include "database/layout.h"
#include "database/restorable_value.h"
#include "database/styles/layer_record.h"

// ---- Stored values ----

static HeaderValue initialValue(const HeaderVariable& variable) {
  const OdString text = variable.initial;
  switch (variable.kind) {
    case HeaderKind::kShort:
      return int64_t(std::wcstol(text.c_str(), nullptr, 10));
    case HeaderKind::kReal:
      return std::wcstod(text.c_str(), nullptr);
    case HeaderKind::kText:
      return text;
    case HeaderKind::kPoint: {
      OdGePoint3d point;
      std::swscanf(text.c_str(), L"%lf,%lf,%lf", &point.x, &point.y, &point.z);
      return point;
    }
    case HeaderKind::kColor:
      return OdCmColor(text == L"BYLAYER" ? OdCmEntityColor()
                                          : OdCmEntityColor::fromIndex(int(std::wcstol(text.c_str(), nullptr, 10))));
    default:
      return OdDbObjectId();
  }
}

// Uptime of the computer. Editing time is measured with it, so that it doesn't depend on changes of the clock.
static OdDbDate sinceStart() {
  timespec passed{};
  clock_gettime(CLOCK_BOOTTIME, &passed);
  return {(double(passed.tv_sec) + double(passed.tv_nsec) * 1e-9) / 86400};
}

void DrawingState::resetHeader() {
  header.clear();
  for (const HeaderVariable& variable : headerVariables()) header.push_back(initialValue(variable));
  header[findHeaderVariable(L"DWGCODEPAGE")] = codePageOfLanguage();
  dimensionValues.clear();
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
    dimensionValues.push_back(initialValue(dimensionVariable(Dim(i)), true));
  }
  created = updated = OdDbDate::now();
  openedAt = timerStarted = sinceStart();
}

void DrawingState::notifyVariable(const wchar_t* name, bool before) const {
  reactors.notify([&](OdDbDatabaseReactor& reactor) {
    if (before) return reactor.headerSysVarWillChange(database, name);
    reactor.headerSysVarChanged(database, name);
  });
  if (database != workingDatabase()) return;
  odedEditor()->notify([&](OdEditorReactor& reactor) {
    if (before) return reactor.sysVarWillChange(name);
    reactor.sysVarChanged(name, true);
  });
}

namespace {
template <class T>
class ValueChange final : public LoggedChange, public RestorableValue {
 public:
  ValueChange(DrawingState& state, T& place, const wchar_t* name)
      : state_(state), place_(place), other_(place), name_(name) {}
  void swap() override {
    std::swap(place_, other_);
    state_.undoneVariables.push_back(name_);
  }
  const void* place() const override { return &place_; }
  bool isRestored() const override { return place_ == other_; }

 private:
  DrawingState& state_;
  T& place_;
  T other_;
  const wchar_t* name_;
};

template <class T>
void changeValue(DrawingState& state, T& place, T value, const wchar_t* name) {
  if (place == value) return;
  state.notifyVariable(name, true);
  state.log.changed(nullptr, std::make_unique<ValueChange<T>>(state, place, name));
  place = std::move(value);
  state.notifyVariable(name, false);
}
}  // namespace

void DrawingState::setHeader(int variable, HeaderValue value) {
  changeValue(*this, header[variable], std::move(value), headerVariables()[variable].name);
}
void DrawingState::setDimension(Dim which, DimensionValue value) {
  changeValue(*this, dimensionValues[size_t(which)], std::move(value), dimensionVariable(which).name);
}
void DrawingState::setPlace(OdDbObjectId& which, OdDbObjectId id, const wchar_t* name) {
  changeValue(*this, which, id, name);
}

// ---- References by name ----

static OdDbObjectId container(const OdDbDatabase& drawing, HeaderKind kind) {
  switch (kind) {
    case HeaderKind::kLayer:
      return drawing.getLayerTableId();
    case HeaderKind::kLinetype:
      return drawing.getLinetypeTableId();
    case HeaderKind::kTextStyle:
      return drawing.getTextStyleTableId();
    case HeaderKind::kDimStyle:
      return drawing.getDimStyleTableId();
    case HeaderKind::kUcs:
      return drawing.getUCSTableId();
    case HeaderKind::kMlineStyle:
      return drawing.getDictionaryId(L"ACAD_MLINESTYLE");
    case HeaderKind::kMLeaderStyle:
      return drawing.getDictionaryId(L"ACAD_MLEADERSTYLE");
    case HeaderKind::kTableStyle:
      return drawing.getDictionaryId(L"ACAD_TABLESTYLE");
    case HeaderKind::kMaterial:
      return drawing.getDictionaryId(L"ACAD_MATERIAL");
    case HeaderKind::kVisualStyle:
      return drawing.getDictionaryId(L"ACAD_VISUALSTYLE");
    default:
      return {};
  }
}

// Ignores symbols of external references. They can't be current, since new objects would change
// with the reference's file.
static OdDbObjectId findByName(const OdDbDatabase& drawing, HeaderKind kind, const OdString& name) {
  const OdDbObjectId in = container(drawing, kind);
  if (auto table = open<OdDbSymbolTable>(in)) {
    const auto record = open<OdDbSymbolTableRecord>(table->getAt(name));
    return record && !record->isDependent() ? record->objectId() : OdDbObjectId();
  }
  if (auto dictionary = open<OdDbDictionary>(in)) return dictionary->getAt(name);
  return {};
}

void OdDbDatabase::resolveHeader(OdDbObjectId usualTextStyle, OdDbObjectId usualDimStyle) {
  const auto& variables = headerVariables();
  for (size_t i = 0; i < variables.size(); ++i) {
    if (!variables[i].isReference()) continue;
    auto& id = std::get<OdDbObjectId>(state_->header[i]);
    if (id.isResident()) continue;
    id = variables[i].kind == HeaderKind::kTextStyle  ? usualTextStyle
         : variables[i].kind == HeaderKind::kDimStyle ? usualDimStyle
                                                      : findByName(*this, variables[i].kind, variables[i].initial);
  }
  auto& textStyle = std::get<OdDbObjectId>(state_->dimensionValues[size_t(Dim::DIMTXSTY)]);
  if (!textStyle.isResident()) textStyle = usualTextStyle;
  if (!currentLayoutId()) state_->currentLayout = getLayoutDictionary()->getAt(L"Model");
}

// ---- Access by name ----

static OdString colorText(const OdCmColor& color) {
  if (color.isByLayer()) return L"BYLAYER";
  if (color.isByBlock()) return L"BYBLOCK";
  if (color.hasBookName()) return color.getDictionaryKey();
  if (color.isByColor()) return formatText(L"RGB:%d,%d,%d", color.red(), color.green(), color.blue());
  return formatText(L"%d", color.colorIndex());
}

static bool colorOf(const OdString& text, OdCmColor& color) {
  int red, green, blue;
  wchar_t* end;
  const wchar_t* numbers = text.c_str() + (equalNoCase(text.left(4), L"RGB:") ? 4 : 0);
  if (equalNoCase(text, L"BYLAYER")) {
    color = OdCmColor();
    return true;
  }
  if (equalNoCase(text, L"BYBLOCK")) {
    color = OdCmEntityColor::fromIndex(0);
    return true;
  }
  if (std::swscanf(numbers, L"%d,%d,%d", &red, &green, &blue) == 3) {
    if ((red | green | blue) & ~0xFF) return false;
    color = OdCmEntityColor(uint8_t(red), uint8_t(green), uint8_t(blue));
    // Files append colour book names to the values.
    if (const int names = text.indexOf(L" "); names > 0 && text.indexOf(L"$") > names)
      color.setNamesFromDictionaryKey(text.mid(names + 1));
    return true;
  }
  const long index = std::wcstol(text.c_str(), &end, 10);
  if (end == text.c_str()) return ::colorFromText(text, true, color);  // a name like "red"
  if (*end || index < 0 || index > 256) return false;
  color = OdCmEntityColor::fromIndex(int(index));
  return true;
}

static bool isNumber(const OdResBuf& value) {
  return std::holds_alternative<int64_t>(value.value) || std::holds_alternative<double>(value.value);
}

// Variables that are computed, or stored outside the list.
static const ByName<OdResBuf (*)(const OdDbDatabase&)>& computedVariables() {
  using Drawing = const OdDbDatabase&;
  static constexpr auto universal = [](const OdDbDate& local) {
    return OdResBuf(RTREAL, (local + OdDbDate::zone()).days);
  };
  static const auto& all = *new ByName<OdResBuf (*)(Drawing)>{
      {L"HANDSEED", [](Drawing d) { return OdResBuf(RTSTR, d.handseed().ascii()); }},
      {L"TDCREATE", [](Drawing d) { return OdResBuf(RTREAL, d.state().created.days); }},
      {L"TDUPDATE", [](Drawing d) { return OdResBuf(RTREAL, d.state().updated.days); }},
      {L"TDUCREATE", [](Drawing d) { return universal(d.state().created); }},
      {L"TDUUPDATE", [](Drawing d) { return universal(d.state().updated); }},
      {L"TDINDWG", [](Drawing d) { return OdResBuf(RTREAL, d.tdindwg().days); }},
      {L"TDUSRTIMER", [](Drawing d) { return OdResBuf(RTREAL, d.tdusrtimer().days); }},
      {L"CTAB", [](Drawing d) { return OdResBuf(RTSTR, nameOfObject(d.currentLayoutId())); }},
      {L"CVPORT", [](Drawing d) { return OdResBuf(RTSHORT, d.activeViewportNumber()); }},
      {L"CANNOSCALEVALUE",
       [](Drawing d) {
         double factor = 1;
         if (auto scale = d.cannoscale()) scale->getScale(factor);
         return OdResBuf(RTREAL, factor);
       }},
  };
  return all;
}

// Where a variable is stored. Cached, so that reading one takes a single lookup.
struct ValuePlace {
  OdResBuf (*computed)(const OdDbDatabase&) = nullptr;
  const DimensionVariable* dimension = nullptr;
  int header = -1;
};
static const ByName<ValuePlace>& valuePlaces() {
  static const auto& all = *new auto([] {
    ByName<ValuePlace> places;
    for (const auto& [name, get] : computedVariables()) places[name].computed = get;
    for (int i = 0; i < int(Dim::kCount); ++i)
      places[dimensionVariable(Dim(i)).name].dimension = &dimensionVariable(Dim(i));
    for (const HeaderVariable& variable : headerVariables())
      places[variable.name].header = findHeaderVariable(variable.name);
    return places;
  }());
  return all;
}

bool OdDbDatabase::headerVar(std::wstring_view name, OdResBuf& value) const {
  const auto place = valuePlaces().find(name);
  if (place == valuePlaces().end()) return false;
  if (place->second.computed) {
    value = place->second.computed(*this);
    return true;
  }
  if (const DimensionVariable* variable = place->second.dimension) {
    struct {
      OdResBuf operator()(int v) const { return {RTSHORT, v}; }
      OdResBuf operator()(double v) const { return {RTREAL, v}; }
      OdResBuf operator()(const OdString& v) const { return {RTSTR, v}; }
      OdResBuf operator()(const OdCmColor& v) const { return {RTSHORT, v.colorIndex()}; }
      OdResBuf operator()(OdDbObjectId v) const { return {RTSTR, nameOfObject(v)}; }
    } asValue;
    const Dim which = indexOf(*variable);
    value = std::visit(asValue, state_->dimensionValues[size_t(which)]);
    if (variable->kind == DimensionVariable::kArrow && value.text().starts_with(L'_'))
      value = {RTSTR, value.text().mid(1)};
    return true;
  }
  const int i = place->second.header;
  struct {
    OdResBuf operator()(int64_t v) const { return {RTSHORT, v}; }
    OdResBuf operator()(double v) const { return {RTREAL, v}; }
    OdResBuf operator()(const OdString& v) const { return {RTSTR, v}; }
    OdResBuf operator()(const OdGePoint3d& v) const { return {RT3DPOINT, v}; }
    OdResBuf operator()(const OdCmColor& v) const { return {RTSTR, colorText(v)}; }
    OdResBuf operator()(OdDbObjectId v) const { return {RTSTR, nameOfObject(v)}; }
  } asValue;
  value = std::visit(asValue, state_->header[i]);
  // Drawings with named plot styles don't know "ByColor".
  static const int plotStyle = findHeaderVariable(L"CPLOTSTYLE");
  if (i == plotStyle && !plotStyleMode() && value.text() == L"ByColor") value.value = OdString(L"ByLayer");
  return true;
}

// Converts a value to the type of the dimension variable. Looks up styles, linetypes and blocks by name.
static OdResult toDimensionValue(OdDbDatabase& drawing, const DimensionVariable& variable, const OdResBuf& value,
                                 DimensionValue& result) {
  const bool isText = std::holds_alternative<OdString>(value.value);
  switch (variable.kind) {
    case DimensionVariable::kShort:
    case DimensionVariable::kBool:
      if (!isNumber(value)) return eInvalidInput;
      result = int(value.integer());
      return eOk;
    case DimensionVariable::kReal:
      if (!isNumber(value)) return eInvalidInput;
      result = value.real();
      return eOk;
    case DimensionVariable::kText:
      if (!isText) return eInvalidInput;
      result = value.text() == L"." ? OdString() : value.text();
      return eOk;
    case DimensionVariable::kColor: {
      OdCmColor color;
      if (!colorOf(isText ? value.text() : formatText(L"%d", value.integer()), color)) return eInvalidInput;
      result = color;
      return eOk;
    }
    case DimensionVariable::kArrow: {
      const OdDbObjectId block = OdDmUtil::getArrowId(value.text(), &drawing);
      result = block;
      return block || isFilledArrow(value.text()) ? eOk : eKeyNotFound;
    }
    default: {
      const bool isStyle = variable.kind == DimensionVariable::kTextStyle;
      const OdDbObjectId id =
          findByName(drawing, isStyle ? HeaderKind::kTextStyle : HeaderKind::kLinetype, value.text());
      result = id;
      return id || (!isStyle && value.text().empty()) ? eOk : eKeyNotFound;
    }
  }
}

// Converts a value to the kind of the variable at `i` and stores it there.
static OdResult store(const OdResBuf& value, int i, OdDbDatabase& drawing, DrawingState& state) {
  const HeaderVariable& variable = headerVariables()[i];
  // Rejects invalid values from files, using the rules of the system variable.
  if (const SystemVariable* known = findVariable(variable.name); known && variable.kind <= HeaderKind::kPoint) {
    OdResBuf given(known->type, value.value);
    if (!known->convert(given)) return eInvalidInput;
  }
  const bool isHeight = std::wstring_view(variable.name).ends_with(L"ELEVATION");
  if (!hasRoomAt(isHeight ? OdGePoint3d(0, 0, value.real()) : value.point())) return eOutOfRange;
  const bool isText = std::holds_alternative<OdString>(value.value);
  switch (variable.kind) {
    case HeaderKind::kShort:
      if (!isNumber(value)) return eInvalidInput;
      state.setHeader(i, value.integer());
      break;
    case HeaderKind::kReal:
      if (!isNumber(value)) return eInvalidInput;
      state.setHeader(i, value.real());
      break;
    case HeaderKind::kText:
      if (!isText) return eInvalidInput;
      state.setHeader(i, value.text());
      break;
    case HeaderKind::kPoint:
      if (!std::holds_alternative<OdGePoint3d>(value.value)) return eInvalidInput;
      state.setHeader(i, value.point());
      break;
    case HeaderKind::kColor: {
      OdCmColor color;
      if (!colorOf(isText ? value.text() : formatText(L"%d", value.integer()), color)) return eInvalidInput;
      state.setHeader(i, color);
      break;
    }
    default: {
      const OdDbObjectId id = findByName(drawing, variable.kind, value.text());
      if (!id && !value.text().empty()) return eKeyNotFound;
      if (!id && *variable.initial) return eInvalidInput;
      state.setHeader(i, id);
    }
  }
  return eOk;
}

OdResult OdDbDatabase::setHeaderVar(std::wstring_view name, const OdResBuf& value) {
  if (equalNoCase(name, L"CTAB")) return setCurrentLayout(getLayoutDictionary()->getAt(value.text()));
  if (equalNoCase(name, L"CVPORT")) return setActiveViewportNumber(int(value.integer()));
  if (equalNoCase(name, L"TILEMODE") && isNumber(value)) return setTilemode(value.integer() != 0);
  if (equalNoCase(name, L"CPLOTSTYLE") && plotStyleMode() && !equalNoCase(value.text(), L"ByColor"))
    return eInvalidInput;  // determined by the colour
  if (equalNoCase(name, L"CLAYER")) return setClayer(findByName(*this, HeaderKind::kLayer, value.text()));
  if (equalNoCase(name, L"CANNOSCALE")) {
    const auto scale = state_->contexts.contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION)->getContext(value.text());
    if (!scale) return eKeyNotFound;
    state_->setHeader(findHeaderVariable(name), scale->getName());
    showCurrentScale(*this);
    return eOk;
  }
  if (const DimensionVariable* variable = findDimensionVariable(name)) {
    const Dim which = indexOf(*variable);
    DimensionValue v;
    if (OdResult result = toDimensionValue(*this, *variable, value, v)) return result;
    if (OdResult result = checkValue(which, v)) return result;
    state_->setDimension(which, v);
    return eOk;
  }
  const int i = findHeaderVariable(name);
  return i < 0 ? eKeyNotFound : store(value, i, *this, *state_);
}

// ---- Access through functions ----

// Index of a variable, looked up only once at each place of use.
#define PLACE_OF(variable)                                 \
  ([] {                                                    \
    static const int place = findHeaderVariable(variable); \
    return place;                                          \
  }())

OdDbObjectId OdDbDatabase::headerId(std::wstring_view name) const {
  const int i = findHeaderVariable(name);
  const auto* id = i < 0 ? nullptr : std::get_if<OdDbObjectId>(&state_->header[i]);
  return id ? *id : OdDbObjectId();
}

OdResult OdDbDatabase::setHeaderId(std::wstring_view name, OdDbObjectId id) {
  const int i = findHeaderVariable(name);
  if (i < 0 || !headerVariables()[i].isReference()) return eKeyNotFound;
  if (!id) return eNullObjectId;
  if (id.database() != this) return eInvalidInput;
  // Symbols of external references can't be current, since new objects would change with the reference.
  if (const auto record = open<OdDbSymbolTableRecord>(id); record && record->isDependent()) return eInvalidInput;
  state_->setHeader(i, id);
  return eOk;
}

#define GETTER(Type, name, variable, Kept) \
  Type OdDbDatabase::name() const { return Type(std::get<Kept>(state_->header[PLACE_OF(variable)])); }
#define SETTER(Type, name, variable, Kept)              \
  OdResult OdDbDatabase::name(Type value) {             \
    state_->setHeader(PLACE_OF(variable), Kept(value)); \
    return eOk;                                         \
  }
#define REFERENCE(getter, setter, variable)            \
  GETTER(OdDbObjectId, getter, variable, OdDbObjectId) \
  OdResult OdDbDatabase::setter(OdDbObjectId id) { return setHeaderId(variable, id); }

GETTER(OdDbObjectId, clayer, L"CLAYER", OdDbObjectId)
REFERENCE(celtype, setCeltype, L"CELTYPE")
REFERENCE(cmaterial, setCmaterial, L"CMATERIAL")
REFERENCE(textstyle, setTextstyle, L"TEXTSTYLE")
REFERENCE(dimstyle, setDimstyle, L"DIMSTYLE")
REFERENCE(tablestyle, setTablestyle, L"CTABLESTYLE")
REFERENCE(mleaderstyle, setMleaderstyle, L"CMLEADERSTYLE")
REFERENCE(cmlstyleID, setCmlstyleID, L"CMLSTYLE")
REFERENCE(interfereObjVisStyle, setInterfereObjVisStyle, L"INTERFEREOBJVS")
REFERENCE(interfereVpVisStyle, setInterfereVpVisStyle, L"INTERFEREVPVS")
GETTER(OdCmColor, cecolor, L"CECOLOR", OdCmColor)
SETTER(const OdCmColor&, setCecolor, L"CECOLOR", OdCmColor)
GETTER(OdCmColor, interfereColor, L"INTERFERECOLOR", OdCmColor)
SETTER(const OdCmColor&, setInterfereColor, L"INTERFERECOLOR", OdCmColor)
GETTER(double, celtscale, L"CELTSCALE", double)
SETTER(double, setCeltscale, L"CELTSCALE", double)
GETTER(OdDb::LineWeight, celweight, L"CELWEIGHT", int64_t)
SETTER(OdDb::LineWeight, setCelweight, L"CELWEIGHT", int64_t)
GETTER(double, thickness, L"THICKNESS", double)
SETTER(double, setThickness, L"THICKNESS", double)
GETTER(double, elevation, L"ELEVATION", double)
SETTER(double, setElevation, L"ELEVATION", double)
GETTER(double, textsize, L"TEXTSIZE", double)
SETTER(double, setTextsize, L"TEXTSIZE", double)
GETTER(double, ltscale, L"LTSCALE", double)
SETTER(double, setLtscale, L"LTSCALE", double)
GETTER(int, cmljust, L"CMLJUST", int64_t)
SETTER(int, setCmljust, L"CMLJUST", int64_t)
GETTER(double, cmlscale, L"CMLSCALE", double)
SETTER(double, setCmlscale, L"CMLSCALE", double)
GETTER(OdDb::UnitsValue, insunits, L"INSUNITS", int64_t)
SETTER(OdDb::UnitsValue, setInsunits, L"INSUNITS", int64_t)
GETTER(int, measurement, L"MEASUREMENT", int64_t)
SETTER(int, setMeasurement, L"MEASUREMENT", int64_t)
GETTER(bool, tilemode, L"TILEMODE", int64_t)
GETTER(bool, plotStyleMode, L"PSTYLEMODE", int64_t)
GETTER(OdGePoint3d, insbase, L"INSBASE", OdGePoint3d)
SETTER(const OdGePoint3d&, setInsbase, L"INSBASE", OdGePoint3d)
GETTER(OdString, hyperlinkBase, L"HYPERLINKBASE", OdString)
SETTER(const OdString&, setHyperlinkBase, L"HYPERLINKBASE", OdString)

OdResult OdDbDatabase::setClayer(OdDbObjectId id) {
  auto layer = open<OdDbLayerTableRecord>(id);
  if (!layer) return layer.status();
  if (layer->isFrozen() || layer->isHidden()) return eInvalidInput;
  return setHeaderId(L"CLAYER", id);
}

OdCmTransparency OdDbDatabase::cetransparency() const {
  const auto& text = std::get<OdString>(state_->header[PLACE_OF(L"CETRANSPARENCY")]);
  if (equalNoCase(text, L"ByLayer")) return {};
  if (equalNoCase(text, L"ByBlock")) return OdCmTransparency(uint32_t(OdCmTransparency::kByBlock) << 24);
  return OdCmTransparency::fromPercent(int(std::wcstol(text.c_str(), nullptr, 10)));
}

std::unique_ptr<OdDbAnnotationScale> modelScale(const OdDbDatabase& drawing) {
  OdResBuf name;
  drawing.headerVar(L"CANNOSCALE", name);
  return drawing.objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION)->getContext(name.text());
}
OdDbObjectId modelAnnotationScale(const OdDbDatabase& drawing) {
  const auto scale = modelScale(drawing);
  return scale ? scale->uniqueIdentifier() : OdDbObjectId();
}

// In a layout outside any viewport, the scale is 1:1.
std::unique_ptr<OdDbAnnotationScale> OdDbDatabase::cannoscale() const {
  OdDbObjectId id;
  if (!tilemode()) {
    const auto viewport = open<OdDbObject>(state_->activeViewport);
    if (viewport) id = annotationScaleOf(*viewport);
    for (const OdDbAnnotationScale& scale :
         state_->contexts.contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION)->contexts()) {
      if (!viewport && id.isNull() && scale.getPaperUnits() == 1 && scale.getDrawingUnits() == 1)
        id = scale.uniqueIdentifier();
    }
  }
  const auto scale = open<OdDbScale>(id ? id : modelAnnotationScale(*this));
  return scale ? std::make_unique<OdDbAnnotationScale>(*scale) : nullptr;
}
std::unique_ptr<OdDbAnnotationScale> OdDbDatabase::getCANNOSCALE() const { return cannoscale(); }

OdResult OdDbDatabase::setCannoscale(const OdDbAnnotationScale* scale) {
  if (!scale) return eInvalidInput;
  if (tilemode()) return setHeaderVar(L"CANNOSCALE", {RTSTR, scale->getName()});
  const auto viewport = open<OdDbObject>(state_->activeViewport, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!viewport) return eNotApplicable;
  const OdResult result = setAnnotationScaleOf(*viewport, scale->uniqueIdentifier());
  if (!result) showCurrentScale(*this);
  return result;
}

// ---- Times ----

OdDbDate OdDbDatabase::tdcreate() const { return state_->created; }
OdDbDate OdDbDatabase::tdupdate() const { return state_->updated; }
OdDbDate OdDbDatabase::tdindwg() const {
  return state_->file.keepsTimes ? state_->editedBefore : state_->editedBefore + (sinceStart() - state_->openedAt);
}
OdDbDate OdDbDatabase::tdusrtimer() const {
  return getUSRTIMER() && !state_->file.keepsTimes ? state_->timerBefore + (sinceStart() - state_->timerStarted)
                                                   : state_->timerBefore;
}
GETTER(bool, getUSRTIMER, L"USRTIMER", int64_t)

void OdDbDatabase::setUSRTIMER(bool runs) {
  if (runs == getUSRTIMER()) return;
  state_->timerBefore = tdusrtimer();
  state_->timerStarted = sinceStart();
  state_->setHeader(PLACE_OF(L"USRTIMER"), int64_t(runs));
}

void odDbSetTDUSRTIMER(OdDbDatabase* database, OdDbDate time) {
  database->state().timerBefore = time;
  database->state().timerStarted = sinceStart();
}

void OdDbDatabase::setTimes(OdDbDate created, OdDbDate updated, OdDbDate edited, OdDbDate timer) {
  state_->created = created;
  state_->updated = updated;
  state_->editedBefore = edited;
  state_->openedAt = sinceStart();
  odDbSetTDUSRTIMER(this, timer);
}
