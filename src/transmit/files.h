// Collects the files that drawings need: external references, images, fonts, plot styles and so on.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "core/allowed_files.h"
#include "transmit/setup.h"

class OdDbDatabase;
struct CSheet;
struct CSheetSet;

struct PackageFile {
  enum Kind {
    kMissing = 0,
    kDrawing = 1,
    kFontMap = 2,
    kShapeFont = 4,
    kOutlineFont = 8,
    kImage = 16,
    kDwf = 32,
    kDgn = 64,
    kPdf = 128,
    kPlotStyle = 256,
    kPlotter = 512,
    kReference = 1024,
    kOther = 2048,
    kDataLink = 4096,
    kTexture = 8192,
    kWebFile = 16384,
    kSheetSet = 32768  // data file, template or support file of a sheet set
  };
  int kind = kOther;
  OdString path;                     // full path; for a missing file the path stored in the drawing
  OdString key;                      // identifies the file, regardless of how its path is written
  std::vector<OdString> savedPaths;  // paths stored in the parent drawing, which may use several for the same file
  // References that this drawing doesn't bring into the package: overlays, references that only its own references use,
  // and circular references. With the stored name and the actual path.
  struct SkippedReference {
    OdString name, path;
  };
  std::vector<SkippedReference> skippedReferences;
  OdString nameInPackage;  // path within the package; files with the same name may get a number
  OdString type, version;
  OdString status;   // whether the file is writable; after a conversion its result
  OdString warning;  // what the last package had to change in the file, or couldn't
  uint64_t size = 0;
  int64_t modified = 0;
  bool isChecked = true, isFound = true, isUnloaded = false;
  bool isOfOtherKind = false;  // the file exists but has another type than the drawing expects: it counts as missing
  bool isAdded = false;        // added by the user, or needed by such a file
  OdString chosenIn;           // for a drawing from a list: the path of that list
  PackageFile* parent = nullptr;
  std::vector<std::unique_ptr<PackageFile>> children;

  bool isWithinUnloaded() const { return isUnloaded || (parent && parent->isWithinUnloaded()); }
  bool goesByName() const { return isFont() || kind == kPlotStyle; }
  bool isFont() const { return kind == kFontMap || kind == kShapeFont || kind == kOutlineFont; }
  bool isPicture() const { return kind & (kImage | kTexture | kDwf | kDgn | kPdf); }
  bool isDrawing() const;
  const PackageFile& root() const { return parent ? parent->root() : *this; }
  OdString name() const;
  // The file with the drawing or list that refers to it and that the user has chosen.
  NamedFile asChosen() const;
};

// A sheet of a transmitted sheet set. Several sheets may be layouts of the same drawing.
struct PackageSheet {
  const PackageFile* drawing;
  const CSheet* sheet;      // null if the sheet set can't be read
  OdString subset() const;  // empty for a sheet outside subsets
};

class PackageFiles {
 public:
  std::vector<std::unique_ptr<PackageFile>> roots;  // the drawings, then files added by the user
  std::set<OdString> missing;                       // files that weren't found
  std::vector<PackageSheet> sheets;
  const CSheetSet* sheetSet = nullptr;
  bool hasLayoutWithoutPlotter = false;
  bool onlyReferences = false;  // include only references and images, but no fonts or plot styles
  bool followsOverlays = true;  // include overlays of references

  PackageFile& addDrawing(const OdString& path, OdDbDatabase& drawing, bool isAdded = false);
  // Adds drawings of sheets and the files that belong to the sheet set itself. `set` is null if it can't be read.
  void addSheets(const std::vector<OdString>& drawings, const CSheetSet* set);
  bool isSheetSet() const { return sheetSet || !sheets.empty(); }
  // Returns false for unreadable drawings, and for other files if only drawings are accepted.
  bool add(const OdString& path);

  std::vector<PackageFile*> all() const;  // each file before its children
  PackageFile* find(const OdString& path) const;
  // Multimap by key. A file occurs several times if several drawings need it or if it has several purposes. Its
  // children are listed only below the first of these, and the first one that isn't unloaded.
  using ByPath = std::multimap<OdString, PackageFile*>;
  ByPath byPath() const;
  void check(const PackageFile& file, bool on) const;  // checks all occurrences of the file
  // Also checks or unchecks the files that only this drawing needs.
  void checkWithNeeded(const PackageFile& file, bool on) const;
  // isWanted: the setup includes files of this type, checked or not. isIncluded: the file goes into the package.
  static bool isWanted(const PackageFile& file, const TransmittalSetup& setup);
  static bool isIncluded(const PackageFile& file, const TransmittalSetup& setup) {
    return file.isFound && file.isChecked && isWanted(file, setup);
  }
  // Each file once, in order.
  std::vector<PackageFile*> included(const TransmittalSetup& setup) const;
  // Files that can be included separately, checked or not. References that are bound to their drawings aren't.
  std::vector<PackageFile*> listed(const TransmittalSetup& setup) const;
  // Asks for permission to include text files and tables outside the drawing's folder. Refused ones aren't included.
  void askForTexts(const TransmittalSetup& setup) const;

 private:
  // `isUnloaded` refers to this use of the file. The file is included if any of its uses is loaded.
  PackageFile* record(PackageFile& drawing, int kind, const OdString& found, const OdString& savedPath,
                      bool isUnloaded = false);
  void recordMissing(PackageFile& drawing, int kind, const OdString& savedPath, bool isOfOtherKind = false);
  void collect(PackageFile& file, OdDbDatabase& drawing, int depth);
  void collectFonts(PackageFile& file, OdDbDatabase& drawing);
  void collectPictures(PackageFile& file, OdDbDatabase& drawing);
  void collectModelFiles(PackageFile& file, OdDbDatabase& drawing);
  void collectLayoutFiles(PackageFile& file, OdDbDatabase& drawing);
  void collectReferences(PackageFile& file, OdDbDatabase& drawing, int depth);

  // Path found from the drawing itself, or from the outermost drawing, which is where it is searched for when
  // displayed.
  OdString findShown(const OdString& saved, const OdString& found) const;

  const OdDbDatabase* outermost_ = nullptr;
  // Versions of the references that were read, by key and by whether they are unloaded there. Empty if unreadable.
  std::map<std::pair<OdString, bool>, OdString> versions_;
};

bool isDrawingName(const OdString& path);
OdString fileKey(const OdString& path);  // PackageFile::key
void readFileStatus(PackageFile& file);  // size, date and whether it is writable
// Like simplificationsIn(), in one line for lists.
OdString simplerInLine(const OdDbDatabase& drawing, SaveFormat format);
