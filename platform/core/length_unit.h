// How lengths show where one draws now. There are no feet and inches on a sheet in millimetres: decimals show instead.
#pragma once

int lengthUnit();                       // a LinearUnit
bool isInFeetAndInches();               // engineering or architectural
extern bool (*isSheetInMillimetres)();  // the one at work; false in the model
