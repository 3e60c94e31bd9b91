#include "annotation/arc_aligned_text.h"
#include "annotation/reattach.h"
#include "annotation/remote_text.h"
#include "blocks/attribute.h"
#include "core/displayed_path.h"
#include "database/database.h"
#include "database/named_tables.h"
#include "entities/mtext.h"
#include "entities/scale_representations.h"
#include "entities/text.h"
#include "objects/object_access.h"
#include "tables/text_fields.h"

namespace {

OdDbObjectId styleNamed(const OdDbEntity& text, const OdString& name) {
  return text.database() ? namedObject(*text.database(), NameOf::kTextStyle, name, false) : OdDbObjectId();
}

// The multiline text of an attribute, which replaces its single line; null if there is none.
std::unique_ptr<OdDbMText> linesOf(const OdDbEntity& text) {
  if (const auto* attribute = castTo<OdDbAttribute>(&text)) return attribute->getMTextAttribute();
  const auto* definition = castTo<OdDbAttributeDefinition>(&text);
  return definition ? definition->getMTextAttributeDefinition() : nullptr;
}
bool isOneLine(const OdDbText& text) { return !linesOf(text); }
OdResult setLines(OdDbEntity& text, std::unique_ptr<OdDbMText> lines) {
  if (auto* attribute = castTo<OdDbAttribute>(&text)) return attribute->setMTextAttribute(std::move(lines));
  return castTo<OdDbAttributeDefinition>(&text)->setMTextAttributeDefinition(std::move(lines));
}
// Combines the setters of single-line text and multiline attributes.
template <class V>
auto forTextAndMText(OdResult (OdDbText::*set)(V), OdResult (OdDbMText::*setInLines)(V)) {
  return [set, setInLines](OdDbText& text, const std::decay_t<V>& value) {
    auto lines = linesOf(text);
    if (!lines) return (text.*set)(value);
    const OdResult result = (lines.get()->*setInLines)(value);
    return result ? result : setLines(text, std::move(lines));
  };
}

template <class T>
Row<T> styleRow() {
  return {L"StyleName", [](const T& text) { return nameOfObject(text.textStyle()); },
          [](T& text, const OdString& name) {
            const OdDbObjectId style = styleNamed(text, name);
            if (!style) return eKeyNotFound;
            if constexpr (std::is_same_v<T, OdDbMText>) {
              return text.setTextStyle(style);
            } else {
              text.useTextStyle(style);
              auto lines = linesOf(text);
              if (!lines) return eOk;
              lines->setTextStyle(style);
              return setLines(text, std::move(lines));
            }
          }};
}

// The attachment point on the text's box. Corner order: top left, top right, bottom left, bottom right.
OdGePoint3d placeOn(const OdDbMText& text, OdDbMText::AttachmentPoint attachment) {
  OdGePoint3dArray corners;
  text.getBoundingPoints(corners);
  const double across = (attachment - 1) % 3 / 2.0, down = (attachment - 1) / 3 / 2.0;
  return corners[0] + (corners[1] - corners[0]) * across + (corners[2] - corners[0]) * down;
}
// For setters that change the insertion point: dimensions that are attached to it must find their new point.
template <class T>
auto reattachesDimensions(OdResult (*set)(T&, int)) {
  return [set](T& text, int choice) {
    const auto change = [&](OdDbEntity& look) { return set(static_cast<T&>(look), choice) == eOk; };
    if (!changeAtAllScales(text, change)) return eOutOfRange;
    reattachByPosition(text.objectId());
    return eOk;
  };
}
OdResult setAttachment(OdDbMText& text, int choice) {  // keeps the text in place
  if (choice < 6 || choice > 14) return eOutOfRange;
  const OdGePoint3d before = placeOn(text, OdDbMText::kTopLeft);
  text.setAttachment(OdDbMText::AttachmentPoint(choice - 5));
  return text.setLocation(text.location() + (before - placeOn(text, OdDbMText::kTopLeft)));
}

// Single-line and multiline text use the same numbers: 0 to 5 are the horizontal modes, 6 to 14 the nine positions from
// the top left.
int justificationOf(const OdDbText& text) {
  if (text.verticalMode() == OdDbText::kBaseline) return text.horizontalMode();
  return 6 + 3 * (OdDbText::kTop - text.verticalMode()) + text.horizontalMode();
}
OdResult setJustification(OdDbText& text, int choice) {
  if (choice < 0 || choice > 14) return eOutOfRange;
  if (choice == justificationOf(text)) return eOk;
  if (auto lines = linesOf(text)) {
    const OdResult result = setAttachment(*lines, choice);
    return result ? result : setLines(text, std::move(lines));
  }
  const OdGePoint3d position = text.position();
  const bool hasTwoEnds = choice == OdDbText::kAligned || choice == OdDbText::kFit;
  text.setHorizontalMode(hasTwoEnds   ? OdDbText::kRight
                         : choice < 6 ? OdDbText::HorizontalMode(choice)
                                      : OdDbText::HorizontalMode(choice % 3));
  text.setVerticalMode(OdDbText::VerticalMode(choice < 6 ? 0 : OdDbText::kTop - (choice - 6) / 3));
  // Move the alignment point so that the text stays in place.
  text.setAlignmentPoint(position);
  if (text.isDefaultAlignment()) return text.setPosition(position);
  text.adjustAlignment();
  const OdGePoint3d anchor = position + (position - text.position());
  if (hasTwoEnds) {
    text.setHorizontalMode(OdDbText::HorizontalMode(choice));
    text.setPosition(position);
  }
  return text.setAlignmentPoint(anchor);
}

// Aligned and fit text is placed between two points, which determine its rotation.
bool hasSingleAnchor(const OdDbText& text) {
  return text.horizontalMode() != OdDbText::kAligned && text.horizontalMode() != OdDbText::kFit;
}
const Rows<OdDbText> text{
    {L"Thickness", &OdDbText::thickness, &OdDbText::setThickness},
    {L"TextString", [](const OdDbText& t) { return OdString(t.textString()); },
     [](OdDbText& t, const OdString& s) {
       const TypedText typing(t);
       return t.setTextString(s);
     }},
    styleRow<OdDbText>(),
    {L"Alignment", justificationOf, reattachesDimensions(setJustification)},
    {L"Height", &OdDbText::height, forTextAndMText(&OdDbText::setHeight, &OdDbMText::setTextHeight)},
    {L"Rotation", &OdDbText::rotation, forTextAndMText(&OdDbText::setRotation, &OdDbMText::setRotation),
     hasSingleAnchor},
    {L"WidthFactor", &OdDbText::widthFactor, &OdDbText::setWidthFactor,
     [](const OdDbText& t) { return t.horizontalMode() != OdDbText::kFit && isOneLine(t); }},
    {L"Oblique", &OdDbText::oblique,
     [](OdDbText& t, double angle) {  // limits the angle, because flatter letters would be illegible
       return std::abs(std::remainder(angle, Oda2PI)) <= 85 * OdaPI / 180 + 1e-9 ? t.setOblique(angle) : eOutOfRange;
     },
     isOneLine},
    {L"AlignmentPoint", [](const OdDbText& t) { return t.isDefaultAlignment() ? t.position() : t.alignmentPoint(); },
     forTextAndMText(&OdDbText::setAlignmentPoint, &OdDbMText::setLocation),
     [](const OdDbText& t) { return !t.isDefaultAlignment(); }},
    {L"InsertionPoint", &OdDbText::position, &OdDbText::setPosition,
     [](const OdDbText& t) {
       const auto mode = t.horizontalMode();
       return t.verticalMode() == OdDbText::kBaseline &&
              (mode == OdDbText::kLeft || mode == OdDbText::kAligned || mode == OdDbText::kFit);
     }},
    {L"UpsideDown", &OdDbText::isMirroredInY, &OdDbText::mirrorInY, isOneLine},
    {L"Backward", &OdDbText::isMirroredInX, &OdDbText::mirrorInX, isOneLine}};

const Rows<OdDbAttributeDefinition> definition{
    {L"TagString", [](const OdDbAttributeDefinition& a) { return OdString(a.tag()); },
     [](OdDbAttributeDefinition& a, const OdString& tag) {
       const bool isPossible = !tag.empty() && tag.find(L' ') == tag.npos;
       return isPossible ? a.setTag(OdString(tag).makeUpper()) : eInvalidInput;
     }},
    {L"PromptString", [](const OdDbAttributeDefinition& a) { return OdString(a.prompt()); },
     &OdDbAttributeDefinition::setPrompt},
    {L"TextString", [](const OdDbAttributeDefinition& a) { return OdString(a.textString()); },
     [](OdDbAttributeDefinition& a, const OdString& s) {
       const TypedText typing(a);
       return a.setTextString(s);
     }},
    styleRow<OdDbAttributeDefinition>(),
    {L"Invisible", &OdDbAttributeDefinition::isInvisible, &OdDbAttributeDefinition::setInvisible},
    {L"Constant", &OdDbAttributeDefinition::isConstant, &OdDbAttributeDefinition::setConstant},
    {L"Verify", &OdDbAttributeDefinition::isVerifiable, &OdDbAttributeDefinition::setVerifiable},
    {L"Preset", &OdDbAttributeDefinition::isPreset, &OdDbAttributeDefinition::setPreset},
    {L"LockPosition", &OdDbAttributeDefinition::lockPositionInBlock, &OdDbAttributeDefinition::setLockPositionInBlock},
    {L"MTextAttribute", &OdDbAttributeDefinition::isMTextAttributeDefinition,
     &OdDbAttributeDefinition::convertIntoMTextAttributeDefinition}};

const Rows<OdDbAttribute> attribute{
    {L"TagString", [](const OdDbAttribute& a) { return OdString(a.tag()); }},
    {L"Invisible", &OdDbAttribute::isInvisible, &OdDbAttribute::setInvisible},
    {L"Constant", &OdDbAttribute::isConstant},
    {L"Verify", &OdDbAttribute::isVerifiable},
    {L"Preset", &OdDbAttribute::isPreset},
    {L"LockPosition", &OdDbAttribute::lockPositionInBlock, &OdDbAttribute::setLockPositionInBlock},
    {L"MTextAttribute", &OdDbAttribute::isMTextAttribute, &OdDbAttribute::convertIntoMTextAttribute}};

const Rows<OdDbMText> mtext{
    {L"TextString", [](const OdDbMText& t) { return OdString(t.contents()); },
     [](OdDbMText& t, const OdString& s) {
       const TypedText typing(t);
       return t.setContents(s);
     }},
    styleRow<OdDbMText>(),
    {L"AttachmentPoint", [](const OdDbMText& t) { return int(t.attachment()) + 5; },
     reattachesDimensions(setAttachment)},
    {L"FlowDirection", &OdDbMText::flowDirection, &OdDbMText::setFlowDirection},
    {L"Height", &OdDbMText::textHeight, &OdDbMText::setTextHeight},
    {L"Rotation", &OdDbMText::rotation, &OdDbMText::setRotation},
    {L"LineSpacingFactor", &OdDbMText::lineSpacingFactor, &OdDbMText::setLineSpacingFactor},
    {L"LineSpacingDistance", [](const OdDbMText& t) { return t.lineSpacingFactor() * t.textHeight() * 5 / 3; },
     [](OdDbMText& t, double distance) { return t.setLineSpacingFactor(distance * 3 / 5 / t.textHeight()); }},
    {L"LineSpacingStyle", &OdDbMText::lineSpacingStyle, &OdDbMText::setLineSpacingStyle},
    {L"Width", &OdDbMText::width, &OdDbMText::setWidth},
    {L"InsertionPoint", &OdDbMText::location, &OdDbMText::setLocation}};

using ArcText = OdDbArcAlignedText;
template <class V>
Row<ArcText> arcRow(const wchar_t* name, V ArcText::Values::*field) {
  return {name, [field](const ArcText& t) { return V(t.values().*field); },
          [field](ArcText& t, const V& value) {
            ArcText::Values values = t.values();
            values.*field = value;
            return t.setValues(values);
          }};
}
const Rows<ArcText> arcText{arcRow(L"TextString", &ArcText::Values::text),
                            {L"StyleName", [](const ArcText& t) { return nameOfObject(t.values().style); },
                             [](ArcText& t, const OdString& name) {
                               ArcText::Values values = t.values();
                               values.style = styleNamed(t, name);
                               return values.style ? t.setValues(values) : eKeyNotFound;
                             }},
                            arcRow(L"Height", &ArcText::Values::textSize),
                            arcRow(L"WidthFactor", &ArcText::Values::xScale),
                            arcRow(L"CharacterSpacing", &ArcText::Values::characterSpacing),
                            arcRow(L"OffsetFromArc", &ArcText::Values::offsetFromArc),
                            arcRow(L"LeftOffset", &ArcText::Values::leftOffset),
                            arcRow(L"RightOffset", &ArcText::Values::rightOffset),
                            arcRow(L"TextAlignment", &ArcText::Values::alignment),
                            arcRow(L"TextPosition", &ArcText::Values::position),
                            arcRow(L"TextDirection", &ArcText::Values::direction),
                            arcRow(L"Reversed", &ArcText::Values::reversed),
                            arcRow(L"Bold", &ArcText::Values::bold),
                            arcRow(L"Italic", &ArcText::Values::italic),
                            arcRow(L"Underline", &ArcText::Values::underlined),
                            {L"Center", [](const ArcText& t) { return t.values().center; }},
                            {L"Radius", [](const ArcText& t) { return t.values().radius; }},
                            {L"StartAngle", [](const ArcText& t) { return t.values().startAngle; }},
                            {L"EndAngle", [](const ArcText& t) { return t.values().endAngle; }}};

const Rows<RText> remote{{L"TextString",
                          [](const RText& t) {
                            const OdString contents = t.getStringContents();
                            return t.isStringExpression() ? contents : displayedSavedPath(contents);
                          },
                          &RText::setStringContents},
                         {L"ContentsKind", [](const RText& t) { return int(t.isStringExpression()); },
                          [](RText& t, int kind) { return t.setStringExpression(kind != 0); }},
                         {L"StyleName", &RText::textStyleName, &RText::setTextStyle},
                         {L"Height", &RText::getHeight, &RText::setHeight},
                         {L"Rotation", &RText::getRotAngle, &RText::setRotAngle},
                         {L"InsertionPoint", &RText::getPoint, &RText::setPoint}};

}  // namespace
