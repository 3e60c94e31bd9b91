#include "exchange/picture_file.h"
#include "../editor/command_line.h"
#include "core/path.h"
#include "editor/current_space.h"
#include "entities/circle.h"
#include "graphics/image_file.h"

using ScreenPicture = CommandLine;

// Sheets are white, with or without a selection, and nothing shows but what is drawn there.
TEST_F(ScreenPicture, ShowsSheetsOnWhitePaper) {
  document->database()->setTilemode(false);
  const OdDbObjectId id =
      lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(5, 5, 0), OdGeVector3d::kZAxis, 1));
  const SelectionSet circle(OdDbObjectIdArray{id});
  const auto countDark = [](const Pixels& picture) {
    return std::ranges::count_if(picture.argb, [](uint32_t color) { return color != 0xFFFFFFFF; });
  };
  const auto dark = countDark(renderScreen(circle));
  EXPECT_GT(dark, 0);
  EXPECT_LT(dark, 10000);
  EXPECT_EQ(countDark(renderScreen(SelectionSet())), dark);
}

TEST_F(ScreenPicture, IsSavedUnderTheCompletedName) {
  const TemporaryVariable noDialog(L"FILEDIA", 0);
  lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(100, 100, 0), OdGeVector3d::kZAxis, 40));
  const OdString folder = makeTemporaryFile(L"picture");
  removeFile(folder);
  createFolder(folder);
  for (const wchar_t* extension : {L"png", L"bmp", L"jpg", L"tif"}) {
    type(folder + L"\\plan\n\n");
    EXPECT_EQ(exportScreenImage(extension), RTNORM);
    Pixels picture;
    ImageInfo info;
    const OdString file = folder + L"\\plan." + extension;
    ASSERT_TRUE(loadImage(file, picture, info)) << utf8(file);
    EXPECT_EQ(picture.width, 1024);
    std::set<uint32_t> colors(picture.argb.begin(), picture.argb.end());
    EXPECT_GT(colors.size(), 1u) << "the circle shows";
    removeFile(file);
  }
  for (const wchar_t* refused : {L"a?b\n", L"C:\\no such folder\\plan\n"}) {
    type(refused);
    EXPECT_EQ(exportScreenImage(L"png"), RTERROR) << utf8(refused);
  }
  type(folder + L"\\plan\n");
  EXPECT_EQ(exportScreenImage(L"png"), RTCAN);
  EXPECT_FALSE(pathExists(folder + L"\\plan.png")) << "a cancelled command writes nothing";
  removeFolder(folder);
}
