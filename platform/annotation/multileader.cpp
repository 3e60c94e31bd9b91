/*
 * Keeps text, a block or a tolerance frame connected to lines with arrowheads, and builds the
 * picture of the whole. The connection works from two sides: attachLeaders() leaves the content in
 * place and derives the landings from it, while attachContent() and hangContent() move the content
 * to the first landing. Changes of the look pass through takeLook() to the representations at
 * other scales, where the text is refitted and connected again. Drawing, exploding, extents,
 * boundaries and object snaps start from picture(), which is built anew on each call.
 */
#include "annotation/multileader.h"

#include "annotation/annotative.h"
#include "annotation/arrowhead.h"
#include "annotation/dimension.h"
#include "annotation/dimension_breaks.h"
#include "annotation/feature_control_frame.h"
#include "blocks/attribute.h"
#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "core/at_start.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "entities/facts.h"
#include "entities/line.h"
#include "entities/match_properties.h"
#include "entities/plane_image.h"
#include "entities/polyline.h"
#include "entities/scale_representations.h"
#include "entities/snap_region.h"
#include "entities/spline.h"
#include "geometry/curve3d.h"
#include "geometry/nurbs3d.h"
#include "geometry/tolerances.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbMLeader, OdDbEntity, L"MULTILEADER", L"ACDB_MLEADER_CLASS", 1025)

static const AtStart registered([] { makeAnnotative(OdDbMLeader::desc()); });

// ---- The look ----

void OdDbMLeader::setDatabaseDefaults(OdDbDatabase* database, bool doSubents) {
  OdDbEntity::setDatabaseDefaults(database, doSubents);
  // The first drawing found supplies the style: the one passed in, then the one the leader is in,
  // then the working one.
  const OdDbDatabase* drawing = database ? database : this->database() ? this->database() : workingDatabase();
  if (drawing) setMLeaderStyle(drawing->mleaderstyle());
}

OdResult OdDbMLeader::setMLeaderStyle(OdDbObjectId id) {
  auto style = open<OdDbMLeaderStyle>(id);
  if (!style) return id ? style.status() : eInvalidInput;
  assertWriteEnabled();
  style_ = id;
  // Forgets the values chosen for this leader, so that followStyle() asks the new style for the
  // whole look.
  own_ = 0;
  followStyle();
  return eOk;
}

void OdDbMLeader::followStyle() {
  auto style = open<OdDbMLeaderStyle>(style_);
  if (!style) return;
  assertWriteEnabled();
  MLeaderLook look = look_;
  // A bit in own_ marks a value chosen for this leader. The inverted mask asks the style for the
  // others, so a later change of the style does not overwrite the chosen ones.
  look.take(style->look(), ~own_);
  // The size of an annotative leader depends on its annotation scale, so the scale of the style
  // must not replace it.
  if (getObjectAnnotative(this)) look.scale = look_.scale;
  takeLook(look);
}

OdResult OdDbMLeader::setLook(const MLeaderLook& look) {
  // Checked before any change, so a rejected look leaves the leader as it was. A text height of 0
  // is refused because fitText() divides by it; an arrow size of 0 is allowed and gives no
  // arrowhead.
  if (look.arrowSize < 0 || look.textHeight <= 0 || look.gap < 0 || look.scale < 0) return eOutOfRange;
  assertWriteEnabled();
  // Bits are added but not removed here, even if a value returns to that of the style. Assigning a
  // style clears them.
  own_ |= look.differences(look_);
  takeLook(look);
  return eOk;
}

void OdDbMLeader::takeLook(const MLeaderLook& look) {
  // Must be computed before the loop, which replaces look_. Other representations keep their own
  // size and grow in proportion: if the factor goes from 2 to 3, growth is 1.5, and a
  // representation with factor 10 gets 15.
  const double growth = look.factor() / look_.factor();
  changeAtAllScales(*this, [&](OdDbEntity& entity) {
    auto& leader = static_cast<OdDbMLeader&>(entity);
    MLeaderLook own = look;
    if (&leader != this) own.scale = leader.look_.factor() * growth;
    leader.takeLookHere(own);
    return true;
  });
}

void OdDbMLeader::takeLookHere(const MLeaderLook& look) {
  if (look.textColor != look_.textColor) text_.setColor(look.textColor);
  const MLeaderLook before = std::exchange(look_, look);
  // The text is still placed for the old alignment. alignText() below needs that value to work out
  // the shift, and would return at once if it found the new one here.
  look_.alignment = before.alignment;
  levelText();
  fitText();
  alignText(look.alignment);
  // Has to come before contentResized(), which places the content along the directions of the
  // leaders.
  if (look.attachmentDirection != before.attachmentDirection) turnLandings();
  contentResized();
}

void OdDbMLeader::fitText() {
  if (look_.textStyle) text_.setTextStyle(look_.textStyle);
  // The look holds sizes before scaling, so the height is multiplied by the factor here. The ratio
  // of gap and height in the frame needs no factor: gap 2 and height 4 give 1.5, which puts the
  // frame half a text height, or 2, outside the text.
  if (look_.textHeight > 0) text_.setTextHeight(look_.textHeight * look_.factor());
  text_.setShowBorders(look_.hasFrame);
  // Makes the frame end at the landing.
  if (look_.hasFrame) text_.setBackgroundScaleFactor(1 + look_.gap / look_.textHeight);
  constexpr OdDbMText::AttachmentPoint attachments[] = {OdDbMText::kTopLeft, OdDbMText::kTopCenter,
                                                        OdDbMText::kTopRight};
  text_.setAttachment(attachments[std::clamp(look_.alignment, 0, 2)]);
}

