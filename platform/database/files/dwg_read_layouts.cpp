// What functions write into .dwg files, as fields for reading (dwg_source.h).
#include <algorithm>

#include "database/files/dwg_class_layouts.h"
#include "database/files/dwg_source.h"

std::span<const DwgReadLayout> dwgReadLayouts() {
  static constexpr DwgReadLayout layouts[] = {
      // Entities.
      {"SPLINE", "", "Spline"},
      {"HELIX", "", "@AcDbSpline Spline @AcDbHelix 90:BL 91:BL 10:3BD 11:3BD 12:3BD 40:BD 41:BD 42:BD 290:B 280:RC"},
      {"HATCH", "",
       "2004+( :BL#colored colored?( hold( 450:=1 Gradient ) ) !colored?( drop( Gradient ) ) ) 10z:BD 210:3BD 2:T "
       "70:B#solid 71:B 91:BL#loops loops*( 92:BL#f f&4?( #derived ) f&2?( 72:B#b 73:B 93:BL#n n*( 10:2RD b?( 42:BD ) "
       ") ) !f&2?( 93:BL#n n*( Edge ) ) 97:BL#n n*( 330:H4 ) ) 75:BS 76:BS !solid?( Pattern ) derived?( 47:BD ) "
       "98:BL#n n*( 10:2RD )"},
      {"MLINE", "",
       "40:BD 70:RC 10:3BD 210:3BD 71:BS 73:RC#lines 72:BS#n n*( 11:3BD 12:3BD 13:3BD lines*( 74:BS#k k*( 41:BD ) "
       "75:BS#k k*( 42:BD ) ) ) 340:H5"},
      {"VIEWPORT", "",
       "10:3BD 40:BD 41:BD 2000+( 17:3BD 16:3BD 51:BD 45:BD 42:BD 43:BD 44:BD 50:BD 12:2RD 13:2RD 14:2RD 15:2RD 72:BS "
       "2007+61:BS :BL#n 90:BL 1:T 281:RC 74:B 71:B 110:3BD 111:3BD 112:3BD 146:BD 79:BS 2004+170:BS 2007+( 292:B "
       "282:RC 141:BD 142:BD 63:CMC ) n*( 331:H4 ) 340:H5 2004-:H5 345:H5 346:H5 2007+( 332:H4 348:H5 333:H4 361:H3 ) "
       ")"},
      {"REGION", "", "Body"},
      {"3DSOLID", "", "Body kind=2?( 2007+( @AcDb3dSolid 350:H3 ) )"},
      {"BODY", "", "Body"},
      {"SURFACE", "", "Body Isolines"},
      {"PLANESURFACE", "", "Body Isolines"},
      {"EXTRUDEDSURFACE", "", "Body Isolines @AcDbExtrudedSurface Sweep hold2( 10:3BD 16*( 40:BD ) ) Profile"},
      {"LOFTEDSURFACE", "",
       "Body Isolines @AcDbLoftedSurface 16*( 40:BD ) :BL#curves :BL :B hold( 70:=0 41:BD 42:BD 43:BD 44:BD 290:B "
       "291:B 292:B 293:B 294:B 295:B 296:B 297:B ) :BL curves*( Profile )"},
      {"REVOLVEDSURFACE", "",
       "Body Isolines @AcDbRevolvedSurface hold2( 43:BD 44:BD 45:BD 46:BD 290:B 291:B ) hold( 10:3BD 11:3BD 40:BD "
       "41:BD 16*( 42:BD ) ) Profile"},
      {"SWEPTSURFACE", "",
       "Body Isolines @AcDbSweptSurface Sweep hold2( 16*( 40:BD ) 16*( 41:BD ) ) Profile 91:BL 90:BL#bits 310:#bits/8"},
      {"NURBSURFACE", "", "Body Isolines 2013+( @AcDbNurbSurface 170:BS 290:B 10:3BD 11:3BD 12:3BD 13:3BD )"},
      {"MPOLYGON", "",
       "75:BS 2004+drop( :BL Gradient ) 70:=1 10z:BD 210:3BD 2:T 71:B#solid :B 91:BL#loops loops*( 92:BL#f f&2?( hold( "
       "72:B#b ) 73:B held 93:BL#n n*( 10:2RD b?( 42:BD ) ) ) !f&2?( 93:BL#n n*( Edge ) ) :BL#n n*( :H4 ) ) 75:BS "
       "76:BS !solid?( Pattern ) 63:CMC 11:2RD 99:BL"},
      {"IMAGE", "", "@AcDbRasterImage Image"},
      {"WIPEOUT", "", "@AcDbWipeout Image"},
      {"PDFUNDERLAY", "", "@AcDbUnderlayReference Underlay"},
      {"DWFUNDERLAY", "", "@AcDbUnderlayReference Underlay"},
      {"DGNUNDERLAY", "", "@AcDbUnderlayReference Underlay"},
      {"OLE2FRAME", "", "@AcDbOle2Frame 71:BS 2000+72:BS ~frame 2000+73:RC"},
      // Other objects.
  };
  return layouts;
}

