/*
 * Checks by single pixels what a view control shows after zooming, panning and turning, and what
 * the pictures made from entities or whole drawings contain. It also packs a small picture into
 * bytes and back, and tries damaged bytes. The mouse is imitated by messages sent straight to the
 * control, and its picture is brought up to date before each look.
 */
#include "controls/view_control.h"

#include "../editor/command_line.h"
#include "editor/current_space.h"
#include "entities/line.h"
#include "entities/previews.h"
#include "entities/solid.h"
#include "graphics/pixels.h"
#include "windows/data_exchange.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/host_dialog.h"

namespace {

std::unique_ptr<OdDbSolid> square(double size) {
  // The corners go row by row, so the fourth lies opposite the first.
  auto solid = std::make_unique<OdDbSolid>(OdGePoint3d(0, 0, 0), OdGePoint3d(size, 0, 0), OdGePoint3d(0, size, 0),
                                           OdGePoint3d(size, size, 0));
  solid->setColorIndex(1);
  return solid;
}
uint32_t at(const Pixels& picture, int x, int y) { return picture.at(x, y) & 0xFFFFFF; }

struct ViewDialog final : CKvUiDialog {
  ViewControl view;
  std::function<void()> atEnd;
  ViewDialog() : CKvUiDialog(929) {
    addDialogTemplates("dialog 929 \"View\"\npicture 5 width 100 height 100\nbuttons\n  button 1 \"OK\"");
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, view); }
  void OnOK() override {
    atEnd();
    CKvUiDialog::OnOK();
  }
  uint32_t shown(int x, int y) {
    // Without this the pixels could still show the state before the last message.
    view.UpdateWindow();
    return at(*view.pixels(), x, y);
  }
};

using Views = CommandLine;

TEST_F(Views, AreNavigatedWithTheMouse) {
  ViewDialog d;
  d.atEnd = [&] {
    d.view.show(square(10));
    EXPECT_EQ(d.shown(50, 50), 0xFF0000u);
    EXPECT_EQ(d.shown(1, 50), 0u);
    // The square ends short of the border at first. A zoom would spread it over the pixel at 1,
    // which is why that pixel tells whether the wheel had an effect.
    d.view.SendMessage(WM_MOUSEWHEEL, MAKEWPARAM(0, 120));  // not allowed yet
    EXPECT_EQ(d.shown(1, 50), 0u);
    d.view.navigation = ViewControl::kAll;
    d.view.SendMessage(WM_MOUSEWHEEL, MAKEWPARAM(0, 120));
    EXPECT_EQ(d.shown(1, 50), 0xFF0000u);
    // Undoes the zoom, so that the drag starts from the fitted picture.
    d.view.fit();
    d.view.SendMessage(WM_MBUTTONDOWN, 0, MAKELPARAM(50, 50));
    // The square moves 40 pixels to the right, which uncovers 20 and covers 95.
    d.view.SendMessage(WM_MOUSEMOVE, 0, MAKELPARAM(90, 50));
    d.view.SendMessage(WM_MBUTTONUP, 0, MAKELPARAM(90, 50));
    EXPECT_EQ(d.shown(20, 50), 0u);
    EXPECT_EQ(d.shown(95, 50), 0xFF0000u);
    d.view.fit();
    d.view.SendMessage(WM_LBUTTONDOWN, 1, MAKELPARAM(10, 50));
    // The drag is 50 pixels long, half the width of the control.
    d.view.SendMessage(WM_MOUSEMOVE, 1, MAKELPARAM(60, 50));  // a quarter turn: the square is seen from its edge
    d.view.SendMessage(WM_LBUTTONUP, 0, MAKELPARAM(60, 50));
    EXPECT_EQ(d.shown(20, 50), 0u);
  };
  queueWindowLines({L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
}

TEST_F(Views, PreviewsShowAllOfIt) {
  const OdDbObjectId id = lmutads::postToDb(square(10));
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(30, 0, 0), OdGePoint3d(30, 10, 0)));
  // The first picture holds the square alone, which fills it. The second also holds the line at
  // 30, so the square takes only the left third: 20 lies in it, and 60 in the gap before the line.
  const HBITMAP one = previewOf(OdDbObjectIdArray{id}, 100, 100), all = previewOf(*document->database(), 100, 100);
  ASSERT_TRUE(one && all);
  EXPECT_EQ(at(*one, 90, 50), 0xFF0000u);
  EXPECT_EQ(at(*all, 20, 50), 0xFF0000u);
  EXPECT_EQ(at(*all, 60, 50), 0u);
  // Without entities, or without a file, there is no picture at all.
  EXPECT_FALSE(previewOf(OdDbObjectIdArray(), 100, 100));
  EXPECT_FALSE(thumbnailOf(L"nothing.dwg", 100, 100));
}

TEST_F(Views, PackedPicturesComeBackAndDamagedOnesDoNot) {
  Pixels picture(3, 2, 0xFF102030);
  // One pixel of another color in a corner would give away rows or columns that come back in the
  // wrong order.
  picture.at(0, 0) = 0xFFFF0000;
  std::vector<uint8_t> packed = packedFromPicture(picture);
  const HBITMAP again = pictureFromPacked(packed);
  ASSERT_TRUE(again);
  EXPECT_EQ(again->argb, picture.argb);
  // A single missing byte is enough for the picture to be refused.
  packed.pop_back();
  EXPECT_FALSE(pictureFromPacked(packed));
  packed[7] = 0x7F;  // a width beyond reason
  EXPECT_FALSE(pictureFromPacked(packed));
  EXPECT_FALSE(pictureFromPacked({}));
}

}  // namespace
