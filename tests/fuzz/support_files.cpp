// Files that a drawing brings along: linetypes, multiline styles, plot style tables, states of layers.
#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"
#include "database/database.h"
#include "database/styles/layer_states.h"
#include "database/styles/linetype_file.h"
#include "database/styles/mline_style.h"
#include "plot/plot_style_table.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // One folder and one path serve the whole process; each run writes over the file of the run
  // before.
  static const TemporaryFolder folder(L"fuzz");
  static const OdString path = joinPath(folder.path(), L"file");
  writeFile(path, std::string_view(reinterpret_cast<const char*>(data), size));
  OdDbDatabase drawing;
  // The readers take a path instead of bytes, so each of them tries the same file, whatever its
  // kind.
  drawing.loadLineTypeFile(L"*", path);
  readMlineStyles(path, drawing);
  std::vector<PlotStyle> styles;
  readPlotStyles(drawing, path, styles);
  OdDbLayerStateManager states(&drawing);
  // The name comes from the import, so a state is restored only after that went well.
  if (OdString name; states.importLayerState(path, name) == eOk) states.restoreLayerState(name);
  return 0;
}
