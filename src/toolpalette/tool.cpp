#include "toolpalette/tool.h"

#include "core/find_files.h"
#include "core/path.h"
#include "entities/previews.h"
#include "graphics/image_file.h"
#include "toolpalette/scheme.h"

OdString freeFileName(const OdString& folder, const OdString& name, const OdString& extension) {
  OdString plain;
  for (wchar_t c : name)
    if (c >= L' ' && OdString(L"\\/:*?\"<>|").find(c) == OdString::npos) plain += c;
  plain = OdString(plain.left(100)).trim(L" .");
  if (plain.empty()) plain = newObjectId();
  OdString path = joinPath(folder, plain + extension);
  for (int i = 2; pathExists(path); ++i) path = joinPath(folder, formatText(L"%s_%d%s", plain, i, extension));
  return path;
}

OdString storedPath(const YbTcObject& object, const OdString& path) {
  const OdString relative = path.empty() ? OdString() : relativePath(object.scheme().folder(), path);
  return relative.empty() ? path : relative;
}

OdString fullPath(const YbTcObject& object, const OdString& kept) {
  if (kept.empty()) return {};
  return absolutePath(joinPath(object.scheme().folder(), kept));
}

static OdString imageFolder(const YbTcTool& tool) { return joinPath(tool.scheme().folder(), L"ImageCache"); }

OdString YbTcTool::toolTip() const {
  return description().empty() ? name() : formatText(L"%s:\n%s", name(), description());
}

// ---- Pictures ----

HBITMAP YbTcTool::load(const Image& image) {
  if (!std::exchange(image.hasTried, true) && fileExists(image.path)) image.coming = loadInBackground(image.path);
  if (image.coming && image.coming->isDone())
    image.loaded = std::const_pointer_cast<Pixels>(std::exchange(image.coming, nullptr)->picture().pixels);
  return image.loaded;
}

bool YbTcTool::isPictureLoading() const {
  return std::ranges::any_of(images_, [](const Image& image) { return image.coming != nullptr; });
}

bool YbTcTool::keep(const HBITMAP& picture, Image& image) const {
  if (!picture || picture->isEmpty() || !createFolder(imageFolder(*this))) return false;
  const OdString path = freeFileName(imageFolder(*this), formatText(L"%s%d", name(), picture->width), L".png");
  if (!saveImage(path, *picture)) return false;
  image = {.path = path, .background = image.background, .loaded = picture, .hasTried = true};
  return true;
}

void YbTcTool::addImage(const HBITMAP& picture) {
  Image made;
  if (!keep(picture, made)) return;
  for (Image& image : images_) {
    int width = 0, height = 0;
    ImageInfo info;
    if (readImageInfo(image.path, width, height, info) && width == picture->width && height == picture->height) {
      image = made;
      return changed();
    }
  }
  if (images_.size() < kGenerated) images_.push_back(made);
  changed();
}

bool YbTcTool::setCustomImage(const HBITMAP& picture) {
  Image made;
  constexpr int largestShown = 128;  // for high-resolution screens
  if (!keep(fittedPicture(picture, largestShown, largestShown), made)) return false;
  images_.resize(kGenerated);
  images_.push_back(made);
  changed();
  return true;
}

void YbTcTool::removeCustomImage() {
  if (hasCustomImage()) images_.resize(kGenerated);
  changed();
}

const YbTcTool::Image* YbTcTool::nearest(int width, int height) const {
  const Image* best = nullptr;
  int least = 0;
  for (const Image& image : images_) {
    const HBITMAP picture = load(image);
    if (!picture) continue;
    const int distance = std::abs(picture->width + picture->height - width - height);
    if (!best || distance < least) {
      best = &image;
      least = distance;
    }
  }
  return best;
}

HBITMAP YbTcTool::picture(int width, int height) const {
  if (hasCustomImage()) {
    const HBITMAP own = load(images_.back());
    if (own || images_.back().coming) return own;
  }
  const Image* image = nearest(width, height);
  return image ? load(*image) : nullptr;
}

// ---- Copying, writing and reading ----

bool YbTcTool::copyFrom(const YbTcObject& other) {
  const auto* tool = dynamic_cast<const YbTcTool*>(&other);
  if (!tool || !YbTcObject::copyFrom(other)) return false;
  images_ = tool->images_;
  if (isSamePath(imageFolder(*this), imageFolder(*tool))) return true;
  for (Image& image : images_)  // copies only the pictures from another scheme's folder
    if (!keep(std::const_pointer_cast<Pixels>(readPicture(image.path).pixels), image)) image = {};
  return true;
}

void YbTcTool::writeXml(XmlElement& element) const {
  YbTcObject::writeXml(element);
  for (size_t i = 0; i < images_.size(); ++i) {
    XmlElement& image = element.add(L"Image");
    image.set(L"Source", storedPath(*this, images_[i].path));
    image.set(L"Type", formatText(L"%d", images_[i].type));
    image.set(L"BkColor", formatText(L"%d", images_[i].background));
    image.set(L"EOL", i + 1 == images_.size() ? L"TRUE" : L"FALSE");
  }
}

bool YbTcTool::readXml(ElementReader& element) {
  if (!YbTcObject::readXml(element)) return false;
  images_.clear();
  while (const XmlElement* child = element.next(L"Image")) {
    for (const wchar_t* needed : {L"Source", L"Type", L"BkColor", L"EOL"})
      if (!child->find(needed)) return false;
    const int type = int(std::wcstol(child->get(L"Type").c_str(), nullptr, 10));
    Image image{.path = fullPath(*this, child->get(L"Source")), .type = type < 0 || type > 9 ? 0 : type};
    image.background = int(std::wcstol(child->get(L"BkColor").c_str(), nullptr, 10));
    if (images_.size() <= kGenerated) images_.push_back(image);
    if (equalNoCase(child->get(L"EOL"), L"TRUE")) break;
  }
  return true;
}
