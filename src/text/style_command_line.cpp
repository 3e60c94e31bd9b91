// -STYLE: text styles made, changed and listed at the command line.
#include <algorithm>

#include "app/remembered.h"
#include "core/path.h"
#include "core/units.h"
#include "core/variables.h"
#include "core/wildcards.h"
#include "database/database.h"
#include "database/styles/text_style.h"
#include "dim/dim_command.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/refusal.h"
#include "text/font_catalogue.h"
#include "text/text_style_list.h"
#include "text/text_style_rules.h"
#include "windows/file_dialog.h"
#include "windows/resources.h"

namespace {

constexpr Text askName{22432, L"输入文字样式名或 [?] <%s>: "}, invalidName{22433, L"\n文字样式名无效。\n"};
constexpr Text askPattern{22434, L"\n输入要列出的文字样式 <*>: "}, listHead{22435, L"\n文字样式：\n"};
constexpr Text dependentOmitted{30610, L"\n\n(省略 %d 个包含于外部依赖的样式。)"},
    dependsOn{30611, L"\n   外部依赖: %s"};
constexpr Text nothingMatches{22436, L"\n  未找到匹配的文字样式。\n"}, currentStyle{22437, L"\n当前文字样式："};
constexpr Text existingStyle{22438, L"\n现有样式。"}, nowCurrent{22439, L"\n\"%s\"是当前文字样式。"};
constexpr Text newStyle{22440, L"\n新样式。"};
constexpr Text verticalYes{22441, L"\n是否垂直？[是(Y)/否(N)] <是>："},
    verticalNo{22442, L"\n是否垂直？[是(Y)/否(N)] <否>："};
constexpr Text upsideNo{22443, L"是否颠倒显示文字？[是(Y)/否(N)] <否>："};
constexpr Text upsideYes{22444, L"是否颠倒显示文字？[是(Y)/否(N)] <是>："};
constexpr Text backwardsNo{22445, L"是否反向显示文字？[是(Y)/否(N)] <否>："};
constexpr Text backwardsYes{22446, L"是否反向显示文字？[是(Y)/否(N)] <是>："};
constexpr Text askOblique{22448, L"\n指定倾斜角度 <%s>: "}, tooSteep{22449, L"\n倾斜角度太大。"};
constexpr Text askWidth{22450, L"指定宽度因子 <%s>: "}, badWidth{22451, L"\n宽度因子超出范围 (0.01 到 100.0)。"};
constexpr Text askHeight{22452, L"\n指定文字高度或 [注释性(A)] <%s>: "};
constexpr Keywords annotativeOption{35001, L"Annotative _Annotative"};
constexpr Text askAnnotative{22453, L"\n创建注释性文字样式 [是(Y)/否(N)] <是>："};
constexpr Text orientationNo{22454, L"\n是否使文字方向与布局匹配？[是(Y)/否(N)] <否>："};
constexpr Text orientationYes{22455, L"\n是否使文字方向与布局匹配？[是(Y)/否(N)] <是>："};
constexpr Text fullFontName{22456, L" 完整的字体名 = "};
constexpr Text askFont{22457, L"\n指定完整的字体名或字体文件名 (TTF 或 SHX): <%s>: "};
constexpr Text styleNameLabel{22458, L"\n样式名: \""}, fontLabel{22459, L"字体: "}, fontFileLabel{22460, L"字体文件: "};
constexpr Text heightLabel{22461, L"\n   高度:  "}, widthLabel{22462, L"  宽度因子:  "},
    obliqueLabel{22463, L"  倾斜角度: "};
constexpr Text generationLabel{22472, L"\n   生成方式: "};
constexpr Text generations[] = {{22468, L"常规"},      {22469, L"反向"},          {22470, L"倒置"},
                                {22471, L"反向 倒置"}, {22464, L"垂直"},          {22465, L"反向 垂直"},
                                {22466, L"倒置 垂直"}, {22467, L"反向 倒置 垂直"}};
constexpr Text chooseFontTitle{22473, L"选择字体文件"}, unusableFont{22474, L"\n字体无法使用。"};
constexpr Text reservedFont{22475, L"\n字体已保留用于显示多行文字对话框中的 SHX 字体。"};
constexpr Text isNoBigFontTyped{22477, L"%s 是常规字体，不是大字体。"},
    isNoBigFont{22478, L"\n%s 是常规字体，不是大字体。"};
constexpr Text isBigFont{22479, L"\n%s 是大字体，不是常规字体。"};
constexpr Text askDimensionStyle{22480, L"\n新的文字样式 <%s>: "}, styleNotFound{22481, L"\n未找到样式。"};
constexpr Text blankFileName{26253, L"\nFilename cannot be blank\n"};

constexpr Remembered<OdString> lastDimensionText{L"SETSTYLENAME_IS"};

template <class... A>
HostStatus refuse(const Text& reason, const A&... arguments) {
  kvedRefuse(reason, arguments...);
  return RTERROR;
}

OdString trimmed(OdString text) { return text.trim(L" "); }

// ---- The font, answered in one line ----

// What was answered; both empty: the font stays.
struct FontAnswer {
  const FontFace *font = nullptr, *bigFont = nullptr;
  bool isTrueType = false, isGiven = false;

