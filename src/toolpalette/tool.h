// Base class of tools: buttons in a palette, with pictures.
#pragma once
#include "core/wintypes.h"
#include "images/background_loading.h"
#include "toolpalette/objects.h"

class ToolRows;

class YbTcTool : public YbTcObject {
 public:
  using YbTcObject::YbTcObject;

  virtual void execute() = 0;
  virtual void setupProperties(ToolRows& rows) = 0;  // adds editable rows; changes apply to this tool immediately
  OdString toolTip() const;

  // Images are generated from the tool's action, one for each size, followed by the custom image if there is one.
  void addImage(const HBITMAP& picture);
  bool setCustomImage(const HBITMAP& picture);  // returns false if it can't be saved
  void removeCustomImage();
  bool hasCustomImage() const { return images_.size() > kGenerated; }
  virtual HBITMAP picture(int width, int height) const;  // null if there is none or it is still loading
  bool isPictureLoading() const;

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  static constexpr size_t kGenerated = 2;
  struct Image {
    OdString path{};
    int type = 4, background = 0xFFFFFF;  // type 4 is PNG
    mutable HBITMAP loaded{};
    mutable std::shared_ptr<LoadingPicture> coming{};
    mutable bool hasTried = false;
  };
  static HBITMAP load(const Image& image);
  bool keep(const HBITMAP& picture, Image& image) const;
  const Image* nearest(int width, int height) const;

  std::vector<Image> images_;
};

// Returns an unused path in the folder, with a number appended if necessary. Characters that are invalid in file names
// are removed.
OdString freeFileName(const OdString& folder, const OdString& name, const OdString& extension);
// Convert between absolute paths and those in the catalog file, which are relative to its folder if possible.
OdString storedPath(const YbTcObject& object, const OdString& path);
OdString fullPath(const YbTcObject& object, const OdString& kept);
