/*
 * Shows a red square in a preview control and reads single pixels to check that it is centered,
 * scaled to fit and gone after a release.
 */
#include "controls/entity_preview.h"

#include <gtest/gtest.h>

#include "entities/solid.h"
#include "windows/data_exchange.h"
#include "windows/dialog.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/painter.h"

namespace {

struct Preview : CDialog {
  CKvUiPreviewStatic control;
  std::function<void()> atEnd;

  Preview() : CDialog(924) {
    addDialogTemplates("dialog 924 \"Preview\"\ntext 5 \"\" width 100 height 100\nbuttons\n  button 1 \"OK\"");
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, control); }
  void OnOK() override {
    atEnd();
    CDialog::OnOK();
  }
  uint32_t at(int x, int y) {
    // Paints what is still pending, since the pixels would otherwise show the old state. The mask
    // then drops the alpha byte.
    control.UpdateWindow();
    return control.pixels()->at(x, y) & 0xFFFFFF;
  }
};

TEST(EntityPreview, FitsTheEntityToTheControl) {
  Preview d;
  d.atEnd = [&] {
    EXPECT_EQ(d.at(50, 50), 0x7D7D7Du);
    // The corners go row by row and not around the square. It lies far from the origin, so the
    // view has to move as well as scale.
    auto square = std::make_unique<OdDbSolid>(OdGePoint3d(900, 900, 0), OdGePoint3d(950, 900, 0),
                                              OdGePoint3d(900, 950, 0), OdGePoint3d(950, 950, 0));
    square->setColorIndex(1);
    d.control.setEntity(std::move(square));
    EXPECT_EQ(d.at(50, 50), 0xFF0000u);
    EXPECT_EQ(d.at(6, 6), 0xFF0000u);
    EXPECT_EQ(d.at(1, 50), 0u);
    d.control.MoveWindow({0, 0, 200, 100});
    EXPECT_EQ(d.at(100, 50), 0xFF0000u);
    // The height still limits the square, so it stays about 100 pixels wide in the middle of the
    // 200, and 30 lies left of it.
    EXPECT_EQ(d.at(30, 50), 0u);
    d.control.releaseGraphics();
    // A second release finds nothing left and must do no harm.
    d.control.releaseGraphics();
    EXPECT_EQ(d.at(100, 50), 0x7D7D7Du);
  };
  queueWindowLines({L"ok"});
  d.DoModal();
}

}  // namespace
