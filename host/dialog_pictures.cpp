#include "dialog_pictures.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include "core/path.h"
#include "core/writing_failed.h"
#include "graphics/image_file.h"
#include "windows/device_context.h"
#include "windows/dialog.h"
#include "windows/dialog_template.h"
#include "windows/painter.h"

namespace {

struct Picture {
  OdString name;
  Pixels pixels;
};

constexpr int gap = 16, nameHeight = 20, sheetWidth = 2400;

std::vector<std::filesystem::path> layoutFiles(const std::string& layouts) {
  std::vector<std::filesystem::path> files;
  if (!std::filesystem::is_directory(layouts)) return {layouts};
  for (const auto& entry : std::filesystem::recursive_directory_iterator(layouts))
    if (entry.path().extension() == ".dlg") files.push_back(entry.path());
  std::sort(files.begin(), files.end());
  return files;
}

// A file may contain several dialogs, with comments before them.
std::vector<std::string> dialogsOf(const std::string& text) {
  std::vector<std::string> dialogs;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with("dialog ")) dialogs.emplace_back();
    if (!dialogs.empty()) dialogs.back() += line + "\n";
  }
  return dialogs;
}

Pixels pictureOf(const std::shared_ptr<const DialogTemplate>& layout) {
  CDialog dialog;
  if (!dialog.CreateFrom(layout)) return {};
  dialog.ShowWindow(SW_SHOW);
  return renderWindow(dialog.m_hWnd);
}

// Arranges the images in rows, highest first, to save space.
Pixels sheetOf(std::vector<Picture> pictures) {
  std::stable_sort(pictures.begin(), pictures.end(),
                   [](const Picture& a, const Picture& b) { return a.pixels.height > b.pixels.height; });
  std::vector<CPoint> places;
  int x = gap, y = gap, rowHeight = 0, width = 0;
  for (const Picture& picture : pictures) {
    if (x > gap && x + picture.pixels.width + gap > sheetWidth) {
      x = gap;
      y += rowHeight + gap;
      rowHeight = 0;
    }
    places.push_back({x, y});
    x += picture.pixels.width + gap;
    width = std::max(width, x);
    rowHeight = std::max(rowHeight, picture.pixels.height + nameHeight);
  }
  Pixels sheet(width, y + rowHeight + gap, 0xFFC8D0D8);
  CDC dc(sheet);
  dc.SetBkMode(TRANSPARENT);
  for (size_t i = 0; i < pictures.size(); ++i) {
    dc.TextOut(places[i].x, places[i].y, dc.Shortened(pictures[i].name, pictures[i].pixels.width));
    dc.DrawPicture(pictures[i].pixels, places[i] + CPoint{0, nameHeight});
  }
  return sheet;
}

}  // namespace

OdString saveDialogPictures(const std::string& layouts, const OdString& path) {
  std::vector<Picture> pictures;
  for (const auto& file : layoutFiles(layouts)) {
    std::ifstream in(file);
    std::stringstream text;
    if (!in || !(text << in.rdbuf())) return formatText(L"%s cannot be read", fromUtf8(file.string()));
    for (const std::string& dialog : dialogsOf(text.str())) {
      const auto layout = readDialogTemplate(fromUtf8(dialog));
      if (!layout) return formatText(L"%s contains an error", fromUtf8(file.string()));
      pictures.push_back({formatText(L"%d  %s", layout->number, fromUtf8(file.string())), pictureOf(layout)});
    }
  }
  if (pictures.empty()) return formatText(L"No layout files found in %s", fromUtf8(layouts));
  const Pixels result = pictures.size() == 1 ? pictures[0].pixels : sheetOf(std::move(pictures));
  return saveImage(path, result) ? OdString() : writingFailed(path);
}
