#include "annotation/multileader_style.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/named_tables.h"
#include "database/symbol_tables.h"

ODRX_DEFINE(OdDbMLeaderStyle, OdDbObject, L"MLEADERSTYLE", L"ACDB_MLEADERSTYLE_CLASS", 4095)

// ---- The look ----

namespace {

// What the bit of each value is.
template <class F>
void forEachValue(F call) {
  using L = MLeaderLook;
  call(0, &L::lineType), call(1, &L::lineColor), call(2, &L::linetype), call(3, &L::lineWeight);
  call(4, &L::hasLanding), call(5, &L::gap), call(6, &L::hasDogleg), call(7, &L::doglegLength);
  call(8, &L::arrow), call(9, &L::arrowSize), call(10, &L::content), call(11, &L::textStyle);
  call(12, &L::leftAttachment), call(13, &L::textAngle), call(14, &L::alignment), call(15, &L::textColor);
  call(16, &L::textHeight), call(17, &L::hasFrame), call(19, &L::block), call(20, &L::blockColor);
  call(21, &L::blockScale), call(22, &L::blockRotation), call(23, &L::blockConnection), call(24, &L::scale);
  call(25, &L::rightAttachment), call(27, &L::attachmentDirection), call(28, &L::topAttachment);
  call(29, &L::bottomAttachment);
}

bool isSame(const OdGeScale3d& a, const OdGeScale3d& b) { return a.sx == b.sx && a.sy == b.sy && a.sz == b.sz; }
template <class T>
bool isSame(const T& a, const T& b) {
  return a == b;
}

}  // namespace

uint32_t MLeaderLook::differences(const MLeaderLook& other) const {
  uint32_t bits = 0;
  forEachValue([&](int bit, auto value) { bits |= uint32_t(!isSame(this->*value, other.*value)) << bit; });
  return bits;
}

void MLeaderLook::take(const MLeaderLook& other, uint32_t bits) {
  forEachValue([&](int bit, auto value) {
    if (bits >> bit & 1) this->*value = other.*value;
  });
}

// ---- The style ----

OdDbMLeaderStyle::OdDbMLeaderStyle() = default;

OdString OdDbMLeaderStyle::name() const {
  auto styles = open<OdDbDictionary>(ownerId());
  return styles ? styles->nameAt(objectId()) : description_;
}

OdResult OdDbMLeaderStyle::setName(const OdString& name) {
  if (auto styles = open<OdDbDictionary>(ownerId(), OdDb::kForWrite)) {
    const OdString key = styles->nameAt(objectId());
    if (OdResult result = key == name ? eOk : styles->setName(key, name)) return result;
  }
  change(description_, name);
  return eOk;
}

static void addStandard(OdDbDatabase* drawing) {
  auto styles = drawing->getMLeaderStyleDictionary(OdDb::kForWrite);
  OdDbObjectId id = styles->getAt(L"Standard");
  if (!id) {
    auto style = std::make_unique<OdDbMLeaderStyle>();
    style->setName(L"Standard");
    MLeaderLook look;
    look.textStyle = standardTextStyle(drawing);
    look.linetype = drawing->getLinetypeByBlockId();
    OdResBuf measurement;
    if (drawing->headerVar(L"MEASUREMENT", measurement) && measurement.integer() == 0) {
      look.gap = 0.09, look.doglegLength = 0.36, look.arrowSize = look.textHeight = 0.18;
      style->setBreakSize(0.125);
    }
    style->setLook(look);
    id = styles->setAt(L"Standard", std::move(style))->objectId();
  }
  if (!drawing->mleaderstyle().isResident()) drawing->setMleaderstyle(id);
}
[[maybe_unused]] static const bool isAdded = (addDefaultContents(addStandard), true);

// ---- Stored form ----

static constexpr double angleStep = OdaPI / 12;

OdResult OdDbMLeaderStyle::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  const MLeaderLook& l = look_;
  filer.wrSubclassMarker(L"AcDbMLeaderStyle");
  filer.wrInt16(179, 2);
  filer.wrInt16(170, int16_t(l.content));
  filer.wrInt16(171, int16_t(contentOrder_)), filer.wrInt16(172, int16_t(leaderOrder_));
  filer.wrInt32(90, maxPoints_);
  filer.wrDouble(40, firstAngle_ * angleStep), filer.wrDouble(41, secondAngle_ * angleStep);
  filer.wrInt16(173, int16_t(l.lineType));
  filer.wrInt32(91, packedColor(l.lineColor));
  if (l.linetype) filer.wrObjectId(340, l.linetype);
  filer.wrInt32(92, l.lineWeight);
  filer.wrBool(290, l.hasLanding), filer.wrDouble(42, l.gap);
  filer.wrBool(291, l.hasDogleg), filer.wrDouble(43, l.doglegLength);
  filer.wrString(3, description_);
  if (l.arrow) filer.wrObjectId(341, l.arrow);
  filer.wrDouble(44, l.arrowSize);
  filer.wrString(300, defaultText_);
  filer.wrObjectId(342, l.textStyle);
  filer.wrInt16(174, int16_t(l.leftAttachment)), filer.wrInt16(178, int16_t(l.rightAttachment));
  filer.wrInt16(175, int16_t(l.textAngle)), filer.wrInt16(176, int16_t(l.alignment));
  filer.wrInt32(93, packedColor(l.textColor));
  filer.wrDouble(45, l.textHeight);
  filer.wrBool(292, l.hasFrame), filer.wrBool(297, alwaysLeft_);
  filer.wrDouble(46, alignSpace_);
  if (l.block) filer.wrObjectId(343, l.block);
  filer.wrInt32(94, packedColor(l.blockColor));
  filer.wrDouble(47, l.blockScale.sx), filer.wrDouble(49, l.blockScale.sy), filer.wrDouble(140, l.blockScale.sz);
  if (hasBlockScaling_) filer.wrBool(293, *hasBlockScaling_);
  filer.wrDouble(141, l.blockRotation), filer.wrBool(294, hasBlockRotation_);
  filer.wrInt16(177, int16_t(l.blockConnection));
  filer.wrDouble(142, l.scale);
  filer.wrBool(295, isChanged_), filer.wrBool(296, annotative_);
  filer.wrDouble(143, breakSize_);
  filer.wrInt16(271, int16_t(l.attachmentDirection));
  filer.wrInt16(272, int16_t(l.bottomAttachment)), filer.wrInt16(273, int16_t(l.topAttachment));
  return eOk;
}

