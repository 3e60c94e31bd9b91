// Measures the delay while the user orbits shaded and hidden views: bench-turning FILE.dxf
#include <malloc.h>
#include <time.h>

#include <algorithm>
#include <cstdio>

#include "core/path.h"
#include "database/database.h"
#include "entities/picture.h"

static size_t hashOf(size_t hash, const Pixels& picture) {
  for (uint32_t argb : picture.argb) hash = (hash ^ argb) * 1099511628211u;
  return hash;
}

int main(int count, char** arguments) {
  constexpr int width = 1600, height = 900;
  const int turns = count > 3 ? std::atoi(arguments[3]) : 12;
  constexpr int megabyte = 1 << 20;  // same allocator settings as in the program
  mallopt(M_TOP_PAD, 64 * megabyte);
  mallopt(M_TRIM_THRESHOLD, 256 * megabyte);
  mallopt(M_MMAP_THRESHOLD, 32 * megabyte);
  OdDbDatabase drawing(false, true);
  if (count < 2 || drawing.dxfIn(fromUtf8(arguments[1])) != eOk) {
    std::puts("bench-turning FILE.dxf");
    return 1;
  }
  const OdDbObjectId space = drawing.getModelSpaceId();
  using Change = void (*)(OdGsView&);
  const std::pair<const char*, Change> looks[] = {
      {"hidden", [](OdGsView& view) { view.setMode(OdGsView::kHiddenLine); }},
      {"shaded", [](OdGsView& view) { view.setMode(OdGsView::kGouraudShaded); }},
      {"shaded with edges", [](OdGsView& view) { view.setMode(OdGsView::kGouraudShadedWithWireframe); }},
      {"flat", [](OdGsView& view) { view.setMode(OdGsView::kFlatShaded); }},
      {"conceptual",
       [](OdGsView& view) {
         view.setMode(OdGsView::kGouraudShadedWithWireframe);
         view.faces->lighting = FaceStyle::kWarmToCool;
         view.faces->hasIsolines = false;
         view.faces->smoothBend = 1;
       }},
      {"X-ray",
       [](OdGsView& view) {
         view.setMode(OdGsView::kGouraudShadedWithWireframe);
         view.faces->alpha = 128;
         view.faces->hasIsolines = false;
       }},
      {"sketchy",
       [](OdGsView& view) {
         view.setMode(OdGsView::kHiddenLine);
         view.faces->hasIsolines = false;
         view.faces->jitter = 1;
         view.faces->overhang = 6;
       }},
  };
  for (const bool isPerspective : {false, true}) {
    if (isPerspective && count > 3) continue;
    for (const auto& [name, change] : looks) {
      if (count > 2 && std::string_view(name) != arguments[2]) continue;
      std::vector<double> times;
      size_t hash = 14695981039346656037u;
      for (int i = 0; i <= turns; ++i) {
        OdGsView view = viewOfAll(space, width, height);
        const double far = view.fieldWidth() * 3, angle = 0.7 + 0.02 * i;
        const OdGeVector3d towards(std::cos(angle), -std::sin(angle), 0.6 + 0.01 * i);
        view.setView(view.target() + towards * far, view.target(), OdGeVector3d::kZAxis, view.fieldWidth(),
                     view.fieldHeight(), isPerspective);
        change(view);
        const clock_t start = clock();
        const Pixels picture = drawPicture(view, space, width, height);
        if (i) times.push_back(double(clock() - start) * 1000 / CLOCKS_PER_SEC);
        hash = hashOf(hash, picture);
      }
      std::ranges::sort(times);
      std::printf("%-20s %-12s median %7.1f, least %7.1f ms   %016zx\n", name, isPerspective ? "perspective" : "",
                  times[times.size() / 2], times[0], hash);
      std::fflush(stdout);
    }
  }
}
