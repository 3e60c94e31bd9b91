// What the command module does for other modules: CLmSystem::instance().find<CLmTextStyle>(L"CLmTextStyle").
// Each operation answers false when nothing was done.
#pragma once
#include "core/array.h"
#include "database/id.h"
#include "services/system.h"

class CWnd;
class OdDbBlockReference;
class OdDbDatabase;
class OdDbFcf;
struct CellRange;
struct DimAssocPointRef;

class CLmTextStyle : public CLmUnknown {
 public:
  virtual bool runTextStyleDialog() = 0;
};

class CLmEditInteractive : public CLmUnknown {
 public:
  virtual bool editTolerance(OdDbFcf* tolerance) = 0;
  virtual bool editAttributes(OdDbBlockReference* reference) = 0;  // it comes back open for write
  virtual bool editHyperlink(OdString& address, OdString& text, CWnd* parent) = 0;
  virtual bool insertBlock(const OdString& nameOrFile, bool isFile) = 0;
};

class CLmDimAssoc : public CLmUnknown {
 public:
  // Notes which object snap gave the last point.
  virtual bool recordPointRef(OdArray<DimAssocPointRef>& records, int point, int definingPoint, int subentity) = 0;
  virtual bool createAssociativity(OdDbObjectId dimension, const OdArray<DimAssocPointRef>& records,
                                   bool transSpatial) = 0;
};

// Work on the cells of tables. It runs as a command, which starts when the one that runs now has ended.
class CLmTableService : public CLmUnknown {
 public:
  virtual bool insertBlock(OdDbObjectId table, const CellRange& range, int content) = 0;  // -1: beside what is there
  virtual bool editCell(OdDbObjectId table, int row, int column, int content, bool startsEmpty, bool startsFormula) = 0;
  // Rows of texts for this cell and those beside and below it.
  virtual bool fillCells(OdDbObjectId table, int row, int column, const std::vector<std::vector<OdString>>& texts) = 0;
  virtual bool runCellOperation(OdDbObjectId table, const CellRange& range,
                                int code) = 0;  // src/table/cell_operations.h
};

class CLmXrefSerivce : public CLmUnknown {
 public:
  // After a drawing was opened: tells of references whose files are missing. Quiet: shows them without a question.
  virtual bool checkUnresolvedReferences(OdDbDatabase* drawing, bool quiet) = 0;
  virtual bool reloadReferences(const OdDbObjectIdArray& blocks) = 0;
};

// Tools that insert blocks, in the Tool Palettes window. The drawing may be any that is open.
class CLmTcBlockManager : public CLmUnknown {
 public:
  virtual bool createPaletteFromBlocks(OdDbDatabase* drawing, const std::vector<OdString>& names,
                                       const OdString& paletteName) = 0;
  virtual bool createPaletteFromDatabase(OdDbDatabase* drawing, const OdString& paletteName) = 0;
  virtual bool createPaletteFromFile(const OdString& path) = 0;  // called after the file
  // In the palette that shows.
  virtual bool addBlockTool(OdDbDatabase* drawing, const OdString& name, const OdString& layer, double scale,
                            double rotation) = 0;
  virtual bool addBlockTools(OdDbDatabase* drawing, const std::vector<OdString>& names, int index) = 0;  // -1: the end
};
