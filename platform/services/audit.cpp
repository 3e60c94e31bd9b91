/*
 * Checks the settings and objects of a drawing one after the other and, if asked, mends what it
 * finds. An object is written through a filer that keeps nothing but its faults: references whose
 * target is missing and numbers that aren't finite. Each fault then goes to one function that
 * counts it, runs the mend and hands a line of text to the caller. The mends open the object again
 * for writing through the id kept in the auditor, so the object has to be closed before a fault is
 * reported.
 */
#include "services/audit.h"

#include <cmath>

#include "annotation/hatch.h"
#include "blocks/block_reference.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/copy_filer.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/header_variables.h"
#include "database/styles/dimension_style.h"
#include "database/styles/text_style.h"
#include "database/symbol_names.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/polyline.h"

namespace {

// Checks the DXF groups of an object for invalid values.
class Groups final : public OdDbDxfFiler {
 public:
  // The object writes itself during construction, so both results are complete as soon as the
  // constructor returns.
  explicit Groups(const OdDbObject& object) { object.dxfOutFields(*this); }
  std::vector<int> missing;   // group codes of references to missing objects
  bool hasBadNumber = false;  // infinite or NaN

 private:
  void check(int group, OdDbObjectId id) {
    // A null id is a reference that isn't set, which is no error.
    if (id && !id.isResident()) missing.push_back(group);
  }
  void writeObjectId(int group, OdDbObjectId id) override {
    // Soft references are skipped; a missing target counts for hard pointers and hard owners.
    const Reference kind = referenceOfGroup(group);
    if (kind == Reference::kHardPointer || kind == Reference::kHardOwner) check(group, id);
  }
  void writeName(int group, OdDbObjectId id) override { check(group, id); }
  void writeDouble(int, double value) override { hasBadNumber |= !std::isfinite(value); }
  // An infinite or NaN coordinate makes the sum infinite or NaN, and opposite infinities add up to
  // NaN, so one test covers all three.
  void writePoint3d(int, const OdGePoint3d& p) override { hasBadNumber |= !std::isfinite(p.x + p.y + p.z); }
};

// Why an entity can't be drawn; null if it can.
const wchar_t* emptiness(const OdDbEntity& entity) {
  const auto* circle = castTo<OdDbCircle>(&entity);
  const auto* arc = castTo<OdDbArc>(&entity);
  const auto* polyline = castTo<OdDbPolyline>(&entity);
  const auto* hatch = castTo<OdDbHatch>(&entity);
  // Written as !(r > 0) rather than r <= 0 because comparisons with NaN are false; this way a NaN
  // radius is caught too.
  if ((circle && !(circle->radius() > 0)) || (arc && !(arc->radius() > 0))) return Text{0, L"has no radius"};
  if (polyline && polyline->numVerts() < 2) return Text{0, L"has no segments"};
  if (hatch && !hatch->numLoops()) return Text{0, L"has no boundary"};
  return nullptr;
}

// Corrects a name that is ambiguous or can't be typed.
OdString betterName(const OdDbSymbolTableRecord& record) {
  OdString name = record.getName();
  const auto* style = castTo<OdDbTextStyleTableRecord>(&record);
  const bool isShapeFile = style && style->isShapeFile();  // shape files have no name
  if (name.starts_with(L'*') || isShapeFile || castTo<OdDbRegAppTableRecord>(&record)) return name;
  const auto* block = castTo<OdDbBlockTableRecord>(&record);
  const bool namesOthers = (block && block->isFromExternalReference()) || castTo<OdDbDimStyleTableRecord>(&record);
  if (record.isDependent() || namesOthers) return name;  // dependent records contain this name, too
  // A bar left in an independent name is replaced the way bound names are written: "A|B" becomes
  // "A$0$B".
  name.replace(L"|", L"$0$");
  // The cut comes before look() appends underscores, so a name that clashes can end up slightly
  // longer than 250 characters.
  name = validSymbolName(name.trim()).left(250);
  return name.empty() ? OdString(L"_") : name;
}

class Auditor {
 public:
  Auditor(OdDbDatabase& drawing, bool fix, const std::function<void(const OdString&)>& report)
      : drawing_(drawing), fix_(fix), report_(report) {}

  AuditResult run() {
    for (const HeaderVariable& variable : headerVariables()) look(variable);
    for (OdDbObjectId id : drawing_.objectIds()) {
      // Counts ids that can't be opened as well, because look() returns early for them.
      ++result_.objects;
      look(id);
    }
    return result_;
  }

 private:
  // Resets settings that refer to missing objects to their initial value.
  void look(const HeaderVariable& variable) {
    if (!variable.isReference()) return;
    const OdDbObjectId id = drawing_.headerId(variable.name);
    if (!id || id.isResident()) return;
    // Runs from report(), and there only if errors are to be fixed.
    const auto reset = [&] { return drawing_.setHeaderVar(variable.name, {RTSTR, OdString(variable.initial)}) == eOk; };
    report(variable.name, Text{0, L"refers to a missing object"}, Text{0, L"reset to its default"}, reset);
  }

