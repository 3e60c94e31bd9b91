// Which pattern, how large and how turned: the questions that the hatch commands share at the command line.
#pragma once
#include "hatch/gradient_settings.h"

class CKvPatternEnum;
class OdDbHatch;

// What hatches are filled with. HPNAME may begin with an asterisk (the hatch comes as loose lines) and end with a comma
// and the letter of a style.
struct HatchFill {
  OdString name;  // with these marks
  int type = 1;   // OdDbHatch::PatternType
  double scale = 1, angle = 0, spacing = 1;
  bool isDouble = false, isGradient = false;
  bool isInUse = false;  // by the hatch that is edited: its lines need no file
  GradientSettings gradient;

  static HatchFill current();  // as the variables say
  void store() const;
  // Annotative hatches are so much larger in the drawing than on paper.
  bool applyTo(OdDbHatch& hatch, double modelPerPaper = 1) const;
  OdString plainName() const;
  OdString typedName() const;  // as users type it: SOLID, *ANSI31, ANSI31,O
  bool hasLines() const;  // a file may tell a name and nothing else
  bool explodes() const;  // solid fills never do: then the command line says so
};

HostStatus askPatternListing(const CKvPatternEnum& patterns);
// Scale and angle, or for user-defined patterns angle, spacing and whether they are crossed.
HostStatus askPredefinedPatternValues(double& scale, double& angle);
HostStatus askUserPatternValues(double& angle, double& spacing, bool& isDouble);
// The whole dialogue. RTNORM, RTNONE when the offered pattern stays, RTCAN or RTERROR. A listing may end it.
HostStatus askHatchPattern(HatchFill& fill, bool listingEnds = false);

// HATCH, started by a program: the pattern first, then objects or a drawn boundary.
HostStatus hatchFromProgram();
