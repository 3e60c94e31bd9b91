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

constexpr Text faceSettings{28060, L"面设置"}, faceStyle{28061, L"面样式"}, lightingQuality{28062, L"光源质量"};
constexpr Text highlight{28063, L"亮显强度"}, opacity{28064, L"不透明度"}, materialsAndColor{28065, L"材质和颜色"};
constexpr Text materialDisplay{28066, L"材质显示"}, colorMode{28067, L"面颜色模式"}, tintColor{28068, L"明色"};
constexpr Text monochrome{28069, L"单色"}, shadowDisplay{28070, L"阴影显示"}, backgrounds{28071, L"背景"};
constexpr Text environment{28072, L"环境设置"};
constexpr Text realTime{28096, L"实时"}, gooch{28097, L"古氏"}, materials{28098, L"材质"},
    textures{28099, L"材质和纹理"};
constexpr Text faceted{28100, L"镶嵌面的"}, smooth{28101, L"平滑"}, smoothest{28102, L"最平滑"}, normal{28103, L"普通"};
constexpr Text tint{28105, L"明"}, desaturate{28106, L"降饱和度"}, groundShadow{28107, L"地面阴影"};
constexpr Text fullShadows{28108, L"全阴影"};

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

constexpr Text wireframeOptions{28085, L"二维线框选项"}, contourLines{28086, L"轮廓素线"};
constexpr Text trueSilhouettes{28087, L"绘制真实轮廓"}, hiddenObscured{28088, L"二维隐藏 - 暗显直线"};
constexpr Text hiddenIntersections{28089, L"二维隐藏 - 相交边"}, hiddenOther{28090, L"二维隐藏 - 其他"};
constexpr Text resolution{28091, L"显示精度"}, splineSegments{28092, L"样条曲线线段"};
constexpr Text arcSmoothness{28093, L"圆弧/圆平滑化"}, solidSmoothness{28094, L"实体平滑度"};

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

void StyleRows::number(const OdString& name, const Number& value, const PutNumber& put, Range range) {
  add(
      name, [value, range] { return kvdbRToS(value(), kDecimal, range.whole ? 0 : 2); },
      [put, range](const OdString& typed) {
        double number = 0;
        if (kvdbDisToF(typed, kDecimal, number) != RTNORM || number < range.least || number > range.most) return;
        if (!range.whole || number == std::floor(number)) put(number);
      });
}

void StyleRows::choice(const OdString& name, const Number& value, const PutNumber& put,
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
  add(name, shown, take, {texts});
}

void StyleRows::trait(const OdString& name, int property, Range range) {
  number(
      name, [this, property] { return valueOf(property); },
      [this, property](double value) { change([&](OdDbVisualStyle& style) { style.setTrait(property, int(value)); }); },
      range);
}

void StyleRows::trait(const OdString& name, int property, const std::vector<Choice>& choices) {
  choice(
      name, [this, property] { return valueOf(property); },
      [this, property](double value) { change([&](OdDbVisualStyle& style) { style.setTrait(property, int(value)); }); },
      choices);
}

void StyleRows::flag(const OdString& name, int property, int bit, const std::vector<Choice>& choices) {
  choice(
      name, [this, property, bit] { return (valueOf(property) & bit) != 0; },
      [this, property, bit](double value) {
        const int others = valueOf(property) & ~bit;
        change([&](OdDbVisualStyle& style) { style.setTrait(property, others | (value != 0 ? bit : 0)); });
      },
      choices);
}

// Below zero it is off, and keeps its strength.
void StyleRows::switched(const OdString& name, int property, int flags, int bit, double factor) {
  const auto value = [this, property, flags, bit, factor] {
    const auto style = open<OdDbVisualStyle>(style_);
    const double strength = style ? std::trunc(style->trait(property).asDouble() * factor + 1e-6) : 0;
    return style && style->trait(flags).asInt() & bit ? strength : -strength;
  };
  const auto put = [this, property, flags, bit, factor](double strength) {
    const int others = valueOf(flags) & ~bit;
    change([&](OdDbVisualStyle& style) {
      const double stored = std::abs(strength) / factor;
      style.setTrait(property, property == kEdgeOverhang ? OdGiVariant(int(stored)) : OdGiVariant(stored));
      style.setTrait(flags, others | (strength >= 0 ? bit : 0));
    });
  };
  number(name, value, put, {-100, 100});
}

void StyleRows::color(const OdString& name, int property) {
  const bool canFollow = property == kEdgeColor;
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
  add(name, shown, put, {{}, pickColor});
}

