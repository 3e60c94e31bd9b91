#include "editor/object_filter.h"

#include "core/wildcards.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "entities/entity.h"

namespace {

constexpr int deepest = 64;

bool isPointGroup(int group) { return (group >= 10 && group <= 18) || (group >= 210 && group <= 219) || group == 110; }
bool isText(const OdResBuf& value) { return std::holds_alternative<OdString>(value.value); }

// Default value of an omitted group.
bool usualValue(int group, OdResBuf& value) {
  switch (group) {
    case 6:
      value = OdResBuf(6, L"BYLAYER");
      return true;
    case 62:
      value = OdResBuf(62, 256);
      return true;
    case 370:
      value = OdResBuf(370, -1);
      return true;
    case 48:
      value = OdResBuf(48, 1.0);
      return true;
    case 38:
    case 39:
      value = OdResBuf(group, 0.0);
      return true;
    case 60:
    case 67:
    case 440:
      value = OdResBuf(group, 0);
      return true;
    case 210:
      value = OdResBuf(210, OdGePoint3d(0, 0, 1));
      return true;
    default:
      return false;
  }
}

bool compareNumbers(double found, double wanted, std::wstring_view comparison) {
  const bool equal = std::abs(found - wanted) <= 1e-8 * std::max(1.0, std::abs(wanted));
  if (comparison == L"*") return true;
  if (comparison == L"!=" || comparison == L"/=" || comparison == L"<>") return !equal;
  if (comparison == L"<") return !equal && found < wanted;
  if (comparison == L">") return !equal && found > wanted;
  if (comparison == L"<=") return equal || found < wanted;
  if (comparison == L">=") return equal || found > wanted;
  return equal;
}

bool isComparison(std::wstring_view text) {
  for (const wchar_t* known : {L"=", L"!=", L"/=", L"<>", L"<", L"<=", L">", L">=", L"*"}) {
    if (text == known) return true;
  }
  return false;
}

// Splits "=,=,*". A single comparison applies to all coordinates; missing ones default to "*".
std::vector<OdString> coordinateComparisons(const OdString& text) {
  std::vector<OdString> all;
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find(L',', start), text.size());
    all.emplace_back(text.substr(start, end - start));
    start = end + 1;
  }
  while (all.size() < 3) all.push_back(all.size() == 1 ? all[0] : OdString(L"*"));
  return all;
}

}  // namespace

// The object being tested. Reads its DXF groups only if the filter needs more than type and layer.
class ObjectFilter::Subject {
 public:
  explicit Subject(OdDbObjectId id) : id_(id) {}

  const OdResBufList& groups() {
    if (groups_.empty()) groups_ = kvdbEntGetX(id_);
    return groups_;
  }
  OdString type() const { return id_.objectClass() ? id_.objectClass()->dxfName() : OdString(); }
  OdString layer() const {
    auto entity = open<OdDbEntity>(id_);
    return entity ? entity->layer() : OdString();
  }
  // Objects with the material ByLayer don't store it.
  OdDbObjectId material() const {
    const auto entity = open<OdDbEntity>(id_);
    if (!entity || entity->materialId()) return entity ? entity->materialId() : OdDbObjectId();
    const auto materials = id_.database()->getMaterialDictionary();
    return materials ? materials->getAt(L"ByLayer") : OdDbObjectId();
  }

 private:
  OdDbObjectId id_;
  OdResBufList groups_;
};

ObjectFilter::ObjectFilter(const OdResBufList& items) {
  size_t at = 0;
  read(items, at, root_, nullptr, 0);
}

void ObjectFilter::read(const OdResBufList& items, size_t& at, Node& node, const wchar_t* end, int depth) {
  static constexpr struct {
    const wchar_t *begin, *end;
    Rule rule;
  } groups[] = {{L"<AND", L"AND>", Rule::kAnd},
                {L"<OR", L"OR>", Rule::kOr},
                {L"<XOR", L"XOR>", Rule::kXor},
                {L"<NOT", L"NOT>", Rule::kNot}};
  if (depth > deepest) return fail(kNestedTooDeeply);
  while (at < items.size() && !fault_) {
    const OdString word = items[at].type == -4 ? items[at].text().upper() : OdString();
    if (end && word == end) return void(++at);
    const auto* group = std::find_if(std::begin(groups), std::end(groups),
                                     [&](const auto& g) { return word == g.begin || word == g.end; });
    Node part;
    if (group == std::end(groups)) {
      readValue(items, at, part);
    } else if (word == group->end) {
      return fail(end ? kWrongEnd : kEndWithoutBegin);
    } else {
      part.rule = group->rule;
      read(items, ++at, part, group->end, depth + 1);
      if (part.parts.empty()) fail(kEmptyGroup);
      if (part.rule == Rule::kNot && part.parts.size() > 1) fail(kNotTakesOne);
      if (part.rule == Rule::kXor && part.parts.size() != 2) fail(kXorTakesTwo);
    }
    node.parts.push_back(std::move(part));
  }
  if (end && !fault_) fail(kEndMissing);
}

