// The files that drawings need: what they refer to, their fonts, plot styles and so on.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "core/allowed_files.h"
#include "transmit/setup.h"

class OdDbDatabase;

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
    kWebFile = 16384
  };
  int kind = kOther;
  OdString path;                     // in full; of a missing file, as it was named
  OdString key;                      // the same for all spellings of this file, and for no other
  std::vector<OdString> savedPaths;  // as the drawing above it names it, perhaps in several ways
  // References that don't come along for its sake: only its own references show them, or they lead back to a drawing
  // around it. As it names them, and where they are.
  struct PassedOver {
    OdString name, path;
  };
  std::vector<PassedOver> passedOver;
  OdString nameInPackage;  // with its folder there; two of one name may meet
  OdString type, version;
  OdString status;  // whether it can be changed; after a conversion how it went
  OdString flaw;    // what the last package had to change in it, or couldn't
  uint64_t size = 0;
  int64_t modified = 0;
  bool isChecked = true, isFound = true, isUnloaded = false;
  bool isOfOtherKind = false;  // it is there, but isn't what the drawing takes it for: it counts as not found
  bool isAdded = false;        // by the user, or needed by what he added
  OdString chosenIn;           // of a drawing in a list: that list
  PackageFile* parent = nullptr;
  std::vector<std::unique_ptr<PackageFile>> children;

  bool isWithinUnloaded() const { return isUnloaded || (parent && parent->isWithinUnloaded()); }
  bool goesByName() const { return isFont() || kind == kPlotStyle; }
  bool isFont() const { return kind == kFontMap || kind == kShapeFont || kind == kOutlineFont; }
  bool isPicture() const { return kind & (kImage | kTexture | kDwf | kDgn | kPdf); }
  bool isDrawing() const { return kind == kDrawing || kind == kReference; }
  OdString name() const;
  // By what the user has chosen: the drawing that shows this one, or the list.
  NamedFile asChosen() const;
};

class PackageFiles {
 public:
  std::vector<std::unique_ptr<PackageFile>> roots;  // the drawings, then what the user added
  std::set<OdString> missing;                       // what could not be found
  bool hasLayoutWithoutPlotter = false;
  bool onlyReferences = false;  // and what else shows: neither fonts nor plot styles
  bool followsOverlays = true;  // also those that only references show

  PackageFile& addDrawing(const OdString& path, OdDbDatabase& drawing, bool isAdded = false);
  // False for a drawing that can't be read, and for other files where only drawings are wanted.
  bool add(const OdString& path);

  std::vector<PackageFile*> all() const;  // each before those below it
  PackageFile* find(const OdString& path) const;
  // By their keys. A file that several drawings need, or one for several purposes, stands in the list several times.
  // What it needs itself stands below the first of these, and the first where it isn't unloaded.
  using ByPath = std::multimap<OdString, PackageFile*>;
  ByPath byPath() const;
  void check(const PackageFile& file, bool on) const;  // wherever it is needed
  // What only this drawing needs comes or stays with it.
  void checkWithNeeded(const PackageFile& file, bool on) const;
  // Whether a file belongs to what a setup asks for, checked or not; and whether it comes along.
  static bool isWanted(const PackageFile& file, const TransmittalSetup& setup);
  static bool isIncluded(const PackageFile& file, const TransmittalSetup& setup) {
    return file.isFound && file.isChecked && isWanted(file, setup);
  }
  // Every file once, in order.
  std::vector<PackageFile*> included(const TransmittalSetup& setup) const;
  // What can come along as a file of its own, checked or not: no references that become part of their drawings.
  std::vector<PackageFile*> listed(const TransmittalSetup& setup) const;
  // Texts and tables that drawings name elsewhere: those that the user refuses don't come along.
  void askForTexts(const TransmittalSetup& setup) const;

 private:
  // isUnloaded: this use of the file is. It comes along when any other isn't.
  PackageFile* record(PackageFile& drawing, int kind, const OdString& found, const OdString& savedPath,
                      bool isUnloaded = false);
  void recordMissing(PackageFile& drawing, int kind, const OdString& savedPath, bool isOfOtherKind = false);
  void collect(PackageFile& file, OdDbDatabase& drawing, int depth);
  void collectFonts(PackageFile& file, OdDbDatabase& drawing);
  void collectPictures(PackageFile& file, OdDbDatabase& drawing);
  void collectModelFiles(PackageFile& file, OdDbDatabase& drawing);
  void collectLayoutFiles(PackageFile& file, OdDbDatabase& drawing);
  void collectReferences(PackageFile& file, OdDbDatabase& drawing, int depth);

  // Its own, or one beside the drawing around it: there it is found where that shows it.
  OdString findShown(const OdString& saved, const OdString& found) const;

  const OdDbDatabase* outermost_ = nullptr;
  // Of references that were read, by their keys and whether they are unloaded there. Empty when one can't be read.
  std::map<std::pair<OdString, bool>, OdString> versions_;
};

bool isDrawingName(const OdString& path);
OdString fileKey(const OdString& path);  // PackageFile::key
OdString versionName(int version);       // OdDb::DwgVersion
void readFileStatus(PackageFile& file);  // size, date, whether it can be changed
// As simplerInVersion, for lists.
OdString simplerInLine(const OdDbDatabase& drawing, OdDb::DwgVersion version);