bool OdDbMLeader::textFollowsLeader() const {
  // Text can run on in the direction of the last segment if nothing lies between them. With a
  // landing line, reach() is above 0 and the text stays level.
  return look_.content == MLeaderLook::kText && look_.textAngle != MLeaderLook::kHorizontal &&
         look_.lineType != MLeaderLook::kNoLeader && look_.attachmentDirection != 1 && reach() == 0;
}

void OdDbMLeader::levelText() {
  // Undoes an earlier turnText() when the look no longer lets the text follow its leader.
  if (!textFollowsLeader()) text_.setDirection(planeXAxis());
}

void OdDbMLeader::turnText() {
  // With several leaders there is no single direction to follow. The check of the line count also
  // makes the access to the first line below valid.
  if (!textFollowsLeader() || leaders_.size() != 1 || lineCount() == 0) return;
  Leader& leader = leaders_[0];
  if (leader.lines[0].points.empty()) return;
  OdGeVector3d direction = leader.landing - leader.lines[0].points.back();
  // Removes the part along the normal, so the text stays in its plane. If nothing is left, the
  // landing lies on the last point and the text keeps its direction.
  direction -= normal() * direction.dotProduct(normal());
  if (direction.isZeroLength()) return;
  direction.normalize();
  const bool isTurnedBack =
      look_.textAngle == MLeaderLook::kReadable && direction.dotProduct(ecsDirection(0, normal())) < -1e-9;
  // Readable text is turned by 180 degrees if it would run backwards: a segment at 150 degrees
  // gives text at 330. The small tolerance above keeps vertical text from flipping through
  // rounding. The leader itself keeps the 150 degrees, and the text is aligned right, since its
  // right end now meets the line.
  text_.setDirection(isTurnedBack ? -direction : direction);
  leader.direction = direction;
  if (look_.alignment != MLeaderLook::kCenter) alignText(isTurnedBack ? MLeaderLook::kRight : MLeaderLook::kLeft);
  // Turning the text moved its end away from the landing. As reach() is 0 here, the two have to
  // coincide.
  moveContent(leader.landing - contentEnd(leader));
}

int OdDbMLeader::sideOf(const Leader& leader) const {
  // A leader that runs along the X axis of the content meets it on its left side.
  return leader.direction.dotProduct(xAxis()) > 0 ? MLeaderLook::kLeft : MLeaderLook::kRight;
}

void OdDbMLeader::alignText(int alignment) {
  if (alignment == look_.alignment) return;
  // Moves the insertion point so that the text itself stays where it is: for text 10 wide, left to
  // centre (0 to 1) is a shift of 5, left to right a shift of 10. fitText() then sets the matching
  // attachment, so look_ must hold the old alignment on entry.
  const double along = (alignment - look_.alignment) * text_.actualWidth() / 2;
  text_.setLocation(text_.location() + text_.direction() * along);
  look_.alignment = alignment;
  fitText();
}

// ---- Positions ----

OdResult OdDbMLeader::setPlane(const OdGePlane& plane) {
  assertWriteEnabled();
  // Sets the plane and the orientation of the text. Positions of text, block and leaders stay as
  // they are.
  plane.get(origin_, planeX_, planeY_);
  text_.setNormal(plane.normal());
  text_.setDirection(planeXAxis());
  return eOk;
}

OdGeVector3d OdDbMLeader::planeXAxis() const { return planeX_.normal(); }
OdGeVector3d OdDbMLeader::xAxis() const {
  // Text defines the axes of the content, unless its direction has left the plane; then the X axis
  // of the plane is used. As left, right, top and bottom refer to these axes, a Box is out of date
  // once the text is turned.
  const bool isInPlane = std::abs(text_.direction().dotProduct(normal())) < 1e-6;
  return look_.content == MLeaderLook::kText && isInPlane ? text_.direction() : planeXAxis();
}
OdGeVector3d OdDbMLeader::yAxis() const { return normal().crossProduct(xAxis()); }
OdGePoint3d OdDbMLeader::inWorld(double x, double y, double z) const {
  // Coordinates count from the world origin and not from origin_, just as contentBox() measures
  // them, so the two methods invert each other.
  return OdGePoint3d() + xAxis() * x + yAxis() * y + normal() * z;
}

// Stores the leaders as given. To connect them, attachLeaders() or attachContent() has to follow.
OdResult OdDbMLeader::setLeaders(std::vector<Leader> leaders) { return change(leaders_, std::move(leaders)); }

int OdDbMLeader::lineCount() const {
  int count = 0;
  for (const Leader& leader : leaders_) count += int(leader.lines.size());
  return count;
}

