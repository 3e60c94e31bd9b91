// Texts with fields: codes for formulas over cells, variables and properties of objects, which are evaluated.
//
// Codes refer to other objects by their index in a list: Table(%<\_ObjIdx 0>%).B7. The list holds references, so that
// copies refer to copies. Users and other programs write the object id instead: %<\_ObjId 140023>%, or
// Table(140023).B7.
#pragma once
#include <functional>

#include "tables/value.h"

class OdDbDatabase;

// Moments at which fields are updated; bits of FIELDEVAL and of the fields themselves.
enum FieldMoment { kWhenOpened = 1, kWhenSaved = 2, kWhenPlotted = 4, kWhenSent = 8, kWhenRegenerated = 16 };
constexpr int kOnDemand = 32, kAnyMoment = 63;
// Whether a field with these moments is updated now according to FIELDEVAL. Fields that are updated for plotting change
// at every moment, so that the screen shows what will be plotted.
bool changesAt(FieldMoment moment, int moments);

struct FieldPart {
  OdString code;  // with its marks; empty for text between the codes
  OdString text;
  OdValue value{};
  OdString problem{}, remark{};  // `remark` says what the result doesn't include
  bool isKnown = true;           // false: only other programs can evaluate this code
  bool stays = false;            // the result is kept until the next plot, or permanently
  OdResBufList stored{};         // its object in the drawing, if the result hasn't changed
};

struct FieldText {
  OdString code;
  std::vector<OdDbObjectId> objects;
  std::vector<FieldPart> last{};  // last results of the codes, or of those that aren't updated
  int moments = kAnyMoment;       // when it is updated automatically
  bool isEmpty() const { return code.empty(); }

  // Replaces the indices of objects with their ids, and back.
  OdString withNumbers() const;
  static FieldText fromNumbers(const OdString& code, const OdDbDatabase* database);
  void takeResultsFrom(const FieldText& before);  // copies the last results of the codes that `before` had, too

  // Updates formulas after cells of a table were moved; a null table is the one that contains the formula. Deleted
  // cells, for which the function returns false, become #REF. Returns false if nothing changed.
  using Mover = std::function<bool(int& firstRow, int& firstColumn, int& lastRow, int& lastColumn, bool isRange)>;
  bool moveCells(OdDbObjectId table, const Mover& move);
};

// Sets the format of one code, given with its marks.
OdString withFormat(const OdString& code, const OdString& format);
