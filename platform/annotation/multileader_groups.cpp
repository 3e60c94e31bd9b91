// The stored form of multileaders. Parts of it are nested, with braces in the names of their groups; what a number
// means depends on where it stands.
#include "annotation/annotative.h"
#include "annotation/multileader.h"
#include "blocks/block_reference.h"
#include "database/database.h"
#include "database/filer.h"
#include "entities/plane_image.h"

// ---- Writing ----

void OdDbMLeader::writeContext(OdDbDxfFiler& filer) const {
  const MLeaderLook& l = look_;
  const double scale = l.factor();
  const bool hasText = l.content == MLeaderLook::kText || l.content == MLeaderLook::kTolerance;
  const bool hasBlock = l.content == MLeaderLook::kBlock && l.block;
  filer.wrString(300, L"CONTEXT_DATA{");
  filer.wrDouble(40, scale);
  filer.wrPoint3d(10, leaders_.empty() ? contentPoint() : contentEnd(leaders_[0]));
  filer.wrDouble(41, l.textHeight * scale);
  filer.wrDouble(140, l.arrowSize * scale), filer.wrDouble(145, l.gap * scale);
  filer.wrInt16(174, int16_t(l.leftAttachment)), filer.wrInt16(175, int16_t(l.rightAttachment));
  filer.wrInt16(176, int16_t(l.alignment)), filer.wrInt16(177, int16_t(l.blockConnection));
  filer.wrBool(290, hasText);
  if (hasText) {
    OdCmColor background;
    text_.getBackgroundFillColor(background);
    double backgroundScale = 1.5;
    text_.getBackgroundScaleFactor(backgroundScale);
    filer.wrString(304, text_.contents());
    filer.wrVector3d(11, text_.normal());
    filer.wrObjectId(340, text_.textStyle());
    filer.wrPoint3d(12, text_.location());
    filer.wrVector3d(13, text_.direction());
    filer.wrDouble(42, text_.rotation());
    filer.wrDouble(43, text_.width()), filer.wrDouble(44, text_.height());
    filer.wrDouble(45, text_.lineSpacingFactor()), filer.wrInt16(170, text_.lineSpacingStyle());
    filer.wrInt32(90, packedColor(l.textColor));
    filer.wrInt16(171, int16_t(l.alignment + 1)), filer.wrInt16(172, text_.flowDirection());
    filer.wrInt32(91, packedColor(background));
    filer.wrDouble(141, backgroundScale), filer.wrInt32(92, 0);
    filer.wrBool(291, text_.backgroundFillOn()), filer.wrBool(292, text_.useBackgroundColorOn());
    filer.wrInt16(173, 0), filer.wrBool(293, false);
    filer.wrDouble(142, 0), filer.wrDouble(143, 0);
    filer.wrBool(294, false), filer.wrBool(295, false);
  }
  filer.wrBool(296, hasBlock);
  if (hasBlock) {
    const double rotation = ecsAngle(xAxis(), normal()) + l.blockRotation;
    OdDbBlockReference reference(blockPosition_, l.block);
    const OdGeScale3d factors{l.blockScale.sx * scale, l.blockScale.sy * scale, l.blockScale.sz * scale};
    reference.setNormal(normal()), reference.setRotation(rotation), reference.setScaleFactors(factors);
    filer.wrObjectId(341, l.block);
    filer.wrVector3d(14, normal());
    filer.wrPoint3d(15, blockPosition_);
    filer.wrScale3d(16, factors);
    filer.wrDouble(46, rotation);
    filer.wrInt32(93, packedColor(l.blockColor));
    const OdGeMatrix3d matrix = reference.blockTransform();
    for (int row = 0; row < 4; ++row) {
      for (int column = 0; column < 4; ++column) filer.wrDouble(47, matrix.entry[row][column]);
    }
  }
  OdGePoint3d origin;
  OdGeVector3d x, y;
  plane_.get(origin, x, y);
  filer.wrPoint3d(110, origin), filer.wrVector3d(111, planeXAxis()),
      filer.wrVector3d(112, normal().crossProduct(planeXAxis()));
  filer.wrBool(297, false);
  int lineIndex = 0;
  for (size_t i = 0; i < leaders_.size(); ++i) {
    const Leader& leader = leaders_[i];
    filer.wrString(302, L"LEADER{");
    filer.wrBool(290, true), filer.wrBool(291, true);
    filer.wrPoint3d(10, leader.landing), filer.wrVector3d(11, leader.direction);
    for (const Gap& gap : leader.gaps) filer.wrPoint3d(12, gap.from), filer.wrPoint3d(13, gap.to);
    filer.wrInt32(90, int32_t(i));
    filer.wrDouble(40, std::abs(l.doglegLength) * scale);
    for (const Line& line : leader.lines) {
      filer.wrString(304, L"LEADER_LINE{");
      for (const OdGePoint3d& point : line.points) filer.wrPoint3d(10, point);
      for (const Gap& gap : line.gaps) {
        filer.wrInt32(90, gap.segment);
        filer.wrPoint3d(11, gap.from), filer.wrPoint3d(12, gap.to);
      }
      filer.wrInt32(91, lineIndex++);
      filer.wrString(305, L"}");
    }
    filer.wrInt16(271, int16_t(l.attachmentDirection));
    filer.wrString(303, L"}");
  }
  filer.wrInt16(272, int16_t(l.topAttachment)), filer.wrInt16(273, int16_t(l.bottomAttachment));
  filer.wrString(301, L"}");
}

