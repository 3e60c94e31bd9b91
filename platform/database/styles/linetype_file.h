// Linetype definitions in text files:
//
//   *CENTER,Center ____ _ ____ _ ____
//   A,1.25,-.25,.25,-.25
//   *GAS,Gas line ----GAS----GAS----
//   A,.5,-.2,["GAS",Standard,S=.1,U=0.0,X=-0.1,Y=-.05],-.25
#pragma once
#include <map>
#include <memory>
#include <set>

#include "database/styles/linetype_record.h"

struct LinetypeDefinition {
  OdString name, description, pattern;  // pattern: unparsed, as in the file
  int line = 0;                         // line number of the pattern, from 1; of the heading if there is no pattern
  OdString file = {};                   // its folder is searched for shape files
};
// Returns the definitions in file order, or false if the file can't be read. Definitions with invalid names are
// skipped, and their line numbers added to badHeadings.
bool readLinetypeFile(const OdString& path, std::vector<LinetypeDefinition>& definitions,
                      std::vector<int>* badHeadings = nullptr);

// The syntax error in a pattern, and the part that contains it.
struct LinetypeFault {
  enum Kind {
    kNone,
    kNotAligned,  // doesn't begin with "A,"
    kEndsInComma,
    kEmptyPart,
    kInsertFirst,  // a text or shape before any dash
    kNoBracket,
    kEmptyInsert,
    kBadNumber,
    kStartsWithGap,
    kTwoDots,     // two consecutive dots
    kWrongCount,  // not 2 to 12 dashes
    kShapeFile,
    kShapeName,
    kNoQuote,
    kTextStyle,
    kNoEquals,
    kNoValue,
    kUnknownLetter,
    kBadParameter
  };
  Kind kind = kNone;
  OdString part;
};
// Creates a linetype for this drawing, and text styles for the shape files that it uses. Null
// if the pattern is invalid.
std::unique_ptr<OdDbLinetypeTableRecord> makeLinetype(const LinetypeDefinition& definition, OdDbDatabase& drawing,
                                                      LinetypeFault* fault = nullptr);
// Validates the pattern without creating anything.
LinetypeFault checkPattern(const LinetypeDefinition& definition, const OdDbDatabase& drawing);

// Finds a linetype by name: in the drawing, otherwise in the standard linetype file, the user's own one, or linetype
// files in the folders of `source` and of the drawing. Null if there is none. Reads each file only once, so use one
// instance for several names.
class LinetypeFinder {
 public:
  explicit LinetypeFinder(OdDbDatabase& drawing, const OdString& source = {});
  OdDbObjectId find(const OdString& name);

 private:
  OdDbDatabase& drawing_;
  std::vector<OdString> files_;  // files still to be read, the next one last
  std::multimap<OdString, LinetypeDefinition, LessNoCase> known_;
};
OdDbObjectId linetypeNamed(OdDbDatabase& drawing, const OdString& name);  // for a single name
void printMissingLinetypes(const std::set<OdString, LessNoCase>& names);

// Shape files are represented by an unnamed text style. Finds it, or adds it if it is missing.
OdDbObjectId styleOfShapes(OdDbDatabase& drawing, const OdString& file);
