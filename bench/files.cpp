// Measures saving and opening a drawing with many lines in each format: bench-files [lines]
#include <malloc.h>

#include <chrono>
#include <cstdio>
#include <filesystem>

#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "entities/line.h"

static double secondsOf(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

static double megabytesInUse() { return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6; }

int main(int count, char** arguments) {
  const int lines = count > 1 ? std::atoi(arguments[1]) : 1000000;
  std::string folder = std::filesystem::temp_directory_path() / "bench-files-XXXXXX";
  if (!mkdtemp(folder.data())) {
    std::perror(folder.c_str());
    return 1;
  }
  OdDbDatabase drawing(true, true);
  std::printf("%d lines\n%-14s %8.2f s\n", lines, "made", secondsOf([&] {
                auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
                for (int i = 0; i < lines; ++i) {
                  const OdGePoint3d start(i % 1000 * 1.1, i / 1000 * 0.7, 0);
                  space->appendOdDbEntity(std::make_unique<OdDbLine>(start, start + OdGeVector3d(1, 0.3, 0)));
                }
              }));
  struct {
    const char* name;
    int precision;
  } forms[] = {{"drawing.dwg", 0}, {"text.dxf", 16}, {"binary.dxf", -1}};
  int failures = 0;
  for (auto form : forms) {
    const OdString path = fromUtf8(folder + "/" + form.name);
    const bool isDxf = std::string(form.name).ends_with("dxf");
    OdResult saved = eOk, opened = eOk;
    const double saving = secondsOf([&] {
      saved = isDxf ? drawing.dxfOut(path, form.precision, OdDb::k2018) : drawing.saveAs(path, false, OdDb::k2018);
    });
    const double before = megabytesInUse();
    auto back = std::make_unique<OdDbDatabase>(false, true);
    const double opening = secondsOf([&] { opened = isDxf ? back->dxfIn(path) : back->readDwgFile(path); });
    const int entities = oddbEntCountInBlockTable(back->getModelSpaceId());
    std::printf("%-14s %8.2f s saved %8.2f s opened %8.1f MB file %8.1f MB in memory\n", form.name, saving, opening,
                double(std::filesystem::file_size(folder + "/" + form.name)) / 1e6, megabytesInUse() - before);
    if (saved || opened || entities != lines) {
      ++failures;
      std::printf("FAILED: %d %d %d\n", saved, opened, entities);
    }
  }
  std::filesystem::remove_all(folder);
  return failures;
}
