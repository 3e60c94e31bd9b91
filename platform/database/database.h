// A drawing: its objects, header values and undo log. This is the entry point to everything that a drawing stores.
#pragma once
#include <memory>

#include "core/color.h"
#include "core/date.h"
#include "core/resbuf.h"
#include "core/rxobject.h"
#include "database/open.h"

class DrawingState;
class OdDbAnnotationScale;
class OdDbBlockTable;
class OdDbDatabaseReactor;
class OdDbDictionary;
class OdDbDimStyleTableRecord;
class OdDbIdMapping;
class OdDbLayerStateManager;
class OdDbLayerTable;
class OdDbObjectContextManager;
class OdDbSymbolTable;
class OdDbTransactionManager;
class OdDbUCSTable;
class OdDbViewportTable;

namespace OdDb {
enum OrthographicView : int { kNonOrthoView, kTopView, kBottomView, kFrontView, kBackView, kLeftView, kRightView };
enum UnitsValue : int;
enum DwgVersion : int;
enum DuplicateRecordCloning { kDrcIgnore = 1, kDrcReplace = 2 };  // kDrcIgnore keeps the existing record
}  // namespace OdDb

class OdDbDatabase : public OdRxObject {
  ODRX_DECLARE(OdDbDatabase)
 public:
  // Creates the default contents of a new drawing, or none if a file will be read. With noDocument, only
  // transactions are recorded for undo.
  explicit OdDbDatabase(bool buildDefaultDrawing = true, bool noDocument = false);
  ~OdDbDatabase() override;
  OdDbDatabase(const OdDbDatabase&) = delete;

  // In an empty drawing the first table of each class and the first dictionary that are added without an owner become
  // its symbol tables and root dictionary. These functions create what a file lacks: the tables and root dictionary, or
  // also the default contents (layer "0" …).
  void addMissingContainers();
  void addMissingContents();

  // ---- Objects ----
  // Adds an object and assigns its id; the owner may be null. On failure the caller keeps the object. To add it to a
  // block, table or dictionary, use the functions of that container. File readers pass the stored handle; null
  // assigns the next free one.
  OpenedObject addOdDbObject(std::unique_ptr<OdDbObject>&& object, OdDbObjectId owner = {}, OdDbHandle handle = {});
  template <class T>
  Opened<T> addOdDbObject(std::unique_ptr<T>&& object, OdDbObjectId owner = {}, OdDbHandle handle = {}) {
    std::unique_ptr<OdDbObject> plain = std::move(object);
    Opened<T> opened(addOdDbObject(std::move(plain), owner, handle));
    object.reset(static_cast<T*>(plain.release()));
    return opened;
  }
  // Null for an unknown handle. With createIfMissing, reserves an id for an object that will be added later.
  OdDbObjectId getOdDbObjectId(OdDbHandle handle, bool createIfMissing = false);
  OdDbHandle handseed() const;               // greater than every handle in use
  void setHandseed(OdDbHandle seed);         // never less than the greatest handle in use plus one
  int approxNumObjects() const;              // number of objects that aren't erased
  OdDbObjectIdArray objectIds() const;       // objects that aren't erased, in the order of insertion
  void purge(OdDbObjectIdArray& ids) const;  // removes the ids of objects that are in use

