/*
 * Opens a published plot from memory, lists its pages and layers, and draws a part of a page.
 * open() chooses between an old file, which is parsed at once, and two kinds of packages, for
 * which only the pages and their sources are noted. The sources are parsed by readPage() when a
 * page is drawn or the layers are wanted. `pages_` and `sources_` share their indices, which are
 * also the keys of the cache `pictures_`, while `layers_` and `fonts_` serve all pages. Each
 * picture has a matrix to the paper, which draw() combines with the one from the paper to the
 * pixels.
 */
#include "dwf/plot_file.h"

#include "core/path.h"
#include "database/insertion_units.h"
#include "dwf/embedded_image.h"
#include "dwf/fixed_page.h"
#include "dwf/markup.h"

namespace {

// Values of OdDb::UnitsValue, to which draw() casts the units of a page.
constexpr int inches = 1, millimetres = 4;
// Finite, since infinity times a zero in a matrix would give NaN in transformed().
constexpr double unlimited = 1e15;
constexpr OdGeExtents2d everywhere{{-unlimited, -unlimited}, {unlimited, unlimited}};

// Makes the keys of `parts_`, so that references match in spite of case, kind of slash or a
// leading slash: "/Documents\1.FPAGE" becomes "documents/1.fpage". The archive is still asked for
// the name it gave itself, which is the value in `parts_`.
OdString comparable(const OdString& name) {
  OdString text = name.lower();
  std::ranges::replace(text, L'\\', L'/');
  text.trimLeft(L"/");
  return text;
}

// left, bottom, right, top
OdGeExtents2d boxIn(std::string_view text) {
  const std::vector<double> sides = numbersIn(text);
  // A missing or incomplete clip limits nothing.
  if (sides.size() < 4) return everywhere;
  return {{sides[0], sides[1]}, {sides[2], sides[3]}};
}

// Boxes that lie apart give a minimum above the maximum; correctRotated() relies on isValid() to
// notice this.
OdGeExtents2d commonPart(const OdGeExtents2d& a, const OdGeExtents2d& b) {
  return {{std::max(a.minPoint.x, b.minPoint.x), std::max(a.minPoint.y, b.minPoint.y)},
          {std::min(a.maxPoint.x, b.maxPoint.x), std::min(a.maxPoint.y, b.maxPoint.y)}};
}

// Takes all four corners, because a matrix that rotates or mirrors changes which of them are the
// outermost.
OdGeExtents2d transformed(const OdGeExtents2d& box, const cairo_matrix_t& matrix) {
  OdGeExtents2d result;
  for (double x : {box.minPoint.x, box.maxPoint.x})
    for (double y : {box.minPoint.y, box.maxPoint.y}) {
      OdGePoint2d corner(x, y);
      cairo_matrix_transform_point(&matrix, &corner.x, &corner.y);
      result.addPoint(corner);
    }
  return result;
}

// In rotated plots an axis may be counted down from the largest number, which not every matrix takes into account.
// Corrects the matrix if nothing would be visible on the paper.
void correctRotated(cairo_matrix_t& toPaper, const OdGeExtents2d& drawn, const OdGeExtents2d& area) {
  constexpr double largest = 2147483647, large = largest / 2;
  if (!drawn.isValid() || commonPart(transformed(drawn, toPaper), area).isValid()) return;
  const double width = area.maxPoint.x - area.minPoint.x, height = area.maxPoint.y - area.minPoint.y;
  // Finds where an axis of the picture starts. `across` and `up` are the shares of this axis in
  // paper x and y; the larger one tells which side of the paper it runs along, and thus how many
  // picture units fit there. With a height of 10 and a factor of 0.001 these are 10000, so an axis
  // counted down starts at 2147473647. Axes with small numbers stay at 0.
  const auto start = [&](double least, double across, double up) {
    const double length = std::abs(across) > std::abs(up) ? width / std::abs(across) : height / std::abs(up);
    return least > large ? largest - length : 0;
  };
  // Cairo applies this shift before the rest of the matrix, so it is given in picture units.
  cairo_matrix_translate(&toPaper, -start(drawn.minPoint.x, toPaper.xx, toPaper.yx),
                         -start(drawn.minPoint.y, toPaper.xy, toPaper.yy));
}

}  // namespace