void StyleRows::variable(const OdString& name, const wchar_t* variable, Range range) {
  number(
      name, [variable, range] { return range.whole ? shortVariable(variable) : realVariable(variable); },
      [variable, range](double value) { setVariable(variable, value, range.whole); }, range);
}

void StyleRows::variable(const OdString& name, const wchar_t* variable, const std::vector<Choice>& choices) {
  choice(
      name, [variable] { return shortVariable(variable); }, [variable](double value) { setVariable(variable, value); },
      choices);
}

void StyleRows::variableColor(const OdString& name, const wchar_t* variable) {
  add(
      name, [variable] { return textOf(indexColor(shortVariable(variable))); },
      [variable](const OdString& typed) {
        OdCmColor color;
        if (readColor(typed, color) && !color.isByColor()) setVariable(variable, color.colorIndex());
      },
      {{}, pickColor});
}

// Sections ------------------------------------------------------------------------------------------------------------

std::array<int, 3> StyleRows::shape() const {
  return {valueOf(kFaceLightingModel), valueOf(kEdgeModel), valueOf(kFaceColorMode)};
}

void StyleRows::follow() {
  if (shape() != shape_) show(style_);
}

void StyleRows::show(OdDbObjectId id) {
  clear();
  style_ = id;
  shape_ = shape();
  const auto style = open<OdDbVisualStyle>(id);
  if (!style) return;
  const int type = style->type();
  if (type == OdGiVisualStyle::k2DWireframe) return showWireframe2d();
  showFaces(type);
  showEdges();
}

void StyleRows::showFaces(int type) {
  const int noFaces = type == OdGiVisualStyle::k3DWireframe ? 0 : 1;
  heading(faceSettings);
  const auto putStyle = [this](double lighting) {
    if (lighting < 2 && valueOf(kEdgeModel) == kNoEdges) return void(KvUiMessageBox(nullptr, bothNone));
    change([&](OdDbVisualStyle& style) {
      style.setTrait(kFaceLightingModel, int(lighting));
      if (lighting < 2) style.setTrait(kFaceColorMode, 2);
    });
  };
  const auto lighting = [this, noFaces] {
    const int model = valueOf(kFaceLightingModel);
    return model < 2 ? noFaces : model;
  };
  choice(faceStyle, lighting, putStyle, {{none, noFaces}, {realTime, 2}, {gooch, 3}});
  const bool hasFaces = lighting() >= 2;
  if (hasFaces) trait(lightingQuality, kFaceLightingQuality, {{faceted, 1}, {smooth, 2}, {smoothest, 3}});
  switched(highlight, kFaceSpecular, kFaceModifiers, 2, 1);
  switched(opacity, kFaceOpacity, kFaceModifiers, 1, 100);

  if (hasFaces) {
    heading(materialsAndColor);
    constexpr int both = 4 | 8;
    const auto putMaterials = [this](double shown) {
      const int others = valueOf(kDisplayStyles) & ~both;
      change([&](OdDbVisualStyle& style) { style.setTrait(kDisplayStyles, others | int(shown)); });
    };
    choice(materialDisplay, [this] { return valueOf(kDisplayStyles) & both; }, putMaterials,
           {{off, 0}, {materials, 4}, {textures, both}});
    trait(colorMode, kFaceColorMode,
          {{desaturate, 5}, {tint, 4}, {monochrome, 3}, {normal, type == OdGiVisualStyle::kHidden ? 2 : 1}});
    const int mode = valueOf(kFaceColorMode);
    if (mode == 3 || mode == 4) color(mode == 4 ? tintColor : monochrome, kFaceMonoColor);
  }
  heading(environment);
  trait(shadowDisplay, kDisplayShadowType, {{fullShadows, 2}, {groundShadow, 1}, {off, 0}});
  flag(backgrounds, kDisplayStyles, 1, {{on, 1}, {off, 0}});
}

