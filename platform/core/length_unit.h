// The unit that lengths are shown in where the user draws now. A layout in millimetres has no feet and inches: decimals
// are used there.
#pragma once

int lengthUnit();          // a LinearUnit
bool isInFeetAndInches();  // engineering or architectural
