// Hundreds of mixed changes to a drawing with every kind of object, taken back and done again.
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/group.h"
#include "database/header_variables.h"
#include "database/id_mapping.h"
#include "database/styles/layer_record.h"
#include "database/transactions.h"
#include "entities/entity.h"

namespace {

// Turns one item into a line of its code and value, for example 40 and 1.5 into "40 1.5".
// Seventeen digits tell any two different doubles apart, so even the smallest drift after an undo
// shows. References are written as handles. What is none of the types checked is read as an
// integer.
std::string textOf(const OdResBuf& item) {
  std::string text = std::to_string(item.type) + ' ';
  if (const auto* point = std::get_if<OdGePoint3d>(&item.value))
    return text + utf8(formatText(L"%.17g,%.17g,%.17g\n", point->x, point->y, point->z));
  if (std::holds_alternative<double>(item.value)) return text + utf8(formatText(L"%.17g\n", item.real()));
  if (std::holds_alternative<ads_name>(item.value)) return text + utf8(idOf(item).handle().ascii()) + '\n';
  if (std::holds_alternative<OdString>(item.value)) return text + utf8(item.text()) + '\n';
  return text + std::to_string(item.integer()) + '\n';
}

// Everything that the drawing says of itself, by handles; 0 is the header.
using Snapshot = std::map<uint64_t, std::string>;
Snapshot snapshot(const OdDbDatabase& drawing) {
  Snapshot all;
  for (OdDbObjectId id : drawing.objectIds()) {
    std::string& text = all[uint64_t(id.handle())];
    std::set<std::string> reactors;  // in no order
    bool inReactors = false;
    for (const OdResBuf& item : kvdbEntGetX(id)) {
      // Code 102 both opens and closes a group. The opening text switches the flag on, the next
      // 102 has another text and switches it off, so the closing item goes to the ordinary text.
      if (item.type == 102) inReactors = item.text() == L"{ACAD_REACTORS";
      inReactors ? void(reactors.insert(textOf(item))) : void(text += textOf(item));
    }
    for (const std::string& reactor : reactors) text += reactor;
    // For a block the order of its entities counts, so they are listed as the iterator gives them,
    // not sorted.
    if (const auto block = open<OdDbBlockTableRecord>(id)) {
      for (OdDbObjectId entity : block->newIterator()) text += utf8(entity.handle().ascii()) + ' ';
    }
  }
  for (const HeaderVariable& variable : headerVariables()) {
    OdResBuf value;
    if (drawing.headerVar(variable.name, value)) all[0] += utf8(variable.name) + ' ' + textOf(value);
  }
  return all;
}

// The lines around the first one that differs.
std::string difference(const std::string& got, const std::string& expected) {
  // Stops at the end of the shorter text at the latest, so from lies within both and substr can't
  // throw. A difference at 200 shows 150 characters from 140 on; the first 40 of the text tell
  // which object it is.
  const size_t at = size_t(std::mismatch(got.begin(), got.end(), expected.begin(), expected.end()).first - got.begin());
  const size_t from = at < 60 ? 0 : at - 60;
  return got.substr(0, 40) + "\n... expected: " + expected.substr(from, 150) + "\n... got: " + got.substr(from, 150);
}

// Returns an empty text if both are the same, which the test compares against. Otherwise it
// reports the first object by handle that is missing or differs, and only then one that should not
// be there.
std::string difference(const Snapshot& got, const Snapshot& expected) {
  for (const auto& [handle, text] : expected) {
    const auto at = got.find(handle);
    if (at == got.end()) return "missing: " + text;
    if (at->second != text) return difference(at->second, text);
  }
  for (const auto& [handle, text] : got) {
    if (!expected.contains(handle)) return "left over: " + text;
  }
  return "";
}

// Makes random changes from one generator. The test draws its own counts from it too, so a seed
// fixes the whole chain and a failure can be repeated.
class Changes {
 public:
  Changes(OdDbDatabase& drawing, unsigned seed) : drawing_(drawing), random_(seed) {}