OdResult OdDbMLeader::setText(const OdDbMText& text) {
  assertWriteEnabled();
  text_ = text;
  // The text passed in may come from another plane. Its height and frame are replaced as well, by
  // those of the look.
  text_.setNormal(normal());
  fitText();
  return eOk;
}
OdResult OdDbMLeader::setContents(const OdString& contents) {
  assertWriteEnabled();
  OdResult result;
  changeAtAllScales(*this, [&](OdDbEntity& look) {
    auto& leader = static_cast<OdDbMLeader&>(look);
    result = leader.text_.setContents(contents);
    // New contents can change the size of the text, which moves the end where the leader meets it,
    // so every changed representation is connected again.
    if (!result) leader.contentResized();
    return !result;
  });
  return result;
}
OdDbMLeader::BlockValues OdDbMLeader::blockValues() const {
  BlockValues values;
  const auto block = open<OdDbBlockTableRecord>(look_.content == MLeaderLook::kBlock ? look_.block : OdDbObjectId());
  if (!block) return values;
  for (OdDbObjectId id : block->newIterator()) {
    const auto definition = open<OdDbAttributeDefinition>(id);
    if (!definition || definition->isConstant()) continue;
    const auto own = values_.find(id);
    // Attributes without a value of their own show the text of their definition. Constant ones are
    // left out, as they cannot differ between leaders.
    values.emplace_back(id, own == values_.end() ? definition->textString() : own->second);
  }
  return values;
}
OdResult OdDbMLeader::setBlockValue(OdDbObjectId definition, const OdString& value) {
  // Accepts a definition from any block. Values are looked up by the definitions of the current
  // block, so one that belongs elsewhere is kept without being shown.
  if (!open<OdDbAttributeDefinition>(definition)) return eInvalidInput;
  assertWriteEnabled();
  values_[definition] = value;
  return eOk;
}

OdGePoint3d OdDbMLeader::contentPoint() const {
  if (look_.content == MLeaderLook::kBlock) return blockPosition_;
  if (look_.content == MLeaderLook::kNoContent && !leaders_.empty()) return leaders_[0].landing;
  return text_.location();
}
OdResult OdDbMLeader::setContentPoint(const OdGePoint3d& point) {
  assertWriteEnabled();
  moveContent(point - contentPoint());
  return eOk;
}
void OdDbMLeader::moveContent(const OdGeVector3d& offset) {
  // Text and block position move together, whichever is shown, so their distance from each other
  // does not change.
  text_.setLocation(text_.location() + offset);
  blockPosition_ += offset;
}

std::unique_ptr<OdDbBlockReference> OdDbMLeader::blockReference() const {
  auto block = openToShow(look_.block);
  if (!block) return nullptr;
  auto reference = std::make_unique<OdDbBlockReference>(blockPosition_, look_.block);
  const double scale = look_.factor();
  reference->setNormal(normal());
  // The stored rotation counts from the X axis of the content, so the angle of that axis is added.
  reference->setRotation(ecsAngle(xAxis(), normal()) + look_.blockRotation);
  reference->setScaleFactors({look_.blockScale.sx * scale, look_.blockScale.sy * scale, look_.blockScale.sz * scale});
  if (!block->hasAttributeDefinitions()) return reference;
  for (OdDbObjectId id : block->newIterator()) {
    auto definition = open<OdDbAttributeDefinition>(id);
    if (!definition || definition->isConstant()) continue;
    auto attribute = std::make_unique<OdDbAttribute>();
    // Uses the transform of the reference, so normal, rotation and scale have to be set before
    // this loop.
    attribute->setAttributeFromBlock(definition.get(), reference->blockTransform());
    if (auto value = values_.find(id); value != values_.end()) {
      if (auto lines = attribute->getMTextAttribute()) {
        lines->setContents(value->second);
        attribute->setMTextAttribute(std::move(lines));
      } else {
        attribute->setTextString(value->second);
        // The position of aligned text depends on its length, so it is computed after the value is
        // set.
        attribute->adjustAlignment();
      }
    }
    reference->appendAttribute(std::move(attribute));
  }
  return reference;
}

static std::unique_ptr<OdDbFcf> toleranceOf(const OdDbMText& text) {
  // Tolerances have no storage of their own: contents, place and direction are kept in text_, and
  // this temporary frame is made from them.
  auto frame = std::make_unique<OdDbFcf>();
  frame->setDatabaseDefaults();
  frame->setText(text.contents());
  frame->setOrientation(text.normal(), text.direction());
  frame->setLocation(text.location());
  return frame;
}

OdDbMLeader::Box OdDbMLeader::contentBox() const {
  OdGePoint3dArray corners;
  if (look_.content == MLeaderLook::kText && !text_.contents().empty()) {
    text_.getBoundingPoints(corners);
  } else if (look_.content != MLeaderLook::kText) {
    // Extents are parallel to the coordinate axes, so the content is first turned into its own
    // axes. For a block at 45 degrees, extents in world axes would be too large and the leaders
    // would end away from it.
    const OdGeMatrix3d toPlane = OdGeMatrix3d::coordSystem({}, xAxis(), yAxis(), normal()).inverse();
    std::unique_ptr<OdDbEntity> content;
    if (look_.content == MLeaderLook::kBlock) content = blockReference();
    if (look_.content == MLeaderLook::kTolerance) content = toleranceOf(text_);
    OdGeExtents3d flat;
    if (content && content->transformBy(toPlane) == eOk && content->getGeomExtents(flat) == eOk) {
      return {flat.minPoint.x, flat.maxPoint.x, flat.minPoint.y, flat.maxPoint.y, flat.minPoint.z};
    }
  }
  // Empty text, missing content or a failed measurement gives a box of size 0 at the content
  // point, so callers still get a valid position.
  if (corners.isEmpty()) corners.append(contentPoint());
  const OdGeVector3d x = xAxis(), y = yAxis();
  Box box{1e300, -1e300, 1e300, -1e300, corners[0].asVector().dotProduct(normal())};
  for (const OdGePoint3d& corner : corners) {
    const double along = corner.asVector().dotProduct(x), up = corner.asVector().dotProduct(y);
    box.left = std::min(box.left, along);
    box.right = std::max(box.right, along);
    box.bottom = std::min(box.bottom, up);
    box.top = std::max(box.top, up);
  }
  return box;
}

