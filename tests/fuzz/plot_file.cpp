// Plotter files: every point that arrives lies somewhere.
#include "exchange/plot_file.h"

namespace {

// Takes what the plot reader draws and keeps nothing of it. A coordinate that is not a number ends
// the process, which the fuzzer reports as a crash.
struct Paper final : CTARNInputInterface {
  void setPen(const PlotPen&) override {}
  void addPolyline(const std::vector<OdGePoint2d>& points) override {
    for (const OdGePoint2d& point : points) {
      if (std::isnan(point.x) || std::isnan(point.y)) abort();
    }
  }
  void beginPolygon() override {}
  void endPolygon() override {}
  void fillPolygon() override {}
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  Paper paper;
  // Reported faults are dropped, since damaged files are the normal case here.
  CFilePLT(bytes, paper, [](PlotFault, const std::string&) {}).read();
  return 0;
}