  // Makes one of 16 kinds of change to a random entity, which stays open for writing meanwhile.
  // Results are dropped on purpose: a change that is refused is fine, as long as undo restores
  // what did happen.
  void one() {
    const OdDbObjectId id = entity();
    auto opened = open<OdDbEntity>(id, OdDb::kForWrite);
    switch (pick(16)) {
      case 0:
        return void(opened->transformBy(OdGeMatrix3d::translation({real(), real(), 0})));
      case 1:
        return void(opened->transformBy(OdGeMatrix3d::rotation(real(), OdGeVector3d(0, 0, 1), {real(), 0, 0})));
      case 2:
        return void(opened->setColorIndex(pick(256)));
      case 3:
        return void(opened->erase());
      case 4: {
        OdDbEntityArray pieces;
        if (opened->explode(pieces) != eOk) return;
        auto block = open<OdDbBlockTableRecord>(opened->ownerId(), OdDb::kForWrite);
        // The pieces go to the block of the exploded entity, which is erased only after they are
        // in.
        for (auto& piece : pieces) block->appendOdDbEntity(std::move(piece));
        return void(opened->erase());
      }
      case 5: {
        OdDbIdMapping mapping;
        return void(drawing_.deepCloneObjects({id, entity()}, drawing_.getModelSpaceId(), mapping));
      }
      case 6: {
        std::unique_ptr<OdDbObject> copy = cloneOf(*opened);
        return void(opened->handOverTo(std::move(copy), true, true));
      }
      case 7:
        // Adding 1 to the absolute value keeps the scale and the text height above zero.
        drawing_.setHeaderVar(L"LTSCALE", {RTREAL, 1 + std::abs(real())});
        drawing_.setHeaderVar(L"DIMTXT", {RTREAL, 1 + std::abs(real())});
        return void(drawing_.setHeaderVar(L"INSBASE", {RT3DPOINT, OdGePoint3d(real(), 0, 0)}));
      case 8: {
        auto layer = std::make_unique<OdDbLayerTableRecord>();
        // With only 1000 names some come up again. If add gives nothing back, entity and current
        // layer stay as they are.
        layer->setName(formatText(L"Layer %d", pick(1000)));
        auto added = drawing_.getLayerTable(OdDb::kForWrite)->add(std::move(layer));
        if (!added) return;
        opened->setLayer(added->objectId());
        return void(drawing_.setClayer(added->objectId()));
      }
      case 9: {
        auto group = drawing_.getGroupDictionary(OdDb::kForWrite)->setAt(L"*", std::make_unique<OdDbGroup>());
        group->append(id);
        return void(group->append(entity()));
      }
      case 10: {
        opened->createExtensionDictionary();
        auto dictionary = open<OdDbDictionary>(opened->extensionDictionary(), OdDb::kForWrite);
        return void(dictionary->setAt(L"NOTE", std::make_unique<OdDbXrecord>())->setFromRbChain({{40, real()}}));
      }
      case 11:
        registerApplication(&drawing_, L"CHAINS");
        return void(opened->setXData({{1001, L"CHAINS"}, {1040, real()}}));
      case 12: {
        OdDbTransactionManager& transactions = *drawing_.transactionManager();
        transactions.startTransaction();
        // Calls itself inside the transaction and may so nest further ones. Abort and end are
        // equally likely, and an abort meets the entity still open out here.
        one();
        return void(pick(2) ? transactions.abortTransaction() : transactions.endTransaction());
      }
      case 13: {
        const OdDbObjectIdArray moved{id};
        auto order =
            open<OdDbBlockTableRecord>(opened->ownerId(), OdDb::kForWrite)->getSortentsTable(OdDb::kForWrite, true);
        if (!order) return;
        return void(order->place(moved, OdDbSortentsTable::Place(1 + pick(2))));
      }
      case 14: {
        OdGePoint3dArray grips;
        opened->getGripPoints(grips);
        return void(opened->moveGripPointsAt({0}, {real(), real(), 0}));
      }
      case 15: {
        const OdDbObjectId other = entity();
        const auto source = open<OdDbEntity>(other);
        return void(opened->copyFrom(source.get()));
      }
    }
  }

  // Gives 0 to count - 1; count must be above zero. The remainder is used because the standard
  // fixes the numbers of the generator, but not those of its distributions.
  int pick(int count) { return int(random_() % unsigned(count)); }

 private:
  // Multiples of 1/64 from -15 to 16.234375, which a double holds exactly.
  double real() { return pick(2000) / 64.0 - 15; }
  // Model space has to hold at least one entity, else pick would divide by zero.
  OdDbObjectId entity() {
    OdDbObjectIdArray all;
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing_.getModelSpaceId())->newIterator()) all.append(id);
    return all[pick(all.length())];
  }

  OdDbDatabase& drawing_;
  std::mt19937 random_;
};

}  // namespace

TEST(Undo, LongChainsOfMixedChanges) {
  const std::string folder = std::filesystem::temp_directory_path();
  // The script path is relative, so the test has to run from the folder that contains tests.
  ASSERT_EQ(std::system(("tests/database/exchange.py make " + folder).c_str()), 0);
  OdDbDatabase drawing(false);
  ASSERT_EQ(drawing.dxfIn(fromUtf8(folder + "/R2018.dxf")), eOk);

  Changes changes(drawing, 1);
  std::vector<Snapshot> states{snapshot(drawing)};  // before each step, and after the last one
  int now = 0;
  // At the start of a round, states beyond now belong to steps undone and not redone. New changes
  // end their redo, so they are dropped: with 8 steps of which 3 are undone, 9 states shrink to 6,
  // and states[now] is the last.
  for (int round = 0; round < 40; ++round) {
    while (int(states.size()) > now + 1) states.pop_back();
    // Counts down to 0 inclusive, which makes 1 to 6 steps, each with 1 to 3 changes.
    for (int count = changes.pick(6); count >= 0; --count) {
      drawing.beginStep(L"CHANGE");
      for (int i = changes.pick(3); i >= 0; --i) changes.one();
      drawing.endStep();
      Snapshot next = snapshot(drawing);
      // A step without a change isn't counted by the drawing, so its snapshot must not be kept
      // either, or states and steps would no longer match.
      if (drawing.stepCount() == now) continue;  // nothing happened
      states.push_back(std::move(next));
      ++now;
    }
    // Takes back 1 to 8 steps, but not more than there are.
    const int back = std::min(now, 1 + changes.pick(8));
    for (int i = 0; i < back; ++i) {
      ASSERT_EQ(drawing.undoSteps(1), 1);
      ASSERT_EQ(difference(snapshot(drawing), states[--now]), "") << "undo in round " << round;
    }
    // Redoes between none and all of them. The rest stays undone, so that the next round has
    // something to cut off.
    for (int i = changes.pick(back + 1); i > 0; --i) {
      ASSERT_EQ(drawing.redoSteps(1), 1);
      ASSERT_EQ(difference(snapshot(drawing), states[++now]), "") << "redo in round " << round;
    }
  }
}
