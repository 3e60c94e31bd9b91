// Services of the command module for other modules: CLmSystem::instance().find<CLmTextStyle>(L"CLmTextStyle").
// All functions return false if nothing was done.
// Other modules also use these classes of the platform, which nothing here calls: blocks
// (services/block_definitions.h), events of external references (services/reference_events.h), settings with fixed
// types (core/registry_key.h) and matrices of any size (geometry/general_matrix.h).
#pragma once
#include <memory>

#include "core/array.h"
#include "database/id.h"
#include "services/system.h"

class CWnd;
class OdDbBlockReference;
class OdDbDatabase;
class OdDbFcf;
class OdDbTable;
struct AnalyserValue;
struct CellRange;
struct DimAssocPointRef;

class CLmTextStyle : public CLmUnknown {
 public:
  virtual bool runTextStyleDialog() = 0;
};

class CLmEditInteractive : public CLmUnknown {
 public:
  virtual bool editTolerance(OdDbFcf* tolerance) = 0;
  virtual bool editAttributes(OdDbBlockReference* reference) = 0;  // returns with the reference open for write
  virtual bool editHyperlink(OdString& address, OdString& text, CWnd* parent) = 0;
  virtual bool insertBlock(const OdString& nameOrFile, bool isFile) = 0;
};

class CLmDimAssoc : public CLmUnknown {
 public:
  // Records which object snap produced the last point.
  virtual bool recordPointRef(OdArray<DimAssocPointRef>& records, int point, int definingPoint, int subentity) = 0;
  virtual bool createAssociativity(OdDbObjectId dimension, const OdArray<DimAssocPointRef>& records,
                                   bool transSpatial) = 0;
};

// Operations on table cells. Each runs as a command, which starts when the current one has ended.
class CLmTableService : public CLmUnknown {
 public:
  // Content: index, or -1 to add the block to the existing contents.
  virtual bool insertBlock(OdDbObjectId table, const CellRange& range, int content) = 0;
  virtual bool editCell(OdDbObjectId table, int row, int column, int content, bool startsEmpty, bool startsFormula) = 0;
  // `texts` are rows; the first text goes into this cell.
  virtual bool fillCells(OdDbObjectId table, int row, int column, const std::vector<std::vector<OdString>>& texts) = 0;
  virtual bool runCellOperation(OdDbObjectId table, const CellRange& range,
                                int code) = 0;  // see src/table/cell_operations.h
  // Runs at once. The table isn't in the drawing yet; null if the workbook can't be read. Call allowReading() first if
  // the user has chosen a file outside the drawing's folder.
  virtual std::unique_ptr<OdDbTable> createTableFromFile(const OdString& workbook) = 0;
};

// Sends sheet sets (CSheetSetMgr in services/host_services.h). Returns true even if the user cancels the dialog.
struct SheetSetTransmittalRequest {
  OdString sheetSetPath;           // data file
  OdArray<OdString> drawingPaths;  // drawings of the sheets to send
};
class IKvEtransmitService : public CLmUnknown {
 public:
  virtual bool transmitSheetSet(const SheetSetTransmittalRequest* request) = 0;
  virtual bool showTransmittalSetups(const OdString& sheetSetPath) = 0;  // empty path: setups for drawings
};

class CLmXrefSerivce : public CLmUnknown {
 public:
  // Reports external references whose files are missing after a drawing was opened. With `quiet`, lists them without a
  // prompt.
  virtual bool checkUnresolvedReferences(OdDbDatabase* drawing, bool quiet) = 0;
  virtual bool reloadReferences(const OdDbObjectIdArray& blocks) = 0;
};

// Creates tools that insert blocks in the Tool Palettes window. `drawing` may be any open drawing.
class CLmTcBlockManager : public CLmUnknown {
 public:
  virtual bool createPaletteFromBlocks(OdDbDatabase* drawing, const std::vector<OdString>& names,
                                       const OdString& paletteName) = 0;
  virtual bool createPaletteFromDatabase(OdDbDatabase* drawing, const OdString& paletteName) = 0;
  virtual bool createPaletteFromFile(const OdString& path) = 0;  // named after the file
  // In the visible palette.
  virtual bool addBlockTool(OdDbDatabase* drawing, const OdString& name, const OdString& layer, double scale,
                            double rotation) = 0;
  // -1: at the end.
  virtual bool addBlockTools(OdDbDatabase* drawing, const std::vector<OdString>& names, int index) = 0;
};

// Evaluates expressions with lengths in feet and inches, angles with units, and vectors: "5'3\" * 2", "[1,2] & [3<45]".
class CLmExpressionAnalyser : public CLmUnknown {
 public:
  // Returns false if the expression can't be read to its end. Errors are in the result.
  virtual bool analyse(const OdString& expression, AnalyserValue& result) = 0;
};
