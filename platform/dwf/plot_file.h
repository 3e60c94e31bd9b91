// Files with published plots (.dwf, .dwfx): their pages and layers. Used only by the sandboxed reader program.
#pragma once
#include "core/reader_end.h"
#include "dwf/command_stream.h"
#include "dwf/embedded_fonts.h"
#include "packages/archive.h"

class PlotFile {
 public:
  struct Page {
    OdString name;
    std::vector<OdString> otherNames;  // by which drawings may refer to it
    double width = 0, height = 0;
    int units = 1;  // INSUNITS code
    double order = 0;
    bool isDamaged = false;  // a part of it is missing; set when the page is read
  };
  // Returns null with the reason if the file can't be read.
  static std::unique_ptr<PlotFile> open(std::string bytes, const OdString& password, ReaderEnd& result);
  PlotFile(const PlotFile&) = delete;

  const std::vector<Page>& pages() const { return pages_; }
  const std::vector<OdString>& layers();  // of all pages, which it reads
  // Draws the part `shown` of the page, which is measured in its units, onto all pixels.
  bool draw(size_t page, const OdGeExtents2d& shown, PageLight light, Pixels& pixels);

 private:
  struct Source {  // a part of the page
    enum Kind { kStream, kImage, kMarkup } kind;
    OdString file;
    cairo_matrix_t toPaper;
    OdGeExtents2d clip;
    double order;
  };
  struct Picture {
    PagePicture content;
    cairo_matrix_t toPaper;
    OdGeExtents2d clip;
  };
  using Pictures = std::vector<Picture>;

  PlotFile() = default;
  bool readOldFile();
  bool readPackage();
  bool readFixedPages();
  void takeDescriptor(const OdString& file, Page& page, std::vector<Source>* sources);
  void addPage(Page page, std::vector<Source> sources);
  void makeNamesUnique();
  Pictures readPage(size_t page);
  void readFixedPage(const OdString& file, PagePicture& picture);
  bool read(const OdString& name, std::string& bytes);

  std::string bytes_;
  Archive archive_;
  std::map<OdString, OdString> parts_;  // names in the archive, by lower-case names with "/"
  std::vector<Page> pages_;
  std::vector<std::vector<Source>> sources_;  // of each page
  std::map<size_t, Pictures> pictures_;
  PlotLayers layers_;
  EmbeddedFonts fonts_{[this](const OdString& name, std::string& bytes) { return read(name, bytes); }};
  bool knowsLayers_ = false;
};