void ObjectFilter::readValue(const OdResBufList& items, size_t& at, Node& node) {
  node.rule = Rule::kValue;
  if (items[at].type == -4) {
    node.comparison = items[at].text();
    if (++at >= items.size()) return fail(kOperatorWithoutValue);
  }
  if (items[at].type == -3) {
    if (++at >= items.size() || items[at].type != 1001) return fail(kValueMissing);
    node.application = items[at++].text();
    return;
  }
  node.value = items[at++];
  if (node.value.type == RTDXF0) node.value.type = 0;
  if (node.value.type == -4) return fail(kOperatorWithoutValue);
  if (node.value.type < -4 || node.value.type >= 5000) return fail(kUnknownGroup);
  if (node.comparison.empty()) return;
  if (isPointGroup(node.value.type)) {
    for (const OdString& one : coordinateComparisons(node.comparison)) {
      if (!isComparison(one)) fail(kUnknownOperator);
    }
  } else if (!isComparison(node.comparison)) {
    fail(kUnknownOperator);
  } else if (isText(node.value) && node.comparison != L"=" && node.comparison != L"!=" && node.comparison != L"*") {
    fail(kWrongOperator);
  }
}

bool ObjectFilter::compare(const Node& node, const OdResBuf& found) {
  if (isText(node.value)) {
    const bool equal = equalNoCase(found.text(), node.value.text()) || kvutWcMatchEx(found.text(), node.value.text());
    return node.comparison == L"*" || equal == (node.comparison != L"!=");
  }
  if (std::holds_alternative<ads_name>(node.value.value)) return found.name() == node.value.name();
  if (isPointGroup(node.value.type)) {
    const OdGePoint3d a = found.point(), b = node.value.point();
    const OdString& one = node.comparison;
    if (one == L"!=" || one == L"/=" || one == L"<>") {  // points differ if any coordinate does
      return compareNumbers(a.x, b.x, one) || compareNumbers(a.y, b.y, one) || compareNumbers(a.z, b.z, one);
    }
    const std::vector<OdString> by = coordinateComparisons(node.comparison.empty() ? L"=" : node.comparison);
    return compareNumbers(a.x, b.x, by[0]) && compareNumbers(a.y, b.y, by[1]) && compareNumbers(a.z, b.z, by[2]);
  }
  return compareNumbers(found.real(), node.value.real(), node.comparison);
}

bool ObjectFilter::test(const Node& node, Subject& subject) {
  auto passes = [&](const Node& part) { return test(part, subject); };
  switch (node.rule) {
    case Rule::kAnd:
      return std::all_of(node.parts.begin(), node.parts.end(), passes);
    case Rule::kOr:
      return std::any_of(node.parts.begin(), node.parts.end(), passes);
    case Rule::kXor:
      return std::count_if(node.parts.begin(), node.parts.end(), passes) == 1;
    case Rule::kNot:
      return !passes(node.parts[0]);
    case Rule::kValue:
      break;
  }
  if (!node.application.empty()) {
    const OdResBufList& groups = subject.groups();
    return std::any_of(groups.begin(), groups.end(), [&](const OdResBuf& group) {
      return group.type == 1001 && kvutWcMatchEx(group.text(), node.application);
    });
  }
  if (node.value.type == 0) return compare(node, OdResBuf(0, subject.type()));
  if (node.value.type == 8) return compare(node, OdResBuf(8, subject.layer()));
  if (node.value.type == 347) return compare(node, idGroup(347, subject.material()));
  bool present = false;
  for (const OdResBuf& group : subject.groups()) {
    if (group.type != node.value.type) continue;
    if (compare(node, group)) return true;
    present = true;
  }
  OdResBuf usual;
  return !present && usualValue(node.value.type, usual) && compare(node, usual);
}

bool ObjectFilter::namesPictures(const Node& node) {
  if (node.rule == Rule::kNot) return false;
  if (node.rule != Rule::kValue) return std::ranges::any_of(node.parts, namesPictures);
  if (node.value.type != 0 || !isText(node.value)) return false;
  const OdString name = node.value.text().upper();
  return name.find(L"IMAGE") != name.npos || name.find(L"UNDERLAY") != name.npos;
}

bool ObjectFilter::accepts(OdDbObjectId id) const {
  Subject subject(id);
  return !fault_ && test(root_, subject);
}
