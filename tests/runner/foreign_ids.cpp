/*
 * Searches the open drawings for an object id that is gone or belongs to another drawing. Objects
 * write their fields to a filer that stores nothing and just inspects the ids it receives, while
 * ids of the header and the drawing state are passed to it directly. The first hit is kept as
 * text, and later ids are then ignored.
 */
#include "foreign_ids.h"

#include "database/drawing_state.h"
#include "database/files/foreign_groups.h"
#include "database/object_access.h"
#include "editor/document.h"

namespace {

class Names final : public OdDbDwgFiler {
 public:
  explicit Names(const OdDbDatabase& drawing) : drawing_(drawing) {}

  std::string stray;
  void look(OdDbObjectId id, const std::string& holder) {
    const bool isSlot = Slots::isSlot(uint64_t(id.asOldId()));  // checks the address without accessing a deleted object
    // Null ids are fine, and so are ids with a slot in this drawing. Once stray is set, it isn't
    // overwritten.
    if (!id || !stray.empty() || (isSlot && id.database() == &drawing_)) return;
    // The other drawing is asked for its file name only if the slot exists, because a stale id has
    // no database to read.
    stray = holder + " of " + utf8(drawing_.getFilename()) +
            (isSlot ? " names an object of " + utf8(id.database()->getFilename()) : " names what is gone");
  }
  void lookInto(const OdDbObject& object) {
    // Must be set before the fields are written, since note() puts it into the message.
    holder_ = utf8(OdString(object.isA()->name())) + " " + utf8(object.objectId().handle().ascii());
    object.dxfOutFields(*this);
    const ObjectExtras* extras = ObjectAccess::extrasIfAny(object);
    if (!extras) return;
    note(extras->links.dictionary);
    for (OdDbObjectId id : object.persistentReactors()) note(id);
    if (!extras->foreign) return;
    for (const ForeignGroups::Part& part : extras->foreign->parts) {
      wrResBufs(part.groups);
      wrResBufs(part.others);
    }
  }

 private:
  void note(OdDbObjectId id) { look(id, holder_); }
  void wrSoftPointerId(OdDbObjectId id) override { note(id); }
  void wrHardPointerId(OdDbObjectId id) override { note(id); }
  void wrSoftOwnershipId(OdDbObjectId id) override { note(id); }
  void wrHardOwnershipId(OdDbObjectId id) override { note(id); }

  const OdDbDatabase& drawing_;
  std::string holder_;
};

std::string strayNameIn(OdDbDatabase& drawing) {
  Names names(drawing);
  const DrawingState& state = drawing.state();
  for (const HeaderValue& value : state.header)
    if (auto* id = std::get_if<OdDbObjectId>(&value)) names.look(*id, "The header");
  for (const DimensionValue& value : state.dimensionValues)
    if (auto* id = std::get_if<OdDbObjectId>(&value)) names.look(*id, "A dimension variable");
  for (OdDbObjectId id : {state.currentLayout, state.paperSpace, state.activeViewport}) names.look(id, "The state");
  // The loop can't be left early, so the test of stray skips the remaining objects after a hit.
  state.slots.forEach([&](const OdDbStub& slot) {
    if (slot.object && names.stray.empty()) names.lookInto(*slot.object);
  });
  return names.stray;
}

}  // namespace

std::string findForeignId() {
  for (const auto& document : kvDocManagerPtr()->documents())
    if (std::string stray = strayNameIn(*document->database()); !stray.empty()) return stray;
  return {};
}
