#include "windows/color_dialog.h"

#include "core/color_books.h"
#include "core/translation.h"
#include "windows/color_combo_box.h"
#include "windows/controls.h"
#include "windows/device_context.h"
#include "windows/dialog.h"
#include "windows/message_box.h"
#include "windows/window.h"

namespace {

enum Control {
  kGrid = 10,
  kText = 11,
  kByLayer = 12,
  kByBlock = 13,
  kSwatch = 14,
  kBook = 15,
  kBookColor = 16,
  kTabs = 17,
  kField = 18
};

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

// All colours: hues from left to right, paler towards the bottom, and a strip for the brightness.
class ColorField final : public CWnd {
 public:
  std::function<void(const OdCmColor&)> choose;

  void show(const OdCmColor& color) {
    const uint32_t rgb = color.rgb();
    const double red = (rgb >> 16 & 255) / 255.0, green = (rgb >> 8 & 255) / 255.0, blue = (rgb & 255) / 255.0;
    const double most = std::max({red, green, blue}), range = most - std::min({red, green, blue});
    brightness_ = most;
    if (most > 0) saturation_ = range / most;
    if (range > 0)  // greys keep the last hue
      hue_ = (most == red     ? std::fmod((green - blue) / range + 6, 6)
              : most == green ? (blue - red) / range + 2
                              : (red - green) / range + 4) /
             6;
    Invalidate();
  }

 private:
  static constexpr int stripWidth = 24, gap = 10;
  CRect field() const { return {0, 0, GetClientRect().right - stripWidth - gap, GetClientRect().bottom}; }

  // Dark colours couldn't be told apart.
  double fieldBrightness() const { return brightness_ < 0.2 ? 1 : brightness_; }

  static OdCmEntityColor colorAt(double hue, double saturation, double brightness) {
    const auto part = [&](int shift) {
      const double k = std::fmod(shift + hue * 6, 6);
      return uint8_t(std::lround(255 * brightness * (1 - saturation * std::clamp(std::min(k, 4 - k), 0.0, 1.0))));
    };
    return {part(5), part(3), part(1)};
  }
  void OnPaint() override {
    CPaintDC dc(*this);
    const CRect field = this->field(), all = GetClientRect();
    Pixels picture(all.right, all.bottom);
    for (int y = 0; y < all.bottom; ++y) {
      const double down = double(y) / all.bottom;
      for (int x = 0; x < field.right; ++x)
        picture.at(x, y) = 0xFF000000 | colorAt(double(x) / field.right, 1 - down, fieldBrightness()).rgb();
      const uint32_t strip = 0xFF000000 | colorAt(hue_, saturation_, 1 - down).rgb();
      std::fill_n(&picture.at(field.right + gap, y), stripWidth, strip);
    }
    dc.DrawPicture(picture, all);
    const int x = int(hue_ * field.right), y = int((1 - saturation_) * field.bottom);
    for (const auto& [size, color] : {std::pair(5, 0xFFFFFFu), {4, 0u}})
      dc.FrameRect({x - size, y - size, x + size, y + size}, CBrush{color});
    const int level = int((1 - brightness_) * all.bottom);
    dc.FrameRect({field.right + gap - 2, level - 2, all.right, level + 3}, CBrush{GetSysColor(COLOR_WINDOWTEXT)});
  }
  void take(CPoint p) {
    const CRect field = this->field();
    const double up = 1 - std::clamp(double(p.y) / field.bottom, 0.0, 1.0);
    if (inStrip_) {
      brightness_ = up;
    } else {
      hue_ = std::clamp(double(p.x) / field.right, 0.0, 0.999);
      saturation_ = up;
      brightness_ = fieldBrightness();
    }
    choose(OdCmColor(colorAt(hue_, saturation_, brightness_)));
  }
  void OnLButtonDown(UINT, CPoint p) override {
    inStrip_ = p.x >= field().right;
    SetCapture();
    take(p);
  }
  void OnMouseMove(UINT, CPoint p) override {
    if (captureWindow() == window()) take(p);
  }
  void OnLButtonUp(UINT, CPoint) override { ReleaseCapture(); }

