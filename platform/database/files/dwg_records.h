// Records of tables in .dwg files (dwg_classes.h).
#pragma once
#include "database/files/dwg_classes.h"

namespace dwg {

void viewportRecord(auto& f) { f.name(2), f.bit(290), f.softPointer(338), f.hardPointer(); }

void oldDimensionStyle(auto& f) {
  for (int group : {71, 72, 73, 74, 75, 76, 170, 172, 173, 174, 175}) f.bit(group);
  f.byte(171), f.byte(78), f.bit(281), f.bit(282), f.byte(283), f.byte(280), f.byte(287), f.bit(288);
  for (int group : {284, 285, 286, 77}) f.byte(group);
  for (int group : {270, 275, 271, 272, 273, 274}) f.int16(group);
  f.real(40, 1);
  for (int group = 41; group <= 48; ++group) f.real(group);
  for (int group = 140; group <= 147; ++group) f.real(group);
  for (int group = 3; group <= 7; ++group) f.text(group);
  for (int group = 176; group <= 178; ++group) f.color(group);
}

void newDimensionStyle(auto& f) {
  const bool since2007 = f.since(OdDb::k2007), since2010 = f.since(OdDb::k2010);
  f.text(3), f.text(4), f.real(40, 1);
  for (int group = 41; group <= 48; ++group) f.real(group);
  if (since2007) f.real(49, 1), f.real(50), f.int16(69), f.constant(70, 0), f.color(70);
  for (int group = 71; group <= 76; ++group) f.bit(group);
  for (int group = 77; group <= 79; ++group) f.int16(group);
  if (since2007) f.int16(90);
  for (int group = 140; group <= 148; ++group) f.real(group);
  f.bit(170), f.int16(171);
  for (int group = 172; group <= 175; ++group) f.bit(group);
  for (int group = 176; group <= 178; ++group) f.color(group);
  f.int16(179);
  for (int group = 271; group <= 280; ++group) f.int16(group);
  f.bit(281), f.bit(282);
  for (int group = 283; group <= 286; ++group) f.int16(group);
  f.bit(288), f.int16(289);
  if (since2007) f.bit(290);
  if (since2010) f.bit(294), f.real(295, 100), f.text(296), f.real(297, 100), f.text(298);
  f.int16(371), f.int16(372);
}

void dimensionStyle(auto& f) {
  f.name(2);
  f.since(OdDb::k2000) ? newDimensionStyle(f) : oldDimensionStyle(f);
  f.bit();
  const int last = f.since(OdDb::k2007) ? 347 : f.since(OdDb::k2000) ? 344 : 340;
  for (int group = 340; group <= last; ++group) f.hardPointer(group);
}

}
