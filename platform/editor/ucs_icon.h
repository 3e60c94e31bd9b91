// How the icon of the coordinate system looks, on all drawings of the user.
#pragma once

struct UcsIconSettings {
  int modelColor = 7, sheetColor = 7;  // by their index
  bool is3d = true;                    // false: flat, without a Z axis
  int lineWidth = 1;                   // of the 3D icon, 1 to 3 pixels
  int size = 12;                       // 5 to 95, percent of the viewport
  bool hasOneColor = true;             // false: one for each axis
};
UcsIconSettings ucsIconSettings();
void setUcsIconSettings(const UcsIconSettings& settings);
