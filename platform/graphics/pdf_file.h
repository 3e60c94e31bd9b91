// Pages of PDF files as pictures. Another program reads them: files that crash it or never end do no harm.
//
//   const std::shared_ptr<PdfFile> file = openPdf(path);
//   Pixels picture(800, 600);
//   if (file) file->draw(0, {}, picture);
#pragma once
#include <functional>
#include <memory>
#include <set>
#include <vector>

#include "core/text.h"
#include "geometry/point.h"

struct Pixels;

class PdfFile {
 public:
  struct Layer {
    OdString name;
    bool isOn = true;  // as the file has it
  };
  int pageCount() const { return int(sizes_.size()); }
  OdGePoint2d pageSize(int page) const { return sizes_[size_t(page)]; }  // inches
  const std::vector<Layer>& layers() const { return layers_; }
  // The whole page over all of the pixels, transparent where nothing is drawn. `layersOn` says it for each layer;
  // empty: as in the file. False when it can't be drawn.
  bool draw(int page, const std::vector<bool>& layersOn, Pixels& pixels) const;

 private:
  friend std::shared_ptr<const PdfFile> openPdf(const OdString& path, const OdString& password);
  std::string path_, password_;
  std::vector<OdGePoint2d> sizes_;
  std::vector<Layer> layers_;
  mutable std::set<int> harmful_;  // pages that crashed the program or took too long: they aren't tried again
};

// Null when the file can't be read as PDF, or needs another password. Files that are open already are shared.
std::shared_ptr<const PdfFile> openPdf(const OdString& path, const OdString& password = {});

// Asked for the password of a protected file, until it is right or the user gives up (false). It is remembered while
// the program runs.
using PasswordQuestion = std::function<bool(const OdString& path, OdString& password)>;
void setPasswordQuestion(PasswordQuestion question);
