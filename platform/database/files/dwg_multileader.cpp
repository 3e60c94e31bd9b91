// Multileaders. DXF lists their contents before the leaders, these files do the opposite.
#include "database/files/dwg_class_layouts.h"

namespace {

using Items = std::span<const DxfItem>;

// The groups between a mark like "302 LEADER{" and its end, and those behind.
struct Enclosed {
  Items inside, behind;
  bool isFound = false;
};
Enclosed enclosed(Items items, int begin, int end) {
  const auto isMark = [](const DxfItem& item, int group, char last) {
    return item.group == group && textOf(item).ends_with(last);
  };
  const auto from = std::ranges::find_if(items, [&](const DxfItem& item) { return isMark(item, begin, '{'); });
  if (from == items.end()) return {{}, items};
  const auto to = std::find_if(from, items.end(), [&](const DxfItem& item) { return isMark(item, end, '}'); });
  return {{from + 1, to}, {to == items.end() ? to : to + 1, items.end()}, true};
}

// What an object contains several times, like the lines of a leader.
std::vector<Items> allEnclosed(Items items, int begin, int end) {
  std::vector<Items> all;
  for (Enclosed next = enclosed(items, begin, end); next.isFound; next = enclosed(next.behind, begin, end))
    all.push_back(next.inside);
  return all;
}

int64_t count(Items items, int group) { return std::ranges::count(items, group, &DxfItem::group); }

void writePoints(DwgObject& object, Items items, std::initializer_list<int> groups) {
  for (const DxfItem& item : items) {
    if (std::ranges::find(groups, item.group) != groups.end()) object.data.shortPoint(item.real);
  }
}

void writeLine(DwgObject& object, Items line) {
  BitOutput& data = object.data;
  data.shortInt32(count(line, 10));
  writePoints(object, line, {10});
  const int64_t breaks = count(line, 11);
  data.shortInt32(breaks > 0);
  if (breaks) {
    writeFields(object, "90:BL", line);
    data.shortInt32(breaks);
    writePoints(object, line, {11, 12});
  }
  writeFields(object,
              "91:BL 2010+170:BS 2010+92:CV=-1056964608 2010+340:H5 2010+171:BL=-2 2010+40:BD 2010+341:H5 2010+93:BL",
              line);
}

void writeLeader(DwgObject& object, Items leader) {
  const std::vector<Items> lines = allEnclosed(leader, 304, 305);
  const auto isLine = [](const DxfItem& item) { return item.group == 304; };
  const Items own{leader.begin(), std::ranges::find_if(leader, isLine)};
  BitOutput& data = object.data;
  writeFields(object, "290:B 291:B 10:3BD 11:3BD", own);
  data.shortInt32(count(own, 12));
  writePoints(object, own, {12, 13});
  writeFields(object, "90:BL 40:BD", own);
  data.shortInt32(int64_t(lines.size()));
  for (Items line : lines) writeLine(object, line);
  writeFields(object, "2010+271:BS", lines.empty() ? own : Items(lines.back().end(), leader.end()));
}

void writeReals(DwgObject& object, Items items, int group) {
  for (const DxfItem& item : items) {
    if (item.group == group) object.data.shortReal(item.real[0]);
  }
}

void writeContents(DwgObject& object, Items contents) {
  const std::vector<Items> leaders = allEnclosed(contents, 302, 303);
  object.data.shortInt32(int64_t(leaders.size()));
  for (Items leader : leaders) writeLeader(object, leader);
  const auto isLeader = [](const DxfItem& item) { return item.group == 302; };
  const Items own{contents.begin(), std::ranges::find_if(contents, isLeader)};
  writeFields(object, "40:BD=1 10:3BD 41:BD 140:BD 145:BD 174:BS 175:BS 176:BS 177:BS 290:B", own);
  const auto has = [&](int group) {
    return std::ranges::any_of(own, [&](const DxfItem& item) { return item.group == group && item.integer; });
  };
  if (has(290)) {
    writeFields(object,
                "304:T 11:3BD 340:H5 12:3BD 13:3BD 42:BD 43:BD 44:BD 45:BD=1 170:BS=1 90:CV 171:BS 172:BS 91:CV 141:BD "
                "92:BL 291:B 292:B 173:BS 293:B 142:BD 143:BD 294:B",
                own);
    object.data.shortInt32(count(own, 144));
    writeReals(object, own, 144);
    writeFields(object, "295:B :B", own);
  } else {
    writeFields(object, "296:B", own);
    if (has(296)) {
      writeFields(object, "341:H4 14:3BD 15:3BD 16:3BD 46:BD 93:CV", own);
      writeReals(object, own, 47);
    }
  }
  writeFields(object, "110:3BD 111:3BD 112:3BD 297:B", own);
  writeFields(object, "2010+273:BS=9 2010+272:BS=9",
              leaders.empty() ? own : Items(leaders.back().end(), contents.end()));
}

}  // namespace

void writeDwgMultileader(DwgObject& object) {
  const Enclosed contents = enclosed(object.from.items, 300, 301);
  writeContents(object, contents.inside);
  const auto isLabel = [](const DxfItem& item) { return item.group == 330; };
  const Items rest = contents.behind;
  writeFields(
      object,
      "340:H5 90:BL 170:BS 91:CV 341:H5 171:BL 290:B 291:B 41:BD 342:H5 42:BD 172:BS 343:H5 173:BS 95:BS 174:BS "
      "175:BS 92:CV 292:B 344:H5 93:CV 10:3BD 43:BD 176:BS 293:B 2010-:BL",  // no arrow heads of single lines
      rest);
  object.data.shortInt32(count(rest, 330));  // attributes of a block
  for (auto at = std::ranges::find_if(rest, isLabel); at != rest.end(); at = std::find_if(at + 1, rest.end(), isLabel))
    writeFields(object, "330:H4 302:T 177:BS 44:BD", {at, rest.end()});
  writeFields(object, "294:B 178:BS 179:BS 45:BD=1 2010+271:BS 2010+272:BS=9 2010+273:BS=9 2013+295:B", rest);
}

// How a multileader looks at one scale.
void writeDwgMultileaderContext(DwgObject& object) {
  const Items items = object.from.items;
  const auto scale = std::ranges::find(items, 340, &DxfItem::group);
  const auto end = std::find_if(scale, items.end(), [](const DxfItem& item) { return item.group >= 1000; });
  if (scale != end) writeContents(object, {scale + 1, end});
}