  HostStatus takeFont(const OdString& name) {
    if (findFontFaceOrShx(FontEntry::kBigFont, name)) return refuse(isBigFont, name);
    font = findFontFaceOrShx(FontEntry::kShapeFont, name);
    if (!font) font = findFontFace(FontEntry::kTrueType, name), isTrueType = font;
    isGiven = true;
    return font ? RTNORM : refuse(unusableFont);
  }
  HostStatus takeAny(const OdString& name) {
    addFontFile(name);
    isGiven = true;
    if ((font = findFontFaceOrShx(FontEntry::kShapeFont, name))) return RTNORM;
    if ((bigFont = findFontFaceOrShx(FontEntry::kBigFont, name))) return RTNORM;
    font = findFontFace(FontEntry::kTrueType, name), isTrueType = font;
    return font ? RTNORM : refuse(unusableFont);
  }
  HostStatus takeBoth(const OdString& name, const OdString& big);
  HostStatus takeFile(const OdString& usual);
  void applyTo(OdDbTextStyleTableRecord& style) const;
};

HostStatus FontAnswer::takeBoth(const OdString& name, const OdString& big) {
  if (name.empty() && big.empty()) return RTERROR;
  if (!trimmed(big).empty()) {
    const OdString part = trimmed(big);
    addFontFile(part);
    const bool isNormal = findFontFaceOrShx(FontEntry::kShapeFont, part) || findFontFace(FontEntry::kTrueType, part);
    bigFont = findFontFaceOrShx(FontEntry::kBigFont, part);
    if (!bigFont)
      return name.empty() ? refuse(isNoBigFontTyped, part)
             : isNormal   ? refuse(isNoBigFont, part)
                          : refuse(unusableFont);
    isGiven = true;
    if (name.empty()) return RTNORM;
  }
  if (trimmed(name).empty()) return refuse(unusableFont);
  addFontFile(trimmed(name));
  return takeFont(trimmed(name));
}

HostStatus FontAnswer::takeFile(const OdString& usual) {
  OdString name;
  while (lmutads::isCalledLispOrArx()) {
    if (HostStatus status = kvedGetString(true, fontFileLabel, name); status != RTNORM) return status;
    if (name.empty()) kvutPrintf(blankFileName);
    if (!name.empty() && name[0] != '~') return takeAny(name);
  }
  OdResBufList files;
  const HostStatus status = kvedGetFileNavDialog(chooseFontTitle, usual, L"shx;ttf", L"Select dialog", 8, files);
  return status == RTNORM && !files.empty() ? takeAny(files[0].text()) : RTERROR;
}

// A big font alone goes with the font that the style has.
void FontAnswer::applyTo(OdDbTextStyleTableRecord& style) const {
  if (isTrueType) {
    setStyleTypeface(style, font->typeface, font->bold, font->italic);
    style.setFileName(font->file);
  } else if (font) {
    style.setFont({}, false, false, 0, 0);
    style.setFileName(font->file);
  } else if (style.fileName().empty()) {
    style.setFileName(L"txt.shx");
  }
  if (bigFont) style.setBigFontFileName(bigFont->file);
}

HostStatus askFontOf(const OdDbTextStyleTableRecord& style, bool isNew, FontAnswer& answer) {
  OdString typeface, usual = isNew ? OdString(L"txt") : style.fileName();
  bool bold = false, italic = false;
  int charset = 0, pitch = 0;
  style.font(typeface, bold, italic, charset, pitch);
  if (!isNew && !typeface.empty()) {
    kvutPrintf(L"%s%s%s%s", fullFontName, typeface, bold ? L" Bold" : L"", italic ? L" Italic" : L"");
    usual = typeface;
  }
  if (!isNew && !style.bigFontFileName().empty()) usual += L"," + style.bigFontFileName();
  OdString typed;
  if (HostStatus status = kvedGetString(true, formatText(askFont, usual), typed); status != RTNORM) return status;
  if (typed.empty()) return RTNORM;
  if (typed[0] == '~') return answer.takeFile(isNew ? OdString() : style.fileName());
  const size_t comma = typed.find(L',');
  if (comma != typed.npos) return answer.takeBoth(typed.substr(0, comma), typed.substr(comma + 1));
  typed = trimmed(typed);
  if (typed.empty()) return refuse(unusableFont);
  return isReservedProxyFontName(typed) ? refuse(reservedFont) : answer.takeAny(typed);
}

// ---- The other settings ----

// RTNORM with a value, RTNONE to keep the old one.
HostStatus askWidthFactor(double& factor) {
  for (;;) {
    double value = factor;
    kvedInitGet(kNoZero | kNoNegative);
    const HostStatus status = kvedGetReal(formatText(askWidth, formatRealValue(factor)), value);
    if (status != RTNORM) return status;
    if (value >= 0.01 && value <= 100) return factor = value, RTNORM;
    kvedRefuse(badWidth);
    kvedTerminalLsp();
  }
}

HostStatus askObliqueAngle(double& angle) {
  for (;;) {
    double value = angle;
    const HostStatus status = kvedGetRawAngle(nullptr, formatText(askOblique, formatObliqueAngle(angle)), value);
    if (status != RTNORM) return status;
    if (value < 0) value += 2 * OdaPI;
    if (isObliqueAngleInRange(value)) return angle = value, RTNORM;
    kvedRefuse(tooSteep);
    kvedTerminalLsp();
  }
}

HostStatus askYes(bool& value, const Text& usuallyYes, const Text& usuallyNo) {
  const HostStatus status = lmutads::kvedGetYesOrNoString(value ? usuallyYes : usuallyNo, value);
  return status == RTNONE ? RTNORM : status;
}

// All questions about a style. They change a copy, so that Esc at any of them leaves the style as it was.
class StyleDialogue {
 public:
  StyleDialogue(OdDbTextStyleTableRecord& style, bool isNew) : style_(style), isNew_(isNew) {
    annotative_ = isAnnotativeStyle(style), followsPaper_ = hasPaperOrientation(style);
  }
  HostStatus ask();
  void applyAnnotative(OdDbTextStyleTableRecord& stored) const {
    if (annotativeAnswered_) setStyleAnnotative(stored, annotative_, followsPaper_);
  }

