#include "plot/plot_style_table.h"

#include <zlib.h>

#include "core/path.h"
#include "services/folders.h"

namespace {

constexpr std::string_view mark = "PIAFILEVERSION_";
constexpr size_t headSize = 60, largest = 16 << 20;

// Behind a line that names the format the text is compressed, or stands as it is.
bool unpack(const std::string& bytes, std::string& text) {
  const std::string_view firstLine = std::string_view(bytes).substr(0, bytes.find('\n'));
  if (!firstLine.starts_with(mark)) return false;
  if (firstLine.find("compress") == firstLine.npos) {
    text = bytes.substr(firstLine.size());
    return true;
  }
  if (bytes.size() <= headSize) return false;
  text.resize(std::min(largest, (bytes.size() - headSize) * 1024));
  uLongf size = text.size();
  const int result = uncompress(reinterpret_cast<Bytef*>(text.data()), &size,
                                reinterpret_cast<const Bytef*>(bytes.data() + headSize), bytes.size() - headSize);
  text.resize(result == Z_OK ? size : 0);
  return result == Z_OK;
}

// plot_style{
//  0{
//   name="Normal
std::vector<OdString> namesIn(std::string_view text) {
  constexpr std::string_view namePart = "name=\"";
  std::vector<OdString> names;
  int depth = 0;
  bool inStyles = false;
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find('\n', at), text.size());
    std::string_view line = text.substr(at, end - at);
    at = end + 1;
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    while (!line.empty() && (line.back() == '\r' || line.back() == '\0')) line.remove_suffix(1);
    if (inStyles && depth == 2 && line.starts_with(namePart)) {
      names.push_back(fromUtf8(line.substr(namePart.size())).trimRight(L"\""));
    } else if (line == "}") {
      --depth;
    } else if (line.ends_with('{') && line.find('=') == line.npos) {
      if (depth++ == 0) inStyles = line == "plot_style{";
    }
  }
  return names;
}

}  // namespace

bool readPlotStyleNames(const OdString& file, OdArray<OdString>& names) {
  OdString folders;
  kvedGetEnv(L"PrinterStyleSheetDir", folders);
  std::vector<OdString> places = SplitPahtUseSemicolon(folders);
  if (isAbsolutePath(file)) places = {L""};
  for (const OdString& folder : places) {
    std::string bytes, text;
    if (!readFile(joinPath(folder, file), bytes)) continue;
    if (!unpack(bytes, text)) return false;
    names = namesIn(text);
    return true;
  }
  return false;
}