OdDbMLeader::Frame OdDbMLeader::contentFrame() const {
  const Box box = contentBox();
  return {inWorld(box.left, box.top, box.level), box.right - box.left, box.top - box.bottom};
}

// ---- Connection of leaders and content ----

double OdDbMLeader::attachmentHeight(const Box& box, bool fromLeft) const {
  // Limited to the height of the box, so that for empty content all the offsets below are 0.
  const double line = std::min(text_.textHeight(), box.top - box.bottom);
  if (look_.content != MLeaderLook::kText) return (box.top + box.bottom) / 2;
  switch (fromLeft ? look_.leftAttachment : look_.rightAttachment) {
    case MLeaderLook::kTopOfTopLine:
      return box.top;
    case MLeaderLook::kMiddleOfTopLine:
      return box.top - line / 2;
    case MLeaderLook::kMiddleOfText:
      return (box.top + box.bottom) / 2;
    case MLeaderLook::kMiddleOfBottomLine:
      return box.bottom + line / 2;
    case MLeaderLook::kBottomOfTopLine:
      return box.top - line;
    case MLeaderLook::kUnderlinedTopLine:
      // The line lies a quarter of the text height below the letters: with height 4, it is 5 below
      // the top of the box, or 1 below the bottom for the two cases that follow.
      return box.top - line * 1.25;
    case MLeaderLook::kUnderlinedBottomLine:
    case MLeaderLook::kUnderlinedText:
      return box.bottom - line / 4;
  }
  return box.bottom;
}

double OdDbMLeader::reach() const {
  // Length of the landing line, and 0 where none is drawn. Connected leaders keep the rule that
  // landing + direction * reach() equals contentEnd().
  if (look_.attachmentDirection == 1 || !look_.hasDogleg || look_.lineType != MLeaderLook::kStraight) return 0;
  return std::abs(look_.doglegLength) * look_.factor();
}

OdGePoint3d OdDbMLeader::contentEnd(const Leader& leader) const {
  // Follows from the landing itself, so hangContent() finds nothing to move when there is no
  // content.
  if (look_.content == MLeaderLook::kNoContent) return leader.landing + leader.direction * reach();
  if (look_.content == MLeaderLook::kBlock && look_.blockConnection == 1) return blockPosition_;
  const Box box = contentBox();
  const double gap = look_.content == MLeaderLook::kBlock ? 0 : look_.gap * look_.factor();
  if (look_.attachmentDirection == 1 && look_.content == MLeaderLook::kText) {
    // The direction points from the leader to the content, so one that points down arrives from
    // above and ends over the text, at the distance of the gap.
    const bool fromAbove = leader.direction.dotProduct(yAxis()) < 0;
    return inWorld((box.left + box.right) / 2, fromAbove ? box.top + gap : box.bottom - gap, box.level);
  }
  const bool fromLeft = leader.direction.dotProduct(xAxis()) > 0;
  return inWorld(fromLeft ? box.left - gap : box.right + gap, attachmentHeight(box, fromLeft), box.level);
}

OdGeVector3d OdDbMLeader::attachmentAxis() const {
  if (look_.attachmentDirection == 1 && look_.content == MLeaderLook::kText) return yAxis();
  // A landing line stays parallel to the plane's X axis, while leaders without one follow the
  // content, which may be turned.
  return reach() > 0 ? planeXAxis() : xAxis();
}

void OdDbMLeader::turnLandings() {
  const OdGeVector3d axis = attachmentAxis();
  for (Leader& leader : leaders_) {
    const bool hasPoints = !leader.lines.empty() && !leader.lines[0].points.empty();
    // Positive if the line arrives in the direction of the axis. Without points this is 0, and the
    // leader takes the positive direction.
    const double along = hasPoints ? (leader.landing - leader.lines[0].points.back()).dotProduct(axis) : 0;
    leader.direction = along < 0 ? -axis : axis;
  }
}

