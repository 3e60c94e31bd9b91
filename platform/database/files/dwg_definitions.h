// Objects of .dwg files that aren't drawn: definitions, styles and settings (dwg_classes.h).
#pragma once
#include "database/files/dwg_classes.h"

namespace dwg {

void placeholder(auto&) {}
void dictionaryVariable(auto& f) { f.subclass("DictionaryVariables"), f.byte(280), f.text(1); }

void imageDefinition(auto& f) { f.int32(90), f.point2d(10), f.text(1), f.bit(280), f.byte(281), f.point2d(11); }
void underlayDefinition(auto& f) { f.subclass("AcDbUnderlayDefinition"), f.text(1), f.text(2); }
void imageSettings(auto& f) { f.int32(90), f.int16(70), f.int16(71), f.int16(72); }
void wipeoutSettings(auto& f) { f.int16(70); }

void scale(auto& f) { f.int16(70), f.text(300), f.real(140), f.real(141), f.bit(290); }

void sun(auto& f) {
  f.int32(90), f.bit(290), f.color(63), f.real(40), f.bit(291), f.int32(91), f.int32(92), f.bit(292), f.int32(70);
  f.int16(71), f.byte(280);
}

void plotSettings(auto& f) {
  f.subclass("AcDbPlotSettings"), f.text(1), f.text(2), f.int16(70);
  for (int margin = 40; margin < 44; ++margin) f.real(margin);
  f.real(44), f.real(45), f.text(4), f.real(46), f.real(47), f.int16(72), f.int16(73), f.int16(74);
  f.real(48), f.real(49), f.real(140), f.real(141);
  if (!f.since(OdDb::k2004)) f.text(6);
  f.real(142), f.real(143), f.text(7), f.int16(75), f.real(147), f.real(148), f.real(149);
  if (f.since(OdDb::k2004)) f.int16(76), f.int16(77), f.int16(78, 300), f.hardPointer();
  if (f.since(OdDb::k2007)) f.softPointer();
}

void sectionManager(auto& f) {
  f.bit(70);
  for (int sections = f.int16(90); f.more(sections);) f.softPointer(330, kWithNull);
}

void tableGeometry(auto& f) {
  f.int32(90), f.int32(91);
  for (int cells = f.int32(92); f.more(cells);) {
    f.int32(93), f.real(40), f.real(41), f.softPointer(330, kWithNull);
    for (int parts = f.int32(94); f.more(parts);) {
      f.point(10), f.point(11), f.real(43), f.real(44), f.real(45), f.real(46), f.int32(95);
    }
  }
}

void multileaderStyle(auto& f) {
  if (f.since(OdDb::k2010)) f.int16(179, 2);
  f.int16(170), f.int16(171), f.int16(172), f.int32(90), f.real(40), f.real(41), f.int16(173), f.colorValue(91);
  f.hardPointer(340), f.int32(92), f.bit(290), f.real(42), f.bit(291), f.real(43), f.text(3);
  f.hardPointer(341), f.real(44), f.text(300);
  f.hardPointer(342), f.int16(174), f.int16(178), f.int16(175), f.int16(176), f.colorValue(93), f.real(45);
  f.bit(292), f.bit(297), f.real(46);
  f.hardPointer(343), f.colorValue(94), f.real(47, 1), f.real(49, 1), f.real(140, 1), f.bit(293), f.real(141);
  f.bit(294), f.int16(177), f.real(142, 1), f.bit(296), f.bit(295), f.real(143);
  if (f.since(OdDb::k2010)) f.int16(271), f.int16(273, 9), f.int16(272, 9);
  if (f.since(OdDb::k2013)) f.bit(298);
}

}
