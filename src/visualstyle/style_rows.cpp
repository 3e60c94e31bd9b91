#include "visualstyle/style_rows.h"

#include "core/units.h"
#include "core/variables.h"
#include "editor/active_viewport.h"
#include "editor/document.h"
#include "properties/selected_objects.h"
#include "windows/color_dialog.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

using namespace OdGiVisualStyleProperties;

constexpr Text on{28028, L"开"}, off{28029, L"关"}, yes{28030, L"是"}, no{28031, L"否"}, none{28032, L"无"};
constexpr Text colorTitle{28033, L"颜色"}, linetype{28034, L"线型"}, visible{28035, L"可见"},
    haloGap{28036, L"光晕间隔 %"};
constexpr Text byObject{28037, L"随对象"};
constexpr Text bothNone{28059, L"面样式和边模式不能同时使用设置“无”。"};

constexpr Text faceSettings{28060, L"面设置"}, materialsAndColor{28065, L"材质和颜色"}, environment{28072, L"环境设置"};
constexpr Text faceStyle{28061, L"面样式"}, lightingQuality{28062, L"光源质量"}, highlight{28063, L"亮显强度"};
constexpr Text opacity{28064, L"不透明度"}, materialDisplay{28066, L"材质显示"}, colorMode{28067, L"面颜色模式"};
constexpr Text tintColor{28068, L"明色"}, monochrome{28069, L"单色"}, shadowDisplay{28070, L"阴影显示"};
constexpr Text backgrounds{28071, L"背景"};
constexpr Text realTime{28096, L"实时"}, gooch{28097, L"古氏"}, materials{28098, L"材质"},
    textures{28099, L"材质和纹理"};
constexpr Text faceted{28100, L"镶嵌面的"}, smooth{28101, L"平滑"}, smoothest{28102, L"最平滑"}, normal{28103, L"普通"};
constexpr Text tint{28105, L"明"}, desaturate{28106, L"降饱和度"}, groundShadow{28107, L"地面阴影"};
constexpr Text fullShadows{28108, L"全阴影"};
constexpr Text aboutFaceStyle{48020, L"定义面上的着色。（VSFACESTYLE 系统变量）"};
constexpr Text aboutQuality{48021, L"设定光源是否显示模型上的镶嵌面。平滑为默认设置。（VSLIGHTINGQUALITY 系统变量）"};
constexpr Text aboutHighlight{48022, L"控制不具有材质的面上的亮显尺寸。（VSFACEHIGHLIGHT 系统变量）"};
constexpr Text aboutOpacity{48023, L"控制视口中面的不透明或透明度。（VSFACEOPACITY 系统变量）"};
constexpr Text aboutMaterials{48025, L"控制材质和纹理的显示。（VSMATERIALMODE 系统变量）"};
constexpr Text aboutColorMode{48026, L"控制面上的颜色的显示。（VSFACECOLORMODE 系统变量）"};
constexpr Text aboutMonoColor{
    48027, L"显示“选择颜色”对话框，可从其中选择单色或明色，具体取决于面颜色模式。（VSMONOCOLOR 系统变量）"};
constexpr Text aboutShadows{48029, L"控制阴影的显示：无阴影、仅地面阴影或仅全阴影（VSSHADOWS 系统变量）"};
constexpr Text aboutBackgrounds{48030, L"控制是否在视口中显示背景。（VSBACKGROUNDS 系统变量）"};

constexpr Text edgeSettings{28073, L"边设置"}, edgeMode{28074, L"边模式"}, lineCount{28075, L"行数"};
constexpr Text alwaysOnTop{28076, L"总在最前"}, edgeModifiers{28077, L"边修改器"}, silhouettes{28078, L"快速轮廓边"};
constexpr Text overhang{28079, L"外伸"}, jitter{28080, L"抖动"}, creaseAngle{28081, L"折缝角度"},
    widthTitle{28082, L"宽度"};
constexpr Text obscuredEdges{28083, L"暗显边"}, intersectionEdges{28084, L"相交边"};
constexpr Text isolines{28109, L"素线"}, facetEdges{28110, L"镶嵌面边"}, low{28111, L"低"}, medium{28112, L"中"};
constexpr Text high{28113, L"高"};
constexpr Text patterns[] = {{28114, L"实线"},   {28115, L"划"},     {28116, L"点"},     {28117, L"短划"},
                             {28118, L"中划"},   {28119, L"长划"},   {28120, L"双短划"}, {28121, L"双中划"},
                             {28122, L"双长划"}, {28123, L"中长划"}, {28124, L"疏点"}};