void OdDbMLeader::attachLeaders() {
  if (look_.content == MLeaderLook::kNoContent) return;
  const Box box = contentBox();
  const OdGePoint3d center = inWorld((box.left + box.right) / 2, (box.bottom + box.top) / 2, box.level);
  const bool isVertical = look_.attachmentDirection == 1 && look_.content == MLeaderLook::kText;
  const OdGeVector3d axis = attachmentAxis();
  // Assigns each line to the leader on its side.
  std::vector<Leader> leaders;
  const auto leaderFor = [&](const Leader& from, const OdGeVector3d& direction) -> Leader& {
    // Directions are unit vectors along the axis, one way or the other. Their product is about 1
    // or -1, so 0.5 separates the sides clearly and at most two leaders result.
    const auto same =
        std::ranges::find_if(leaders, [&](const Leader& other) { return other.direction.dotProduct(direction) > 0.5; });
    if (same != leaders.end()) return *same;
    // A side without a leader gets a new one, with the landing and gaps of the leader the line
    // came from. The landing is replaced further down.
    leaders.push_back({from.landing, direction, {}, from.gaps});
    return leaders.back();
  };
  for (Leader& leader : leaders_) {
    const OdGeVector3d usual = leader.direction.dotProduct(axis) < 0 ? -axis : axis;
    // A leader without lines would vanish from the new list, and with it the landing that holds
    // the content.
    if (leader.lines.empty()) leaderFor(leader, usual);
    for (Line& line : leader.lines) {
      const double side = line.points.empty() ? 0 : (line.points.back() - center).dotProduct(axis);
      // A last point to the right of the centre needs a direction to the left, towards the
      // content. Within the tolerance the side is undecided, so the line keeps its present one
      // instead of jumping.
      const OdGeVector3d direction = std::abs(side) <= pointToleranceAt(center) ? usual : side > 0 ? -axis : axis;
      leaderFor(leader, direction).lines.push_back(std::move(line));
    }
  }
  leaders_ = std::move(leaders);
  if (leaders_.empty()) return;
  auto style = open<OdDbMLeaderStyle>(style_);
  constexpr uint32_t chosenAlignment = 1 << 14;
  // Text is not realigned if its alignment was chosen for this leader, if the style keeps it on
  // the left, or if leaders attach above and below.
  const bool stays = (own_ & chosenAlignment) || (style && style->textAlignAlwaysLeft()) || isVertical;
  if (!stays && leaders_.size() == 1 && look_.alignment != MLeaderLook::kCenter) alignText(sideOf(leaders_[0]));
  // The content is fixed here and the landing gives way: with the content end at x = 100 and a
  // reach of 8, a leader from the left gets its landing at 92, one from the right, ending at 130,
  // at 138.
  for (Leader& leader : leaders_) leader.landing = contentEnd(leader) - leader.direction * reach();
  turnText();
}

void OdDbMLeader::attachContent() {
  if (leaders_.empty() || look_.content == MLeaderLook::kNoContent) return;
  assertWriteEnabled();
  Leader& leader = leaders_[0];
  // Whether the leader arrives from above or below follows from its last point, and contentEnd()
  // needs to know this.
  if (look_.attachmentDirection == 1 && look_.content == MLeaderLook::kText && lineCount() > 0) turnLandings();
  const double along = leader.direction.dotProduct(xAxis());
  auto style = open<OdDbMLeaderStyle>(style_);
  // A direction across the X axis, as with vertical attachment, says nothing about left or right,
  // so the alignment stays.
  if (!(style && style->textAlignAlwaysLeft()) && look_.alignment != MLeaderLook::kCenter && std::abs(along) > 0.5) {
    alignText(along > 0 ? MLeaderLook::kLeft : MLeaderLook::kRight);
  }
  // Aligning comes first and turning last: the text is hung by the end that the alignment and the
  // leader's direction select, and turnText() hangs it again if it changes the direction.
  hangContent();
  turnText();
}

void OdDbMLeader::contentResized() {
  // The first landing stays in place and the content adapts to it. After that, the other landings
  // can be derived from the final position of the content.
  hangContent();
  attachLeaders();
}

void OdDbMLeader::hangContent() {
  if (!leaders_.empty()) moveContent(leaders_[0].landing + leaders_[0].direction * reach() - contentEnd(leaders_[0]));
}

bool OdDbMLeader::hasLinesLike(const std::vector<Leader>& leaders) const {
  const auto count = [](const Leader& leader) { return leader.lines.size(); };
  // Compares the number of lines leader by leader and no positions: leaders with 2 and 1 lines
  // differ from leaders with 1 and 2.
  return std::ranges::equal(leaders_, leaders, {}, count, count);
}

bool OdDbMLeader::isPlacedLike(const OdDbMLeader& other) const {
  const auto haveSamePoints = [](const Line& a, const Line& b) {
    return std::ranges::equal(a.points, b.points, isSamePlace);
  };
  // Landings are left out of the comparison; the content point and the points of the lines decide.
  return isSamePlace(contentPoint(), other.contentPoint()) &&
         std::ranges::equal(leaders_, other.leaders_, [&](const Leader& a, const Leader& b) {
           return std::ranges::equal(a.lines, b.lines, haveSamePoints);
         });
}

void OdDbMLeader::moveLike(const OdDbMLeader& own, const OdDbMLeader& before, const OdDbMLeader& now) {
  assertWriteEnabled();
  // Has to come before contentFrame() below, whose corner depends on the direction of the text.
  if (textFollowsLeader()) text_.setDirection(own.text_.direction());
  const OdGeVector3d offset = now.contentFrame().topLeft - before.contentFrame().topLeft;
  // Repeats the move from before to now, starting at the place in own. With own at x = 10, a move
  // of 5 and this content at 12, it moves by 3 to 15. Grip 0 is the content, so arrowheads stay
  // and the landings follow. Corners are compared because insertion points depend on the
  // alignment.
  moveGripPointsAt({0}, own.contentFrame().topLeft + offset - contentFrame().topLeft);
}

// ---- Generated graphics ----

