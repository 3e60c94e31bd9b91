// Gradient settings for new hatches: reads and writes the GF… variables, and prompts for them.
#pragma once
#include "core/color.h"
#include "core/resbuf.h"

class OdDbHatch;

struct GradientSettings {
  int name = 1;  // as in GFNAME, from LINEAR to INVCURVED
  bool isOneColor = false, isShifted = false;
  double luminance = 1, angle = 0;  // luminance of the second colour if there is only one colour
  OdCmColor color1 = OdCmEntityColor::fromIndex(5), color2 = OdCmEntityColor::fromIndex(2);

  void load();
  void store() const;
  void fromHatch(const OdDbHatch& hatch);
  void applyToHatch(OdDbHatch& hatch) const;
  OdString gradientName(bool isLong) const;
  OdCmColor secondColor() const;  // for a single colour its shade or tint
};

constexpr int gradientCount = 9;
int gradientIndexByName(const OdString& name);  // 0 to 8 for long and short names; 0 for an unknown name
OdString gradientNameByIndex(int index, bool isLong);
OdString gradientDescription(int index);  // "Inverted curved"

HostStatus askGradient(GradientSettings& settings);
HostStatus askAndStoreGradient();  // for the next hatches

// Colours stored in a variable in the form that users type.
OdCmColor colorVariable(VariableName name, OdCmColor fallback);
void setColorVariable(VariableName name, const OdCmColor& color);
