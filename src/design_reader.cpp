// Reads design files for graphics/page_file.cpp: a program of its own, so that no file can harm a drawing or hold it
// up. The words of a request are those of platform/pdf/pages.cpp.
#include <unistd.h>

#include <cstdlib>

#include "core/path.h"
#include "core/sandbox.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "database/symbol_tables.h"
#include "dgn/convert.h"
#include "entities/picture.h"
#include "entities/spatial_index.h"
#include "graphics/canvas.h"
#include "graphics/page_file.h"

// The last file stays open: its page comes in many parts. It is converted in master units.
static std::string lastState;
static auto& drawing = *new std::unique_ptr<OdDbDatabase>;  // never freed: the libraries end sooner

// Makes `drawing` match the file of the request. As long as the state of the file is the same, the
// parts of a page share one conversion. The old drawing is freed before the new file is read, so
// the two never fill memory together. After a failure `drawing` is null, and the next request
// tries again.
static bool read(const ReaderRequest& request) {
  const std::string state = request.stateOfFile();
  if (drawing && state == lastState) return true;
  drawing = nullptr;
  lastState = state;
  std::string bytes;
  char some[1 << 16];
  for (ssize_t count; (count = ::read(request.file, some, sizeof some)) > 0;) bytes.append(some, size_t(count));
  DesignFile file;
  DgnLeftOut leftOut;
  if (file.readBytes(std::move(bytes)) == DesignFile::kRead) drawing = drawingFromDgn(file, {}, nullptr, leftOut);
  return drawing != nullptr;
}

// tell() lists the layers in this order and draw() matches its switches by position, so both must
// use this function. Layer zero is left out of both.
static OdDbObjectIdArray layers() {
  OdDbObjectIdArray layers;
  for (OdDbObjectId id : drawing->getSymbolTable(drawing->getLayerTableId())->newIterator())
    if (id != drawing->getLayerZeroId()) layers.append(id);
  return layers;
}

// The page is never empty, so draw() can divide it into parts. Extents of 400 x 100 get a border
// of 400 / 200 = 2 on each side and become 404 x 104. A single point becomes a page of 1 x 1.
static OdGeExtents2d pageBox() {
  const OdGeExtents3d box = extentsOf(drawing->getModelSpaceId());
  if (!box.isValid()) return {{0, 0}, {1, 1}};
  OdGePoint2d least = box.minPoint.convert2d(), most = box.maxPoint.convert2d();
  const OdGeVector2d size = most - least;
  const double longer = std::max(size.x, size.y), around = longer > 0 ? longer / 200 : 0.5;  // so that no border is cut
  return {least - OdGeVector2d(around, around), most + OdGeVector2d(around, around)};
}

static void tell(std::string& told) {
  const OdGeExtents2d box = pageBox();
  // 17 significant digits bring a double back unchanged when the text is read again.
  told = utf8(formatText(L"page %.17g %.17g %.17g %.17g %d Model\n", box.minPoint.x, box.minPoint.y, box.maxPoint.x,
                         box.maxPoint.y, int(drawing->insunits())));
  for (OdDbObjectId id : layers()) told += utf8(formatText(L"layer 1 %s\n", open<OdDbLayerTableRecord>(id)->getName()));
}

// `words` begins behind the first word of the request, so the twelve words that answer() demands
// make the indices 0 to 10 valid.
static bool draw(const std::string* words, const ReaderRequest& request) {
  const auto number = [&](int word) { return std::atoi(words[word].c_str()); };
  const std::string& layersOn = words[3];
  const OdDbObjectIdArray all = layers();
  // The switches are set for each request, because the open drawing still has those of the
  // previous one.
  for (size_t i = 0; i < all.size() && i < layersOn.size(); ++i)
    open<OdDbLayerTableRecord>(all[i], OdDb::kForWrite)->setIsOff(layersOn[i] == '0');
  PageLook look;
  const auto place = [&](int word) { return std::atof(words[word].c_str()); };
  look.columns = std::max(1., place(6));
  look.rows = std::max(1., place(7));
  look.column = place(8);
  look.row = place(9);
  look.isPrinted = number(10);

  Pixels pixels(number(1), number(2));
  const OdGeExtents2d page = pageBox();
  // Rows count downwards from the top edge. On a page 404 wide with 4 columns, column 1 begins 101
  // to the right of the left edge.
  const double width = (page.maxPoint.x - page.minPoint.x) / look.columns,
               height = (page.maxPoint.y - page.minPoint.y) / look.rows;
  const OdGePoint3d corner(page.minPoint.x + width * look.column, page.maxPoint.y - height * look.row, 0),
      other(corner.x + width, corner.y - height, 0);
  OdGsView view;
  view.setSize(pixels.width, pixels.height);
  view.zoomExtents({corner.x, other.y, 0}, {other.x, corner.y, 0}, 1);
  PictureOptions options;
  options.background = number(5) ? 0xFF000000 : 0xFFFFFFFF;
  if (const double thinnest = std::atof(words[4].c_str()); thinnest > 0) options.thinnestLine = thinnest;
  if (look.isPrinted) {
    options.lineWeights = true;
    // 300 dots per inch, about 11.8 pixels per millimetre.
    options.pixelsPerMillimetre = 300 / 25.4;
  }
  Canvas canvas(pixels);
  drawBlock(canvas, view, drawing->getModelSpaceId(), options);
  return canvas.finish() && request.fillMemory(pixels.argb.data(), pixels.argb.size() * sizeof(uint32_t));
}

static ReaderEnd answer(const ReaderRequest& request, std::string& told) {
  constexpr size_t toTell = 1, toDraw = 12;
  const std::vector<std::string>& words = request.words;
  // A wrong number of words is turned down before the file is touched. One word asks for the
  // description of the page, twelve ask for a picture.
  if ((words.size() != toTell && words.size() != toDraw) || !read(request)) return kUnreadable;
  if (words.size() == toTell) {
    tell(told);
    return kDone;
  }
  return draw(&words[toTell], request) ? kDone : kUnreadable;
}

int main() {
  constexpr size_t mostPixels = size_t(1) << 27;
  // 2^27 pixels of 4 bytes each are 512 MB. The limits and the sandbox must be in place before
  // answerRequests, since that is where files get read.
  limitResources(size_t(4) << 30, 0, mostPixels * sizeof(uint32_t));
  // A std::string must not be made from a null pointer, so a missing HOME needs a substitute.
  const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "/nowhere";
  enterSandbox({"/usr", "/lib", "/lib64", "/etc/ld.so.cache", "/etc/fonts", "/var/cache/fontconfig", "/dev/null",
                "/dev/urandom", programFolder(), resourceFolder(), home + "/.fonts", home + "/.local/share/fonts",
                home + "/.config/fontconfig", home + "/.cache/fontconfig"});
  constexpr int longest = 120;  // seconds: nobody waits for what the screen shows
  return answerRequests(longest, answer);
}