void OdDbMLeader::addLine(DimensionPicture& picture, const Leader& leader, const Line& line) const {
  std::vector<OdGePoint3d> points = line.points;
  if (points.empty() || look_.lineType == MLeaderLook::kNoLeader) return;
  // Points run from the arrowhead to the landing. The landing is stored with the leader, so it is
  // added unless the line already ends there.
  if (!points.back().isEqualTo(leader.landing)) points.push_back(leader.landing);
  if (points.size() < 2) return;
  const double size = look_.arrowSize * look_.factor();
  const OdGePoint3d tip = points[0];
  picture.tips.append(tip);
  const bool isSpline = look_.lineType == MLeaderLook::kSpline && points.size() > 2;
  std::unique_ptr<OdGeNurbCurve3d> curve;
  OdGeVector3d pointing = tip - points[1];
  if (isSpline) {
    OdGePoint3dArray through;
    through.insert(through.end(), points.begin(), points.end());
    curve = std::make_unique<OdGeNurbCurve3d>(through, OdGeVector3d(), OdGeVector3d(), false, false);
    OdGeVector3d derivatives[2];
    curve->evaluate(curve->getInterval().lowerBound(), 1, derivatives);
    // The arrowhead of a spline follows the tangent at its tip. The derivative leads into the
    // curve, so it is reversed.
    pointing = -derivatives[0];
  }
  // No arrowhead if the line is too short.
  if (size > 0 && (points[1] - tip).length() >= size * 2 && !pointing.isZeroLength()) {
    pointing.normalize();
    for (auto& part : arrowheadParts(tip, pointing, normal(), size, line.arrow ? line.arrow : look_.arrow)) {
      picture.parts.append(std::move(part));
      // Parts and lines must stay equally long. -1 marks parts that give no boundaries or object
      // snaps, 0 the lines that do.
      picture.lines.push_back(-1);
    }
    // A straight line starts at the back of its arrowhead: with size 4 and the tip at x = 0, at x
    // = 4. As the first segment is at least twice as long as the arrowhead, something of it
    // remains.
    if (!isSpline) points[0] = tip - pointing * size;
  }
  const auto add = [&](std::unique_ptr<OdDbEntity> part) {
    picture.parts.append(std::move(part));
    picture.lines.push_back(0);
  };
  if (isSpline) return add(std::make_unique<OdDbSpline>(*curve));

  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(normal());
  std::vector<OdGePoint3d> piece{points[0]};
  const auto finish = [&] {
    if (piece.size() < 2) return;
    auto polyline = std::make_unique<OdDbPolyline>();
    for (const OdGePoint3d& p : piece) polyline->addVertexAt(polyline->numVerts(), (toPlane * p).convert2d());
    polyline->setNormal(normal());
    // A polyline is flat, so all its points take the height of the tip.
    polyline->setElevation((toPlane * tip).z);
    add(std::move(polyline));
  };
  for (size_t i = 1; i < points.size(); ++i) {
    for (const Gap& gap : line.gaps) {
      if (gap.segment != int(i) - 1) continue;
      // Ends the piece before the gap and starts the next behind it. For points A, B, C and a gap
      // from P to Q in segment 1, the pieces are A-B-P and Q-C. Several gaps in one segment have
      // to be stored in their order along the line.
      piece.push_back(gap.from);
      finish();
      piece = {gap.to};
    }
    piece.push_back(points[i]);
  }
  finish();
}

DimensionPicture OdDbMLeader::picture() const {
  DimensionPicture picture;
  const auto addPlainLine = [&](const OdGePoint3d& from, const OdGePoint3d& to) {
    if (from.isEqualTo(to)) return;
    picture.parts.append(std::make_unique<OdDbLine>(from, to));
    picture.lines.push_back(0);
  };
  const double gap = look_.gap * look_.factor();
  for (const Leader& leader : leaders_) {
    for (const Line& line : leader.lines) addLine(picture, leader, line);
    // A leader without lines still holds the content in place, but shows no landing line.
    if (look_.lineType == MLeaderLook::kNoLeader || leader.lines.empty()) continue;
    const OdGePoint3d end = leader.landing + leader.direction * reach();
    OdGePoint3d from = leader.landing;
    for (const Gap& cut : leader.gaps) {
      addPlainLine(from, cut.from);
      from = cut.to;
    }
    addPlainLine(from, end);
    if (look_.content != MLeaderLook::kText || text_.contents().empty()) continue;
    // Line under or over the whole width of the text.
    const Box box = contentBox();
    const double width = box.right - box.left;
    const bool fromLeft = leader.direction.dotProduct(xAxis()) > 0;
    const int attachment = fromLeft ? look_.leftAttachment : look_.rightAttachment;
    if (look_.attachmentDirection == 1) {
      const bool fromAbove = leader.direction.dotProduct(yAxis()) < 0;
      const int kind = fromAbove ? look_.topAttachment : look_.bottomAttachment;
      const OdGeVector3d half = xAxis() * (width / 2);
      if (kind == MLeaderLook::kCenteredWithLine) addPlainLine(end - half, end + half);
    } else if (attachment == MLeaderLook::kUnderlinedBottomLine || attachment == MLeaderLook::kUnderlinedTopLine ||
               attachment == MLeaderLook::kUnderlinedText) {
      // The line starts at the end of the landing, one gap before the text, so it needs the gap as
      // well to reach the far side: 22 for text 20 wide with a gap of 2.
      addPlainLine(end, end + leader.direction * (width + gap));
    }
  }
  // Cut before the content is added, so breaks apply to arrowheads and lines and leave the text or
  // block whole.
  if (hasBreaks(*this)) {
    auto style = open<OdDbMLeaderStyle>(style_);
    cutAtBreaks(*this, (style ? style->breakSize() : 0) * look_.factor(), picture);
  }

  EntityProperties look = properties();
  // Values set to ByBlock stay those of the leader itself. This look goes to the parts made so
  // far; the content gets its own colour below.
  if (!look_.lineColor.isByBlock()) look.color = look_.lineColor.entityColor();
  if (look_.linetype && nameOfObject(look_.linetype) != L"ByBlock") look.linetype = look_.linetype;
  if (look_.lineWeight != OdDb::kLnWtByBlock) look.lineWeight = int16_t(look_.lineWeight);
  for (auto& part : picture.parts) part->setProperties(look);

  std::unique_ptr<OdDbEntity> content;
  EntityProperties contentLook = properties();
  const OdCmColor& color = look_.content == MLeaderLook::kBlock ? look_.blockColor : look_.textColor;
  if (!color.isByBlock()) contentLook.color = color.entityColor();
  if (look_.content == MLeaderLook::kText && !text_.contents().empty()) content = std::make_unique<OdDbMText>(text_);
  if (look_.content == MLeaderLook::kTolerance) content = toleranceOf(text_);
  if (look_.content == MLeaderLook::kBlock) content = blockReference();
  if (content) {
    content->setProperties(contentLook, false);
    picture.parts.append(std::move(content));
    picture.lines.push_back(-1);
  }
  return picture;
}