 private:
  HostStatus askHeightOf();
  HostStatus askGeneration();

  OdDbTextStyleTableRecord& style_;
  const bool isNew_;
  bool annotative_ = false, followsPaper_ = false, annotativeAnswered_ = false;
};

HostStatus StyleDialogue::askHeightOf() {
  for (;;) {
    double height = style_.textSize();
    kvedInitGet(kNoNegative, annotativeOption);
    HostStatus status = kvedGetDist(nullptr, formatText(askHeight, formatDistanceValue(height)), height);
    if (status == RTNORM) setStyleHeight(style_, height);
    if (status == RTNORM || status == RTNONE) return RTNORM;
    if (status != RTKWORD) return status;
    annotative_ = true;
    if ((status = askYes(annotative_, askAnnotative, askAnnotative)) != RTNORM) return status;
    annotativeAnswered_ = true;
    if (annotative_ && (status = askYes(followsPaper_, orientationYes, orientationNo)) != RTNORM) return status;
  }
}

HostStatus StyleDialogue::askGeneration() {
  bool backwards = style_.flagBits() & 2, upsideDown = style_.flagBits() & 4, vertical = style_.isVertical();
  HostStatus status = askYes(backwards, backwardsYes, backwardsNo);
  if (status == RTNORM) status = askYes(upsideDown, upsideYes, upsideNo);
  if (status != RTNORM) return status;
  style_.setFlagBits((backwards ? 2 : 0) | (upsideDown ? 4 : 0));
  OdString typeface;
  bool bold = false, italic = false;
  int charset = 0, pitch = 0;
  style_.font(typeface, bold, italic, charset, pitch);
  if (!typeface.empty() || !fontSupportsVertical(style_.fileName())) return RTNORM;
  status = askYes(vertical, verticalYes, verticalNo);
  if (status == RTNORM) style_.setIsVertical(vertical);
  return status;
}

HostStatus StyleDialogue::ask() {
  FontAnswer font;
  HostStatus status;
  do font = {}, status = askFontOf(style_, isNew_, font);
  while (status == RTERROR && !lmutads::isCalledLispOrArx());  // the answer was no font
  if (status != RTNORM) return status;
  if (font.isGiven) font.applyTo(style_);
  if ((status = askHeightOf()) != RTNORM) return status;
  double width = style_.xScale(), oblique = style_.obliquingAngle();
  if ((status = askWidthFactor(width)) != RTNORM && status != RTNONE) return status;
  if ((status = askObliqueAngle(oblique)) != RTNORM && status != RTNONE) return status;
  style_.setXScale(width);
  style_.setObliquingAngle(oblique);
  return askGeneration();
}

void makeStyleCurrent(const OdString& name) {
  if (lmutads::setVar(L"TEXTSTYLE", name) == RTNORM) kvutPrintf(nowCurrent, name);
}

HostStatus editExistingStyle(const OdString& name) {
  const OdDbObjectId id = findTextStyleId(name);
  std::unique_ptr<OdDbTextStyleTableRecord> changed;
  if (auto stored = open<OdDbTextStyleTableRecord>(id)) changed = std::make_unique<OdDbTextStyleTableRecord>(*stored);
  if (!changed) return RTERROR;
  kvutPrintf(existingStyle);
  StyleDialogue dialogue(*changed, false);
  if (HostStatus status = dialogue.ask(); status != RTNORM) return status;
  auto stored = open<OdDbTextStyleTableRecord>(id, OdDb::kForWrite);
  if (!stored) return RTERROR;
  stored->copyFrom(changed.get());
  dialogue.applyAnnotative(*stored);
  stored.close();
  makeStyleCurrent(name);
  kvedPostRegen(kRegenTextStyles, {id});
  return RTNORM;
}

HostStatus createNewStyle(const OdString& name) {
  auto style = std::make_unique<OdDbTextStyleTableRecord>();
  if (style->setName(name) != eOk) return RTERROR;
  kvutPrintf(newStyle);
  StyleDialogue dialogue(*style, true);
  if (HostStatus status = dialogue.ask(); status != RTNORM) return status;
  OdDbDatabase* drawing = curDatabase();
  auto added = drawing->getSymbolTable(drawing->getTextStyleTableId(), OdDb::kForWrite)->add(std::move(style));
  if (!added) return RTERROR;
  dialogue.applyAnnotative(*added);
  added.close();
  makeStyleCurrent(name);
  return RTNORM;
}

// ---- Listing ----

void report(const OdDbTextStyleTableRecord& style) {
  OdString typeface;
  bool bold = false, italic = false;
  int charset = 0, pitch = 0;
  style.font(typeface, bold, italic, charset, pitch);
  kvutPrintf(L"%s%s\"        ", styleNameLabel, style.getName());
  if (!typeface.empty()) {
    kvutPrintf(L"%s%s", fontLabel, typeface);
  } else {
    const OdString& big = style.bigFontFileName();
    kvutPrintf(L"%s%s%s%s", fontFileLabel, style.fileName(), big.empty() ? L"" : L",", big);
  }
  kvutPrintf(L"%s%s", heightLabel, formatDistanceValue(style.textSize()));
  kvutPrintf(L"%s%s", widthLabel, formatRealValue(style.xScale()));
  kvutPrintf(L"%s%s", obliqueLabel, formatObliqueAngle(style.obliquingAngle()));
  const int mirrored = style.flagBits() == 0 ? 0 : style.flagBits() == 2 ? 1 : style.flagBits() == 4 ? 2 : 3;
  kvutPrintf(L"%s%s\n", generationLabel, generations[mirrored + (style.isVertical() ? 4 : 0)]);
  const OdString name = style.getName();
  if (style.isDependent()) kvutPrintf(dependsOn, OdString(name.substr(0, name.find(L'|')))), kvutPrintf(L"\n");
}

}  // namespace

