// The gradient that new hatches get: the GF… variables as one value, and the questions for it.
#pragma once
#include "core/color.h"
#include "core/resbuf.h"

class OdDbHatch;

struct GradientSettings {
  int name = 1;  // LINEAR … INVCURVED, as in GFNAME
  bool isOneColor = false, isShifted = false;
  double luminance = 1, angle = 0;  // of the second colour, when there is one
  OdCmColor color1 = OdCmEntityColor::fromIndex(5), color2 = OdCmEntityColor::fromIndex(2);

  void load();
  void store() const;
  void fromHatch(const OdDbHatch& hatch);
  void applyToHatch(OdDbHatch& hatch) const;
  OdString gradientName(bool isLong) const;
  OdCmColor secondColor() const;  // of one colour: its shade or tint
};

constexpr int gradientCount = 9;
int gradientIndexByName(const OdString& name);  // 0 to 8, long and short names; 0 for any other
OdString gradientNameByIndex(int index, bool isLong);
OdString gradientDescription(int index);  // "Inverted curved"

HostStatus askGradient(GradientSettings& settings);

// What users type for a colour, kept in a variable.
OdCmColor colorVariable(const wchar_t* name, OdCmColor fallback);
void setColorVariable(const wchar_t* name, const OdCmColor& color);