OdResult OdDbMLeader::subExplode(OdDbEntityArray& pieces) const {
  DimensionPicture own = picture();
  // A leader without any visible part cannot be exploded, and the caller's list stays unchanged.
  if (own.parts.isEmpty()) return eInvalidInput;
  for (auto& part : own.parts) pieces.append(std::move(part));
  return eOk;
}

bool OdDbMLeader::subWorldDraw(OdGiWorldDraw* draw) const {
  const DimensionPicture own = picture();
  for (const auto& part : own.parts) draw->geometry().draw(part.get());
  return true;
}

OdResult OdDbMLeader::getGeomExtents(OdGeExtents3d& extents) const {
  OdGeExtents3d all;
  const DimensionPicture own = picture();
  for (const auto& part : own.parts) part->getGeomExtents(all);
  // Parts without extents add nothing. If none has any, the caller's extents stay as they were.
  if (!all.isValid()) return eInvalidInput;
  extents.addExt(all);
  return eOk;
}

void OdDbMLeader::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const {
  const DimensionPicture own = picture();
  for (size_t i = 0; i < own.parts.size(); ++i) {
    if (own.lines[i] >= 0) own.parts[i]->addBoundaries(curves, extended);
  }
}

OdResult OdDbMLeader::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane = this->plane();
  planarity = OdDb::kPlanar;
  return eOk;
}

// ---- Editing ----

OdResult OdDbMLeader::getGripPoints(OdGePoint3dArray& points) const {
  // The order is a contract with moveGripPointsAt(): content, then for each leader its landing and
  // the points of its lines. One leader with a line of two points has grips 0, 1, 2 and 3.
  points.append(contentPoint());
  for (const Leader& leader : leaders_) {
    points.append(leader.landing);
    for (const Line& line : leader.lines) points.insert(points.end(), line.points.begin(), line.points.end());
  }
  return eOk;
}

// Landing and content move together; arrowheads stay where they point.
OdResult OdDbMLeader::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  assertWriteEnabled();
  bool movesLanding = false;
  int index = 1;
  for (Leader& leader : leaders_) {
    // The index has to advance for every grip, selected or not, so the increment stands where it
    // is evaluated in any case.
    movesLanding |= indices.contains(index++);
    for (Line& line : leader.lines) {
      for (OdGePoint3d& point : line.points) {
        if (indices.contains(index++)) point += offset;
      }
    }
  }
  const bool movesContent = indices.contains(0);
  if (movesContent || movesLanding) {
    moveContent(offset);
    // Needed for leaders without content, whose landings attachLeaders() does not touch. For
    // others it computes them again.
    for (Leader& leader : leaders_) leader.landing += offset;
  }
  // A single landing dragged past the last point of its line changes sides, and the content moves
  // over to the other end. If the content is dragged too, its position counts.
  if (movesLanding && !movesContent && leaders_.size() == 1) {
    turnLandings();
    hangContent();
  }
  attachLeaders();
  return eOk;
}