std::unique_ptr<PlotFile> PlotFile::open(std::string bytes, const OdString& password, ReaderEnd& result) {
  std::unique_ptr<PlotFile> file(new PlotFile);
  file->bytes_ = std::move(bytes);
  // Stays the answer unless one of the readers below succeeds.
  result = kUnreadable;
  // Sixteen characters are just enough for the header of 12 and the four of the archive signature
  // after it.
  const std::string_view start = std::string_view(file->bytes_).substr(0, 16);
  constexpr size_t header = 12;
  const bool isPackage = start.starts_with("PK") || (start.starts_with("(DWF V06.") && start.find("PK\3\4") == header);
  if (!isPackage) {
    if (file->readOldFile()) result = kDone;
  } else if (file->archive_.openInMemory(file->bytes_, password)) {
    // If two names differ only in case or slashes, emplace() keeps the first.
    for (const OdString& name : file->archive_.names()) file->parts_.emplace(comparable(name), name);
    if (file->parts_.contains(L"_rels/.rels") ? file->readFixedPages() : file->readPackage()) {
      result = kDone;
    } else if (const auto manifest = file->parts_.find(L"manifest.xml");
               manifest != file->parts_.end() && file->archive_.isEncrypted(manifest->second)) {
      result = kNeedsPassword;
    }
  }
  if (result != kDone) return nullptr;
  // Comes last, when the pages are in their final order: the earlier page keeps its name.
  file->makeNamesUnique();
  return file;
}

bool PlotFile::read(const OdString& name, std::string& bytes) {
  constexpr uint64_t most = uint64_t(512) << 20;  // a small file may unpack to any size
  const auto part = parts_.find(comparable(name));
  return part != parts_.end() && archive_.read(part->second, bytes, most);
}

// References find pages by name.
void PlotFile::makeNamesUnique() {
  std::set<OdString, LessNoCase> taken;
  for (Page& page : pages_) {
    if (page.name.trim().empty()) page.name = L"Model";
    const OdString name = page.name;
    // Every candidate is tested as well, without regard to case: "Plan", "plan", "Plan" become
    // "Plan", "plan (2)", "Plan (3)".
    for (int i = 2; !taken.insert(page.name).second; ++i) page.name = formatText(L"%s (%d)", name, i);
  }
}

// ---- Old files ----

bool PlotFile::readOldFile() {
  PlotSheet sheet;
  Picture picture{{}, {1, 0, 0, 1, 0, 0}, everywhere};
  if (!readCommandStream(bytes_, picture.content, layers_, sheet)) return false;
  // The only stream has been read. Otherwise layers() would call readPage(), which finds no
  // sources here, and replace the picture with nothing.
  knowsLayers_ = true;
  Page page{sheet.title, {}};
  page.isDamaged = sheet.isCutOff;
  if (sheet.paper) {
    page.width = sheet.paper->width;
    page.height = sheet.paper->height;
    page.units = sheet.paper->units;
    picture.toPaper = sheet.paper->matrix;
    picture.clip = {sheet.paper->least, sheet.paper->most};
    correctRotated(picture.toPaper, picture.content.box(), picture.clip);
  } else {
    // Without a paper the page is as large as the view or, failing that, as everything drawn. With
    // 100 units per drawing unit, a view from 200 to 1200 gives a width of 10 and a shift of -2,
    // so that its left edge lands on 0.
    const OdGeExtents2d shown = sheet.view ? *sheet.view : picture.content.box();
    if (!shown.isValid()) return false;
    const double scale = 1 / sheet.unitsPerDrawingUnit;
    page.width = (shown.maxPoint.x - shown.minPoint.x) * scale;
    page.height = (shown.maxPoint.y - shown.minPoint.y) * scale;
    page.units = 0;
    picture.toPaper = {scale, 0, 0, scale, -shown.minPoint.x * scale, -shown.minPoint.y * scale};
  }
  // Written as a negation so that NaN is refused too.
  if (!(page.width > 0) || !(page.height > 0)) return false;
  pages_.push_back(page);
  // An empty entry keeps `sources_` in step with `pages_`. The picture exists only in the cache,
  // which is never cleared here, as a single page cannot fill it.
  sources_.emplace_back();
  pictures_[0].push_back(std::move(picture));
  return true;
}

// ---- Packages ----

