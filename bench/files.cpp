// Measures saving and opening a drawing with many objects of the usual kinds, and saving it again after a small change,
// in each format, or only in one: bench-files [objects [2013.dwg]]
#include <malloc.h>

#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "blocks/block_reference.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/files/drawing_files.h"
#include "database/symbol_tables.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/text.h"

static double secondsOf(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

static double megabytesInUse() { return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6; }

static std::unique_ptr<OdDbEntity> entityAt(int number, const OdGePoint3d& place, OdDbObjectId block) {
  switch (number % 8) {
    case 0:
      return std::make_unique<OdDbCircle>(place, OdGeVector3d::kZAxis, 0.3);
    case 1:
      return std::make_unique<OdDbArc>(place, 0.4, 0.5, 2.5);
    case 2: {
      auto polyline = std::make_unique<OdDbPolyline>();
      for (int i = 0; i < 6; ++i) polyline->addVertexAt(i, {place.x + i * 0.1, place.y + i % 2 * 0.1}, i % 3 * 0.2);
      return polyline;
    }
    case 3:
      return std::make_unique<OdDbText>(place, formatText(L"Room %d", number), OdDbObjectId(), 0.2);
    case 4:
      return std::make_unique<OdDbBlockReference>(place, block);
    default:
      return std::make_unique<OdDbLine>(place, place + OdGeVector3d(1, 0.3, 0));
  }
}

int main(int count, char** arguments) {
  const int objects = count > 1 ? std::atoi(arguments[1]) : 1000000;
  std::string folder = std::filesystem::temp_directory_path() / "bench-files-XXXXXX";
  if (!mkdtemp(folder.data())) {
    std::perror(folder.c_str());
    return 1;
  }
  OdDbDatabase drawing(true, true);
  std::printf("%d objects\n%-12s %6.2f s\n", objects, "made", secondsOf([&] {
                auto made = std::make_unique<OdDbBlockTableRecord>();
                made->setName(L"Door");
                made->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 1, 0)));
                const OdDbObjectId block = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(made))->objectId();
                auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
                for (int i = 0; i < objects; ++i)
                  space->appendOdDbEntity(entityAt(i, {i % 1000 * 1.1, i / 1000 * 0.7, 0}, block));
              }));
  struct {
    const char* name;
    std::function<OdResult(OdDbDatabase& drawing, const OdString& path)> save;
  } forms[] = {
      {"2018.dwg", [](OdDbDatabase& from, const OdString& path) { return from.saveAs(path, false, OdDb::k2018); }},
      {"2013.dwg", [](OdDbDatabase& from, const OdString& path) { return from.saveAs(path, false, OdDb::k2013); }},
      {"2007.dwg", [](OdDbDatabase& from, const OdString& path) { return from.saveAs(path, false, OdDb::k2007); }},
      {"2000.dwg", [](OdDbDatabase& from, const OdString& path) { return from.saveAs(path, false, OdDb::k2000); }},
      {"working.copy", [](OdDbDatabase& from, const OdString& path) { return savePacked(from, path); }},
      {"text.dxf", [](OdDbDatabase& from, const OdString& path) { return from.dxfOut(path, 16, OdDb::k2018); }},
      {"binary.dxf", [](OdDbDatabase& from, const OdString& path) { return from.dxfOut(path, -1, OdDb::k2018); }},
  };
  int failures = 0;
  for (const auto& form : forms) {
    if (count > 2 && std::strcmp(arguments[2], form.name)) continue;
    const OdString path = fromUtf8(folder + "/" + form.name);
    OdResult saved = eOk, opened = eOk, savedAgain = eOk;
    const double saving = secondsOf([&] { saved = form.save(drawing, path); }), before = megabytesInUse();
    auto back = std::make_unique<OdDbDatabase>(false, true);
    const double opening = secondsOf([&] { opened = readDrawingFile(*back, path); });
    const double megabytes = megabytesInUse() - before;
    const int entities = oddbEntCountInBlockTable(back->getModelSpaceId());
    open<OdDbBlockTableRecord>(back->getModelSpaceId(), OdDb::kForWrite)
        ->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 1, 0)));
    const double again = secondsOf([&] { savedAgain = form.save(*back, path); });
    std::printf("%-12s %6.2f s saved %6.2f s opened %6.2f s saved again %7.1f MB file %7.1f MB in memory\n", form.name,
                saving, opening, again, double(std::filesystem::file_size(folder + "/" + form.name)) / 1e6, megabytes);
    if (saved || opened || savedAgain || entities != objects) {
      ++failures;
      std::printf("FAILED: %d %d %d %d\n", saved, opened, savedAgain, entities);
    }
    std::filesystem::remove(folder + "/" + form.name);
  }
  std::filesystem::remove_all(folder);
  return failures;
}
