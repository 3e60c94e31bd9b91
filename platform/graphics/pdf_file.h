// Pages of PDF files as pictures. The library that reads them is loaded on first use.
//
//   const std::shared_ptr<PdfFile> file = openPdf(path);
//   Pixels picture(800, 600);
//   if (file) file->draw(0, {}, picture);
#pragma once
#include <functional>
#include <memory>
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
  virtual ~PdfFile() = default;
  virtual int pageCount() const = 0;
  virtual OdGePoint2d pageSize(int page) const = 0;  // inches
  virtual const std::vector<Layer>& layers() const = 0;
  // The whole page over all of the pixels, transparent where nothing is drawn. `layersOn` says it for each layer;
  // empty: as in the file.
  virtual void draw(int page, const std::vector<bool>& layersOn, Pixels& pixels) const = 0;
};

// Null when the file can't be read as PDF, or needs another password. Files that are open already are shared.
std::shared_ptr<const PdfFile> openPdf(const OdString& path, const OdString& password = {});

// Asked for the password of a protected file, until it is right or the user gives up (false). It is remembered while
// the program runs.
using PasswordQuestion = std::function<bool(const OdString& path, OdString& password)>;
void setPasswordQuestion(PasswordQuestion question);

// What the library offers: null and whether a password is missing, or the file.
using PdfReader = PdfFile* (*)(const char* path, const char* password, bool& needsPassword);