constexpr Text aboutEdges{48032, L"将边显示设定为镶嵌面、素线或无。（VSEDGES 系统变量）"};
constexpr Text aboutEdgeColor{48033, L"显示“选择颜色”对话框，可从其中设定边的颜色。（VSEDGECOLOR 系统变量）"};
constexpr Text aboutLineCount{48034, L"该值对应系统变量 ISOLINES"}, aboutOnTop{48035, L"该值对应于系统变量 ISOONTOP"};
constexpr Text aboutOverhang{48037, L"使直线延伸到交点之外，以达到手绘线效果。（VSEDGEOVERHANG 系统变量）"};
constexpr Text aboutJitter{48038, L"使直线显示出勾画特征。（VSEDGEJITTER 系统变量）"};
constexpr Text aboutCrease{48039, L"设定面内镶嵌面边不显示的角度，以达到平滑效果。（VSEDGESMOOTH 系统变量）"};
constexpr Text aboutHaloGap{48040, L"指定在一个对象被另一个对象遮掩的位置处所显示的间隔尺寸。（VSHALOGAP 系统变量）"};
constexpr Text aboutSilhouettes{48042, L"控制应用于轮廓边的设置。（VSSILHEDGES 系统变量）"};
constexpr Text aboutSilhouetteWidth{48043, L"指定轮廓边显示的宽度。（VSSILHWIDTH 系统变量）"};
constexpr Text aboutObscured{48045, L"控制是否显示遮挡边。（VSOBSCUREDEDGES 系统变量）"};
constexpr Text aboutObscuredColor{48046,
                                  L"显示“选择颜色”对话框，可从其中设定遮挡边的颜色。（VSOBSCUREDCOLOR 系统变量）"};
constexpr Text aboutObscuredLines{48047, L"设置遮挡边的线型。（VSOBSCUREDLTYPE 系统变量）"};
constexpr Text aboutIntersections{48049, L"控制是否显示相交边。（VSINTERSECTIONEDGES 系统变量）"};
constexpr Text aboutIntersectionColor{
    48050, L"显示“选择颜色”对话框，可从其中设定相交边的颜色。（VSINTERSECTIONCOLOR 系统变量）"};
constexpr Text aboutIntersectionLines{48051, L"设置相交边的线型。（VSINTERSECTIONLTYPE 系统变量）"};

constexpr Text wireframeOptions{28085, L"二维线框选项"}, contourLines{28086, L"轮廓素线"};
constexpr Text trueSilhouettes{28087, L"绘制真实轮廓"}, hiddenObscured{28088, L"二维隐藏 - 暗显直线"};
constexpr Text hiddenIntersections{28089, L"二维隐藏 - 相交边"}, hiddenOther{28090, L"二维隐藏 - 其他"};
constexpr Text resolution{28091, L"显示精度"}, splineSegments{28092, L"样条曲线线段"};
constexpr Text arcSmoothness{28093, L"圆弧/圆平滑化"}, solidSmoothness{28094, L"实体平滑度"};
constexpr Text aboutContourLines{48005, L"该值对应二维系统变量 ISOLINES"};
constexpr Text aboutTrueSilhouettes{48006, L"该值对应二维系统变量 DISPSILH，它仅控制实体和曲面的轮廓图形"};
constexpr Text about2dObscuredColor{48008, L"选择颜色，该值对应二维系统变量 OBSCUREDCOLOR"};
constexpr Text about2dObscuredLines{48009, L"该值对应二维系统变量 OBSCUREDTYPE"};
constexpr Text about2dIntersections{48011, L"该值对应二维系统变量 INTERSECTIONDISPLAY"};
constexpr Text about2dIntersectionColor{48012, L"该值对应二维系统变量 INTERSECTIONCOLOR"};
constexpr Text about2dHaloGap{48014, L"该值对应二维系统变量 HALOGAP"};
constexpr Text aboutArcs{48016, L"该微控制对应于 VIEWRES 命令表示的值"};
constexpr Text aboutSplines{48017, L"该旋转式控制对应二维系统变量 SPLINESEGS"};
constexpr Text aboutSolids{48018, L"该旋转式控制对应二维系统变量 FACETRES"};

