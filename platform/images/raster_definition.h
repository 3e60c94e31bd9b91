// Image files that are attached to a drawing, and the drawing's settings for images and wipeouts.
#pragma once
#include <memory>

#include "core/file_version.h"
#include "database/file_definition.h"
#include "database/object.h"
#include "geometry/point.h"
#include "graphics/image_file.h"

class LoadingPicture;
struct ReadPicture;
struct ShownPage;

// Size of an image at scale 1 in drawing units, a code of INSUNITS. Without units or a pixel size (in millimetres), the
// image is one unit wide.
OdGePoint2d sizeAtScaleOne(const OdGePoint2d& pixels, const OdGePoint2d& pixelSize, int units);

// An attached image file; an entry of the dictionary "ACAD_IMAGE_DICT".
class OdDbRasterImageDef : public OdDbObject, public FileDefinition {
  ODRX_CLASS(OdDbRasterImageDef, OdDbObject)
 public:
  enum Units { kNone = 0, kMillimeter = 1, kCentimeter = 2, kMeter = 3, kKilometer = 4, kInch = 5 };
  static int unitsFromInsunits(int code);

  static OdDbObjectId imageDictionary(const OdDbDatabase* drawing);  // null if there is none
  static OdDbObjectId createImageDictionary(OdDbDatabase* drawing);

  OdString sourceFileName() const override { return sourceName_; }
  OdResult setSourceFileName(const OdString& path) override;  // the active file too; it need not exist
  OdResult setActiveFileName(const OdString& path);           // fails for a missing file and for one that is no picture
  OdString foundFile() const;                                 // empty when it is missing

  OdResult load(bool modifyDatabase = false);  // modifyDatabase: also stores in the drawing that the image is loaded
  void unload(bool modifyDatabase = false);
  bool isLoaded() const override { return loaded_; }
  std::shared_ptr<const Pixels> pixels() const;  // null if unloaded or unreadable
  // The same for drawing. In windows the picture may arrive later; see images/page_cache.h.
  ShownPage pixelsToShow(OdDbObjectId asks) const;

  OdGePoint2d size() const { return size_; }                       // in pixels
  OdGePoint2d resolutionMMPerPixel() const { return pixelSize_; }  // 0 if the file doesn't say
  Units resolutionUnits() const { return units_; }
  ImageInfo fileInfo() const;  // depth 0 if the file is unreadable
  bool isBitonal() const { return (pixels_ ? info_ : fileInfo()).depth == 1; }
  bool isCutOff() const { return pixels_ && info_.isCutOff; }
  int quarterTurns() const { return info_.quarterTurns; }  // see ImageInfo; valid once the pixels were read

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  std::unique_ptr<OdDbObject> keptState() const override;  // without the pixels, which undo would keep in memory
  void subErase(bool erasing) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  void forgetPixels() const;
  const OdString& openFile() const;
  void take(const ReadPicture& picture) const;
  void takeSize(int width, int height, const ImageInfo& info) const;

  OdString sourceName_, activeName_;
  mutable OdGePoint2d size_, pixelSize_;  // as of the last successful reading
  mutable Units units_ = kNone;
  bool loaded_ = true;
  mutable std::shared_ptr<const Pixels> pixels_;
  mutable std::shared_ptr<LoadingPicture> coming_;
  mutable FileStamp opened_;
  mutable ImageInfo info_;   // valid while pixels_ is set
  mutable int triedIn_ = 0;  // searchRound() of the last attempt; 0: read again
};

// The link from an image to its definition, which other programs expect: it notifies the image of changes.
class OdDbRasterImageDefReactor : public OdDbObject {
  ODRX_CLASS(OdDbRasterImageDefReactor, OdDbObject)
 public:
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdDbObjectId image_;
};

// Image settings of a drawing. The frames are controlled by IMAGEFRAME.
class OdDbRasterVariables : public OdDbObject {
  ODRX_CLASS(OdDbRasterVariables, OdDbObject)
 public:
  static OdDbObjectId create(OdDbDatabase* drawing);  // returns the existing one if there is one
  static Opened<OdDbRasterVariables> openRasterVariables(OdDb::OpenMode mode, OdDbDatabase* drawing = nullptr);

  int imageFrame() const;                        // 0 hidden, 1 shown and plotted, 2 shown but not plotted
  void followFrame();                            // before saving: other programs know no IMAGEFRAME
  int imageQuality() const { return quality_; }  // 0 draft, 1 high
  OdResult setImageQuality(int quality);
  // The length of a drawing unit for images, an OdDbRasterImageDef::Units.
  void setUserScale(int units) { change(units_, units); }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  void subClose() override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  int frame_ = 0, quality_ = 1, units_ = 3;
  bool isFrameNew_ = false;
};

class OdDbWipeoutVariables : public OdDbObject {
  ODRX_CLASS(OdDbWipeoutVariables, OdDbObject)
 public:
  bool showFrame() const { return showFrame_; }
  void setShowFrame(bool show);
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  bool showFrame_ = true;
};