  // ---- Containers ----
  OdDbObjectId currentSpaceId() const;  // the block that new entities are added to
  OdDbObjectId getModelSpaceId() const, getPaperSpaceId() const;
  OdDbObjectId activeViewportId() const;  // OdDbViewport in a layout, viewport record on the Model tab
  void setActiveViewport(OdDbObjectId id);
  int activeViewportNumber() const;  // CVPORT: 1 is the layout itself
  OdResult setActiveViewportNumber(int number);
  OdDbObjectId getBlockTableId() const, getLayerTableId() const, getLinetypeTableId() const,
      getTextStyleTableId() const, getDimStyleTableId() const, getUCSTableId() const, getViewTableId() const,
      getViewportTableId() const, getRegAppTableId() const;
  Opened<OdDbBlockTable> getBlockTable(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbLayerTable> getLayerTable(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbUCSTable> getUCSTable(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbViewportTable> getViewportTable(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbSymbolTable> getSymbolTable(OdDbObjectId table, OdDb::OpenMode mode = OdDb::kForRead) const;

  OdDbObjectId getNamedObjectsDictionaryId() const;
  // A standard dictionary by its key ("ACAD_GROUP" …). Null if it doesn't exist and createIfMissing is false.
  OdDbObjectId getDictionaryId(std::wstring_view key, bool createIfMissing = false) const;
  OdDbObjectId getTableStyleDictionaryId(bool createIfMissing = true) const;
  OdDbObjectId getMLeaderStyleDictionaryId(bool createIfMissing = true) const;
  OdDbObjectId getMLStyleDictionaryId(bool createIfMissing = true) const;
  OdDbObjectId getMaterialDictionaryId(bool createIfMissing = true) const;
  OdDbObjectId getVisualStyleDictionaryId(bool createIfMissing = true) const;
  OdDbObjectId getPlotStyleNameDictionaryId(bool createIfMissing = true) const;
  OdDbObjectId getScaleListDictionaryId(bool createIfMissing = true) const;
  OdDbObjectId getGroupDictionaryId(bool createIfMissing = true) const;
  OdDbObjectId getLayoutDictionaryId(bool createIfMissing = true) const;
  Opened<OdDbDictionary> getNamedObjectsDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbDictionary> getGroupDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbDictionary> getLayoutDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbDictionary> getMaterialDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbDictionary> getMLStyleDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbDictionary> getMLeaderStyleDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbDictionary> getVisualStyleDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbDictionary> getScaleListDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbDictionary> getPlotStyleNameDictionary(OdDb::OpenMode mode = OdDb::kForRead) const;

  OdDbObjectId getLayerZeroId() const;
  OdDbObjectId getLinetypeContinuousId() const, getLinetypeByLayerId() const, getLinetypeByBlockId() const;

  OdDbTransactionManager* transactionManager() const;
  OdDbObjectContextManager* objectContextManager() const;
  OdDbLayerStateManager* getLayerStateManager() const;

  // ---- Header values ----
  // Access by name, as in system variables and files; references are given by object name. database/header_variables.h
  // lists them. Changes are undoable and notify the reactors.
  bool headerVar(std::wstring_view name, OdResBuf& value) const;  // false if there is no such value
  OdResult setHeaderVar(std::wstring_view name, const OdResBuf& value);
  // Access to a reference by id instead of name.
  OdDbObjectId headerId(std::wstring_view name) const;
  OdResult setHeaderId(std::wstring_view name, OdDbObjectId id);

  OdDbObjectId clayer() const;
  OdResult setClayer(OdDbObjectId id);  // fails for a frozen layer
  OdCmColor cecolor() const;
  OdResult setCecolor(const OdCmColor& color);
  OdDbObjectId celtype() const;
  OdResult setCeltype(OdDbObjectId id);
  double celtscale() const;
  OdResult setCeltscale(double scale);
  OdDb::LineWeight celweight() const;
  OdResult setCelweight(OdDb::LineWeight weight);
  OdCmTransparency cetransparency() const;
  OdDbObjectId cmaterial() const;
  OdResult setCmaterial(OdDbObjectId id);
  OdDbObjectId textstyle() const, dimstyle() const, tablestyle() const, mleaderstyle() const;
  OdResult setTextstyle(OdDbObjectId id), setDimstyle(OdDbObjectId id), setTablestyle(OdDbObjectId id),
      setMleaderstyle(OdDbObjectId id);
  double thickness() const, elevation() const, textsize() const, ltscale() const;
  OdResult setThickness(double value), setElevation(double value), setTextsize(double value), setLtscale(double value);
  int cmljust() const;  // 0 top, 1 zero, 2 bottom
  double cmlscale() const;
  OdDbObjectId cmlstyleID() const;
  OdResult setCmljust(int value), setCmlscale(double value), setCmlstyleID(OdDbObjectId id);
  OdDb::UnitsValue insunits() const;
  OdResult setInsunits(OdDb::UnitsValue units);
  int measurement() const;  // 0 English, 1 metric
  OdResult setMeasurement(int value);
  bool tilemode() const;  // true if the Model tab is current
  OdResult setTilemode(bool value);
  bool plotStyleMode() const;  // true for colour-dependent plot styles
  OdGePoint3d insbase() const;
  OdResult setInsbase(const OdGePoint3d& point);
  std::unique_ptr<OdDbAnnotationScale> cannoscale() const;  // a copy; may be null
  std::unique_ptr<OdDbAnnotationScale> getCANNOSCALE() const;
  OdResult setCannoscale(const OdDbAnnotationScale* scale);
  OdCmColor interfereColor() const;
  OdDbObjectId interfereObjVisStyle() const, interfereVpVisStyle() const;
  OdResult setInterfereColor(const OdCmColor&color), setInterfereObjVisStyle(OdDbObjectId id),
      setInterfereVpVisStyle(OdDbObjectId id);
  OdString hyperlinkBase() const;
  OdResult setHyperlinkBase(const OdString& base);
  OdDbDate tdcreate() const, tdupdate() const, tdindwg() const, tdusrtimer() const;
  bool getUSRTIMER() const;
  void setUSRTIMER(bool runs);
  // Values from a file; saving updates them.
  void setTimes(OdDbDate created, OdDbDate updated, OdDbDate edited, OdDbDate timer);

  // The current dimension variables: the style with its overrides. Setting them doesn't change the style.
  void getDimstyleData(OdDbDimStyleTableRecord& record) const;
  OdResult setDimstyleData(const OdDbDimStyleTableRecord& record);
  OdResult setDimstyleData(OdDbObjectId style);
  // Null parent: the current style.
  OdDbObjectId getDimstyleChildId(const OdRxClass* dimension, OdDbObjectId parent = {}) const;
  OdResult getDimstyleChildData(const OdRxClass* dimension, OdDbDimStyleTableRecord& record,
                                OdDbObjectId child = {}) const;

  // The coordinate system of model space. "Pucs" functions refer to paper space.
  bool isUcsOrthographic(OdDb::OrthographicView&view) const, isPucsOrthographic(OdDb::OrthographicView&view) const;
  OdGePoint3d worldUcsBaseOrigin(OdDb::OrthographicView view) const,
      worldPucsBaseOrigin(OdDb::OrthographicView view) const;
  OdResult setWorldUcsBaseOrigin(const OdGePoint3d& origin, OdDb::OrthographicView view);
  OdResult setWorldPucsBaseOrigin(const OdGePoint3d& origin, OdDb::OrthographicView view);
  OdResult setCurrentUCS(OdDb::OrthographicView view);
  OdResult setCurrentUCS(OdDbObjectId ucs);
  OdResult setCurrentUCS(const OdGePoint3d& origin, const OdGeVector3d& xAxis, const OdGeVector3d& yAxis);

  // ---- Undo ----
  // The editor calls beginStep and endStep around each command, LISP call and palette edit, including its
  // final notifications. A null name merges the step into the previous one. Steps can be nested; steps
  // without changes are dropped.
  void beginStep(const wchar_t*name), endStep();
  int undoSteps(int count);  // returns the number of outermost steps undone
  int redoSteps(int count);
  OdString undoName() const, redoName() const;    // name of the next step to undo or redo; empty if there is none
  int stepCount() const;                          // number of steps that can be undone
  void joinSteps(int from, const wchar_t* name);  // merges all steps after the first `from`
  // Limits the number of steps that can be undone from now on; INT_MAX: no limit.
  void keepSteps(int count);
  int keptSteps() const;
  // For use by commands within their own step.
  void startUndoRecord(const wchar_t* name = nullptr);  // sets a mark
  void blockUndoRecording(bool begin);                  // begins (true) or ends a group
  bool isUndoBlockStarted() const;
  void undo();                              // back to the last boundary, also inside an open group
  int undoMarks() const;                    // boundaries since the step began
  void clearUndo();                         // after a file was read
  void disableUndoRecording(bool disable);  // while one is read

  // ---- Reactors ----
  void addReactor(OdDbDatabaseReactor* reactor);
  void removeReactor(OdDbDatabaseReactor* reactor);

  // ---- Cloning ----
  // Copies objects with everything they own. References between copied objects are translated to the copies.
  OdResult deepCloneObjects(const OdDbObjectIdArray& ids, OdDbObjectId owner, OdDbIdMapping& mapping);
  // Copies objects from another drawing, with the layers, styles and blocks that they use.
  OdResult wblockCloneObjects(const OdDbObjectIdArray& ids, OdDbObjectId owner, OdDbIdMapping& mapping,
                              OdDb::DuplicateRecordCloning duplicates = OdDb::kDrcReplace);
  // Creates a new drawing from everything in use, from the contents of a block, or from the given
  // objects. Null on failure.
  std::unique_ptr<OdDbDatabase> wblock() const;
  std::unique_ptr<OdDbDatabase> wblock(OdDbObjectId block) const;
  std::unique_ptr<OdDbDatabase> wblock(const OdDbObjectIdArray& ids, const OdGePoint3d& basePoint) const;
  // Inserts the model space of another drawing as a block; an existing block of that name gets the new contents.
  // Returns eSelfReference if the source refers to that block itself.
  OdResult insert(OdDbObjectId& block, const OdString& blockName, const OdDbDatabase& source);
  // Copies a block of another drawing. The new name "*Paper_Space" creates a layout for it.
  OdResult insert(OdDbObjectId& block, const OdString& sourceBlock, const OdString& newName,
                  const OdDbDatabase& source);

  // Loads one linetype from a linetype file, or all for "*". Existing linetypes are kept; returns
  // eDuplicateKey if none was new.
  OdResult loadLineTypeFile(const OdString& name, const OdString& file);

  // ---- Files ----
  // Path last read from or saved to; empty if the drawing was never saved.
  const OdString& getFilename() const;
  const OdString& originalFileName() const;  // the file it was read from, also after saving elsewhere
  int originalFileVersion() const;           // an OdDb::DwgVersion
  void setFilename(const OdString& path);
  void setOriginalFile(const OdString& path, int version);
  const std::vector<uint8_t>& thumbnailBitmap() const;  // packed bitmap; empty if there is none
  void setThumbnailBitmap(std::vector<uint8_t> bitmap);

  // The current layout. Its block is named "*Paper_Space", except for the Model tab.
  OdDbObjectId currentLayoutId() const;
  OdResult setCurrentLayout(OdDbObjectId layout);

  // Reads a file into an empty database. Errors: eFileNotFound, eFileAccessErr, eNotADrawing, or eInvalidInput
  // if nothing can be read. For a damaged file, `problem` describes what was skipped.
  // database/files/drawing_files.h reads and writes all formats.
  OdResult readDwgFile(const OdString& path, OdString* problem = nullptr);
  OdResult dxfIn(const OdString& path, OdString* problem = nullptr);
  // Writes atomically: the existing file is only replaced once the new one is complete, and is optionally kept as
  // ".bak". Returns eFileAccessErr if the file can't be written. Doesn't change getFilename(). saveAs writes .dwg
  // files, which exist since R14.
  OdResult saveAs(const OdString& path, bool keepBackup, OdDb::DwgVersion version);
  OdResult dxfOut(const OdString& path, int precision, OdDb::DwgVersion version, bool saveThumbnail = false);
  // Reads only the thumbnail of a file, as packed bitmap or PNG; empty if there is none.
  static std::vector<uint8_t> readThumbnail(const OdString& path);

  DrawingState& state() const { return *state_; }  // internal to this folder

 private:
  // Sets header references that are null or invalid to their defaults.
  void resolveHeader(OdDbObjectId usualTextStyle, OdDbObjectId usualDimStyle);

  std::unique_ptr<DrawingState> state_;
};

void odDbSetTDUSRTIMER(OdDbDatabase* database, OdDbDate time);

// Number of entities in a block, without erased ones.
int oddbEntCountInBlockTable(OdDbObjectId block);

// Registers a function that adds the standard objects of a library's classes to drawings that lack them. They are
// called in the order of registration.
void addDefaultContents(void (*add)(OdDbDatabase*));

// The drawing that lookups by name refer to, normally that of the current document.
OdDbDatabase* workingDatabase();
void setWorkingDatabase(OdDbDatabase* database);
