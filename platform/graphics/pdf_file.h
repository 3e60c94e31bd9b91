// Pages of PDF files as pictures. Another program reads them: files that crash it or never end do no harm.
//
//   const std::shared_ptr<PdfFile> file = openPdf(path);
//   Pixels picture(800, 600);
//   if (file) file->draw(0, {}, picture);
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "graphics/page_file.h"

class PdfFile final : public PageFile {  // its pages go by their numbers and count in inches
 public:
  bool draw(int page, const std::vector<bool>& layersOn, Pixels& pixels, PageLook look = {}) const override;
  bool isDrawnAside() const override { return true; }
  std::unique_ptr<PageBeingDrawn> begin(int page, const std::vector<bool>& layersOn, int width, int height,
                                        PageLook look = {}) const override;

 private:
  friend std::shared_ptr<const PdfFile> openPdf(const OdString& path, const OdString& password);
  std::string path_, password_;
  // Pages that crashed the program or took too long, with the number of pixels: they aren't tried again in that size.
  std::shared_ptr<std::map<int, size_t>> harmful_ = std::make_shared<std::map<int, size_t>>();
};

// Null when the file can't be read as PDF, or needs another password. Files that are open already are shared.
std::shared_ptr<const PdfFile> openPdf(const OdString& path, const OdString& password = {});

// Whether openPdf answers at once. Else the file is read while this program goes on: ask again.
bool isPdfAtHand(const OdString& path);

// Asked for the password of a protected file, until it is right or the user gives up (false). It is remembered while
// the program runs.
using PasswordQuestion = std::function<bool(const OdString& path, OdString& password)>;
void setPasswordQuestion(PasswordQuestion question);
