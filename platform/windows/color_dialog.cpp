#include "windows/color_dialog.h"

#include "windows/color_combo_box.h"
#include "windows/device_context.h"
#include "windows/dialog.h"
#include "windows/message_box.h"

namespace {

enum Control { kGrid = 10, kText = 11, kByLayer = 12, kByBlock = 13, kSwatch = 14 };

// The 255 indexed colours: hues from left to right, below them the standard colours and the greys.
class ColorGrid final : public CWnd {
 public:
  int chosen = 0;
  std::function<void(int)> choose;

  static CRect cell(int index) {
    if (index >= 250) return {(index - 250) * 24, 212, (index - 250) * 24 + 24, 234};
    if (index < 10) return {(index - 1) * 24, 186, index * 24, 208};
    const int hue = index / 10 - 1, shade = index % 10;
    return {hue * 16, shade * 18, hue * 16 + 16, shade * 18 + 18};
  }
  void OnPaint() override {
    CPaintDC dc(*this);
    for (int i = 1; i <= 255; ++i) {
      CRect r = cell(i);
      r.DeflateRect(1, 1);
      paintColorSwatch(dc, r, OdCmEntityColor::fromIndex(i));
      r.InflateRect(1, 1);
      if (i == chosen) {
        dc.FrameRect(r, CBrush{0});
        r.DeflateRect(1, 1);
        dc.FrameRect(r, CBrush{0xFFFFFF});
      }
    }
  }
  void OnLButtonDown(UINT, CPoint p) override {
    for (int i = 1; i <= 255; ++i)
      if (cell(i).PtInRect(p)) choose(i);
  }
};

class Swatch final : public CWnd {
 public:
  OdCmColor now, before, layer;
  void OnPaint() override {
    CPaintDC dc(*this);
    const CRect all = GetClientRect();
    const auto seen = [this](const OdCmColor& color) { return color.isByLayer() ? layer : color; };
    paintColorSwatch(dc, {0, 0, all.right / 2, all.bottom}, seen(now));
    paintColorSwatch(dc, {all.right / 2, 0, all.right, all.bottom}, seen(before));
  }
};

class ColorDialog final : public CDialog {
 public:
  OdCmColor color;
  bool byLayerAndBlock;

  ColorDialog(const OdCmColor& color, bool byLayerAndBlock, const OdCmColor& layer)
      : CDialog(70002, GetActiveWindow()), color(color), byLayerAndBlock(byLayerAndBlock) {
    swatch_.now = swatch_.before = color;
    swatch_.layer = layer;
    on(EN_CHANGE, kText, &ColorDialog::show);
    grid_.choose = [this](int number) {
      SetDlgItemText(kText, std::to_wstring(number));
      GotoDlgCtrl(GetDlgItem(kText));  // selects the text, so that another number can be typed at once
    };
    on(BN_CLICKED, kByLayer, [this] { SetDlgItemText(kText, L"ByLayer"); });
    on(BN_CLICKED, kByBlock, [this] { SetDlgItemText(kText, L"ByBlock"); });
  }

 private:
  void DoDataExchange(CDataExchange& dx) override {
    DDX_Control(dx, kGrid, grid_);
    DDX_Control(dx, kSwatch, swatch_);
  }
  BOOL OnInitDialog() override {
    CDialog::OnInitDialog();
    SetDlgItemText(kText, colorInWords(color));
    ShowItems({kByLayer, kByBlock}, byLayerAndBlock);
    GotoDlgCtrl(GetDlgItem(kText));
    return FALSE;
  }
  void show() {
    OdCmColor typed;
    if (!colorFromAnswer(GetDlgItemText(kText), byLayerAndBlock, typed)) return;
    swatch_.now = typed;
    grid_.chosen = typed.isByACI() ? typed.colorIndex() : 0;
    grid_.Invalidate();
    swatch_.Invalidate();
  }
  void OnOK() override {
    if (colorFromAnswer(GetDlgItemText(kText), byLayerAndBlock, color)) return EndDialog(IDOK);
    AfxMessageBox(L"A color is a number from 1 to 255, a name, or red,green,blue.", MB_ICONEXCLAMATION);
    GotoDlgCtrl(GetDlgItem(kText));
  }

  ColorGrid grid_;
  Swatch swatch_;
};

}  // namespace

bool chooseColor(OdCmColor& color, bool byLayerAndBlock, const OdCmColor& layerColor) {
  ColorDialog dialog(color, byLayerAndBlock, layerColor);
  if (dialog.DoModal() != IDOK) return false;
  color = dialog.color;
  return true;
}