enum { kNoEdges, kIsolineEdges, kFacetEdges };
enum { kOwnColor = 8, kHaloGap = 16, kOnTop = 64 };  // of the edge modifiers
constexpr int byObjectColor = 257;

// One undo step.
void step(const std::function<void()>& change) {
  const KvAxDocLock lock;
  const ModelessChange modeless;
  change();
}

void setVariable(const wchar_t* name, double value, bool whole = true) {
  step([&] { whole ? lmutads::setVar(name, int(value), true) : lmutads::setVar(name, value, true); });
}

OdCmColor indexColor(int index) { return OdCmEntityColor::fromIndex(index); }
OdString textOf(const OdCmColor& color) {
  return color.colorIndex() == byObjectColor ? OdString(byObject) : color.colorNameForDisplay();
}
bool readColor(const OdString& typed, OdCmColor& color) {
  if (equalNoCase(typed, byObject)) return color = indexColor(byObjectColor), true;
  return colorFromText(typed, false, color);
}
std::vector<OdString> edgeColors() {
  std::vector<OdString> names{byObject};
  for (int index = 1; index <= 7; ++index) names.push_back(textOf(indexColor(index)));
  return names;
}
bool pickColor(OdString& text) {
  OdCmColor color;
  readColor(text, color);
  return chooseColor(color, false, {}) && (text = textOf(color), true);
}

}  // namespace

// Kinds of rows -------------------------------------------------------------------------------------------------------

int StyleRows::valueOf(int property) const {
  const auto style = open<OdDbVisualStyle>(style_);
  return style ? style->trait(property).asInt() : 0;
}

void StyleRows::change(const std::function<void(OdDbVisualStyle&)>& edit) const {
  step([&] {
    if (auto style = open<OdDbVisualStyle>(style_, OdDb::kForWrite)) edit(*style);
  });
}

void StyleRows::number(const Title& title, const Number& value, const PutNumber& put, Range range) {
  const auto take = [put, range](const OdString& typed) {
    double number = 0;
    const bool isPlain = !typed.starts_with(L'+') && !(typed.length() > 1 && typed[0] == L'0' && typed[1] != L'.');
    if (!isPlain || kvdbDisToF(typed, kDecimal, number) != RTNORM) return;
    if (number < range.least || number > range.most) return;
    if (!range.whole || number == std::floor(number)) put(number);
  };
  const auto text = [range](double number) { return kvdbRToS(number, kDecimal, range.whole ? 0 : 2); };
  const auto shown = [value, text] { return text(value()); };
  const auto step = [value, text, range](const OdString& typed, int by) {
    double number = 0;
    if (kvdbDisToF(typed, kDecimal, number) != RTNORM) number = value();
    return text(std::clamp(number + (range.whole ? by : by * 0.1), range.least, range.most));
  };
  add(title.name, shown, put ? Put(take) : Put(), {.step = step}, title.tip);
}

void StyleRows::choice(const Title& title, const Number& value, const PutNumber& put,
                       const std::vector<Choice>& choices) {
  std::vector<OdString> texts;
  for (const Choice& one : choices) texts.push_back(one.text);
  const auto shown = [value, choices] {
    const auto at = std::ranges::find(choices, int(value()), &Choice::value);
    return at == choices.end() ? OdString() : at->text;
  };
  const auto take = [put, choices](const OdString& typed) {
    for (const Choice& one : choices)
      if (equalNoCase(one.text, typed)) return put(one.value);
  };
  add(title.name, shown, put ? Put(take) : Put(), {texts}, title.tip);
}

void StyleRows::trait(const Title& title, int property, Range range) {
  number(
      title, [this, property] { return valueOf(property); },
      [this, property](double value) { change([&](OdDbVisualStyle& style) { style.setTrait(property, int(value)); }); },
      range);
}

void StyleRows::trait(const Title& title, int property, const std::vector<Choice>& choices, bool canChange) {
  const auto put = [this, property](double value) {
    change([&](OdDbVisualStyle& style) { style.setTrait(property, int(value)); });
  };
  choice(
      title, [this, property] { return valueOf(property); }, canChange ? PutNumber(put) : PutNumber(), choices);
}

void StyleRows::flag(const Title& title, int property, int bit, const std::vector<Choice>& choices) {
  choice(
      title, [this, property, bit] { return (valueOf(property) & bit) != 0; },
      [this, property, bit](double value) {
        const int others = valueOf(property) & ~bit;
        change([&](OdDbVisualStyle& style) { style.setTrait(property, others | (value != 0 ? bit : 0)); });
      },
      choices);
}