void PlotFile::takeDescriptor(const OdString& file, Page& page, std::vector<Source>* sources) {
  std::string bytes;
  pugi::xml_document document;
  if (!read(file, bytes) || !document.load_buffer(bytes.data(), bytes.size())) return;
  const pugi::xml_node root = document.document_element(), paper = childOf(root, "Paper");
  if (const std::string_view name = valueOf(root, "name"); !name.empty()) {
    // The former name is kept, so that references which use it can still find the page.
    page.otherNames.push_back(page.name);
    page.name = fromUtf8(name);
  }
  const auto number = [](std::string_view text, double usual) {
    const std::vector<double> numbers = numbersIn(text);
    return numbers.empty() ? usual : numbers[0];
  };
  page.order = number(valueOf(root, "plotOrder"), page.order);
  if (!sources) return;
  page.units = valueOf(paper, "units") == "mm" ? millimetres : inches;
  page.width = number(valueOf(paper, "width"), 0);
  page.height = number(valueOf(paper, "height"), 0);
  const OdGeExtents2d area = boxIn(valueOf(paper, "clip"));
  for (const pugi::xml_node& resource : childOf(root, "Resources").children()) {
    constexpr std::pair<std::string_view, Source::Kind> roles[] = {{"2d streaming graphics", Source::kStream},
                                                                   {"2d vector overlay", Source::kStream},
                                                                   {"2d vector markup", Source::kMarkup},
                                                                   {"raster overlay", Source::kImage},
                                                                   {"raster markup", Source::kImage}};
    const std::string_view role = valueOf(resource, "role");
    // A font is noted under both of its names; readPage() hands `fonts_` to the reader of command
    // streams.
    if (role == "font")
      for (const std::string_view name : {"logfontName", "canonicalName"})
        fonts_.add(fromUtf8(valueOf(resource, name)), fromUtf8(valueOf(resource, "href")));
    const auto known = std::ranges::find(roles, role, &std::pair<std::string_view, Source::Kind>::first);
    if (known == std::end(roles) || valueOf(resource, "show") == "false") continue;
    const std::vector<double> t = numbersIn(valueOf(resource, "transform"));
    Source source{known->second,
                  fromUtf8(valueOf(resource, "href")),
                  {1, 0, 0, 1, 0, 0},
                  boxIn(valueOf(resource, "clip")),
                  number(valueOf(resource, "zOrder"), 0)};
    // The transform is a 4 by 4 matrix in rows: 0, 1, 4 and 5 hold the scale and rotation in the
    // plane, 12 and 13 the shift. Shorter lists leave the identity.
    if (t.size() > 13) source.toPaper = {t[0], t[1], t[4], t[5], t[12], t[13]};
    // Markup keeps just its own clip and may thus lie outside the printed area.
    if (role.find("markup") == role.npos) source.clip = commonPart(source.clip, area);
    sources->push_back(source);
  }
}

void PlotFile::addPage(Page page, std::vector<Source> sources) {
  if (!(page.width > 0) || !(page.height > 0)) return;
  // Sources are drawn in this sequence, later ones on top. Being stable, the sort leaves those of
  // equal order as the file lists them.
  std::ranges::stable_sort(sources, {}, &Source::order);
  // A page goes behind those of the same order: a second page of order 2 added to 1, 2, 3 comes
  // third.
  const auto after = std::ranges::upper_bound(pages_, page.order, {}, &Page::order);
  // `sources_` has to be first, since inserting into `pages_` invalidates `after`.
  sources_.insert(sources_.begin() + (after - pages_.begin()), std::move(sources));
  pages_.insert(after, std::move(page));
}

bool PlotFile::readPackage() {
  std::string bytes;
  pugi::xml_document document;
  if (!read(L"manifest.xml", bytes) || !document.load_buffer(bytes.data(), bytes.size())) return false;
  for (const pugi::xml_node& section : childOf(document.document_element(), "Sections").children()) {
    if (!valueOf(section, "type").ends_with(".ePlot")) continue;
    const OdString name = fromUtf8(valueOf(section, "name")), title = fromUtf8(valueOf(section, "title"));
    Page page{title.empty() ? name : title, {name}};
    // Holds only if the descriptor has no plotOrder.
    page.order = double(pages_.size());
    std::vector<Source> sources;
    for (const pugi::xml_node& resource : childOf(section, "Toc").children())
      if (valueOf(resource, "role") == "descriptor")
        takeDescriptor(fromUtf8(valueOf(resource, "href")), page, &sources);
    addPage(std::move(page), std::move(sources));
  }
  return !pages_.empty();
}

// ---- Fixed pages ----