std::string_view partOfDwgLayouts(std::string_view name) {
  static constexpr std::pair<std::string_view, std::string_view> parts[] = {
      {"Spline",
       "2013-:BL#method 2013+( :BL :BL#fit :BL#method ) 71:BL 2013-( method=2?( Fit ) !method=2?( Knots ) ) 2013+( "
       "method=15?( Knots "
       ") !method=15?( fit&1?( fit&4?( 70|1:=1 ) Fit ) !fit&1?( Knots ) ) )"},
      {"Knots", "70|4:B 70|1:B 70|2:B 42:BD 43:BD :BL#k :BL#p :B#w k*( 40:BD ) p*( 10:3BD w?( 41:BD ) )"},
      {"Fit", "44:BD 12:3BD 13:3BD :BL#p p*( 11:3BD )"},
      {"Gradient", "451:BL 460:BD 461:BD 452:BL 462:BD 453:BL#n n*( 463:BD 63:CMC ) 470:T"},
      {"Pattern", "52:BD 41:BD 77:B 78:BS#n n*( 53:BD 43:BD 44:BD 45:BD 46:BD 79:BS#k k*( 49:BD ) )"},
      {"Edge",
       "72:RC#e e=1?( 10:2RD 11:2RD ) e=2?( 10:2RD 40:BD 50:BD 51:BD 73:B ) e=3?( 10:2RD 11:2RD 40:BD 50:BD 51:BD 73:B "
       ") e=4?( 94:BL 73:B#r 74:B 95:BL#k 96:BL#p k*( 40:BD ) p*( 10:2RD r?( 42:BD ) ) 2010+( 97:BL#q q?( q*( 11:2RD ) "
       "12:2RD 13:2RD ) ) )"},
      {"Image",
       "90:BL 10:3BD 11:3BD 12:3BD 13:2RD 70:BS 280:B 281:RC 282:RC 283:RC 2010+290:B 71:BS#k k=1?( 2*( 14:2RD ) ) "
       "!k=1?( 91:BL#n n*( 14:2RD ) ) 340:H5 360:H3"},
      {"Underlay",
       "210:3BD 10:3BD 50:BD 41:BD 42:BD 43:BD 280:RC#f 281:RC 282:RC :BL#n n*( 11:2RD ) 2010+f&16?( 170:BS#n n*( "
       "12:2RD ) ) 340:H5"},
      {"Body", "@AcDbModelerGeometry ~body#kind Wires"},
      {"Isolines", "@AcDbSurface 71:BS 72:BS"},
      {"Sweep",
       "hold3( 42:BD 43:BD 44:BD 45:BD 48:BD 49:BD ) hold5( 290:B 70:BS 71:BS 292:B 293:B 294:B ) hold7( 11:3BD ) "
       "hold6( 295:B 296:B ) hold4( 16*( 46:BD ) 16*( 47:BD ) )"},
      {"Profile", "90:BL 90:BL#bits 310:#bits/8"},  // an entity's data
      {"Wires",
       ":B#wires wires?( :B#pt pt?( :3BD ) :BL :B#iso iso?( :BL#n n*( Wire ) :BL#s s*( :BL :3BD :3BD :3BD :B :B#w w?( "
       ":BL#n n*( Wire ) ) ) ) ) :B#only !only?( ~secondbody ) 2007+kind=2?( :BL#n n*( :BL :BL :H5 ) ) 2013+~bodyname"},
      {"Wire", ":RC :BL :BS :BL :BL#k k*( :3BD ) :B#t t?( :3BD :3BD :3BD :3BD :3BD :B :B :B )"},
      // Of old files.
      {"Ends", "spatial?( flat?( 10:2RH 11:2RH ) !flat?( 10:3RD 11:3RD ) ) !spatial?( 10:2RH 11:2RH )"},
      {"Letters",
       "2:TV 70:RC has&2?( 50:RA ) has&4?( 41:RD ) has&8?( 51:RA ) has&16?( ~oldstyle ) has&32?( 71:RC ) has&64?( "
       "72:RC ) has&128?( 11:2RH ) has&256?( 210:3RD ) has&512?( 74:RC )"},
  };
  const auto at = std::ranges::find(parts, name, &std::pair<std::string_view, std::string_view>::first);
  return at == std::end(parts) ? std::string_view() : at->second;
}

ReadDwgField functionOfDwgLayouts(std::string_view name) {
  static constexpr std::pair<std::string_view, ReadDwgField> functions[] = {
      {"groups", readDwgGroups},        {"end", endDwgObject},
      {"height", readOldHeight},        {"icon", readOldIcon},
      {"oldblock", readOldBlock},       {"oldstyle", readOldStyle},
      {"olddimstyle", readOldDimstyle}, {"oldlinetype", readOldLinetype}};
  return valueInDwgLayouts<ReadDwgField>(functions, name);
}