void StyleRows::color(const Title& title, int property, bool canChange) {
  const bool canFollow = property == kEdgeColor, isOfEdges = property != kFaceMonoColor;
  const auto shown = [this, property, canFollow] {
    if (canFollow && !(valueOf(kEdgeModifiers) & kOwnColor)) return OdString(byObject);
    const auto style = open<OdDbVisualStyle>(style_);
    return style ? textOf(style->trait(property).asColor()) : OdString();
  };
  const auto put = [this, property, canFollow](const OdString& typed) {
    OdCmColor color;
    if (!readColor(typed, color)) return;
    const int others = valueOf(kEdgeModifiers) & ~kOwnColor;
    change([&](OdDbVisualStyle& style) {
      if (canFollow) style.setTrait(kEdgeModifiers, others | (color.colorIndex() == byObjectColor ? 0 : kOwnColor));
      style.setTrait(property, color.entityColor());
    });
  };
  canChange ? add(title.name, shown, put, {isOfEdges ? edgeColors() : std::vector<OdString>(), pickColor}, title.tip)
            : add(title.name, shown, {}, {}, title.tip);
}

void StyleRows::variable(const Title& title, const wchar_t* variable, Range range) {
  number(
      title, [variable, range] { return range.whole ? shortVariable(variable) : realVariable(variable); },
      [variable, range](double value) { setVariable(variable, value, range.whole); }, range);
}

void StyleRows::variable(const Title& title, const wchar_t* variable, const std::vector<Choice>& choices) {
  choice(
      title, [variable] { return shortVariable(variable); }, [variable](double value) { setVariable(variable, value); },
      choices);
}

void StyleRows::variableColor(const Title& title, const wchar_t* variable) {
  add(
      title.name, [variable] { return textOf(indexColor(shortVariable(variable))); },
      [variable](const OdString& typed) {
        OdCmColor color;
        if (readColor(typed, color) && !color.isByColor()) setVariable(variable, color.colorIndex());
      },
      {edgeColors(), pickColor}, title.tip);
}

// Strengths that can be off -------------------------------------------------------------------------------------------

constexpr std::pair<int, int> switches[] = {
    {kFaceModifiers, 2}, {kFaceModifiers, 1}, {kEdgeModifiers, 1}, {kEdgeModifiers, 2}};

bool StyleRows::isOn(Switch what) const { return valueOf(switches[what].first) & switches[what].second; }

bool StyleRows::canSwitch(Switch what) const {
  const auto style = open<OdDbVisualStyle>(style_);
  if (!style || style->type() == OdGiVisualStyle::k2DWireframe) return false;
  return what < kOverhang ? valueOf(kFaceLightingModel) > 1 : valueOf(kEdgeModel) != kNoEdges;
}

void StyleRows::toggle(Switch what) const {
  const auto [property, bit] = switches[what];
  const int flags = valueOf(property) ^ bit;
  change([&](OdDbVisualStyle& style) { style.setTrait(property, flags); });
}

// Below zero while it is off, when it can't be changed.
void StyleRows::strength(const Title& title, Switch what, int property, double factor) {
  const auto value = [this, what, property, factor] {
    const auto style = open<OdDbVisualStyle>(style_);
    const double strength = style ? std::trunc(std::abs(style->trait(property).asDouble()) * factor + 1e-6) : 0;
    return isOn(what) ? strength : -strength;
  };
  const auto put = [this, property, factor](double strength) {
    change([&](OdDbVisualStyle& style) { style.setTrait(property, strength / factor); });
  };
  number(title, value, isOn(what) ? PutNumber(put) : PutNumber(), {0, 100});
}

// Sections ------------------------------------------------------------------------------------------------------------

std::array<int, 6> StyleRows::shape() const {
  constexpr int switched = 3;  // the flags of strengths that can be off
  const auto style = open<OdDbVisualStyle>(style_);
  return {style ? style->type() : -1, valueOf(kFaceLightingModel),        valueOf(kEdgeModel),
          valueOf(kFaceColorMode),    valueOf(kFaceModifiers) & switched, valueOf(kEdgeModifiers) & switched};
}