bool PlotFile::readFixedPages() {
  const auto load = [&](const OdString& name, pugi::xml_document& document) {
    std::string bytes;
    return read(name, bytes) && document.load_buffer(bytes.data(), bytes.size());
  };
  pugi::xml_document relations, sequence;
  OdString start;
  if (!load(L"_rels/.rels", relations)) return false;
  for (const pugi::xml_node& relation : relations.document_element().children())
    if (valueOf(relation, "Type").ends_with("/fixedrepresentation"))
      start = referredPart({}, fromUtf8(valueOf(relation, "Target")));
  if (!load(start, sequence)) return false;
  for (const pugi::xml_node& reference : sequence.document_element().children()) {
    const OdString file = referredPart(start, fromUtf8(valueOf(reference, "Source")));
    pugi::xml_document list;
    if (!load(file, list)) continue;
    for (const pugi::xml_node& content : list.document_element().children()) {
      if (!isNamed(content, "PageContent")) continue;
      const OdString part = referredPart(file, fromUtf8(valueOf(content, "Source")));
      std::string bytes;
      if (!read(part, bytes)) continue;
      pugi::xml_document markup;  // only the first tag, which contains the size
      // The result is ignored, as the cut markup is incomplete, but pugixml keeps what it parsed
      // before the error. If there is no such tag, everything is parsed. For an empty part both
      // limits are the largest size_t, and adding 1 wraps to a length of 0.
      markup.load_buffer(bytes.data(), std::min(bytes.find('>', bytes.find("FixedPage")), bytes.size() - 1) + 1);
      const pugi::xml_node root = markup.document_element();
      const std::vector<double> width = numbersIn(valueOf(root, "Width")), height = numbersIn(valueOf(root, "Height"));
      if (width.empty() || height.empty()) continue;
      constexpr double perInch = 96;
      Page page{formatText(L"Page %d", int(pages_.size()) + 1), {}, width[0] / perInch, height[0] / perInch};
      takeDescriptor(referredPart(part, L"descriptor.xml"), page, nullptr);
      // Replaces a plotOrder from the descriptor: here the sequence of the document counts.
      page.order = double(pages_.size());
      // Markup counts 96 units per inch and downwards from the top. On a page of 816 by 1056
      // units, 8.5 by 11 inches, y = 0 lands on 11 and y = 1056 on 0.
      addPage(page, {{Source::kStream, part, {1 / perInch, 0, 0, -1 / perInch, 0, page.height}, everywhere, 0}});
    }
  }
  return !pages_.empty();
}

void PlotFile::readFixedPage(const OdString& file, PagePicture& picture) {
  std::string markup, bytes;
  if (!read(file, markup)) return;
  FixedPageParts parts{[&](const OdString& name, std::string& content) { return read(name, content); }, {}, {}};
  // Layers are described in another part of the page's folder.
  const OdString folder = comparable(referredPart(file, {}));
  // `parts_` is sorted by comparable names, so everything in the folder is adjacent and starts at
  // the lower bound.
  for (auto part = parts_.lower_bound(folder); part != parts_.end() && part->first.starts_with(folder); ++part) {
    pugi::xml_document document;
    if (!part->first.ends_with(L".xml") || !read(part->first, bytes) ||
        !document.load_buffer(bytes.data(), bytes.size()) || !isNamed(document.document_element(), "W2X"))
      continue;
    const std::string_view prefix = valueOf(document.document_element(), "NamePrefix");
    parts.layerPrefix = prefix;
    std::map<std::string, int, std::less<>> numbers;  // a layer's name is only given the first time
    for (const pugi::xml_node& place : document.document_element().children()) {
      const std::string_view element = valueOf(place, "refName");
      const pugi::xml_node layer = childOf(place, "Layer");
      if (!layer || !element.starts_with(prefix)) continue;
      // An entry that exists is kept, so a later place with only the number finds the layer named
      // before. A number without any name so far gives -1, no layer.
      const auto [known, isNew] = numbers.try_emplace(std::string(valueOf(layer, "Number")), -1);
      if (const std::string_view name = valueOf(layer, "Name"); !name.empty())
        known->second = layers_.numberOf(fromUtf8(name));
      const std::vector<double> number = numbersIn(element.substr(prefix.size()));
      // The digits after the prefix are the key. The clamp keeps them within the range of int.
      if (!number.empty()) parts.layers[int(std::clamp(number[0], 0.0, 2e9))] = known->second;
    }
  }
  ::readFixedPage(std::move(markup), file, parts, picture);
}

// ---- Drawing ----

