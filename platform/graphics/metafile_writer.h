// Writes a picture of lines, filled areas, texts and images as a Windows metafile. Points are logical ones, y
// downwards.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"
#include "graphics/pixels.h"

class MetafileWriter {
 public:
  explicit MetafileWriter(CSize size) : size_(size) {}  // up to 32767 each way

  void polyline(const std::vector<CPoint>& points, COLORREF color, int width = 0);
  // One area; inner figures are holes, unless all that they go round is filled.
  void polygons(const std::vector<std::vector<CPoint>>& figures, COLORREF fill, bool nonZero = false);
  // The point is the start of its base line.
  struct Lettering {
    int height = 12;   // of the line
    double angle = 0;  // degrees, anticlockwise
    OdString face = L"Arial";
    bool bold = false, italic = false;
    COLORREF color = 0;
  };
  void text(CPoint at, std::wstring_view text, const Lettering& lettering);
  // Letters of a 16 bit file come from one code page, which names its font, too.
  static bool hasPageFor(std::wstring_view text, std::wstring_view face);
  // Fills the upright box. What shines through does so on white paper.
  void image(CPoint upperLeft, CSize size, Pixels pixels);

  std::string enhanced() const;   // .emf
  std::string placeable() const;  // .wmf, 16 bit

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
