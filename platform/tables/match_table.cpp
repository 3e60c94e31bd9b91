// Lets MATCHPROP copy the style of a table to other tables.
#include "core/at_start.h"
#include "entities/match_properties.h"
#include "tables/table.h"

namespace {

// Carries the table style over after the base class has copied the general properties.
class TableMatch final : public OdDbMatchProperties {
 public:
  void copyProperties(const OdDbEntity* source, OdDbEntity* target, uint32_t flags) const override {
    OdDbMatchProperties::copyProperties(source, target, flags);
    const auto* model = castTo<OdDbTable>(source);
    auto* table = castTo<OdDbTable>(target);
    // A style is referred to by its id, which belongs to one drawing, so tables of different
    // drawings are left alone.
    if (flags & kTable && model && table && model != table && model->database() == table->database())
      table->setTableStyle(model->tableStyle());
  }
};

// addX() gets the address of the extension object, so that object is static.
const AtStart registered([] {
  static TableMatch match;
  OdDbTable::desc()->addX(OdDbMatchProperties::desc(), &match);
});

}  // namespace
