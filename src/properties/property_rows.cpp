// What the module adds to the properties of the objects, and of the drawing when nothing is selected.
#include "app/module_part.h"
#include "core/rxobject.h"
#include "services/dynamic_property.h"

namespace {

struct PropertyRow {
  const char* propertyClass;  // announced as an IDynamicProperty
  const wchar_t* objectClass;
  const wchar_t* variable = nullptr;  // that it shows, given to its constructor
};

// In the order of the palette.
const PropertyRow propertyRows[] = {
    {"CCurColor", L"AcDbDatabase"},
    {"CCurVariable", L"AcDbDatabase", L"CLAYER"},
    {"CCurVariable", L"AcDbDatabase", L"CELTYPE"},
    {"CCurVariable", L"AcDbDatabase", L"CELTSCALE"},
    {"CCurVariable", L"AcDbDatabase", L"CELWEIGHT"},
    {"CCurVariable", L"AcDbDatabase", L"CETRANSPARENCY"},
    {"CCurVariable", L"AcDbDatabase", L"THICKNESS"},
    {"CCurVariable", L"AcDbDatabase", L"CMATERIAL"},
    {"CCurVariable", L"AcDbDatabase", L"CSHADOW"},
    {"CCurLayoutName", L"AcDbDatabase"},
    {"CCurLayoutPageName", L"AcDbDatabase"},
    {"CCurLayoutDPI", L"AcDbDatabase"},
    {"CCurVariable", L"AcDbDatabase", L"CPLOTSTYLE"},
    {"CCurPlotTableStyleName", L"AcDbDatabase"},
    {"CCurPlotToLayoutName", L"AcDbDatabase"},
    {"CCurPlotStyle", L"AcDbDatabase"},
    {"CCurCoordVariable", L"AcDbDatabase", L"VIEWCTR X"},
    {"CCurCoordVariable", L"AcDbDatabase", L"VIEWCTR Y"},
    {"CCurCoordVariable", L"AcDbDatabase", L"VIEWCTR Z"},
    {"CCurVariable", L"AcDbDatabase", L"VIEWSIZE"},
    {"CCurViewWidth", L"AcDbDatabase"},
    {"CCurVariable", L"AcDbDatabase", L"CANNOSCALE"},
    {"CCurOpenUcsIco", L"AcDbDatabase"},
    {"CCurOriginUcsIco", L"AcDbDatabase"},
    {"CCurShowUcsIco", L"AcDbDatabase"},
    {"CCurVariable", L"AcDbDatabase", L"UCSNAME"},
    {"CCurVariable", L"AcDbDatabase", L"VISUALSTYLE"},
    {"CCommandBeditBlkName", L"AcDbDatabase"},
    {"CCommandBeditBlkAnnotative", L"AcDbDatabase"},
    {"CCommandBeditBlkLayoutSnap", L"AcDbDatabase"},
    {"CCommandBeditBlkScaling", L"AcDbDatabase"},
    {"CCommandBeditBlkExplode", L"AcDbDatabase"},
    {"CCommandBeditBlkUnits", L"AcDbDatabase"},
    {"CCommandBeditBlkDes", L"AcDbDatabase"},
    {"CCommandBeditBlkHlink", L"AcDbDatabase"},
    {"CObjName", L"AcDbEntity"},
    {"COPMShadowDisplayProp", L"AcDbEntity"},
    {"COPMDimAssociativeProp", L"AcDbDimension"},
    {"COPMDimTextDirectionProp", L"AcDbDimension"},
    {"COPMDimToleranceAlignmentProp", L"AcDbDimension"},
    {"COPMOrdinateDimExtLineLinetypeProp", L"AcDbOrdinateDimension"},
    {"COPMLeaderAssociativeProp", L"AcDbLeader"},
    {"COPMDimJogProp", L"AcDbAlignedDimension"},
    {"COPMDimJogProp", L"AcDbRotatedDimension"},
};

struct SourceRow {
  const char* sourceClass;  // announced as an IPropertySource; one object serves all classes
  std::vector<const wchar_t*> objectClasses;
};
const SourceRow sourceRows[] = {
    {"COPMDimPropsSrc",
     {L"AcDb2LineAngularDimension", L"AcDb3PointAngularDimension", L"AcDbAlignedDimension", L"AcDbArcDimension",
      L"AcDbDiametricDimension", L"AcDbOrdinateDimension", L"AcDbRadialDimension", L"AcDbRadialDimensionLarge",
      L"AcDbRotatedDimension"}},
    {"COPMDimExtlinePropsSrc", {L"AcDbDiametricDimension", L"AcDbRadialDimension", L"AcDbRadialDimensionLarge"}},
    {"COPMAnnotativePropsSrc",
     {L"AcDbHatch", L"AcDbMInsertBlock", L"AcDbBlockReference", L"AcDbText", L"AcDbMText", L"AcDbAttributeDefinition",
      L"AcDbFcf", L"AcDbLeader", L"AcDbMLeader", L"AcDb2LineAngularDimension", L"AcDb3PointAngularDimension",
      L"AcDbAlignedDimension", L"AcDbArcDimension", L"AcDbDiametricDimension", L"AcDbOrdinateDimension",
      L"AcDbRadialDimension", L"AcDbRadialDimensionLarge", L"AcDbRotatedDimension"}},
    {"COPMViewportPropsSrc", {L"AcDbViewport"}},
    {"COPMBlockReferanceAttributePropsSrc", {L"AcDbBlockReference", L"AcDbMInsertBlock"}},
    {"COPMRevolvedSurfacePropsSrc", {L"AcDbRevolvedSurface"}},
    {"COPMExtrudedSurfacePropsSrc", {L"AcDbExtrudedSurface"}},
    {"COPMSolidPrimitivePropsSrc", {L"AcDb3dSolid"}},
};

class PropertyRows final : public ModulePart {
 public:
  PropertyRows() {
    for (const PropertyRow& row : propertyRows) {
      if (auto property = makeProperty(row)) {
        DynamicProperties::instance().add(OdRxClass::find(row.objectClass), property.get());
        properties_.push_back(std::move(property));
      }
    }
    for (const SourceRow& row : sourceRows) {
      auto* make = announced<Maker<IPropertySource>>(row.sourceClass);
      if (!make) continue;
      sources_.push_back(make());
      for (const wchar_t* type : row.objectClasses) {
        DynamicProperties::instance().add(OdRxClass::find(type), sources_.back().get());
      }
    }
  }
  ~PropertyRows() override {
    for (const auto& property : properties_) DynamicProperties::instance().remove(property.get());
    for (const auto& source : sources_) DynamicProperties::instance().remove(source.get());
  }

 private:
  static std::unique_ptr<IDynamicProperty> makeProperty(const PropertyRow& row) {
    if (row.variable) {
      auto* make = announced<Maker<IDynamicProperty, const wchar_t*>>(row.propertyClass);
      return make ? make(row.variable) : nullptr;
    }
    auto* make = announced<Maker<IDynamicProperty>>(row.propertyClass);
    return make ? make() : nullptr;
  }
  std::vector<std::unique_ptr<IDynamicProperty>> properties_;
  std::vector<std::unique_ptr<IPropertySource>> sources_;
};

ANNOUNCE_PART(PropertyRows);

}  // namespace
