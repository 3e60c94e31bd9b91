// Serialisation of multileaders. Groups are nested, and the meaning of a group number depends on its context.
#include "annotation/annotative.h"
#include "annotation/multileader.h"
#include "blocks/block_reference.h"
#include "database/database.h"
#include "database/stored_values.h"
#include "entities/plane_image.h"

// Values whose stored form differs from the members.
struct OdDbMLeader::Stored {
  double scale = 1;
  OdGePoint3d origin;
  OdGeVector3d x{1, 0, 0}, y{0, 1, 0}, textNormal{0, 0, 1}, textDirection{1, 0, 0};
  struct Arrow {
    int line;  // counted through all leaders
    OdDbObjectId block;
  };
  std::vector<Arrow> arrows;
  struct Attribute {
    OdDbObjectId definition;
    double width;
    OdString value;
  };
  std::vector<Attribute> attributes;
};

namespace {
struct Scaled : Unconverted {  // includes the overall scale
  double scale;
  double stored(double value) const { return value * scale; }
  void read(double stored, double& value) const { value = std::abs(stored) / scale; }
};
}  // namespace

void OdDbMLeader::writeBlock(OdDbDxfFiler& filer) const {
  const MLeaderLook& l = look_;
  const double scale = l.factor(), rotation = ecsAngle(xAxis(), normal()) + l.blockRotation;
  const OdGeScale3d factors{l.blockScale.sx * scale, l.blockScale.sy * scale, l.blockScale.sz * scale};
  OdDbBlockReference reference(blockPosition_, l.block);
  reference.setNormal(normal());
  reference.setRotation(rotation);
  reference.setScaleFactors(factors);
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

template <class Self, class Row>
void OdDbMLeader::storedContext(Self& s, Stored& stored, const Row& row) {
  auto& l = s.look_;
  auto& text = s.text_;
  const bool hasText = l.content == MLeaderLook::kText || l.content == MLeaderLook::kTolerance;
  const bool hasBlock = l.content == MLeaderLook::kBlock && l.block;
  row(40, stored.scale, positive);
  const Scaled scaled{{}, stored.scale};
  row.derived(10, [&] { return s.storedBase(); });
  row(41, l.textHeight, scaled);
  row.derived(140, scaled.stored(l.arrowSize));
  row(145, l.gap, scaled);
  row.derived(174, l.leftAttachment);
  row.derived(175, l.rightAttachment);
  row.derived(176, l.alignment);
  row.derived(177, l.blockConnection);

  row.derived(290, hasText);
  if (row.isReading || hasText) {
    using Text = OdDbMText;
    const auto background = [](const Text& text) {
      OdCmColor color;
      text.getBackgroundFillColor(color);
      return color;
    };
    const auto backgroundScale = [&](const Text& text) {
      double scale = 0;  // without a background
      if (text.backgroundFillOn() || l.hasFrame) text.getBackgroundScaleFactor(scale);
      return scale;
    };
    const auto colorOfText = [](const Text& text) { return text.color(); };
    const auto setColor = [](Text& text, const OdCmColor& color) { text.setColor(color); };
    row(304, text, &Text::contents, &Text::setContents);
    row(11, stored.textNormal, readBy(unitNormal));
    row(340, text, &Text::textStyle, &Text::setTextStyle, always);
    row(12, text, &Text::location, &Text::setLocation);
    row(13, stored.textDirection, readBy(unitNormal));
    row.derived(42, text.rotation());
    row(43, text, &Text::width, &Text::setWidth);
    row(44, text, &Text::height, &Text::setHeight);
    row(45, text, &Text::lineSpacingFactor, &Text::setLineSpacingFactor, between(0.25, 4.0));
    row(170, text, &Text::lineSpacingStyle, &Text::setLineSpacingStyle, between(Text::kAtLeast, Text::kExactly));
    row(90, text, colorOfText, setColor, PackedColor());
    row(
        171, l, [](const MLeaderLook& l) { return l.alignment + 1; },
        [](MLeaderLook& l, int a) { l.alignment = a - 1; }, between(1, 3));
    row(172, text, &Text::flowDirection, &Text::setFlowDirection, between(Text::kLtoR, Text::kByStyle));
    row(91, text, background, &Text::setBackgroundFillColor, PackedColor());
    row(141, text, backgroundScale, &Text::setBackgroundScaleFactor);
    row.derived(92, 0);
    row(291, text, &Text::backgroundFillOn, &Text::setBackgroundFill);
    row(292, text, &Text::useBackgroundColorOn, &Text::setUseBackgroundColor);
    row.derived(173, 0);
    row.derived(293, false);
    row.derived(142, 0.0);
    row.derived(143, 0.0);
    row.derived(294, false);
    row.derived(295, false);
  }
  row.derived(296, hasBlock);
  if constexpr (Row::isReading)
    row(15, s.blockPosition_);
  else if (hasBlock)
    s.writeBlock(row.filer);
  row(110, stored.origin);
  row(111, stored.x);
  row(112, stored.y);
  row.derived(297, false);

  int leaders = 0, lines = 0;
  row.eachNested(302, L"LEADER{", 303, s.leaders_, [&](auto& leader, const Row& row) {
    row.derived(290, true);
    row.derived(291, true);
    row(10, leader.landing);
    row(11, leader.direction, readBy(unitNormal));
    row.each(12, leader.gaps, [](auto& gap, const Row& row) {
      row(12, gap.from);
      row(13, gap.to);
    });
    row.derived(90, leaders++);
    row.derived(40, scaled.stored(std::abs(l.doglegLength)));
    int segment = 0;  // applies until another segment is specified
    row.eachNested(304, L"LEADER_LINE{", 305, leader.lines, [&](auto& line, const Row& row) {
      row(10, line.points);
      row.alsoRead(90, segment);
      row.each(11, line.gaps, [&](auto& gap, const Row& row) {
        if constexpr (!Row::isReading)
          row.derived(90, gap.segment);
        else if (row.group == 11)
          gap.segment = segment;
        row(11, gap.from);
        row(12, gap.to);
      });
      row.derived(91, lines++);
    });
    row.derived(271, l.attachmentDirection);
  });
  row(272, l.topAttachment);
  row(273, l.bottomAttachment);
}

template <class Self, class Row>
void OdDbMLeader::storedValues(Self& s, Stored& stored, const Row& row) {
  auto& l = s.look_;
  if (row.filer.dwgVersion() >= OdDb::k2010) row.derived(270, 2);
  row.nested(300, L"CONTEXT_DATA{", 301, [&](const Row& row) { storedContext(s, stored, row); });
  row(340, s.style_, always);
  row(90, s.own_);
  row(170, l.lineType, between(0, 2));
  row(91, l.lineColor, PackedColor());
  row(
      341, s, &OdDbMLeader::storedLinetype, [](OdDbMLeader& s, OdDbObjectId id) { s.look_.linetype = id; }, always);
  row(171, l.lineWeight);
  row(290, l.hasLanding);
  row(291, l.hasDogleg);
  row(41, l.doglegLength);
  row(342, l.arrow);
  row(42, l.arrowSize, Scaled{{}, 1});
  row(172, l.content, between(0, 3));
  row(343, l.textStyle, always);
  row(173, l.leftAttachment);
  row(95, l.rightAttachment);
  row(174, l.textAngle, between(0, 2));
  row(175, l.alignment, between(0, 2));
  row(92, l.textColor, PackedColor());
  row(292, l.hasFrame);
  row(344, l.block);
  row(93, l.blockColor, PackedColor());
  row(10, l.blockScale);
  row(43, l.blockRotation);
  row(176, l.blockConnection, between(0, 1));
  row(293, s, &OdDbMLeader::isStoredAnnotative, [](OdDbMLeader& s, bool is) { s.wasAnnotative_ = is; });
  row.each(94, stored.arrows, [](auto& arrow, const Row& row) {
    row(94, arrow.line);
    row(345, arrow.block, always);
  });
  int attributes = 0;
  row.each(330, stored.attributes, [&](auto& attribute, const Row& row) {
    row(330, attribute.definition, always);
    row.derived(177, ++attributes);
    row(44, attribute.width);
    row(302, attribute.value);
  });
  row(294, s.isNegative_);
  row(178, s.editorAlignment_);
  row.derived(179, l.alignment + 1);
  row(45, l, &MLeaderLook::factor, [](MLeaderLook& l, double scale) { l.scale = std::max(scale, 0.0); });
  row(271, l.attachmentDirection, between(0, 1));
  row(272, l.bottomAttachment);
  row(273, l.topAttachment);
  row(295, s.reachesText_);
}

// For a text beside its leader, the point where a leader from the left would end, whatever its actual direction.
OdGePoint3d OdDbMLeader::storedBase() const {
  if (leaders_.empty()) return contentPoint();
  const bool isBeside = look_.content == MLeaderLook::kText && look_.attachmentDirection == 0;
  return contentEnd({leaders_[0].landing, isBeside ? xAxis() : leaders_[0].direction});
}

OdDbObjectId OdDbMLeader::storedLinetype() const {
  return look_.linetype || !database() ? look_.linetype : database()->getLinetypeByBlockId();
}

bool OdDbMLeader::isStoredAnnotative() const {
  return getObjectAnnotative(this) || (wasAnnotative_ && !extensionDictionary());
}

OdDbMLeader::Stored OdDbMLeader::storedContext() const {
  Stored stored;
  stored.scale = look_.factor();
  stored.origin = origin_;
  stored.x = planeX_;
  stored.y = planeY_;
  stored.textNormal = text_.normal();
  stored.textDirection = text_.direction();
  return stored;
}

void OdDbMLeader::takeContext(const Stored& stored) {
  text_.setNormal(stored.textNormal);
  text_.setDirection(stored.textDirection);
  if (!stored.x.isZeroLength() && !stored.x.crossProduct(stored.y).isZeroLength()) {
    origin_ = stored.origin;
    planeX_ = stored.x;
    planeY_ = stored.y;
  }
}

void OdDbMLeader::writeContext(OdDbDxfFiler& filer) const {
  Stored stored = storedContext();
  storedContext(*this, stored, WriteRow{filer});
}

void OdDbMLeader::readContext(OdDbDxfFiler& filer) {
  Stored stored;
  while (int group = filer.nextItem()) storedContext(*this, stored, ReadRow{filer, group});
  takeContext(stored);
}

OdResult OdDbMLeader::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbMLeader");
  Stored stored = storedContext();
  int number = 0;
  for (const Leader& leader : leaders_) {
    for (const Line& line : leader.lines) {
      if (line.arrow) stored.arrows.push_back({number, line.arrow});
      ++number;
    }
  }
  for (const auto& [definition, value] : values_) {
    const auto width = valueWidths_.find(definition);
    stored.attributes.push_back({definition, width == valueWidths_.end() ? 0 : width->second, value});
  }
  if (filer.filerType() == OdDb::kIdFiler) {
    look_.writeReferences(filer);
    filer.wrObjectId(340, style_);
    if (!look_.textStyle) filer.wrObjectId(340, text_.textStyle());
    for (const Stored::Arrow& arrow : stored.arrows) filer.wrObjectId(345, arrow.block);
    for (const Stored::Attribute& attribute : stored.attributes) filer.wrObjectId(330, attribute.definition);
    return eOk;
  }
  storedValues(*this, stored, WriteRow{filer});
  return eOk;
}

OdResult OdDbMLeader::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbMLeader")) return eBadDxfSequence;
  leaders_.clear();
  values_.clear();
  Stored stored;
  while (int group = filer.nextItem()) {
    filer.rdInt64();  // marks it as read: the remaining groups are derived
    storedValues(*this, stored, ReadRow{filer, group});
  }
  takeContext(stored);
  for (const Stored::Arrow& arrow : stored.arrows) {
    int number = arrow.line;
    for (Leader& leader : leaders_) {
      const int count = int(leader.lines.size());
      if (number >= 0 && number < count) leader.lines[size_t(number)].arrow = arrow.block;
      number -= count;
    }
  }
  for (const Stored::Attribute& attribute : stored.attributes) {
    if (!attribute.definition) continue;
    values_[attribute.definition] = attribute.value;
    valueWidths_[attribute.definition] = attribute.width;
  }
  fitText();
  return eOk;
}