  double hue_ = 0, saturation_ = 1, brightness_ = 1;  // 0 to 1
  bool inStrip_ = false;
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

class BookColors final : public CKvUiMRUComboBox {
 public:
  BookColors() { other_ = false; }
  void showBook(const OdString& book) {
    colors_ = colorsOfBook(book);
    SetCurSel(-1);
    AddItems();
  }
  const OdCmColor& chosen() const { return colors_[size_t(GetCurSel())]; }

 private:
  void OnAddItems() override {
    for (const OdCmColor& color : colors_) AddItemToList(color.colorName(), LPARAM(&color - colors_.data()));
  }
  int ImageWidth() const override { return 16; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override {
    paintColorSwatch(dc, rect, colors_[size_t(cargo)]);
  }
  std::vector<OdCmColor> colors_;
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
    field_.choose = [this](const OdCmColor& chosen) { SetDlgItemText(kText, colorInWords(chosen)); };
    on(TCN_SELCHANGE, kTabs, &ColorDialog::turnPage);
    on(BN_CLICKED, kByLayer, [this] { SetDlgItemText(kText, L"ByLayer"); });
    on(BN_CLICKED, kByBlock, [this] { SetDlgItemText(kText, L"ByBlock"); });
    on(CBN_SELCHANGE, kBook, [this] { bookColors_.showBook(GetDlgItemText(kBook)); });
    on(CBN_SELCHANGE, kBookColor, [this] { SetDlgItemText(kText, bookColors_.chosen().colorNameForDisplay()); });
  }

 private:
  void DoDataExchange(CDataExchange& dx) override {
    DDX_Control(dx, kGrid, grid_);
    DDX_Control(dx, kField, field_);
    DDX_Control(dx, kSwatch, swatch_);
    DDX_Control(dx, kBookColor, bookColors_);
  }
  BOOL OnInitDialog() override {
    CDialog::OnInitDialog();
    const CTabCtrl& tabs = item<CTabCtrl>(kTabs);
    for (const wchar_t* page : {L"Index color", L"True color"})
      tabs.InsertItem(tabs.GetItemCount(), translatedCaption(page));
    tabs.SetCurSel(color.isByColor());
    turnPage();
    SetDlgItemText(kText, colorInWords(color));
    ShowItems({kByLayer, kByBlock}, byLayerAndBlock);
    const CComboBox& books = item<CComboBox>(kBook);
    for (const OdString& book : EnumBookNames()) books.AddString(book);
    books.SetCurSel(std::max(0, books.FindStringExact(-1, color.bookName())));
    bookColors_.showBook(GetDlgItemText(kBook));
    bookColors_.SetCurSel(bookColors_.FindStringExact(-1, color.colorName()));
    GotoDlgCtrl(GetDlgItem(kText));
    return FALSE;
  }
  void turnPage() {
    const bool isTrueColor = item<CTabCtrl>(kTabs).GetCurSel() == 1;
    ShowItems({kGrid}, !isTrueColor);
    ShowItems({kField}, isTrueColor);
  }
  void show() {
    OdCmColor typed;
    if (!colorFromAnswer(GetDlgItemText(kText), byLayerAndBlock, typed)) return;
    swatch_.now = typed;
    grid_.chosen = typed.isByACI() ? typed.colorIndex() : 0;
    grid_.Invalidate();
    field_.show(typed.isByLayer() ? swatch_.layer : typed);
    swatch_.Invalidate();
  }
  void OnOK() override {
    if (colorFromAnswer(GetDlgItemText(kText), byLayerAndBlock, color)) return EndDialog(IDOK);
    AfxMessageBox(L"A color is a number from 1 to 255, a name, or red,green,blue.", MB_ICONEXCLAMATION);
    GotoDlgCtrl(GetDlgItem(kText));
  }

  ColorGrid grid_;
  ColorField field_;
  Swatch swatch_;
  BookColors bookColors_;
};

}  // namespace

bool chooseColor(OdCmColor& color, bool byLayerAndBlock, const OdCmColor& layerColor) {
  ColorDialog dialog(color, byLayerAndBlock, layerColor);
  if (dialog.DoModal() != IDOK) return false;
  color = dialog.color;
  return true;
}
