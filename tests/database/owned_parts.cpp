// Vertices and attributes go where their owners go.
#include <gtest/gtest.h>

#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "database/styles/layer_record.h"
#include "entities/polyline2d.h"
#include "images/raster_definition.h"
#include "images/raster_image.h"

namespace {
// The record is open for writing only until the return statement ends, so callers get an id and
// open the entity again in the mode they need.
template <class Entity>
OdDbObjectId add(OdDbDatabase& drawing, std::unique_ptr<Entity> entity) {
  return open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
      ->appendOdDbEntity(std::move(entity))
      ->objectId();
}

OdDbObjectId addPolyline(OdDbDatabase& drawing) {
  return add(drawing,
             std::make_unique<OdDb2dPolyline>(OdDb::k2dSimplePoly, OdGePoint3dArray{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}));
}

// The block comes first because the reference takes its id. The attribute is appended while the
// reference is in no drawing yet and has no id there, so its owner can only be right if adding the
// reference settles it.
OdDbObjectId addReference(OdDbDatabase& drawing) {
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(L"Door");
  auto block = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(record));
  auto reference = std::make_unique<OdDbBlockReference>(OdGePoint3d(5, 0, 0), block->objectId());
  reference->appendAttribute(std::make_unique<OdDbAttribute>(OdGePoint3d(), L"7", L"NUMBER"));
  return add(drawing, std::move(reference));
}

// Also checks that each vertex names the polyline as its owner, so a copy whose vertices still
// belong to the original fails here. A blank follows every vertex, the last one too, hence the
// blank that ends the expected strings.
OdString verticesOf(OdDbObjectId id) {
  OdString text;
  auto polyline = open<OdDb2dPolyline>(id);
  for (const OdDb2dVertex* vertex : polyline->vertices()) {
    EXPECT_EQ(vertex->ownerId(), id);
    text += formatText(L"%g,%g ", vertex->position().x, vertex->position().y);
  }
  return text;
}
}  // namespace

TEST(OwnedParts, AreCopiedWithinADrawingAndIntoOthers) {
  OdDbDatabase from, to;
  const OdDbObjectId polyline = addPolyline(from), reference = addReference(from);
  {
    // The reference is opened only to get the attribute's id. The braces around these statements
    // close the attribute and its dictionary before anything is cloned.
    auto attribute =
        open<OdDbAttribute>(open<OdDbBlockReference>(reference)->attributes().at(0)->objectId(), OdDb::kForWrite);
    attribute->createExtensionDictionary();
    open<OdDbDictionary>(attribute->extensionDictionary(), OdDb::kForWrite)
        ->setAt(L"A", std::make_unique<OdDbXrecord>());
  }
  // The first round copies beside the originals, the second into a drawing that has no block Door,
  // which must come along with the reference.
  for (OdDbDatabase* target : {&from, &to}) {
    OdDbIdMapping mapping;
    ASSERT_EQ(target->wblockCloneObjects({polyline, reference}, target->getModelSpaceId(), mapping), eOk);
    EXPECT_EQ(verticesOf(mapping.find(polyline)), L"0,0 1,0 1,1 ");
    auto copy = open<OdDbBlockReference>(mapping.find(reference));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->blockName(), L"Door");
    ASSERT_EQ(copy->attributes().size(), 1u);
    const OdDbAttribute& attribute = *copy->attributes()[0];
    EXPECT_EQ(attribute.textString(), L"7");
    EXPECT_EQ(attribute.ownerId(), copy->objectId());
    auto dictionary = open<OdDbDictionary>(attribute.extensionDictionary());
    ASSERT_TRUE(dictionary);
    EXPECT_TRUE(dictionary->has(L"A"));
    EXPECT_EQ(attribute.database(), target);
  }
  EXPECT_EQ(verticesOf(polyline), L"0,0 1,0 1,1 ");
}

TEST(OwnedParts, OfAPictureAreNotSharedWithItsCopy) {
  OdDbDatabase drawing;
  const OdDbObjectId id = add(drawing, std::make_unique<OdDbRasterImage>());
  // The link is added with the picture's id, so it is a part of that picture and of no other.
  const OdDbObjectId link = drawing.addOdDbObject(std::make_unique<OdDbRasterImageDefReactor>(), id)->objectId();
  // Reads the link from the first group 360 that the image writes. The result of the search is
  // used as it is, so an image must write this group even when it has no link.
  const auto linkOf = [&](OdDbObjectId image) {
    const OdResBufList groups =
        groupsOf(&drawing, [&](OdDbDxfFiler& filer) { open<OdDbRasterImage>(image)->dxfOutFields(filer); });
    return idOf(*std::ranges::find(groups, 360, &OdResBuf::type));
  };
  const auto picture = open<OdDbRasterImage>(id, OdDb::kForWrite);
  OdResBufList groups = groupsOf(&drawing, [&](OdDbDxfFiler& filer) { picture->dxfOutFields(filer); });
  *std::ranges::find(groups, 360, &OdResBuf::type) = idGroup(360, link);
  // The picture gets its link by having its own groups read back with only the 360 replaced, as a
  // file would give it.
  readGroups(&drawing, groups, [&](OdDbDxfFiler& filer) { picture->dxfInFields(filer); });
  ASSERT_EQ(linkOf(id), link);
  // The copy must come without a link. If it kept the id, two pictures would claim one object.
  EXPECT_FALSE(linkOf(add(drawing, cloneOf(*picture))));
  EXPECT_EQ(linkOf(id), link);
}

TEST(OwnedParts, ComeBackWithUndo) {
  OdDbDatabase drawing;
  const OdDbObjectId id = addPolyline(drawing);
  // Without this, making the polyline would stay in the undo history beside the step under test.
  drawing.clearUndo();
  drawing.beginStep(L"PEDIT");
  {
    auto polyline = open<OdDb2dPolyline>(id, OdDb::kForWrite);
    polyline->transformBy(OdGeMatrix3d::translation({10, 0, 0}));
    // The move makes the vertices 10,0 and 11,0 and 11,1. Erasing the middle one leaves "10,0 11,1
    // ", so a single undo has to bring back both a position and a vertex.
    polyline->openVertex(polyline->vertices().at(1)->objectId(), OdDb::kForWrite)->erase();
  }
  drawing.endStep();
  EXPECT_EQ(verticesOf(id), L"10,0 11,1 ");
  drawing.undoSteps(1);
  EXPECT_EQ(verticesOf(id), L"0,0 1,0 1,1 ");
  drawing.redoSteps(1);
  EXPECT_EQ(verticesOf(id), L"10,0 11,1 ");
}
