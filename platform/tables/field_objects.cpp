/*
 * Reads and writes fields as trees of proxy objects, whose content is a flat list of typed groups.
 * Reading puts the codes of the children in place of the part marks of their parent and brings
 * their object indices into one shared list. Storing goes the other way: each code becomes a
 * child, and the parent keeps a mark for it. The order of the groups matters, since the readers
 * stop at certain types or look for what follows a name.
 */
#include "tables/field_objects.h"

#include <set>

#include "database/database.h"
#include "database/proxy.h"
#include "tables/cell_format.h"
#include "tables/field_marks.h"

static constexpr std::wstring_view partMark = L"%<\\_FldIdx ";
static constexpr wchar_t checksumName[] = L"ACFD_FIELDTEXT_CHECKSUM";

// Weights each character by its position, so that exchanged characters change the sum: "AB" gives
// 65 + 2 * 66 = 197, "BA" gives 66 + 2 * 65 = 196.
double checksum(const OdString& text) {
  double sum = 0;
  for (size_t i = 0; i < text.size(); ++i) sum += double(text[i]) * double(i + 1);
  return sum;
}

void addChunks(OdResBufList& groups, const OdString& text, int part, int last) {
  constexpr size_t longest = 250;
  size_t at = 0;
  // 600 characters become pieces of 250 and 250 with type `part`, and 100 with type `last`. Up to
  // 250 characters, or none, give a single `last` group.
  for (; text.size() - at > longest; at += longest) groups.emplace_back(part, OdString(text.substr(at, longest)));
  groups.emplace_back(last, OdString(text.substr(at)));
}

// Reads the last result that was stored for a code.
static FieldPart shownPart(OdDbObjectId id, const OdString& code) {
  FieldPart part{code, {}};
  const auto object = open<OdDbProxyObject>(id);
  if (!object) return part;
  const OdResBufList& groups = object->proxyContent().groups;
  // Content with a 360 group refers to children that belong to this object, so it isn't kept for
  // storing again.
  if (std::ranges::find(groups, 360, &OdResBuf::type) == groups.end()) part.stored = groups;
  const auto name = std::ranges::find(groups, 7, &OdResBuf::type);
  // Without a group 7, `name` is the end and `at` lies beyond it, so the value stays empty.
  if (size_t at = size_t(name - groups.begin()) + 1; at < groups.size())
    part.value = OdValue::read(groups, at, &part.text);
  if (part.text.empty()) part.text = part.value.format();
  return part;
}

// `known` protects against damaged files: each field belongs to one parent only.
static FieldText storedField(OdDbObjectId id, std::set<OdDbObjectId>& known, int depth, const OdString& text) {
  const auto object = open<OdDbProxyObject>(id);
  FieldText field;
  constexpr int deepest = 8;
  if (!object || depth > deepest || !known.insert(id).second) return field;
  std::vector<OdDbObjectId> children;
  bool isCode = false;
  for (const OdResBuf& group : object->proxyContent().groups) {
    // Groups 2 and 3 count as code only before group 90. The loop ends at 91, ahead of the value
    // that storePart writes.
    if (group.type == 90) isCode = true;
    if (!isCode && (group.type == 2 || group.type == 3)) field.code += group.text();
    if (group.type == 360) children.push_back(idOf(group));
    if (group.type == 331) field.objects.push_back(idOf(group));
    if (group.type == 91) break;
  }
  ObjectPlaces places(field.objects);
  std::vector<OdString> codes, texts;
  for (OdDbObjectId part : children) {
    // Each child may list all objects of the parent: add them only once, and only if its code refers to them.
    const FieldText child = storedField(part, known, depth + 1, {});
    if (!depth && child.isEmpty()) return {};  // unknown kind of field: keep it as text
    codes.push_back(L"%<" + places.moved(child.code, child.objects) + L">%");
    if (depth) continue;
    // Takes the code with the converted indices, so that it equals the passage in the joined code,
    // which takeResultsFrom compares.
    field.last.push_back(shownPart(part, codes.back()));
    texts.push_back(field.last.back().text);
  }
  // Each part is moved out once. A repeated mark, or one whose number is too high, therefore stays
  // as it is.
  const auto withParts = [&](std::vector<OdString>& parts) {
    std::vector<bool> isThere(parts.size());
    return changeMarks(field.code, partMark, [&](uint64_t i, const OdString& mark) {
      if (i >= parts.size() || isThere[i]) return mark;
      isThere[i] = true;
      return std::move(parts[i]);
    });
  };
  // Has to precede the next line, because both passes look for the part marks in field.code.
  const OdString shown = withParts(texts);
  field.code = withParts(codes);
  if (shown != text) field.last.clear();
  return field;
}

// The moments at which any part of the field may change.
static int momentsOfField(OdDbObjectId id) {
  // Starts with all bits, and each field in the tree can only remove some. A parent with children
  // of 63 and 4 gives 63 & 63 & 4 = 4. `known` keeps a child that is listed twice, or a cycle,
  // from being visited again.
  int moments = kAnyMoment;
  std::vector<OdDbObjectId> fields{id};
  std::set<OdDbObjectId> known{id};
  for (size_t i = 0; i < fields.size(); ++i) {
    const auto object = open<OdDbProxyObject>(fields[i]);
    int own = 0;
    for (const OdResBuf& group : object ? object->proxyContent().groups : OdResBufList()) {
      if (group.type == 360) own = kAnyMoment;  // only the children's settings count
      if (group.type == 360 && known.insert(idOf(group)).second) fields.push_back(idOf(group));
      if (group.type != 91) continue;
      if (!own) own = int(group.integer());
      break;
    }
    moments &= own;
  }
  return moments;
}

