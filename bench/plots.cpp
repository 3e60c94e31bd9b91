// Measures attaching and showing a published plot with many lines: bench-plots [lines | FILE.dwf]
// The reader program must be built in the same folder: tools/build plotpages bench-plots
#include "core/path.h"
#include "core/temporary_folder.h"
#include "graphics/page_file.h"
#include "graphics/pixels.h"
#include "measure.h"

// Polylines of three pieces that cover a large sheet, as walls and hatches do.
static std::string plotOf(int lines) {
  std::string bytes =
      "(DWF V06.00)(PlotInfo show 0 in 36 24 0 0 36 24 ((0.0025 0 0)(0 0.0025 0)(0 0 1)))(Color 0,0,0,255)";
  uint32_t state = 1;
  const auto random = [&](int most) {
    state = state * 1664525 + 1013904223;
    return int((state >> 8) % uint32_t(most));
  };
  const auto add = [&](auto value) { bytes.append(reinterpret_cast<const char*>(&value), sizeof value); };
  for (int i = 0; i < lines; ++i) {
    bytes += 'O';
    add(int32_t(random(14000)));
    add(int32_t(random(9200)));
    bytes += "\x10\4";
    for (int step = 0; step < 8; ++step) add(int16_t(step < 2 ? 0 : random(200) - 100));
  }
  return bytes;
}

int main(int count, char** arguments) {
  const OdString given = count > 1 ? fromUtf8(arguments[1]) : OdString(L"100000");
  const int lines = std::atoi(utf8(given).c_str());
  const TemporaryFolder folder(L"plots");
  const OdString path = lines ? joinPath(folder.path(), L"plot.dwf") : given;
  if (lines) writeFile(path, plotOf(lines));

  std::shared_ptr<const PageFile> file;
  measure("open", [&] { file = openPages(plotReader, path); });
  if (!file) {
    std::puts("The file can't be read.");
    return 1;
  }
  Pixels page(2048, 2048);
  for (const char* what : {"whole page", "whole page again"}) measure(what, [&] { file->draw(0, {}, page); });
  for (double parts : {2, 16, 256}) {
    const std::string what = "a part of 1/" + std::to_string(int(parts));
    measure(what.c_str(), [&] {
      file->draw(0, {}, page,
                 {.thinnestLine = 1, .columns = parts, .rows = parts, .column = parts / 2, .row = parts / 2});
    });
  }
  return 0;
}
