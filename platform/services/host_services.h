// Services of the host and its other modules: CLmSystem::instance().find<CLmWorkspace>(L"CLmWorkspace"). Null if there
// is none.
#pragma once
#include <map>
#include <optional>
#include <vector>

#include "core/array.h"
#include "geometry/point.h"
#include "services/system.h"

class OdDbObjectId;
struct CellRange;

// Shows and hides the parts around the drawing area by name, such as "_Ribbon".
struct CLmWorkspace : CLmUnknown {
  virtual std::optional<bool> isShown(const OdString& part) const = 0;  // nothing if there is no such part
  virtual void show(const OdString& part, bool on) = 0;
};

struct CLmSecurity : CLmUnknown {
  virtual void showOptions() = 0;
};

struct CLmOptions : CLmUnknown {
  virtual void showOptions(int page) = 0;
};

// Selected cells of a table in the window, which the user can go on with: with keys, the mouse and the table toolbar.
// Points are in world coordinates.
struct TableSelectionUi : CLmUnknown {
  virtual void beginRangeSelection(OdDbObjectId table, bool showsToolbar, const CellRange& range) = 0;
  // Selects the cell at the first point, or all cells up to the second point. Returns 0 on success.
  virtual int beginSelection(OdDbObjectId table, bool showsToolbar, const OdArray<OdGePoint3d>& points) = 0;
  virtual void endSelection() = 0;  // the table stays selected
  virtual bool isSelectionActive() const = 0;
  virtual bool extendSelection(const OdGePoint3d& first, const OdGePoint3d& second) = 0;  // false: no cell there
  virtual void setSelectedRange(const CellRange& range, bool tellsPalettes) = 0;
  virtual void afterEdit() = 0;  // the cells may have changed: updates marks and toolbar
  virtual void setSelectionTable(OdDbObjectId table) = 0;
  virtual OdDbObjectId selectionTable() const = 0;
  virtual void clearSelectedCells() = 0;
  virtual CellRange selectedRange() const = 0;
};

// Sheet sets: layouts of several drawings that are plotted and sent together. CSheetSetMgr owns all objects that it
// returns. All paths are full paths.
struct CSheetSetComponent {  // a sheet, a subset, or the sheet set itself
  virtual ~CSheetSetComponent() = default;
  virtual OdString name() const = 0;
  virtual const CSheetSetComponent* parent() const = 0;  // null for the sheet set
};

struct CSheet : CSheetSetComponent {
  virtual OdString drawing() const = 0;  // empty if the sheet has none yet
  virtual OdString layout() const = 0;
};

struct CSubset : CSheetSetComponent {
  virtual std::vector<const CSheet*> sheets() const = 0;  // also those of its subsets
};

struct CSheetSet : CSubset {
  virtual OdString dataFile() const = 0;
  virtual std::vector<OdString> templates() const = 0;     // for new sheets and page setups
  virtual std::vector<OdString> supportFiles() const = 0;  // drawings with blocks for labels and callouts
  // Writes a copy of the data file that refers to other files: `files` maps the old paths to the ones to store. Returns
  // false if the file can't be written.
  virtual bool writeCopy(const OdString& path, const std::map<OdString, OdString>& files) const = 0;
};

struct CSheetSetMgr : CLmUnknown {
  virtual const CSheetSet* open(const OdString& dataFile) = 0;  // null if the file can't be read
  virtual std::vector<const CSheetSet*> openSets() const = 0;
  virtual const CSheetSet* current() const = 0;                              // null if none is open
  virtual std::vector<const CSheetSetComponent*> selectedItems() const = 0;  // in the window of the sheet set
};
