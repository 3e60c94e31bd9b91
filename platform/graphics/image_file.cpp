#include "graphics/image_file.h"

#include <dlfcn.h>

#include "core/path.h"
#include "core/translation.h"

static const PictureFormats* formats() {
  static const PictureFormats* const loaded = [] {
    void* library = dlopen((programFolder() + "/libpicturefiles.so").c_str(), RTLD_LAZY | RTLD_LOCAL);
    const void* found = library ? dlsym(library, "pictureFormats") : nullptr;
    if (!found) kvutPrintf(Text{0, L"\nPicture files cannot be read or written: %s"}, dlerror());
    return static_cast<const PictureFormats*>(found);
  }();
  return loaded;
}

bool loadImage(std::wstring_view path, Pixels& pixels, ImageInfo& info) {
  return formats() && formats()->load(path, pixels, info);
}
bool readImageInfo(std::wstring_view path, int& width, int& height, ImageInfo& info) {
  return formats() && formats()->readInfo(path, width, height, info);
}
bool saveImage(std::wstring_view path, const Pixels& pixels, double resolution) {
  return formats() && formats()->save(path, pixels, resolution);
}

bool isPictureCutOff(std::wstring_view path) {
  std::string file;
  if (!readFile(path, file)) return false;
  if (file.starts_with("\x89PNG")) return file.find("IEND") == file.npos;
  if (!file.starts_with("\xFF\xD8")) return false;
  const size_t lastRows = file.rfind("\xFF\xDA"), end = file.rfind("\xFF\xD9");
  return end == file.npos || (lastRows != file.npos && end < lastRows);  // a small picture within has its own end
}
