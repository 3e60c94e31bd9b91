/*
 * Checks the properties through which objects show and change their values, by name and as text. A
 * property is looked up by the class of an object, a value is read from the object or parsed from
 * text, and the change goes through the same property. One test writes the values of a whole
 * drawing back and compares the objects before and after, one checks single values, and one
 * compares the names with the table of texts.
 */
#include "objects/object_property.h"

#include <sstream>

#include "annotation/dimension.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/mtext.h"
#include "entities/polyline.h"
#include "entities/text.h"
#include "tests/entities/drawing_test.h"

namespace {

struct ObjectProperties : DrawingTest {
  void SetUp() override { setWorkingDatabase(&drawing); }

  template <class T>
  Opened<T> stored(T entity) {
    // The object comes back open for writing, so a test can read and change it through the same
    // handle.
    return open<T>(add(std::make_unique<T>(std::move(entity))), OdDb::kForWrite);
  }
  // "no row" stands for a property that the class lacks or that gives no value for this object. An
  // empty text is something else: the row is there, but has nothing to show.
  OdString shown(const OdDbObject& object, const wchar_t* name) {
    const ObjectProperty* property = findProperty(object.isA(), name);
    PropertyValue value;
    if (!property || !property->getValue(&object, value)) return L"no row";
    return property->shownValue(value);
  }
  // Takes down all that an object tells, vertices included, so that two states can be compared as
  // lists.
  std::vector<OdString> everything(const OdDbObject& object) {
    std::vector<OdString> rows;
    for (const ObjectProperty* property : propertiesOf(object.isA())) {
      PropertyValue value;
      if (property->getValue(&object, value)) rows.push_back(property->name() + L"=" + property->shownValue(value));
      for (int i = 0; i < property->vertexCount(object); ++i) {
        // Adding 0.0 turns a negative zero into a plain one, which would otherwise be written with
        // a minus sign and count as a difference.
        for (double number : property->vertexAt(object, i)) rows.push_back(formatText(L"%.9f", number + 0.0));
      }
    }
    return rows;
  }
  // The name has to be one that the class has. eInvalidInput can mean that the text couldn't be
  // parsed, in which case the object isn't touched.
  OdResult change(OdDbObject& object, const wchar_t* name, const wchar_t* text) {
    const ObjectProperty* property = findProperty(object.isA(), name);
    PropertyValue value;
    return property->valueFromText(text, value) ? property->change(object, value) : eInvalidInput;
  }
};

// Whatever an object tells can be given back to it, and then it is as it was.
TEST_F(ObjectProperties, WhatIsReadCanBeWritten) {
  const std::string folder = testing::TempDir() + "object-properties";
  ASSERT_EQ(std::system(("mkdir -p " + folder + " && tests/database/exchange.py make " + folder).c_str()), 0);
  OdDbDatabase all(false);
  ASSERT_EQ(all.dxfIn(visiblePath(folder + "/R2018.dxf")), eOk);
  setWorkingDatabase(&all);
  int rows = 0;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(all.getModelSpaceId())->newIterator()) {
    auto object = open<OdDbEntity>(id, OdDb::kForWrite);
    if (auto* dimension = castTo<OdDbDimension>(object.get())) {
      dimension->setDimstyleData(dimension->dimensionStyle());  // a new style takes the overrides away
      dimension->recomputeDimBlock();                           // its text was placed by another program
    }
    for (const ObjectProperty* property : propertiesOf(object->isA())) {
      const OdString what = kindNameOf(*object) + L" " + property->name();
      const std::vector<OdString> before = everything(*object);
      if (property->kind() == PropertyKind::kVertices) {
        // Vertices have no single value to write back, so the first number of each vertex is given
        // back in its place.
        for (int i = 0; i < property->vertexCount(*object); ++i) {
          const auto numbers = property->vertexAt(*object, i);
          EXPECT_EQ(numbers.size(), property->elementNames().size()) << utf8(what);
          if (!property->isReadOnly()) {
            EXPECT_EQ(property->changeVertex(*object, i, 0, numbers[0]), eOk) << utf8(what);
          }
        }
      }
      PropertyValue value;
      if (property->kind() == PropertyKind::kVertices || !property->getValue(object.get(), value)) continue;
      ++rows;
      // Rows that can't be edited were counted but are not written, nor are values still in the
      // first alternative, which is what a fresh PropertyValue holds.
      if (!property->isEditable(*object) || value.index() == 0) continue;
      EXPECT_EQ(property->change(*object, value), eOk) << utf8(what);
      // The whole object is compared, not just this property, since a change may disturb its
      // neighbours.
      EXPECT_EQ(everything(*object), before) << utf8(what);
    }
  }
  // Without a lower bound the test would also pass if the drawing came in empty.
  EXPECT_GT(rows, 400);
  // The other database ends with this function and must not stay the working one.
  setWorkingDatabase(&drawing);
}