OdResult OdDbMLeader::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  const MLeaderLook& l = look_;
  filer.wrSubclassMarker(L"AcDbMLeader");
  if (filer.dwgVersion() >= OdDb::k2010) filer.wrInt16(270, 2);
  writeContext(filer);
  filer.wrObjectId(340, style_);
  filer.wrInt32(90, int32_t(own_));
  filer.wrInt16(170, int16_t(l.lineType));
  filer.wrInt32(91, packedColor(l.lineColor));
  filer.wrObjectId(341, l.linetype || !database() ? l.linetype : database()->getLinetypeByBlockId());
  filer.wrInt16(171, int16_t(l.lineWeight));
  filer.wrBool(290, l.hasLanding), filer.wrBool(291, l.hasDogleg);
  filer.wrDouble(41, l.doglegLength);
  if (l.arrow) filer.wrObjectId(342, l.arrow);
  filer.wrDouble(42, l.arrowSize);
  filer.wrInt16(172, int16_t(l.content));
  filer.wrObjectId(343, l.textStyle);
  filer.wrInt16(173, int16_t(l.leftAttachment)), filer.wrInt32(95, l.rightAttachment);
  filer.wrInt16(174, int16_t(l.textAngle)), filer.wrInt16(175, int16_t(l.alignment));
  filer.wrInt32(92, packedColor(l.textColor));
  filer.wrBool(292, l.hasFrame);
  if (l.block) filer.wrObjectId(344, l.block);
  filer.wrInt32(93, packedColor(l.blockColor));
  filer.wrScale3d(10, l.blockScale);
  filer.wrDouble(43, l.blockRotation);
  filer.wrInt16(176, int16_t(l.blockConnection));
  filer.wrBool(293, getObjectAnnotative(this) || (wasAnnotative_ && !extensionDictionary()));
  int lineIndex = 0;
  for (const Leader& leader : leaders_) {
    for (const Line& line : leader.lines) {
      if (line.arrow) filer.wrInt32(94, lineIndex), filer.wrObjectId(345, line.arrow);
      ++lineIndex;
    }
  }
  int16_t attribute = 0;
  for (const auto& [definition, value] : values_) {
    filer.wrObjectId(330, definition);
    const auto width = valueWidths_.find(definition);
    filer.wrInt16(177, ++attribute);
    filer.wrDouble(44, width == valueWidths_.end() ? 0 : width->second);
    filer.wrString(302, value);
  }
  filer.wrBool(294, isNegative_), filer.wrInt16(178, int16_t(editorAlignment_)),
      filer.wrInt16(179, int16_t(l.alignment + 1));
  filer.wrDouble(45, l.factor());
  filer.wrInt16(271, int16_t(l.attachmentDirection));
  filer.wrInt16(272, int16_t(l.bottomAttachment)), filer.wrInt16(273, int16_t(l.topAttachment));
  filer.wrBool(295, reachesText_);
  return eOk;
}