void printTextStyleList(const OdString& pattern, bool onlyOwn) {
  const OdDbDatabase* drawing = curDatabase();
  if (!drawing) return;
  kvutPrintf(listHead);
  std::vector<std::pair<OdString, OdDbObjectId>> styles;
  int leftOut = 0;
  for (OdDbObjectId id : drawing->getSymbolTable(drawing->getTextStyleTableId())->newIterator()) {
    auto style = open<OdDbTextStyleTableRecord>(id);
    const bool isListed = style && !style->isShapeFile() && !style->getName().empty();
    if (!isListed || (!pattern.empty() && !kvutWcMatchEx(style->getName(), pattern))) continue;
    if (onlyOwn && style->isDependent()) {
      ++leftOut;
    } else {
      styles.push_back({style->getName(), id});
    }
  }
  std::sort(styles.begin(), styles.end(),
            [](const auto& a, const auto& b) { return compareNoCase(a.first, b.first) < 0; });
  for (const auto& style : styles) report(*open<OdDbTextStyleTableRecord>(style.second));
  kvutPrintf(styles.empty() ? OdString(nothingMatches) : OdString(L"\n"));
  if (leftOut) kvutPrintf(dependentOmitted, leftOut);
  OdString current;
  lmutads::getVar(L"TEXTSTYLE", current);
  kvutPrintf(L"%s%s", currentStyle, current);
}