TEST_F(ObjectProperties, ValuesAreTypedAsTheyShow) {
  const auto circle = stored(OdDbCircle({1, 2, 0}, OdGeVector3d::kZAxis, 2));
  EXPECT_EQ(shown(*circle, L"Diameter"), L"4");
  // The area is pi times 3 squared, so the radius goes from 2 to 3.
  EXPECT_EQ(change(*circle, L"Area", L"28.274333882308138"), eOk);
  EXPECT_NEAR(circle->radius(), 3, 1e-9);
  EXPECT_EQ(change(*circle, L"Center", L"5,6"), eOk);
  EXPECT_EQ(shown(*circle, L"Center"), L"5, 6, 0");
  EXPECT_NE(change(*circle, L"Radius", L"-1"), eOk);
  EXPECT_EQ(change(*circle, L"Radius", L"wide"), eInvalidInput);
  // A layer name can be parsed whatever it says; this error comes from the change itself.
  EXPECT_EQ(change(*circle, L"Layer", L"missing"), eKeyNotFound);
  EXPECT_EQ(change(*circle, L"TrueColor", L"red"), eOk);
  EXPECT_EQ(circle->colorIndex(), 1);
  EXPECT_EQ(kindNameOf(*circle), L"Circle");

  const auto text = stored(OdDbText({1, 2, 0}, L"Wall", {}, 2));
  OdGePoint3dArray before, after;
  text->getBoundingPoints(before);
  EXPECT_EQ(change(*text, L"Alignment", L"Middle right"), eOk);
  text->getBoundingPoints(after);
  EXPECT_EQ(shown(*text, L"Alignment"), L"Middle right");
  // A new alignment moves the point that the text hangs on, while the letters stay where they
  // were.
  EXPECT_LT(before[0].distanceTo(after[0]), 1e-9);

  OdDbPolyline open(2);
  open.addVertexAt(0, {0, 0}, 0, 1, 2);
  open.addVertexAt(1, {4, 0});
  const auto polyline = stored(open);
  // The first segment widens from 1 to 2, so there is no one width to show.
  EXPECT_EQ(shown(*polyline, L"ConstantWidth"), L"");
  // Sets the y of the second vertex to 3. The segment then runs from 0,0 to 4,3, which is 5 long.
  EXPECT_EQ(findProperty(polyline->isA(), L"Coordinates")->changeVertex(*polyline, 1, 1, 3), eOk);
  EXPECT_EQ(shown(*polyline, L"Length"), L"5");
  EXPECT_EQ(shown(*polyline, L"Closed"), L"No");
}

// The table of texts and the code that reads the values name the same properties.
TEST_F(ObjectProperties, AllThatTheTableNamesAreRead) {
  std::string bytes;
  ASSERT_TRUE(readFile(visiblePath(resourceFolder() + "/object-properties.tsv"), bytes));
  std::istringstream table(bytes);
  for (std::string line; std::getline(table, line);) {
    std::string className, id, name;
    std::istringstream fields(line);
    std::getline(fields, className, '\t');
    std::getline(fields, id, '\t');
    std::getline(fields, name, '\t');
    // The table writes classes with Od where the class registry has Ac: OdDbCircle is looked up as
    // AcDbCircle. Lines of other kinds, and classes that aren't registered, are passed over.
    const OdRxClass* type =
        className.starts_with("Od") ? OdRxClass::find(fromUtf8("Ac" + className.substr(2))) : nullptr;
    if (type && name != "KindName") {
      EXPECT_TRUE(findProperty(type, fromUtf8(name))) << className << " " << name;
    }
  }
}

}  // namespace
