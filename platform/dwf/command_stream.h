// Reads the drawing commands of a published plot (.dwf, .w2d): text and binary forms in any mixture. Coordinates are
// whole numbers with the y axis pointing up; the caller places the picture on the paper.
#pragma once
#include <optional>
#include <string_view>

#include "core/text.h"
#include "dwf/page_picture.h"

class EmbeddedFonts;

// Layers of all pages of a file. Those with the same name count as one.
class PlotLayers {
 public:
  int numberOf(const OdString& name);  // adds it if necessary
  const std::vector<OdString>& names() const { return names_; }

 private:
  std::vector<OdString> names_;
  std::map<OdString, int> numbers_;
};

// What the stream says about the page. Packages describe their pages elsewhere.
struct PlotSheet {
  bool isCutOff = false;  // there are damaged or unknown commands; those before them were read
  OdString title;
  struct Paper {
    double width = 0, height = 0;
    int units = 1;                            // INSUNITS code
    OdGePoint2d least, most;                  // printable area
    cairo_matrix_t matrix{1, 0, 0, 1, 0, 0};  // stream to paper
  };
  std::optional<Paper> paper;
  std::optional<OdGeExtents2d> view;  // in stream units
  double unitsPerDrawingUnit = 1;
};

// Returns false if the data isn't such a stream.
bool readCommandStream(std::string_view bytes, PagePicture& picture, PlotLayers& layers, PlotSheet& sheet,
                       EmbeddedFonts* fonts = nullptr);
