// Measures selections in a drawing with many lines: bench-selecting [COUNT]
#include <cstdlib>

#include "bench/measure.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "editor/input_queue.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "entities/line.h"

int main(int count, char** arguments) {
  const int lines = count > 1 ? std::atoi(arguments[1]) : 100000, columns = int(std::sqrt(double(lines)));
  KvApDocument* document = kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Drawing");
  showCommandLine([](const OdString&) {});
  {
    auto block = open<OdDbBlockTableRecord>(document->database()->getModelSpaceId(), OdDb::kForWrite);
    for (int i = 0; i < lines; ++i) {
      const OdGePoint3d from(i % columns * 3, i / columns * 3, 0);
      block->appendOdDbEntity(std::make_unique<OdDbLine>(from, from + OdGeVector3d(2, i % 3, 0)));
    }
  }
  SelectionSet set;
  auto select = [&](const char* what, const wchar_t* typed) {
    document->input().type(typed);
    measure(what, [&] { kvedSSGet(L":L:C:P", set); });
    std::printf("%24d selected\n", set.length());
  };
  select("first pick", L"1,0\n\n");
  select("pick", L"1,0\n\n");
  select("all", L"ALL\n\n");
  select("window over all", L"-100,-100 999999,999999\n\n");
  select("small window", L"-10,-10 20,20\n\n");
  measure("filter by colour", [&] { kvedSSGet(L"X", set, {{62, 256}}); });
  kvDocManagerPtr()->close(document);
}