// ---- Reading ----

void OdDbMLeader::readLeader(OdDbDxfFiler& filer) {
  Leader& leader = leaders_.emplace_back();
  Line* line = nullptr;
  int segment = 0;
  while (int group = filer.nextItem()) {
    if (group == 303) return;
    if (group == 304) {
      filer.rdString();
      line = &leader.lines.emplace_back(), segment = 0;
    } else if (group == 305) {
      line = nullptr;
    } else if (line) {
      if (group == 10) line->points.push_back(filer.rdPoint3d());
      if (group == 90) segment = filer.rdInt32();
      if (group == 11) line->gaps.push_back({segment, filer.rdPoint3d(), {}});
      if (group == 12 && !line->gaps.empty()) line->gaps.back().to = filer.rdPoint3d();
    } else {
      if (group == 10) leader.landing = filer.rdPoint3d();
      if (group == 11) unitNormal(filer.rdVector3d(), leader.direction);
      if (group == 12) leader.gaps.push_back({0, filer.rdPoint3d(), {}});
      if (group == 13 && !leader.gaps.empty()) leader.gaps.back().to = filer.rdPoint3d();
    }
  }
}

void OdDbMLeader::readContext(OdDbDxfFiler& filer) {
  OdGePoint3d origin;
  OdGeVector3d x{1, 0, 0}, y{0, 1, 0}, textNormal{0, 0, 1}, textDirection{1, 0, 0};
  double scale = 1;
  const auto unscaled = [&](double& value) { value = std::abs(filer.rdDouble()) / scale; };
  while (int group = filer.nextItem()) {
    switch (group) {
      case 40:
        scale = filer.rdDouble() > 0 ? filer.rdDouble() : 1;
        break;
      case 41:
        unscaled(look_.textHeight);
        break;
      case 145:
        unscaled(look_.gap);
        break;
      case 301:
        text_.setNormal(textNormal), text_.setDirection(textDirection);
        if (!x.isZeroLength() && !x.crossProduct(y).isZeroLength()) plane_ = OdGePlane(origin, x, y);
        return;
      case 302:
        filer.rdString();
        readLeader(filer);
        break;
      case 304:
        text_.setContents(filer.rdString());
        break;
      case 11:
        unitNormal(filer.rdVector3d(), textNormal);
        break;
      case 340:
        text_.setTextStyle(filer.rdObjectId());
        break;
      case 12:
        text_.setLocation(filer.rdPoint3d());
        break;
      case 13:
        unitNormal(filer.rdVector3d(), textDirection);
        break;
      case 43:
        text_.setWidth(std::max(filer.rdDouble(), 0.0));
        break;
      case 44:
        text_.setHeight(std::max(filer.rdDouble(), 0.0));
        break;
      case 45:
        text_.setLineSpacingFactor(std::clamp(filer.rdDouble(), 0.25, 4.0));
        break;
      case 170:
        text_.setLineSpacingStyle(filer.rdInt16() == 2 ? OdDbMText::kExactly : OdDbMText::kAtLeast);
        break;
      case 172:
        text_.setFlowDirection(OdDbMText::FlowDirection(filer.rdInt16()));
        break;
      case 91:
        text_.setBackgroundFillColor(unpackedColor(filer.rdInt64()));
        break;
      case 141:
        text_.setBackgroundScaleFactor(std::clamp(filer.rdDouble(), 1.0, 5.0));
        break;
      case 291:
        text_.setBackgroundFill(filer.rdBool());
        break;
      case 292:
        text_.setUseBackgroundColor(filer.rdBool());
        break;
      case 15:
        blockPosition_ = filer.rdPoint3d();
        break;
      case 110:
        origin = filer.rdPoint3d();
        break;
      case 111:
        x = filer.rdVector3d();
        break;
      case 112:
        y = filer.rdVector3d();
        break;
      case 272:
        look_.topAttachment = filer.rdInt16();
        break;
      case 273:
        look_.bottomAttachment = filer.rdInt16();
        break;
      default:
        filer.rdInt64();  // follows from the rest
    }
  }
}