// Some values bring rows or take them away. Else the rows stay, as far as they are open and scrolled.
void StyleRows::show(OdDbObjectId id) {
  const bool isSame = id == std::exchange(style_, id);
  const auto before = std::exchange(shape_, shape());
  if (isSame && before == shape_) return refresh();
  clear();
  if (!open<OdDbVisualStyle>(id)) return;
  const int type = shape_[0];
  if (type == OdGiVisualStyle::k2DWireframe) return showWireframe2d();
  showFaces(type);
  showEdges();
}

void StyleRows::showFaces(int type) {
  const int noFaces = type == OdGiVisualStyle::k3DWireframe ? 0 : 1;
  constexpr int inBackground = 2;  // a colour mode
  const int normalColors = type == OdGiVisualStyle::kHidden ? inBackground : 1;
  heading(faceSettings);
  const auto putStyle = [this, normalColors](double lighting) {
    if (lighting < 2 && valueOf(kEdgeModel) == kNoEdges) return void(KvUiMessageBox(nullptr, bothNone));
    const bool hadNone = valueOf(kFaceLightingModel) < 2 && valueOf(kFaceColorMode) == inBackground;
    change([&](OdDbVisualStyle& style) {
      style.setTrait(kFaceLightingModel, int(lighting));
      if (lighting < 2) style.setTrait(kFaceColorMode, inBackground);
      if (lighting >= 2 && hadNone) style.setTrait(kFaceColorMode, normalColors);  // else there were none to see
    });
  };
  const auto lighting = [this, noFaces] {
    const int model = valueOf(kFaceLightingModel);
    return model < 2 ? noFaces : model;
  };
  choice({faceStyle, aboutFaceStyle}, lighting, putStyle, {{none, noFaces}, {realTime, 2}, {gooch, 3}});
  const bool hasFaces = lighting() >= 2;
  trait({lightingQuality, aboutQuality}, kFaceLightingQuality, {{faceted, 1}, {smooth, 2}, {smoothest, 3}}, hasFaces);
  strength({highlight, aboutHighlight}, kHighlight, kFaceSpecular);
  strength({opacity, aboutOpacity}, kOpacity, kFaceOpacity, 100);

  if (hasFaces) {
    heading(materialsAndColor);
    constexpr int both = 4 | 8;
    const auto putMaterials = [this](double shown) {
      const int others = valueOf(kDisplayStyles) & ~both;
      change([&](OdDbVisualStyle& style) { style.setTrait(kDisplayStyles, others | int(shown)); });
    };
    choice({materialDisplay, aboutMaterials}, [this] { return valueOf(kDisplayStyles) & both; }, putMaterials,
           {{off, 0}, {materials, 4}, {textures, both}});
    trait({colorMode, aboutColorMode}, kFaceColorMode,
          {{desaturate, 5}, {tint, 4}, {monochrome, 3}, {normal, normalColors}});
    const int mode = valueOf(kFaceColorMode);
    color({mode == 4 ? tintColor : monochrome, aboutMonoColor}, kFaceMonoColor, mode == 3 || mode == 4);
  }
  heading(environment);
  trait({shadowDisplay, aboutShadows}, kDisplayShadowType, {{fullShadows, 2}, {groundShadow, 1}, {off, 0}});
  flag({backgrounds, aboutBackgrounds}, kDisplayStyles, 1, {{on, 1}, {off, 0}});
}

