// Command line prompts for pattern, scale and angle, shared by the hatch commands.
#pragma once
#include "hatch/gradient_settings.h"

class CKvPatternEnum;
class OdDbHatch;

// Fill of a hatch. HPNAME may begin with an asterisk, which creates single lines, and end with a comma and a letter for
// the island style.
struct HatchFill {
  OdString name;  // including these marks
  int type = 1;   // OdDbHatch::PatternType
  double scale = 1, angle = 0, spacing = 1;
  bool isDouble = false, isGradient = false;
  bool isInUse = false;  // the edited hatch has this pattern already, so its file isn't needed
  GradientSettings gradient;

  static HatchFill current();  // from the system variables
  void store() const;
  // `modelPerPaper` is the scale factor for annotative hatches.
  bool applyTo(OdDbHatch& hatch, double modelPerPaper = 1) const;
  OdString plainName() const;
  OdString typedName() const;  // in the form that users type: SOLID, *ANSI31, ANSI31,O
  bool hasLines() const;  // false for a pattern definition without lines
  bool explodes() const;  // false for solid fills, with a message
};

HostStatus askPatternListing(const CKvPatternEnum& patterns);
// Prompt for scale and angle or, for user-defined patterns, for angle, spacing and double hatching.
HostStatus askPredefinedPatternValues(double& scale, double& angle);
HostStatus askUserPatternValues(double& angle, double& spacing, bool& isDouble);
// Runs all prompts for the pattern. Returns RTNORM, RTNONE if the default pattern was accepted, RTCAN or RTERROR. With
// `listingEnds`, returns after listing the patterns.
HostStatus askHatchPattern(HatchFill& fill, bool listingEnds = false);

// HATCH when called by a program: prompts for the pattern, then for objects or a drawn boundary.
HostStatus hatchFromProgram();
