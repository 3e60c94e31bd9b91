// Palette properties of multileaders; most are members of their MLeaderLook.
#include "annotation/multileader.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/named_tables.h"
#include "database/styles/dimension_settings.h"
#include "entities/scale_representations.h"
#include "objects/object_access.h"

namespace {

using M = OdDbMLeader;
using L = MLeaderLook;

bool isAny(const M&) { return true; }
bool hasText(const M& m) { return m.look().content == L::kText; }
bool hasBlock(const M& m) { return m.look().content == L::kBlock; }

template <class F>
OdResult changeLook(M& object, F change) {
  L look = object.look();
  change(look);
  return object.setLook(look);
}

// Calls `change` for the text at each annotation scale, with its size compared with the text at the current one.
template <class F>
OdResult changeText(M& object, F change) {
  const double current = object.look().factor();
  OdResult result;
  changeAtAllScales(object, [&](OdDbEntity& entity) {
    auto& leader = static_cast<M&>(entity);
    OdDbMText text(leader.text());
    result = change(text, leader.look().factor() / current);
    if (result) return false;
    leader.setText(text);
    leader.contentResized();
    return true;
  });
  return result;
}

template <class V>
Row<M> value(const wchar_t* name, V L::*field, bool (*shown)(const M&) = isAny) {
  return {name, [=](const M& m) { return shown(m) ? std::optional<V>(m.look().*field) : std::nullopt; },
          [=](M& m, const V& wanted) { return changeLook(m, [&](L& look) { look.*field = wanted; }); }};
}
// A length or factor. Values that would make the part invisible can't be 0.
Row<M> size(const wchar_t* name, double L::*field, bool mayBeZero) {
  return {name, [=](const M& m) { return m.look().*field; },
          [=](M& m, double wanted) {
            if (wanted < 0 || (!mayBeZero && wanted == 0)) return eOutOfRange;
            return changeLook(m, [&](L& look) { look.*field = wanted; });
          }};
}
Row<M> flag(const wchar_t* name, bool L::*field, bool (*shown)(const M&) = isAny) {
  return {name, [=](const M& m) { return shown(m) ? std::optional(m.look().*field) : std::nullopt; },
          [=](M& m, bool on) { return changeLook(m, [&](L& look) { look.*field = on; }); }};
}
Row<M> color(const wchar_t* name, OdCmColor L::*field, bool (*shown)(const M&) = isAny) {
  return {name, [=](const M& m) { return shown(m) ? std::optional(m.look().*field) : std::nullopt; },
          [=](M& m, const OdCmColor& wanted) { return changeLook(m, [&](L& look) { look.*field = wanted; }); }};
}
Row<M> named(const wchar_t* name, OdDbObjectId L::*field, NameOf what, bool (*shown)(const M&) = isAny) {
  return {name,
          [=](const M& m) {
            const OdString now = nameOfObject(m.look().*field);
            return shown(m) ? std::optional(now.empty() ? OdString(L"ByBlock") : now) : std::nullopt;
          },
          [=](M& m, const OdString& wanted) {
            const OdDbObjectId id = m.database() ? namedObject(*m.database(), what, wanted, false) : OdDbObjectId();
            return id ? changeLook(m, [&](L& look) { look.*field = id; }) : eKeyNotFound;
          }};
}

int arrowPlace(const M& m) {
  const OdString block = nameOfObject(m.look().arrow);
  for (int i = 0; i < 20; ++i) {
    if (equalNoCase(arrowheadBlocks[i], block)) return i;
  }
  return 20;
}

constexpr const wchar_t* callouts[] = {L"_DetailCallout", L"_TagSlot",    L"_TagCircle",
                                       L"_TagBox",        L"_TagHexagon", L"_TagTriangle"};
std::optional<int> calloutPlace(const M& m) {
  if (!hasBlock(m)) return std::nullopt;
  const OdString block = nameOfObject(m.look().block);
  const auto at = std::ranges::find_if(callouts, [&](const wchar_t* name) { return equalNoCase(name, block); });
  return int(at - std::begin(callouts));
}
OdResult setBlockNamed(M& m, OdDbObjectId L::*field, const OdString& name) {
  const OdDbObjectId id = m.database() ? ordinaryBlock(*m.database(), name) : OdDbObjectId();
  if (!id) return eKeyNotFound;
  return changeLook(m, [&](L& look) {
    if (field == &L::block)
      look.takeBlock(id);
    else
      look.*field = id;
  });
}

const Rows<M> multileader{
    {L"StyleName", [](const M& m) { return nameOfObject(m.MLeaderStyle()); },
     [](M& m, const OdString& name) {
       const OdDbObjectId style =
           m.database() ? m.database()->getMLeaderStyleDictionary()->getAt(name) : OdDbObjectId();
       if (!style) return eKeyNotFound;
       const OdResult result = m.setMLeaderStyle(style);
       m.attachLeaders();
       return result;
     }},
    size(L"ScaleFactor", &L::scale, false),
    {L"ContentType", [](const M& m) { return m.look().content; },
     [](M& m, int type) { return changeLook(m, [&](L& look) { look.content = type; }); }},
    value(L"LeaderLineType", &L::lineType),
    color(L"LeaderLineColor", &L::lineColor),
    named(L"LeaderLinetype", &L::linetype, NameOf::kLinetype),
    value(L"LeaderLineWeight", &L::lineWeight),
    {L"ArrowSymbol", [](const M& m) { return PropertyValue(arrowPlace(m)); },
     [](M& m, const PropertyValue& value) {
       if (const auto* block = std::get_if<OdString>(&value)) return setBlockNamed(m, &L::arrow, *block);
       const int* place = std::get_if<int>(&value);
       if (!place || *place < 0 || *place > 19) return eOutOfRange;
       const OdDbObjectId block = OdDmUtil::getArrowId(arrowheadBlocks[*place], m.database());
       return changeLook(m, [&](L& look) { look.arrow = block; });
     }},
    size(L"ArrowSize", &L::arrowSize, true),
    flag(L"EnableDogleg", &L::hasDogleg),
    size(L"DoglegLength", &L::doglegLength, true),
    {L"TextString", [](const M& m) { return hasText(m) ? std::optional(m.contents()) : std::nullopt; },
     &M::setContents},
    named(L"TextStyleName", &L::textStyle, NameOf::kTextStyle, hasText),
    value(L"TextAlignment", &L::alignment, hasText),
    value(L"TextHeight", &L::textHeight, hasText),
    {L"TextRotation", [](const M& m) { return hasText(m) ? std::optional(m.text().rotation()) : std::nullopt; }},
    {L"LineSpacingFactor",
     [](const M& m) { return hasText(m) ? std::optional(m.text().lineSpacingFactor()) : std::nullopt; },
     [](M& m, double factor) {
       return changeText(m, [&](OdDbMText& text, double) { return text.setLineSpacingFactor(factor); });
     }},
    {L"TextWidth", [](const M& m) { return hasText(m) ? std::optional(m.text().width()) : std::nullopt; },
     [](M& m, double width) {
       return changeText(m, [&](OdDbMText& text, double size) { return text.setWidth(width * size); });
     }},
    color(L"TextColor", &L::textColor, hasText),
    flag(L"FrameText", &L::hasFrame, hasText),
    value(L"LandingGap", &L::gap, hasText),
    value(L"AttachmentDirection", &L::attachmentDirection, hasText),
    value(L"LeftAttachment", &L::leftAttachment, hasText),
    value(L"RightAttachment", &L::rightAttachment, hasText),
    value(L"TopAttachment", &L::topAttachment, hasText),
    value(L"BottomAttachment", &L::bottomAttachment, hasText),
    {L"ContentBlock",
     [](const M& m) {
       const auto place = calloutPlace(m);
       return place ? std::optional<PropertyValue>(*place) : std::nullopt;
     },
     [](M& m, const PropertyValue& value) {
       if (const auto* block = std::get_if<OdString>(&value)) return setBlockNamed(m, &L::block, *block);
       const int* place = std::get_if<int>(&value);
       return !place || *place < 0 || *place > 5 ? eOutOfRange : setBlockNamed(m, &L::block, callouts[*place]);
     }},
    value(L"BlockConnectionType", &L::blockConnection, hasBlock),
    color(L"BlockColor", &L::blockColor, hasBlock),
    {L"BlockScale", [](const M& m) { return hasBlock(m) ? std::optional(m.look().blockScale.sx) : std::nullopt; },
     [](M& m, double factor) {
       return factor == 0 ? eOutOfRange : changeLook(m, [&](L& look) { look.blockScale = {factor, factor, factor}; });
     }}};

}  // namespace