PlotFile::Pictures PlotFile::readPage(size_t page) {
  Pictures pictures;
  for (const Source& source : sources_[page]) {
    Picture picture{{}, source.toPaper, source.clip};
    std::string bytes;
    // Fixed pages are entered as kStream, so the ending of the name has to be tested before the
    // kind.
    if (comparable(source.file).ends_with(L".fpage")) {
      readFixedPage(source.file, picture.content);
    } else if (!read(source.file, bytes)) {
      pages_[page].isDamaged = true;
      continue;
    } else if (source.kind == Source::kImage) {
      OdGeVector2d size;
      const std::optional<Pixels> pixels = decodeImageFile(bytes, &size);
      if (!pixels) continue;
      const OdGePoint2d corners[] = {{0, 0}, {size.x, 0}, {size.x, size.y}, {0, size.y}};
      for (const OdGePoint2d& corner : corners) {
        // Compares addresses, not values: only the first corner starts the path.
        if (&corner == corners)
          picture.content.moveTo(corner);
        else
          picture.content.lineTo(corner);
      }
      picture.content.fill(imagePattern(*pixels, corners[0], corners[1], corners[3]));
    } else {
      PlotSheet sheet;
      // With |= the damage found in an earlier source is not forgotten. Whatever the stream added
      // before an error is still drawn.
      pages_[page].isDamaged |= !readCommandStream(bytes, picture.content, layers_, sheet, &fonts_) || sheet.isCutOff;
      // The clip may be unlimited, in which case anything would count as visible; the paper gives
      // it real sides.
      correctRotated(picture.toPaper, picture.content.box(),
                     commonPart(source.clip, {{0, 0}, {pages_[page].width, pages_[page].height}}));
    }
    pictures.push_back(std::move(picture));
  }
  return pictures;
}

static constexpr size_t mostPicturesKept = 4;

const std::vector<OdString>& PlotFile::layers() {
  // The flag changes before the reading, so the pages are gone through only once. All of them are
  // parsed, but only the first few are kept.
  if (!std::exchange(knowsLayers_, true))
    for (size_t page = 0; page < pages_.size(); ++page) {
      Pictures pictures = readPage(page);
      if (page < mostPicturesKept) pictures_[page] = std::move(pictures);
    }
  return layers_.names();
}

bool PlotFile::draw(size_t page, const OdGeExtents2d& shown, PageLight light, Pixels& pixels) {
  if (page >= pages_.size()) return false;
  if (!light.layersOn.empty()) layers();  // the numbers of layers depend on all pages
  auto known = pictures_.find(page);
  if (known == pictures_.end()) {
    // Drops the whole cache when it is full; pages needed again are parsed anew.
    if (pictures_.size() >= mostPicturesKept) pictures_.clear();
    known = pictures_.emplace(page, readPage(page)).first;
  }
  // Cairo draws straight into `pixels`, without a copy, at four bytes per pixel.
  cairo_surface_t* const surface =
      cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.argb.data()), CAIRO_FORMAT_ARGB32,
                                          pixels.width, pixels.height, pixels.width * 4);
  cairo_t* const context = cairo_create(surface);
  const double across = pixels.width / (shown.maxPoint.x - shown.minPoint.x),
               up = pixels.height / (shown.maxPoint.y - shown.minPoint.y);
  // Turns the y axis round: if 8 to 12 is shown on 400 pixels, `up` is 100, y = 12 lands on row 0
  // and y = 8 on row 400.
  const cairo_matrix_t paperToPixels{across, 0, 0, -up, -shown.minPoint.x * across, shown.maxPoint.y * up};
  const int units = pages_[page].units;
  // `across` is pixels per paper unit. For millimetres, 4 pixels each make 4 * 25.4 = 101.6 per
  // inch. Pages without units are taken at 96.
  light.pixelsPerInch = units ? across * oddbGetUnitsConversion(OdDb::UnitsValue(inches), OdDb::UnitsValue(units)) : 96;
  for (const Picture& picture : known->second) {
    const OdGeExtents2d clip = transformed(picture.clip, paperToPixels);
    // Clamped before the conversion, since an unlimited clip gives numbers far beyond int.
    // Rounding outwards below keeps pixels that are partly covered.
    const auto pixel = [](double value, int most) { return int(std::clamp(value, 0.0, double(most))); };
    const PixelBox room{
        pixel(std::floor(clip.minPoint.x), pixels.width), pixel(std::floor(clip.minPoint.y), pixels.height),
        pixel(std::ceil(clip.maxPoint.x), pixels.width), pixel(std::ceil(clip.maxPoint.y), pixels.height)};
    cairo_matrix_t toPixels;
    // Cairo applies the first factor first: picture to paper, then paper to pixels.
    cairo_matrix_multiply(&toPixels, &picture.toPaper, &paperToPixels);
    picture.content.draw(context, pixels, room, toPixels, light);
  }
  // An error stays with the context, so one test after the loop covers all pictures. It has to
  // come before the context is destroyed.
  const bool isDrawn = cairo_status(context) == CAIRO_STATUS_SUCCESS;
  cairo_surface_flush(surface);
  cairo_destroy(context);
  cairo_surface_destroy(surface);
  return isDrawn;
}
