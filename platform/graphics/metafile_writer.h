// Writes lines, filled areas, text and images as a Windows metafile. Points are logical coordinates with y downwards.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"
#include "graphics/pixels.h"

class MetafileWriter {
 public:
  explicit MetafileWriter(CSize size) : size_(size) {}  // up to 32767 in each direction

  void polyline(const std::vector<CPoint>& points, COLORREF color, int width = 0);
  // A single area. Inner figures are holes by the even-odd rule, with nonZero by the winding rule.
  void polygons(const std::vector<std::vector<CPoint>>& figures, COLORREF fill, bool nonZero = false);
  // The insertion point of text is the start of its baseline.
  struct Lettering {
    int height = 12;   // of the line
    double angle = 0;  // degrees, counter-clockwise
    OdString face = L"Arial";
    bool bold = false, italic = false;
    COLORREF color = 0;
  };
  void text(CPoint at, std::wstring_view text, const Lettering& lettering);
  // Whether the 16-bit format can represent the text and font name: both must be in the same code page.
  static bool hasPageFor(std::wstring_view text, std::wstring_view face);
  // Fills an axis-parallel box. Translucent pixels are blended with white.
  void image(CPoint upperLeft, CSize size, Pixels pixels);

  std::string enhanced() const;   // .emf
  std::string placeable() const;  // .wmf, 16-bit

 private:
  struct Part {
    enum Kind { kLine, kArea, kText, kImage } kind;
    std::vector<std::vector<CPoint>> figures;
    COLORREF color;
    int width = 0;
    OdString text{};
    Lettering lettering{};
    CSize size{};
    Pixels pixels{};
    bool nonZero = false;
  };
  CSize size_;
  std::vector<Part> parts_;
};
