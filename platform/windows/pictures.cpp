#include "windows/pictures.h"

#include <cairo.h>

#include "windows/device_context.h"

namespace {

// Draws on a canvas of 16 by 16 units.
HBITMAP drawn(int size, const std::function<void(cairo_t*)>& draw) {
  auto picture = std::make_shared<Pixels>(size, size);
  CDC dc(*picture);
  auto* cr = static_cast<cairo_t*>(dc.canvas());
  cairo_set_antialias(cr, CAIRO_ANTIALIAS_GRAY);
  cairo_scale(cr, size / 16.0, size / 16.0);
  cairo_set_line_cap(cr, CAIRO_LINE_CAP_ROUND);
  draw(cr);
  return picture;
}

void color(cairo_t* cr, uint32_t rgb) {
  cairo_set_source_rgb(cr, (rgb >> 16 & 255) / 255.0, (rgb >> 8 & 255) / 255.0, (rgb & 255) / 255.0);
}

void line(cairo_t* cr, double width, std::initializer_list<std::pair<double, double>> points) {
  cairo_set_line_width(cr, width);
  for (auto [x, y] : points) cairo_line_to(cr, x, y);
  cairo_stroke(cr);
}

void arrow(cairo_t* cr, double x, double y) {
  cairo_move_to(cr, x, y);
  for (auto [dx, dy] : {std::pair{0.0, 8.0}, {2.0, 6.3}, {3.4, 9.2}, {4.9, 8.5}, {3.5, 5.7}, {6.0, 5.6}})
    cairo_line_to(cr, x + dx, y + dy);
  cairo_close_path(cr);
  cairo_fill(cr);
}

void pickPoint(cairo_t* cr) {
  color(cr, 0x0078D4);
  line(cr, 1.2, {{5, 1}, {5, 9}});
  line(cr, 1.2, {{1, 5}, {9, 5}});
  color(cr, 0x303030);
  arrow(cr, 8, 6);
}

void selectObjects(cairo_t* cr) {
  color(cr, 0x0078D4);
  const double dashes[] = {1.5, 1.8};
  cairo_set_dash(cr, dashes, 2, 0);
  cairo_rectangle(cr, 1.5, 1.5, 9, 8);
  cairo_set_line_width(cr, 1.1);
  cairo_stroke(cr);
  cairo_set_dash(cr, nullptr, 0, 0);
  color(cr, 0x303030);
  arrow(cr, 8, 6);
}

void filter(cairo_t* cr) {
  color(cr, 0x0078D4);
  for (auto [x, y] : {std::pair{1.5, 2.0}, {14.5, 2.0}, {9.5, 8.0}, {9.5, 14.0}, {6.5, 12.0}, {6.5, 8.0}})
    cairo_line_to(cr, x, y);
  cairo_close_path(cr);
  cairo_fill(cr);
}

void more(cairo_t* cr) {
  color(cr, 0x404040);
  for (double x : {4.0, 8.0, 12.0}) {
    cairo_arc(cr, x, 9, 1.1, 0, 2 * M_PI);
    cairo_fill(cr);
  }
}

void folder(cairo_t* cr) {
  color(cr, 0xE0A030);
  for (auto [x, y] : {std::pair{1.0, 3.0}, {6.0, 3.0}, {7.5, 5.0}, {15.0, 5.0}, {15.0, 13.0}, {1.0, 13.0}})
    cairo_line_to(cr, x, y);
  cairo_close_path(cr);
  cairo_fill(cr);
}

struct Meaning {
  std::wstring_view word;
  void (*draw)(cairo_t*);
};
constexpr Meaning meanings[] = {{L"filter", filter},        {L"quick", filter},         {L"pickent", selectObjects},
                                {L"select", selectObjects}, {L"object", selectObjects}, {L"both", selectObjects},
                                {L"rowcol", selectObjects}, {L"pick", pickPoint},       {L"point", pickPoint},
                                {L"base", pickPoint},       {L"origin", pickPoint},     {L"browse", folder},
                                {L"file", folder},          {L"folder", folder},        {L"level", folder}};

}  // namespace

HICON systemIcon(SystemIcon icon, int size) {
  return drawn(size, [icon](cairo_t* cr) {
    constexpr uint32_t colors[] = {0xC42B1C, 0x0067C0, 0xF7A500, 0x0067C0};
    color(cr, colors[icon]);
    if (icon == kWarningIcon) {
      for (auto [x, y] : {std::pair{8.0, 1.5}, {15.0, 14.0}, {1.0, 14.0}}) cairo_line_to(cr, x, y);
      cairo_close_path(cr);
      cairo_fill(cr);
      color(cr, 0x202020);
      line(cr, 1.5, {{8, 6}, {8, 10}});
      return line(cr, 1.6, {{8, 12.2}, {8, 12.2}});
    }
    cairo_arc(cr, 8, 8, 7, 0, 2 * M_PI);
    cairo_fill(cr);
    color(cr, 0xFFFFFF);
    if (icon == kStopIcon) return line(cr, 1.5, {{5.5, 5.5}, {10.5, 10.5}}), line(cr, 1.5, {{5.5, 10.5}, {10.5, 5.5}});
    if (icon == kInformationIcon) return line(cr, 1.6, {{8, 7.5}, {8, 11.5}}), line(cr, 1.8, {{8, 4.6}, {8, 4.6}});
    cairo_set_line_width(cr, 1.5);
    cairo_arc(cr, 8, 6.2, 2, M_PI, M_PI * 2.4);
    cairo_line_to(cr, 8, 9.6);
    cairo_stroke(cr);
    line(cr, 1.7, {{8, 12}, {8, 12}});
  });
}

HBITMAP buttonPicture(std::wstring_view name, int size) {
  const OdString lower = OdString(name).lower();
  for (const Meaning& meaning : meanings)
    if (lower.indexOf(meaning.word) >= 0) return drawn(size, meaning.draw);
  return drawn(size, more);
}

HBITMAP LoadPicture(int number, int width, int height) {
  CMemoryDC dc(width, height, 0xF4F4F4);
  const CRect all{0, 0, width, height};
  dc.FrameRect(all, CBrush{0xC0C0C0});
  dc.SelectObject(CFont{-std::clamp(height / 2, 7, 12)});
  dc.SetBkMode(TRANSPARENT);
  dc.SetTextColor(0x909090);
  if (width >= 24) dc.DrawText(std::to_wstring(number), all, DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_END_ELLIPSIS);
  return dc.picture();
}