HostStatus askAndListTextStyles(bool onlyOwn) {
  OdString pattern;
  const HostStatus status = kvmdGetStringBSpedial(1, askPattern, pattern);
  if (status != RTNORM && status != RTTOOLONG) return status;
  pattern.trim(L" ");
  printTextStyleList(pattern.find_first_not_of(L'*') == pattern.npos ? OdString() : pattern, onlyOwn);
  return RTNORM;
}

namespace {

class CKvStyleCmd final : public CKvDimRxCommand {
  const wchar_t* internalName() const override { return L"-STYLECMD"; }
  int execute() override { return dimTypeCode_ == 0 ? setDimensionTextStyle() : editStyles(); }
  static HostStatus setDimensionTextStyle();
  static HostStatus editStyles();
};

HostStatus CKvStyleCmd::setDimensionTextStyle() {
  OdString usual = lastDimensionText.get(), name;
  if (usual.empty()) lmutads::getVar(L"DIMTXSTY", usual);
  for (;;) {
    const HostStatus status = kvmdGetStringBSpedial(1, formatText(askDimensionStyle, usual), name);
    if (status == RTCAN) return status;
    if (status != RTNORM) continue;
    if (trimmed(name).empty()) return RTNORM;
    if (textStyleExists(name) && lmutads::setVar(L"DIMTXSTY", name) == RTNORM) {
      lastDimensionText.set(name);
      return RTNORM;
    }
    kvedRefuse(styleNotFound);
  }
}

HostStatus CKvStyleCmd::editStyles() {
  OdString current;
  lmutads::getVar(L"TEXTSTYLE", current);
  for (;;) {
    OdString name;
    const HostStatus status = kvmdGetStringBSpedial(shortVariable(L"EXTNAMES", 1), formatText(askName, current), name);
    if (status != RTNORM && status != RTTOOLONG) return status;
    if (name.empty()) return editExistingStyle(current);
    bool isGood = normalizeStyleName(name);
    name.trim(L" ");
    if (name.size() >= 2 && name.front() == '"' && name.back() == '"') name = trimmed(name.substr(1, name.size() - 2));
    if (isGood && name.empty()) return editExistingStyle(current);
    if (name == L"?" || name == L"_?") return askAndListTextStyles();
    isGood = isGood && hasOnlyValidStyleNameChars(name);
    if (isGood) return textStyleExists(name) ? editExistingStyle(name) : createNewStyle(name);
    kvutPrintf(invalidName);
    kvedTerminalLsp();
  }
}

ANNOUNCE_COMMAND(CKvStyleCmd);

}  // namespace
