#include "services/dynamic_property.h"

#include <gtest/gtest.h>

#include "app/command_services.h"
#include "database/database.h"
#include "editor/document.h"
#include "entities/line.h"

namespace {
struct LayerName final : IDynamicProperty {
  OdString GetDisplayName() const override { return L"Layer"; }
  bool getValue(const OdDbObject* object, PropertyValue& value) const override {
    const auto* entity = castTo<OdDbEntity>(object);
    value = entity ? entity->layer() : OdString(L"none");
    return true;
  }
};
}  // namespace

TEST(DynamicProperties, ComeFromTheBaseClassesToo) {
  kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test");
  const OdDbObjectId line = appendEntityToCurrentSpace(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)));
  DynamicProperties& all = DynamicProperties::instance();
  LayerName ofEntities, ofLines;
  all.add(OdDbEntity::desc(), &ofEntities);
  all.add(OdDbLine::desc(), &ofLines);
  EXPECT_EQ(all.properties(OdDbLine::desc()), (std::vector<IDynamicProperty*>{&ofLines, &ofEntities}));
  PropertyValue value;
  EXPECT_TRUE(GetCurrentValueData(ofEntities, line, value));
  EXPECT_EQ(value, PropertyValue(OdString(L"0")));
  EXPECT_FALSE(SetCurrentValueData(ofEntities, line, value));  // it can't be written
  all.remove(&ofEntities);
  EXPECT_EQ(all.properties(OdDbDatabase::desc()).size() + all.properties(OdDbLine::desc()).size(), 1u);
  all.remove(&ofLines);
}