  void look(OdDbObjectId id) {
    // The mends below find their object through id_, so this has to come first.
    id_ = id;
    auto object = open<OdDbObject>(id);
    if (!object) return;  // erased together with its owner
    if (const auto* symbol = castTo<OdDbSymbolTableRecord>(object.get())) {
      OdString name = betterName(*symbol);
      if (const OdString old = symbol->getName(); name != old) {
        // The new name must be free in its table. If "A$0$B" exists already, "A|B" becomes
        // "A$0$B_", with one more underscore for each further clash.
        const auto table = open<OdDbSymbolTable>(symbol->ownerId());
        // The layer Defpoints isn't plotted.
        while (table && (table->has(name) || equalNoCase(name, L"Defpoints"))) name += L"_";
        // Built before the object is closed, since symbol points into it.
        const OdString what = formatText(L"%s \"%s\"", symbol->isA()->dxfName(), old);
        object.close();
        report(what, Text{0, L"has an invalid name"}, formatText(Text{0, L"renamed to \"%s\""}, name).c_str(),
               [&] { return forWrite<OdDbSymbolTableRecord>()->setName(name) == eOk; });
        // Opened again because the remaining checks need the object, now under its new name if it
        // was fixed.
        object = open<OdDbObject>(id);
      }
    }
    const Groups groups(*object.get());
    const auto* entity = castTo<OdDbEntity>(object.get());
    const OdString name = object->isA()->dxfName() + L" " + id.handle().ascii();
    const wchar_t* empty = nullptr;
    // A bad number takes precedence over emptiness(), so an entity gets one of these reports, not
    // both.
    if (groups.hasBadNumber) empty = Text{0, L"has an invalid position or size"};
    if (!empty && entity) empty = emptiness(*entity);
    object.close();

    // The object is closed here, so entity serves merely as a flag and must not be dereferenced
    // any more.
    if (empty && entity) return report(name, empty, Text{0, L"erased"}, [&] { return erase(); });
    // One report for each group. A mend can erase the object, as for a missing block, and then the
    // remaining groups are skipped.
    for (int group : groups.missing)
      if (!id.isErased()) lookAfter(name, group, entity);
  }

  void lookAfter(const OdString& name, int group, bool isEntity) {
    if (isEntity && group == 8) {
      const auto toLayerZero = [&] { return forWrite<OdDbEntity>()->setLayer(drawing_.getLayerZeroId()) == eOk; };
      return report(name, Text{0, L"is on a missing layer"}, Text{0, L"moved to layer 0"}, toLayerZero);
    }
    if (isEntity && group == 6) {
      const auto byLayer = [&] { return forWrite<OdDbEntity>()->setLinetype(drawing_.getLinetypeByLayerId()) == eOk; };
      return report(name, Text{0, L"has a missing linetype"}, Text{0, L"set to ByLayer"}, byLayer);
    }
    // The object is closed, so its class comes from the id. Group 2 of other classes gets the
    // general remedy below.
    if (group == 2 && id_.objectClass()->isDerivedFrom(OdDbBlockReference::desc())) {
      return report(name, Text{0, L"refers to a missing block"}, Text{0, L"erased"}, [&] { return erase(); });
    }
    report(name, formatText(Text{0, L"refers to a missing object (group %d)"}, group), Text{0, L"reference removed"},
           [&] { return removeMissing(); });
  }

  template <class T>
  Opened<T> forWrite() const {
    return open<T>(id_, OdDb::kForWrite, kOpenOnLockedLayer);
  }
  bool erase() const { return forWrite<OdDbEntity>()->erase() == eOk; }
  // Keeps everything else, including attributes, vertices and data that only other programs understand.
  bool removeMissing() const {
    const auto object = forWrite<OdDbObject>();
    // Copies the object while turning references to missing objects into null ids; the others pass
    // through unchanged.
    CopyFiler filer(nullptr, [](OdDbObjectId id) { return id.isResident() ? id : OdDbObjectId(); });
    const auto whole = filer.copyOf(*object.get());
    return whole && replaceInSlot(*whole, *object.get()) == eOk;
  }

  template <class Mend>
  void report(const OdString& what, const OdString& fault, const wchar_t* remedy, Mend&& mend) {
    ++result_.errors;
    // Without fix_ the mend isn't called at all. A mend that fails leaves the error counted but
    // not fixed.
    const bool fixed = fix_ && mend();
    result_.fixed += fixed;
    report_(formatText(fixed ? L"%s %s: %s" : L"%s %s", what, fault, remedy));
  }

  OdDbDatabase& drawing_;
  const bool fix_;
  const std::function<void(const OdString&)>& report_;
  AuditResult result_;
  OdDbObjectId id_;  // the object being checked
};

}  // namespace

AuditResult audit(OdDbDatabase& drawing, bool fix, const std::function<void(const OdString&)>& report) {
  return Auditor(drawing, fix, report).run();
}

AuditResult auditAndPrint(OdDbDatabase& drawing, bool fix) {
  constexpr int longestList = 100;
  // Counts unprinted errors too: with 130 errors, 100 are printed, followed by "and 30 more".
  int told = 0;
  const AuditResult result = audit(drawing, fix, [&](const OdString& error) {
    if (told++ < longestList) kvutPrintf(L"\n%s", error);
  });
  if (told > longestList) kvutPrintf(Text{0, L"\n… and %d more"}, told - longestList);
  return result;
}