OdResult OdDbMLeader::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbMLeader")) return eBadDxfSequence;
  MLeaderLook& l = look_;
  leaders_.clear(), values_.clear();
  OdDbObjectId definition;
  int lineIndex = -1;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 300:
        filer.rdString();
        readContext(filer);
        break;
      case 340:
        style_ = filer.rdObjectId();
        break;
      case 90:
        own_ = filer.rdUInt32();
        break;
      case 170:
        l.lineType = std::clamp(filer.rdInt16(), 0, 2);
        break;
      case 91:
        l.lineColor = unpackedColor(filer.rdInt64());
        break;
      case 341:
        l.linetype = filer.rdObjectId();
        break;
      case 171:
        l.lineWeight = filer.rdInt16();
        break;
      case 290:
        l.hasLanding = filer.rdBool();
        break;
      case 291:
        l.hasDogleg = filer.rdBool();
        break;
      case 41:
        l.doglegLength = filer.rdDouble();
        break;
      case 342:
        l.arrow = filer.rdObjectId();
        break;
      case 42:
        l.arrowSize = std::abs(filer.rdDouble());
        break;
      case 172:
        l.content = std::clamp(filer.rdInt16(), 0, 3);
        break;
      case 343:
        l.textStyle = filer.rdObjectId();
        break;
      case 173:
        l.leftAttachment = filer.rdInt16();
        break;
      case 95:
        l.rightAttachment = filer.rdInt32();
        break;
      case 174:
        l.textAngle = std::clamp(filer.rdInt16(), 0, 2);
        break;
      case 175:
        l.alignment = std::clamp(filer.rdInt16(), 0, 2);
        break;
      case 92:
        l.textColor = unpackedColor(filer.rdInt64());
        break;
      case 292:
        l.hasFrame = filer.rdBool();
        break;
      case 344:
        l.block = filer.rdObjectId();
        break;
      case 93:
        l.blockColor = unpackedColor(filer.rdInt64());
        break;
      case 10: {
        const OdGePoint3d scale = filer.rdPoint3d();
        l.blockScale = {scale.x, scale.y, scale.z};
        break;
      }
      case 43:
        l.blockRotation = filer.rdDouble();
        break;
      case 176:
        l.blockConnection = filer.rdInt16() == 1;
        break;
      case 293:
        wasAnnotative_ = filer.rdBool();
        break;
      case 294:
        isNegative_ = filer.rdBool();
        break;
      case 178:
        editorAlignment_ = filer.rdInt16();
        break;
      case 295:
        reachesText_ = filer.rdBool();
        break;
      case 94:
        lineIndex = filer.rdInt32();
        break;
      case 345: {
        const OdDbObjectId arrow = filer.rdObjectId();
        int index = lineIndex;
        for (Leader& leader : leaders_) {
          const int count = int(leader.lines.size());
          if (index >= 0 && index < count) leader.lines[size_t(index)].arrow = arrow;
          index -= count;
        }
        break;
      }
      case 330:
        definition = filer.rdObjectId();
        break;
      case 44:
        valueWidths_[definition] = filer.rdDouble();
        break;
      case 302:
        values_[definition] = filer.rdString();
        break;
      case 45:
        l.scale = std::max(filer.rdDouble(), 0.0);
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
      default:
        filer.rdInt64();
    }
  }
  values_.erase(OdDbObjectId());
  fitText();
  return eOk;
}
