// Reads published plots for graphics/page_file.cpp: a program of its own, so that no file can harm a drawing or hold it
// up. The words of a request are those of platform/pdf/pages.cpp.
#include <unistd.h>

#include "core/path.h"
#include "core/sandbox.h"
#include "dwf/plot_file.h"
#include "graphics/page_file.h"

// The last file stays open: its pages are requested in many tiles.
static std::string lastState;
static auto& last = *new std::unique_ptr<PlotFile>;  // never freed: the libraries end sooner

// The key joins the first word, which is the password, with the state of the file. The same file
// with another password is therefore opened anew, and the zero byte keeps the two parts apart.
static ReaderEnd openFile(const ReaderRequest& request) {
  const std::string state = request.words[0] + '\0' + request.stateOfFile();
  if (last && state == lastState) return kDone;
  // The old file is released before the new one is read, so that both never take memory at once.
  // It also means that a failed opening leaves `last` null, and a matching `lastState` alone is
  // not enough to reuse it.
  last = nullptr;
  lastState = state;
  std::string bytes;
  char some[1 << 16];
  for (ssize_t count; (count = read(request.file, some, sizeof some)) > 0;) bytes.append(some, size_t(count));
  ReaderEnd result;
  last = PlotFile::open(std::move(bytes), fromUtf8(request.words[0]), result);
  return result;
}

static void describe(std::string& told) {
  // Must run before the loop, because reading the pages can still set their `isDamaged`.
  const std::vector<OdString>& layers = last->layers();  // reads the pages
  const auto line = [](OdString text) {
    // A line break within a name would otherwise begin a line of its own in the answer.
    std::ranges::replace_if(
        text, [](wchar_t c) { return c < L' '; }, L' ');
    return utf8(text) + '\n';
  };
  for (const PlotFile::Page& page : last->pages()) {
    told += line(formatText(L"page 0 0 %.17g %.17g %d %s", page.width, page.height, page.units, page.name));
    if (page.isDamaged) told += "damaged\n";
    for (const OdString& name : page.otherNames) told += line(L"called " + name);
  }
  for (const OdString& layer : layers) told += line(L"layer 1 " + layer);
}

// `words` begins after the password: 0 is the page, 1 and 2 are the size in pixels, 3 the layers,
// 4 to 9 the look. answer() has checked the count, so these indices exist.
static bool draw(const std::string* words, const ReaderRequest& request) {
  const auto number = [&](int word) { return std::atof(words[word].c_str()); };
  PageLook look;
  look.columns = std::max(1., number(6));
  look.rows = std::max(1., number(7));
  look.column = number(8);
  look.row = number(9);
  PageLight light;
  if (number(4) > 0) light.thinnestLine = number(4);
  light.isForDark = number(5) != 0;
  // One character for each layer number: "101" turns off layer 1 only, and an empty word leaves
  // all of them on.
  for (char layer : words[3]) light.layersOn.push_back(layer == '1');

  const size_t index = size_t(std::max(0., number(0)));
  if (index >= last->pages().size()) return false;
  const PlotFile::Page& page = last->pages()[index];
  Pixels pixels(std::max(1, int(number(1))), std::max(1, int(number(2))));
  const double width = page.width / look.columns, height = page.height / look.rows;
  // Rows count from the top while paper coordinates go up: on a page 12 high with 3 rows, row 0
  // shows 8 to 12 and row 2 shows 0 to 4.
  const OdGePoint2d corner(width * look.column, page.height - height * look.row);
  const OdGeExtents2d shown{{corner.x, corner.y - height}, {corner.x + width, corner.y}};
  return last->draw(index, shown, light, pixels) &&
         request.fillMemory(pixels.argb.data(), pixels.argb.size() * sizeof(uint32_t));
}

static ReaderEnd answer(const ReaderRequest& request, std::string& told) {
  constexpr size_t toTell = 1, toDraw = 12;
  const std::vector<std::string>& words = request.words;
  if (words.size() != toTell && words.size() != toDraw) return kUnreadable;
  try {
    if (const ReaderEnd result = openFile(request); result != kDone) return result;
    if (words.size() == toDraw) return draw(&words[toTell], request) ? kDone : kUnreadable;
    describe(told);
    return kDone;
  } catch (const std::exception&) {  // it would take too much memory
    // An exception may leave the file half read, with its layers already marked as known. Dropping
    // it makes the next request open it again.
    last = nullptr;
    told.clear();
    return kUnreadable;
  }
}

int main() {
  constexpr size_t mostPixels = size_t(1) << 27;
  limitResources(size_t(4) << 30, 0, mostPixels * sizeof(uint32_t));
  // A std::string must not be made from a null pointer, which getenv() returns if the variable is
  // not set.
  const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "/nowhere";
  enterSandbox({"/usr", "/lib", "/lib64", "/etc/ld.so.cache", "/etc/fonts", "/var/cache/fontconfig", "/dev/null",
                "/dev/urandom", programFolder(), resourceFolder(), home + "/.fonts", home + "/.local/share/fonts",
                home + "/.config/fontconfig", home + "/.cache/fontconfig"});
  constexpr int longest = 30;  // seconds
  return answerRequests(longest, answer);
}