FieldText storedField(OdDbObjectId id, const OdString& text) {
  std::set<OdDbObjectId> known;
  FieldText field = storedField(id, known, 0, text);
  field.moments = momentsOfField(id);
  return field;
}

double shownChecksum(OdDbObjectId id) {
  const auto object = open<OdDbProxyObject>(id);
  bool isNext = false;
  for (const OdResBuf& group : object ? object->proxyContent().groups : OdResBufList()) {
    // Another name in a group 6 ends the wait, so that the number of a different entry isn't
    // taken.
    if (group.type == 6) isNext = group.text() == checksumName;
    if (isNext && group.type == 140) return group.real();
  }
  return 0;
}

static std::unique_ptr<OdDbProxyObject> fieldObject() {
  auto object = std::make_unique<OdDbProxyObject>();
  object->proxyContent().dxfName = L"FIELD";
  object->proxyContent().className = L"AcDbField";
  object->proxyContent().application = L"ObjectDBX Classes";
  return object;
}

static void storePart(OdDbProxyObject& object, const FieldPart& part, const std::vector<OdDbObjectId>& objects,
                      int moments) {
  std::vector<OdDbObjectId> named;
  // Cuts off "%<" and ">%", so the code must have both. The new list holds just the objects that
  // this code names: if it refers only to index 5 of `objects`, that becomes index 0.
  const OdString inner = ObjectPlaces(named).moved(part.code.substr(2, part.code.size() - 4), objects);
  const size_t end = inner.find_first_of(L" ."), start = inner.starts_with(L'\\');
  // The name ends at the first space or dot and loses its backslash: "\AcExpr (Sum(A2:A9))" gives
  // "AcExpr".
  OdResBufList groups{{100, L"AcDbField"}, {1, OdString(inner.substr(0, end).substr(start))}};
  addChunks(groups, inner, 3, 2);
  groups.insert(groups.end(), {{90, 0}, {97, int64_t(named.size())}});
  for (OdDbObjectId each : named) groups.push_back(groupOf(331, each));
  const bool isGood = part.problem.empty();
  groups.insert(groups.end(), {{91, moments},
                               {92, 0},
                               {94, 59},
                               {95, isGood ? 2 : 4},
                               {96, isGood ? 0 : 1},
                               {300, part.problem},
                               {93, 0},
                               {7, L"ACFD_FIELD_VALUE"}});
  part.value.write(groups, &part.text);
  addChunks(groups, part.text, 9, 301);
  groups.emplace_back(98, int64_t(part.text.size()));
  object.proxyContent().groups = std::move(groups);
}

OdDbObjectId storeField(OdDbObject& owner, const OdString& name, const std::vector<FieldPart>& parts,
                        const std::vector<OdDbObjectId>& objects, int moments) {
  OdDbObjectId id;
  // The parent is added while still empty, because the children need its id as their owner. Its
  // groups follow at the end, when the ids of the children are known.
  if (owner.setField(name, fieldObject(), id) != eOk) return {};
  OdString code, shown;
  OdResBufList children;
  for (const FieldPart& part : parts) {
    shown += part.text;
    // The size before the child is added is its index: "Total: " and one code give "Total:
    // %<\_FldIdx 0>%".
    code += part.code.empty() ? part.text : withMark(partMark, children.size());
    if (part.code.empty()) continue;
    const auto child = owner.database()->addOdDbObject(fieldObject(), id);
    // Stored groups contain their own object list, so their indices need no conversion to
    // `objects`.
    if (part.stored.empty())
      storePart(static_cast<OdDbProxyObject&>(*child), part, objects, moments);
    else
      static_cast<OdDbProxyObject&>(*child).proxyContent().groups = part.stored;
    children.push_back(groupOf(360, child->objectId()));
  }
  // storedField relies on this order: the code, 90, the children, then 91.
  OdResBufList groups{{100, L"AcDbField"}, {1, L"_text"}};
  addChunks(groups, code, 3, 2);
  groups.emplace_back(90, int64_t(children.size()));
  groups.insert(groups.end(), children.begin(), children.end());
  groups.insert(groups.end(),
                {{97, 0}, {91, moments}, {92, 0}, {94, 9}, {95, 2}, {96, 0}, {300, L""}, {93, 1}, {6, checksumName}});
  // Must come right after the group 6 with the checksum name, where shownChecksum expects the
  // number.
  OdValue(checksum(shown)).write(groups);
  groups.emplace_back(7, L"ACFD_FIELD_VALUE");
  OdValue().write(groups);
  groups.insert(groups.end(), {{301, L""}, {98, 0}});
  open<OdDbProxyObject>(id, OdDb::kForWrite)->proxyContent().groups = std::move(groups);
  return id;
}