void StyleRows::showEdges() {
  const std::vector<Choice> yesOrNo{{yes, 1}, {no, 0}};
  const int model = valueOf(kEdgeModel);
  heading(edgeSettings);
  const auto putModel = [this](double edges) {
    if (edges == 0 && valueOf(kFaceLightingModel) < 2) return void(KvUiMessageBox(nullptr, bothNone));
    change([&](OdDbVisualStyle& style) { style.setTrait(kEdgeModel, int(edges)); });
  };
  choice({edgeMode, aboutEdges}, [this] { return valueOf(kEdgeModel); }, putModel,
         {{none, kNoEdges}, {isolines, kIsolineEdges}, {facetEdges, kFacetEdges}});
  if (model == kIsolineEdges) {
    const auto putCount = [this](double count) {
      step([&] {
        if (auto style = open<OdDbVisualStyle>(style_, OdDb::kForWrite)) style->setTrait(kEdgeIsolines, int(count));
        lmutads::setVar(L"ISOLINES", int(count), true);
      });
    };
    number({lineCount, aboutLineCount}, [] { return shortVariable(L"ISOLINES"); }, putCount, {0, 2047});
  }
  color({colorTitle, aboutEdgeColor}, kEdgeColor, model != kNoEdges);
  if (model == kIsolineEdges) flag({alwaysOnTop, aboutOnTop}, kEdgeModifiers, kOnTop, yesOrNo);

  if (model != kNoEdges) {
    heading(edgeModifiers);
    strength({overhang, aboutOverhang}, kOverhang, kEdgeOverhang);
    trait({jitter, aboutJitter}, kEdgeJitterAmount, {{off, 0}, {low, 1}, {medium, 2}, {high, 3}}, isOn(kJitter));
  }
  if (model == kFacetEdges) {
    const auto putAngle = [this](double angle) {
      change([&](OdDbVisualStyle& style) { style.setTrait(kEdgeCreaseAngle, angle); });
    };
    number({creaseAngle, aboutCrease}, [this] { return valueOf(kEdgeCreaseAngle); }, putAngle, {0, 180});
    const auto putGap = [this](double gap) {
      const int others = valueOf(kEdgeModifiers) & ~kHaloGap;
      change([&](OdDbVisualStyle& style) {
        style.setTrait(kEdgeModifiers, others | (gap > 0 ? kHaloGap : 0));
        style.setTrait(kEdgeHaloGap, int(gap));
      });
    };
    number({haloGap, aboutHaloGap}, [this] { return valueOf(kEdgeHaloGap); }, putGap, {0, 180});
  }
  heading(silhouettes);
  flag({visible, aboutSilhouettes}, kEdgeStyles, 2, yesOrNo);
  trait({widthTitle, aboutSilhouetteWidth}, kEdgeSilhouetteWidth, Range{1, 25});
  if (model != kFacetEdges) return;

  std::vector<Choice> lines;
  for (int i = 0; i < 11; ++i) lines.push_back({patterns[i], i + 1});
  heading(obscuredEdges);
  flag({visible, aboutObscured}, kEdgeStyles, 4, yesOrNo);
  color({colorTitle, aboutObscuredColor}, kEdgeObscuredColor);
  trait({linetype, aboutObscuredLines}, kEdgeObscuredLinePattern, lines);
  heading(intersectionEdges);
  flag({visible, aboutIntersections}, kEdgeStyles, 8, yesOrNo);
  color({colorTitle, aboutIntersectionColor}, kEdgeIntersectionColor);
  trait({linetype, aboutIntersectionLines}, kEdgeIntersectionLinePattern, lines);
}

void StyleRows::showWireframe2d() {
  const std::vector<Choice> yesOrNo{{yes, 1}, {no, 0}};
  std::vector<Choice> lines{{off, 0}};
  for (int i = 0; i < 11; ++i) lines.push_back({patterns[i], i + 1});
  heading(wireframeOptions);
  variable({contourLines, aboutContourLines}, L"ISOLINES", Range{0, 2047});
  variable({trueSilhouettes, aboutTrueSilhouettes}, L"DISPSILH", yesOrNo);
  heading(hiddenObscured);
  variableColor({colorTitle, about2dObscuredColor}, L"OBSCUREDCOLOR");
  variable({linetype, about2dObscuredLines}, L"OBSCUREDLTYPE", lines);
  heading(hiddenIntersections);
  variable({visible, about2dIntersections}, L"INTERSECTIONDISPLAY", yesOrNo);
  variableColor({colorTitle, about2dIntersectionColor}, L"INTERSECTIONCOLOR");
  heading(hiddenOther);
  variable({haloGap, about2dHaloGap}, L"HALOGAP", Range{0, 100});
  heading(resolution);
  const auto sides = [] {
    int count = 0;
    withActiveViewport(OdDb::kForRead, [&](const auto& viewport) { count = viewport.circleSides(); });
    return count;
  };
  const auto putSides = [](double count) {
    step([&] { withActiveViewport(OdDb::kForWrite, [&](auto& viewport) { viewport.setCircleSides(int(count)); }); });
  };
  number({arcSmoothness, aboutArcs}, sides, putSides, {1, 20000});
  const auto putSegments = [](double count) {
    if (count != 0) setVariable(L"SPLINESEGS", count);
  };
  number({splineSegments, aboutSplines}, [] { return shortVariable(L"SPLINESEGS"); }, putSegments, {-32768, 32767});
  variable({solidSmoothness, aboutSolids}, L"FACETRES", Range{0.01, 10, false});
}
