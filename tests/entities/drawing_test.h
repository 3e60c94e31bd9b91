// A fresh drawing for tests of stored entities.
#pragma once
#include <gtest/gtest.h>

#include "database/block_record.h"
#include "database/database.h"
#include "entities/entity.h"
#include "tests/entities/sketch.h"

// The test framework builds a new fixture for every test, so ids from one test mean nothing in
// another.
struct DrawingTest : testing::Test {
  OdDbDatabase drawing;

  template <class T>
  OdDbObjectId add(std::unique_ptr<T> entity, OdDbObjectId block = {}) {
    // A null block id stands for model space. The block takes ownership of the entity, so tests
    // keep the id and open it again.
    auto space = open<OdDbBlockTableRecord>(block ? block : drawing.getModelSpaceId(), OdDb::kForWrite);
    return space->appendOdDbEntity(std::move(entity))->objectId();
  }
  OdDbObjectId addBlock(const wchar_t* name) {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(name);
    return drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block))->objectId();
  }
  std::string show(OdDbObjectId id) { return sketch(open<OdDbEntity>(id).get()); }
  // Encloses the change in one named step of the drawing.
  void step(const std::function<void()>& change) {
    drawing.beginStep(L"TEST");
    change();
    drawing.endStep();
  }
};