void StyleRows::showEdges() {
  const std::vector<Choice> yesOrNo{{yes, 1}, {no, 0}};
  const int model = valueOf(kEdgeModel);
  heading(edgeSettings);
  const auto putModel = [this](double edges) {
    if (edges == 0 && valueOf(kFaceLightingModel) < 2) return void(KvUiMessageBox(nullptr, bothNone));
    change([&](OdDbVisualStyle& style) { style.setTrait(kEdgeModel, int(edges)); });
  };
  choice(edgeMode, [this] { return valueOf(kEdgeModel); }, putModel,
         {{none, kNoEdges}, {isolines, kIsolineEdges}, {facetEdges, kFacetEdges}});
  if (model == kIsolineEdges) variable(lineCount, L"ISOLINES", Range{0, 2047});
  if (model != kNoEdges) color(colorTitle, kEdgeColor);
  if (model == kIsolineEdges) flag(alwaysOnTop, kEdgeModifiers, kOnTop, yesOrNo);

  if (model != kNoEdges) {
    heading(edgeModifiers);
    switched(overhang, kEdgeOverhang, kEdgeModifiers, 1, 1);
    const auto amount = [this] { return valueOf(kEdgeModifiers) & 2 ? valueOf(kEdgeJitterAmount) : 0; };
    const auto putAmount = [this](double strength) {
      const int others = valueOf(kEdgeModifiers) & ~2;
      change([&](OdDbVisualStyle& style) {
        if (strength > 0) style.setTrait(kEdgeJitterAmount, int(strength));
        style.setTrait(kEdgeModifiers, others | (strength > 0 ? 2 : 0));
      });
    };
    choice(jitter, amount, putAmount, {{off, 0}, {low, 1}, {medium, 2}, {high, 3}});
  }
  if (model == kFacetEdges) {
    const auto putAngle = [this](double angle) {
      change([&](OdDbVisualStyle& style) { style.setTrait(kEdgeCreaseAngle, angle); });
    };
    number(creaseAngle, [this] { return valueOf(kEdgeCreaseAngle); }, putAngle, {0, 180});
    const auto putGap = [this](double gap) {
      const int others = valueOf(kEdgeModifiers) & ~kHaloGap;
      change([&](OdDbVisualStyle& style) {
        style.setTrait(kEdgeModifiers, others | (gap > 0 ? kHaloGap : 0));
        style.setTrait(kEdgeHaloGap, int(gap));
      });
    };
    number(haloGap, [this] { return valueOf(kEdgeHaloGap); }, putGap, {0, 100});
  }
  heading(silhouettes);
  flag(visible, kEdgeStyles, 2, yesOrNo);
  trait(widthTitle, kEdgeSilhouetteWidth, Range{1, 25});
  if (model != kFacetEdges) return;

  std::vector<Choice> lines;
  for (int i = 0; i < 11; ++i) lines.push_back({patterns[i], i + 1});
  heading(obscuredEdges);
  flag(visible, kEdgeStyles, 4, yesOrNo);
  color(colorTitle, kEdgeObscuredColor);
  trait(linetype, kEdgeObscuredLinePattern, lines);
  heading(intersectionEdges);
  flag(visible, kEdgeStyles, 8, yesOrNo);
  color(colorTitle, kEdgeIntersectionColor);
  trait(linetype, kEdgeIntersectionLinePattern, lines);
}

void StyleRows::showWireframe2d() {
  const std::vector<Choice> yesOrNo{{yes, 1}, {no, 0}};
  std::vector<Choice> lines{{off, 0}};
  for (int i = 0; i < 11; ++i) lines.push_back({patterns[i], i + 1});
  heading(wireframeOptions);
  variable(contourLines, L"ISOLINES", Range{0, 2047});
  variable(trueSilhouettes, L"DISPSILH", yesOrNo);
  heading(hiddenObscured);
  variableColor(colorTitle, L"OBSCUREDCOLOR");
  variable(linetype, L"OBSCUREDLTYPE", lines);
  heading(hiddenIntersections);
  variable(visible, L"INTERSECTIONDISPLAY", yesOrNo);
  variableColor(colorTitle, L"INTERSECTIONCOLOR");
  heading(hiddenOther);
  variable(haloGap, L"HALOGAP", Range{0, 100});
  heading(resolution);
  const auto sides = [] {
    int count = 0;
    withActiveViewport(OdDb::kForRead, [&](const auto& viewport) { count = viewport.circleSides(); });
    return count;
  };
  const auto putSides = [](double count) {
    step([&] { withActiveViewport(OdDb::kForWrite, [&](auto& viewport) { viewport.setCircleSides(int(count)); }); });
  };
  number(arcSmoothness, sides, putSides, {1, 20000});
  const auto putSegments = [](double count) {
    if (count != 0) setVariable(L"SPLINESEGS", count);
  };
  number(splineSegments, [] { return shortVariable(L"SPLINESEGS"); }, putSegments, {-32768, 32767});
  variable(solidSmoothness, L"FACETRES", Range{0.01, 10, false});
}
