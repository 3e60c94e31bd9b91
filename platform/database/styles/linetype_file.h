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
  OdString name, description, pattern;  // the pattern as it stands in the file
  int line = 0;                         // of the pattern, from 1; of the heading when there is none
  OdString file = {};                   // shape files may lie beside it
};
// In the order of the file; false when it can't be read. Headings whose name no linetype can have are left out, and
// their lines told.
bool readLinetypeFile(const OdString& path, std::vector<LinetypeDefinition>& definitions,
                      std::vector<int>* badHeadings = nullptr);

// What is wrong with a pattern, and the part of it that is meant.
struct LinetypeFault {
  enum Kind {
    kNone,
    kNotAligned,  // it doesn't begin with "A,"
    kEndsInComma,
    kEmptyPart,
    kInsertFirst,  // a text or shape before any dash
    kNoBracket,
    kEmptyInsert,
    kBadNumber,
    kStartsWithGap,
    kTwoDots,     // one behind the other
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
// A record for this drawing; shape files that the pattern names are added to it when missing. Null when the pattern
// makes no sense.
std::unique_ptr<OdDbLinetypeTableRecord> makeLinetype(const LinetypeDefinition& definition, OdDbDatabase& drawing,
                                                      LinetypeFault* fault = nullptr);
// The same test without making anything.
LinetypeFault checkPattern(const LinetypeDefinition& definition, const OdDbDatabase& drawing);

// The linetype that a name means: that of the drawing, else the first that is found in the usual file, in the user's
// own one, beside the file that the name comes from, or beside the drawing. Null when there is none. Each file is read
// once for all names.
class LinetypeFinder {
 public:
  explicit LinetypeFinder(OdDbDatabase& drawing, const OdString& source = {});
  OdDbObjectId find(const OdString& name);

 private:
  OdDbDatabase& drawing_;
  std::vector<OdString> files_;  // not read yet, the next one last
  std::multimap<OdString, LinetypeDefinition, LessNoCase> known_;
};
OdDbObjectId linetypeNamed(OdDbDatabase& drawing, const OdString& name);  // when there is only one
void tellMissingLinetypes(const std::set<OdString, LessNoCase>& names);
extern OdString (*ownLinetypeFile)();  // where the user's definitions are written

// The nameless text style that stands for a shape file, added when it is missing.
OdDbObjectId styleOfShapes(OdDbDatabase& drawing, const OdString& file);
