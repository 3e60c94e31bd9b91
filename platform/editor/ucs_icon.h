// Appearance of the UCS icon; a user setting that applies to all drawings.
#pragma once

struct UcsIconSettings {
  int modelColor = 7, layoutColor = 7;  // colour indices
  bool is3d = true;                     // false: 2D icon without a Z axis
  int lineWidth = 1;                    // of the 3D icon, 1 to 3 pixels
  int size = 12;                        // 5 to 95, percent of the viewport
  bool hasOneColor = true;              // false: each axis has its own colour
};
UcsIconSettings ucsIconSettings();
void setUcsIconSettings(const UcsIconSettings& settings);
