// Writes pages as a PDF file. Points are in 1/72 inch with y downwards; colours aren't premultiplied.
#pragma once
#include <map>
#include <memory>

#include "graphics/canvas.h"

class PdfWriter {
 public:
  PdfWriter(std::string nativePath, double width, double height);
  ~PdfWriter();

  void line(std::span<const Canvas::Line> pieces, double width, uint32_t argb);
  void fill(Canvas::Loops loops, bool nonZero, uint32_t argb);
  void fillGradient(Canvas::Loops loops, OdGePoint2d from, OdGePoint2d to, double radius,
                    std::span<const Canvas::Stop> stops);
  // False for old font formats. Without a font the text is invisible, but can be searched.
  static bool canWrite(const std::shared_ptr<const OdFont>& font, OdGeVector2d right, OdGeVector2d up);
  void letters(const std::shared_ptr<const OdFont>& font, std::span<const Canvas::Letter> letters, OdGeVector2d right,
               OdGeVector2d up, uint32_t argb);
  void image(const std::shared_ptr<const Pixels>& pixels, OdGePoint2d origin, OdGeVector2d u, OdGeVector2d v,
             uint8_t alpha);
  void pushClip(Canvas::Loops loops, bool inverted);
  void popClip();
  void nextPage(double width, double height);
  void namePage(std::wstring_view name) { pages_.back().name = name; }
  void setDocumentProperty(std::string_view what, std::wstring_view text);
  bool finish();

 private:
  void beginPage(double width, double height);
  void endPage();
  struct Font;
  struct Deflater;
  int addObject(std::string_view text);
  int addStream(std::string_view dictionary, std::string_view bytes);
  int addPacked(std::string_view dictionary, const std::string& packed);
  void addFont(const Font& font);
  int addMeanings(std::span<const std::pair<std::string, char32_t>> letters, std::string_view allNames);
  std::string unseenFonts();
  void path(Canvas::Loops loops);
  void number(double value);
  void put(std::string_view text);
  void setAlpha(uint32_t argb);
  void setColor(uint32_t argb, bool isFill);
  int imageObject(const std::shared_ptr<const Pixels>& pixels, bool isSmooth);

  std::string path_, file_;
  struct Page {
    double width, height;
    int contents;  // object number
    std::wstring name;
  };
  std::vector<Page> pages_;      // the last one is the current page
  std::vector<size_t> offsets_;  // file offset by object number, from 1
  std::string content_;          // page content that isn't compressed yet
  std::unique_ptr<Deflater> packed_;
  std::map<const OdFont*, Font> fonts_;
  std::map<std::pair<char32_t, long>, unsigned> unseen_;  // letters and their widths in thousandths: their numbers
  std::string shadings_, images_;                         // as the resources name them, which all pages share
  // Numbers of pictures that keep the edges of their pixels when enlarged, and of those that don't.
  std::map<std::weak_ptr<const Pixels>, int, std::owner_less<>> written_[2];
  std::string about_;
  bool usesAlpha_[256] = {};
  struct State {  // graphics state, saved and restored with clips
    std::optional<uint32_t> stroke, fill;
    int alpha = 255;
    double width = -1;
  };
  std::vector<State> states_;
  int shadingCount_ = 0, imageCount_ = 0;
};