OdResult OdDbMLeader::getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint,
                                     const OdGePoint3d& lastPoint, const OdGeMatrix3d& worldToEye,
                                     OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapInsertion && look_.content != MLeaderLook::kNoContent) points.append(contentPoint());
  const DimensionPicture own = picture();
  // The list may already hold points of other entities, which the removal below must not touch.
  const size_t before = points.size();
  for (size_t i = 0; i < own.parts.size(); ++i) {
    if (own.lines[i] >= 0) own.parts[i]->getOsnapPoints(mode, marker, pickPoint, lastPoint, worldToEye, points);
  }
  if (mode != OdDb::kSnapEnd) return eOk;
  // The drawn line ends at the back of the arrowhead, so its tip is added here.
  OdGePoint3dArray tips;
  for (const Leader& leader : leaders_) {
    for (const Line& line : leader.lines)
      if (!line.points.empty()) tips.append(line.points.front());
  }
  // End points no farther from a tip than one arrowhead are dropped, such as the shortened start
  // of a line. The tiny surplus covers rounding.
  const double arrowhead = look_.arrowSize * look_.factor() * (1 + 1e-6);
  const auto isAtTip = [&](const OdGePoint3d& p) {
    return std::ranges::any_of(tips, [&](const OdGePoint3d& tip) { return p.distanceTo(tip) <= arrowhead; });
  };
  points.erase(std::remove_if(points.begin() + ptrdiff_t(before), points.end(), isAtTip), points.end());
  for (const OdGePoint3d& tip : tips)
    if (offersSnaps({&tip, 1})) points.append(tip);
  return eOk;
}

OdResult OdDbMLeader::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfPlane(matrix, normal());
  // Checked before anything is changed. Text and arrowheads cannot be stretched in one direction,
  // so only matrices that keep circles round are accepted.
  if (image.isDegenerate() || !image.keepsCircles) return eCannotScaleNonUniformly;
  transformBreaks(*this, matrix);
  for (Leader& leader : leaders_) {
    leader.landing.transformBy(matrix);
    // Scaling changes the length, but reach() and the comparisons of directions rely on unit
    // vectors.
    leader.direction = (matrix * leader.direction).normal();
    for (Gap& gap : leader.gaps) {
      gap.from.transformBy(matrix);
      gap.to.transformBy(matrix);
    }
    for (Line& line : leader.lines) {
      for (OdGePoint3d& point : line.points) point.transformBy(matrix);
      for (Gap& gap : line.gaps) {
        gap.from.transformBy(matrix);
        gap.to.transformBy(matrix);
      }
    }
  }
  if (look_.content != MLeaderLook::kText && look_.content != MLeaderLook::kTolerance) {
    // Without text, the file contains no valid orientation.
    text_.setNormal(normal());
    text_.setDirection(planeXAxis());
  }
  text_.transformBy(matrix);
  blockPosition_.transformBy(matrix);
  // Sizes are stored before scaling, so the factor alone carries the change. fitText() below then
  // sets the text height from it.
  look_.scale = look_.factor() * image.scale;
  // Mirrored content stays readable: the plane is rotated with the text.
  const OdGeVector3d along = matrix * planeX_;
  OdGeVector3d newX = image.reversed ? text_.direction() : along.normal();
  // Text that follows its leader is not parallel to the X axis of the plane, so it cannot supply
  // the new one. The image of the old axis is used, turned to the side of the text.
  if (image.reversed && textFollowsLeader()) newX = along.dotProduct(newX) < 0 ? -along : along;
  const OdGeVector3d newNormal = image.reversed ? text_.normal() : image.normal;
  // Makes the axis perpendicular to the normal again, so that the cross product below gives a unit
  // vector and a right-handed system.
  newX = (newX - newNormal * newX.dotProduct(newNormal)).normal();
  origin_.transformBy(matrix);
  planeX_ = newX;
  planeY_ = newNormal.crossProduct(newX);
  fitText();
  // Mirrored text is turned to stay readable, so the leader may now meet its other end.
  if (image.reversed) contentResized();
  turnText();  // it may need to be turned upright again
  return eOk;
}

void OdDbMLeader::resizeAnnotation(double factor) {
  assertWriteEnabled();
  look_.scale = look_.factor() * factor;
  // The width for line breaks is not part of the look and needs the factor here. Arrowheads, gaps
  // and landing lines follow look_.scale.
  text_.setWidth(text_.width() * factor);
  fitText();
  contentResized();
}

void OdDbMLeader::matchProperties(const OdDbEntity& source, uint32_t flags) {
  OdDbEntity::matchProperties(source, flags);
  const auto* other = castTo<OdDbMLeader>(&source);
  // Object ids of styles, blocks and arrowheads mean nothing in another drawing, so nothing is
  // taken across databases.
  if (!other || !(flags & OdDbMatchProperties::kMLeader) || other->style_.database() != style_.database()) return;
  assertWriteEnabled();
  style_ = other->style_;
  // Without these marks, the next followStyle() would replace the copied values by those of the
  // style.
  own_ = other->own_;
  MLeaderLook look = other->look_;
  // Keeps its own content.
  look.content = look_.content;
  look.block = look_.block;
  // Alignment depends on the side from which this leader arrives, not on the source.
  look.alignment = look_.alignment;
  takeLook(look);
}

void OdDbMLeader::describe(Facts& facts) const {
  if (auto style = open<OdDbMLeaderStyle>(style_)) facts.append({L"style", style->name()});
  if (look_.content == MLeaderLook::kText) facts.append({L"text", text_.contents()});
  for (const Leader& leader : leaders_) {
    for (const Line& line : leader.lines) {
      // The first point of a line is its tip; lines without points have none to report.
      if (!line.points.empty()) facts.append({L"arrowhead at", pointText(line.points[0])});
    }
    facts.append({L"landing at", pointText(leader.landing)});
  }
}
