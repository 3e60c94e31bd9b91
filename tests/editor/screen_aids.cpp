// What the screen shows beside the drawing.
#include "command_line.h"
#include "database/styles/layer_record.h"
#include "editor/current_space.h"
#include "editor/screen_picture.h"
#include "editor/selection.h"
#include "editor/selection_preview.h"
#include "entities/circle.h"
#include "entities/display.h"
#include "entities/solid.h"

namespace {

using ScreenAids = CommandLine;

int count(const Pixels& picture, uint32_t rgb) {
  return int(
      std::count_if(picture.argb.begin(), picture.argb.end(), [&](uint32_t c) { return (c & 0xFFFFFF) == rgb; }));
}

TEST_F(ScreenAids, GridAndIconFollowTheirSettings) {
  constexpr uint32_t major = 0x505050, white = 0xFFFFFF;
  const Pixels plain = renderScreen();
  EXPECT_EQ(count(plain, major), 0);
  EXPECT_GT(count(plain, white), 50);
  lmutads::setVar(L"GRIDMODE", 1);
  lmutads::setVar(L"UCSICON", 0);
  const Pixels grid = renderScreen();
  EXPECT_GT(count(grid, major), 1000);
  EXPECT_EQ(count(grid, white), 0);
  lmutads::setVar(L"GRIDUNIT", OdGePoint3d(0.001, 0.001, 0));
  lmutads::setVar(L"GRIDDISPLAY", 1);
  EXPECT_EQ(count(renderScreen(), major), 0);   // too dense
  lmutads::setVar(L"GRIDUNIT", OdGePoint3d());  // as wide as the snap
  const int across = count(renderScreen(), major);
  EXPECT_GT(across, 1000);
  lmutads::setVar(L"SNAPSTYL", 1);  // leaning lines cover fewer pixels fully
  EXPECT_NE(count(renderScreen(), major), across);
}

TEST_F(ScreenAids, LockedLayersFade) {
  auto solid = std::make_unique<OdDbSolid>(OdGePoint3d(100, 100, 0), OdGePoint3d(200, 100, 0), OdGePoint3d(100, 200, 0),
                                           OdGePoint3d(200, 200, 0));
  solid->setColorIndex(1);
  lmutads::postToDb(std::move(solid));
  EXPECT_GT(count(renderScreen(), 0xFF0000), 1000);
  open<OdDbLayerTableRecord>(document->database()->getLayerZeroId(), OdDb::kForWrite)->setIsLocked(true);
  EXPECT_EQ(count(renderScreen(), 0xFF0000), 0);
  lmutads::setVar(L"LAYLOCKFADECTL", 0);
  EXPECT_GT(count(renderScreen(), 0xFF0000), 1000);
}

struct Recorder final : KvSelectionPreview {
  OdDbObjectIdArray under, standingOut;
  bool preview(const SelectedObject* object, const OdGePoint3d&) override {
    under.append(object ? object->id : OdDbObjectId());
    standingOut = highlightedEntities();
    return false;
  }
};

TEST_F(ScreenAids, WhatTheCursorIsOverStandsOut) {
  const OdDbObjectId id = lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(), OdGeVector3d::kZAxis, 10.0));
  Recorder recorder;
  command(L"CHOOSE", 0, [&] {
    const PreviewWhileSelecting shown(recorder);
    SelectionSet set;
    kvedSSGet(L"", set);
  });
  type(L"CHOOSE\n");
  document->input().move({10, 0, 0});
  document->input().move({50, 50, 0});
  document->input().move({10, 0, 0});
  type(L"\n");
  runAll();
  EXPECT_EQ(recorder.under, (OdDbObjectIdArray{id, {}, id}));
  EXPECT_TRUE(highlightedEntities().isEmpty());
}

}  // namespace