OdResult OdDbMLeaderStyle::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbMLeaderStyle")) return eBadDxfSequence;
  MLeaderLook& l = look_;
  hasBlockScaling_.reset();
  while (int group = filer.nextItem()) {
    switch (group) {
      case 170:
        l.content = std::clamp(filer.rdInt16(), 0, 3);
        break;
      case 90:
        maxPoints_ = filer.rdInt32();
        break;
      case 40:
        firstAngle_ = std::clamp(int(std::lround(filer.rdDouble() / angleStep)), 0, 12);
        break;
      case 41:
        secondAngle_ = std::clamp(int(std::lround(filer.rdDouble() / angleStep)), 0, 12);
        break;
      case 173:
        l.lineType = std::clamp(filer.rdInt16(), 0, 2);
        break;
      case 91:
        l.lineColor = unpackedColor(filer.rdInt64());
        break;
      case 340:
        l.linetype = filer.rdObjectId();
        break;
      case 92:
        l.lineWeight = filer.rdInt32();
        break;
      case 290:
        l.hasLanding = filer.rdBool();
        break;
      case 42:
        l.gap = filer.rdDouble();
        break;
      case 291:
        l.hasDogleg = filer.rdBool();
        break;
      case 43:
        l.doglegLength = filer.rdDouble();
        break;
      case 3:
        description_ = filer.rdString();
        break;
      case 341:
        l.arrow = filer.rdObjectId();
        break;
      case 44:
        l.arrowSize = filer.rdDouble();
        break;
      case 300:
        defaultText_ = filer.rdString();
        break;
      case 342:
        l.textStyle = filer.rdObjectId();
        break;
      case 174:
        l.leftAttachment = filer.rdInt16();
        break;
      case 178:
        l.rightAttachment = filer.rdInt16();
        break;
      case 175:
        l.textAngle = std::clamp(filer.rdInt16(), 0, 2);
        break;
      case 176:
        l.alignment = std::clamp(filer.rdInt16(), 0, 2);
        break;
      case 93:
        l.textColor = unpackedColor(filer.rdInt64());
        break;
      case 45:
        l.textHeight = filer.rdDouble();
        break;
      case 292:
        l.hasFrame = filer.rdBool();
        break;
      case 297:
        alwaysLeft_ = filer.rdBool();
        break;
      case 46:
        alignSpace_ = filer.rdDouble();
        break;
      case 343:
        l.block = filer.rdObjectId();
        break;
      case 94:
        l.blockColor = unpackedColor(filer.rdInt64());
        break;
      case 47:
        l.blockScale.sx = filer.rdDouble();
        break;
      case 49:
        l.blockScale.sy = filer.rdDouble();
        break;
      case 140:
        l.blockScale.sz = filer.rdDouble();
        break;
      case 141:
        l.blockRotation = filer.rdDouble();
        break;
      case 177:
        l.blockConnection = filer.rdInt16() == 1;
        break;
      case 142:
        l.scale = std::max(filer.rdDouble(), 0.0);
        break;
      case 296:
        annotative_ = filer.rdBool();
        break;
      case 143:
        breakSize_ = filer.rdDouble();
        break;
      case 271:
        l.attachmentDirection = filer.rdInt16() == 1;
        break;
      case 272:
        l.bottomAttachment = filer.rdInt16();
        break;
      case 273:
        l.topAttachment = filer.rdInt16();
        break;
      case 293:
        hasBlockScaling_ = filer.rdBool();
        break;
      case 171:
        contentOrder_ = filer.rdInt16();
        break;
      case 172:
        leaderOrder_ = filer.rdInt16();
        break;
      case 294:
        hasBlockRotation_ = filer.rdBool();
        break;
      case 295:
        isChanged_ = filer.rdBool();
        break;
      case 179:
        filer.rdInt16();  // always written alike
    }
  }
  return eOk;
}
