// What functions write into .dwg files, as fields for reading (dwg_source.h).
#include <algorithm>

#include "database/files/dwg_source.h"

std::span<const DwgReadLayout> dwgReadLayouts() {
  static constexpr DwgReadLayout layouts[] = {
      // Entities.
      {"LINE", "", "2000-( 10:3BD 11:3BD ) 2000+~line 39:BT 210:BE"},
      {"ARC", "", "@AcDbCircle 10:3BD 40:BD 39:BT 210:BE @AcDbArc 50:BD 51:BD"},
      {"SOLID", "", "@AcDbTrace 39:BT 10z:BD 10:2RD 11:2RD 12:2RD 13:2RD 210:BE"},
      {"3DFACE", "", "2000-( 10:3BD 11:3BD 12:3BD 13:3BD 70:BS ) 2000+~face"},
      {"TEXT", "", "~text ~level"},
      {"ATTRIB", "",
       "@AcDbText ~text @AcDbAttribute ~level 2010+280:RC 2018+:RC#lines !lines&6?( 2:T 73:BS 70:RC 2007+280:B )"},
      {"ATTDEF", "",
       "@AcDbText ~text @AcDbAttributeDefinition ~level 2010+280:RC 2018+:RC#lines !lines&6?( 2:T 73:BS 70:RC "
       "2007+280:B 2010+:RC 3:T )"},
      {"MTEXT", "",
       "10:3BD 210:3BD 11:3BD 41:BD 2007+46:BD 40:BD 71:BS 72:BS 43:BD 42:BD 1:T 7:H5 2000+( 73:BS 44:BD :B ) 2004+( "
       "90:BL#fill 2018-fill&1?( Background ) 2018+fill&17?( Background ) ) 2018+( :B#plain plain?( :BS :B :H5 :BL hold( 101'Embedded' "
       "70:=1 10:3BD 11:3BD 40:BD 41:BD 42:BD 43:BD 71:BS#columns columns?( 72:BL#n 44:BD 45:BD 73:B#auto 74:B !auto?( "
       "columns=2?( n*( 46:BD ) ) ) ) ) ) )"},
      {"BLOCK", "", "@AcDbBlockBegin"},
      {"ENDBLK", "", "@AcDbBlockEnd"},
      {"SEQEND", "", ""},
      {"INSERT", "AcDbMInsertBlock",
       "10:3BD ~scale 50:BD 210:3BD :B#parts parts?( 2004+:BL ) 70:BS 71:BS 44:BD 45:BD 2:H5"},
      {"INSERT", "", "10:3BD ~scale 50:BD 210:3BD :B 2:H5"},
      {"LWPOLYLINE", "", "~polyline"},
      {"POLYLINE", "AcDb3dPolyline", "~curve"},
      {"POLYLINE", "AcDbPolyFaceMesh", "70:=64 71:BS 72:BS"},
      {"VERTEX", "AcDb3dPolylineVertex", "@AcDbVertex @AcDb3dPolylineVertex 70:RC 10:3BD"},
      {"VERTEX", "AcDbPolygonMeshVertex", "@AcDbVertex @AcDbPolygonMeshVertex 70:RC 10:3BD"},
      {"VERTEX", "AcDbPolyFaceMeshVertex", "@AcDbVertex @AcDbPolyFaceMeshVertex 70:RC 10:3BD"},
      {"VERTEX", "AcDbFaceRecord", "70:=128 71:BS 72:BS 73:BS 74:BS"},
      {"VERTEX", "", "@AcDbVertex @AcDb2dVertex 70:RC 10:3BD ~widths 2010+:BL 42:BD 50:BD"},
      {"SPLINE", "", "Spline"},
      {"HELIX", "", "@AcDbSpline Spline @AcDbHelix 90:BL 91:BL 10:3BD 11:3BD 12:3BD 40:BD 41:BD 42:BD 290:B 280:RC"},
      {"HATCH", "",
       "2004+hold( :BL#colored colored?( 450:=1 451:BL 460:BD 461:BD 452:BL 462:BD 453:BL#n n*( 463:BD 63:CMC ) 470:T ) "
       "!colored?( :BL :BD :BD :BL :BD :BL#n n*( :BD :CMC ) :T ) ) 10z:BD 210:3BD 2:T 70:B#solid 71:B 91:BL#loops "
       "loops*( 92:BL#f f&4?( #derived ) f&2?( 72:B#b 73:B 93:BL#n n*( 10:2RD b?( 42:BD ) ) ) !f&2?( 93:BL#n n*( Edge ) "
       ") 97:BL#n n*( 330:H4 ) ) 75:BS 76:BS !solid?( 52:BD 41:BD 77:B 78:BS#n n*( 53:BD 43:BD 44:BD 45:BD 46:BD "
       "79:BS#k k*( 49:BD ) ) ) derived?( 47:BD ) 98:BL#n n*( 10:2RD )"},
      {"MLINE", "",
       "40:BD 70:RC 10:3BD 210:3BD 71:BS 73:RC#lines 72:BS#n n*( 11:3BD 12:3BD 13:3BD lines*( 74:BS#k k*( 41:BD ) "
       "75:BS#k k*( 42:BD ) ) ) 340:H5"},
      {"LEADER", "",
       ":B 73:BS 72:BS 76:BL#n n*( 10:3BD ) :3BD 210:3BD 211:3BD 212:3BD 213:3BD 2000-:BD 2010-( 40:BD 41:BD ) 74:B "
       "71:B :BS 2000-( :BD :B :B :BS 77:BS ) :B :B 340:H5 3:H5"},
      {"DIMENSION", "AcDbOrdinateDimension",
       "Dimension 70|6:=1 10:3BD 3:H5 2:H5 hold( @AcDbOrdinateDimension 13:3BD 14:3BD ) :RC#x x&1?( 70|64:=1 )"},
      {"DIMENSION", "AcDbRotatedDimension",
       "Dimension hold( @AcDbAlignedDimension 13:3BD 14:3BD ) 10:3BD 3:H5 2:H5 held 52:BD @AcDbRotatedDimension 50:BD"},
      {"DIMENSION", "AcDbAlignedDimension",
       "Dimension 70|1:=1 hold( @AcDbAlignedDimension 13:3BD 14:3BD ) 10:3BD 3:H5 2:H5 held 52:BD"},
      {"DIMENSION", "AcDb3PointAngularDimension",
       "Dimension 70|5:=1 10:3BD 3:H5 2:H5 @AcDb3PointAngularDimension 13:3BD 14:3BD 15:3BD"},
      {"DIMENSION", "AcDb2LineAngularDimension",
       "Dimension 70|2:=1 hold( 16:2RD 13:3BD 14:3BD 15:3BD ) 10:3BD 3:H5 2:H5 @AcDb2LineAngularDimension"},
      {"DIMENSION", "AcDbRadialDimension", "Dimension 70|4:=1 10:3BD 3:H5 2:H5 @AcDbRadialDimension 15:3BD 40:BD"},
      {"DIMENSION", "AcDbDiametricDimension",
       "Dimension 70|3:=1 hold( @AcDbDiametricDimension 15:3BD ) 10:3BD 3:H5 2:H5 held 40:BD"},
      {"ARC_DIMENSION", "",
       "@AcDbDimension Dimension 70|5:=1 10:3BD 3:H5 2:H5 @AcDbArcDimension 13:3BD 14:3BD 15:3BD 70:B 40:BD 41:BD 71:B "
       "16:3BD 17:3BD"},
      {"LARGE_RADIAL_DIMENSION", "",
       "@AcDbDimension Dimension 70|4:=1 10:3BD 3:H5 2:H5 @AcDbRadialDimensionLarge 15:3BD 40:BD 14:3BD 13:3BD"},
      {"VIEWPORT", "",
       "10:3BD 40:BD 41:BD 2000+( 17:3BD 16:3BD 51:BD 45:BD 42:BD 43:BD 44:BD 50:BD 12:2RD 13:2RD 14:2RD 15:2RD 72:BS "
       "2007+61:BS :BL#n 90:BL 1:T 281:RC 74:B 71:B 110:3BD 111:3BD 112:3BD 146:BD 79:BS 2004+170:BS 2007+( 292:B "
       "282:RC 141:BD 142:BD 63:CMC ) n*( 331:H4 ) 340:H5 2004-:H5 345:H5 346:H5 2007+( 332:H4 348:H5 333:H4 361:H3 ) )"},
      {"REGION", "", "Body"},
      {"3DSOLID", "", "Body kind=2?( 2007+( @AcDb3dSolid 350:H3 ) )"},
      {"BODY", "", "Body"},
      {"SURFACE", "", "Body @AcDbSurface 71:BS 72:BS"},
      {"PLANESURFACE", "", "Body @AcDbSurface 71:BS 72:BS"},
      {"IMAGE", "", "@AcDbRasterImage Image"},
      {"WIPEOUT", "", "@AcDbWipeout Image"},
      {"PDFUNDERLAY", "", "@AcDbUnderlayReference Underlay"},
      {"DWFUNDERLAY", "", "@AcDbUnderlayReference Underlay"},
      {"DGNUNDERLAY", "", "@AcDbUnderlayReference Underlay"},
      {"OLE2FRAME", "", "71:BS 2000+72:BS 90:BL#n 310:#n 2000+73:RC"},
      {"MESH", "",
       "71:BS 72:B 91:BL 92:BL#n n*( 10:3BD ) 93:BL#n n*( 90:BL ) 94:BL#n n*( 90:BL 90:BL ) 95:BL#n n*( 140:BD )"},
      {"SECTIONOBJECT", "",
       "90:BL 91:BL 1:T 10:3BD 40:BD 41:BD 70:BS 63:CMC 92:BL#n n*( 11:3BD ) 93:BL#n n*( 12:3BD ) 360:H3"},
      // Records of tables.
      {"BLOCK_RECORD", "",
       "2:N :B :B :B#x :B#y 2000+:B 2004+!x?( !y?( :BL#n ) ) :3BD :T 2000+( ~inserts#inserts :T :BL#p 310:#p ) 2007+( 70:BS "
       "280:B 281:RC ) :H3 2004-!x?( !y?( :H4 :H4 ) ) n*( :H3 ) :H3 inserts*( :H4 ) 2000+340:H5"},
      {"LAYER", "", "2:N ~layer 2000+390:H5 2007+347:H5 6:H5 2013+348:H5"},
      {"STYLE", "", "2:N 70|1:B 70|4:B 40:BD 41:BD 50:BD 71:RC 42:BD 3:T 4:T"},
      {"LTYPE", "", "2:N 3:T 40:BD 72:RC ~dashes"},
      {"VIEW", "",
       "2:N 40:BD 41:BD 10:2RD 12:3BD 11:3BD 50:BD 42:BD 43:BD 44:BD ViewMode 70:B 2000+( 72:B#ucs ucs?( 110:3BD "
       "111:3BD 112:3BD 146:BD 79:BS ) ) 2007+( 73:B 332:H4 348:H5 361:H3 ) ucs?( 346:H5 345:H5 ) 2007+334:H4"},
      {"UCS", "", "2:N 10:3BD 11:3BD 12:3BD 2000+( 146:BD 79:BS :H5 :H5 :BS#n n*( 71:BS 13:3BD ) )"},
      {"VPORT", "",
       "2:N 40:BD ~aspect 12:2RD 17:3BD 16:3BD 51:BD 42:BD 43:BD 44:BD ViewMode 10:2RD 11:2RD 71|8:B 72:BS 73:B 74:BB "
       "76:B 15:2RD 75:B 77:B 78:BS 50:BD 13:2RD 14:2RD 2000+( :B 65:B 110:3BD 111:3BD 112:3BD 146:BD 79:BS ) 2007+( "
       "60:BS 61:BS 332:H4 348:H5 361:H3 ) 2000+( 345:H5 346:H5 )"},
      // Other objects.
      {"DICTIONARY", "", ":BL#n 2000+281:BS 280:RC n*( 3:T 350:H2 )"},
      {"ACDBDICTIONARYWDFLT", "",
       "@AcDbDictionary :BL#n 281:BS 280:RC n*( 3:T 350:H2 ) @AcDbDictionaryWithDefault 340:H5"},
      {"DICTIONARYVAR", "", "@DictionaryVariables 280:RC 1:T"},
      {"XRECORD", "", "~record"},
      {"GROUP", "", "300:T 70:BS 71:BS :BL#n n*( 340:H5 )"},
      {"MLINESTYLE", "", "2:T 3:T 70:BS 62:CMC 51:BD 52:BD 71:RC#n n*( 49:BD 62:CMC 2018-~linetype 2018+6:H5 )"},
      {"PDFDEFINITION", "", "@AcDbUnderlayDefinition 1:T 2:T"},
      {"DWFDEFINITION", "", "@AcDbUnderlayDefinition 1:T 2:T"},
      {"DGNDEFINITION", "", "@AcDbUnderlayDefinition 1:T 2:T"},
      {"SORTENTSTABLE", "", ":BL#n 330:H4 n*( 331:H4 5:HD )"},
      {"IDBUFFER", "", ":RC :BL#n n*( 330:H4 )"},
      {"DIMASSOC", "",
       "90:BL#points 70:B 71:RC 330:H4 points&1?( #more ) more?( Point ) points&2?( #more ) more?( Point ) points&4?( "
       "#more ) more?( Point ) points&8?( #more ) more?( Point ) points&16?( #more ) more?( Point ) points&32?( #more ) "
       "more?( Point )"},
      {"SPATIAL_FILTER", "",
       "@AcDbFilter @AcDbSpatialFilter 70:BS#n n*( 10:2RD ) 210:3BD 11:3BD 71:BS 72:BS#front front?( 40:BD ) 73:BS#back "
       "back?( 41:BD ) 24*( 40:BD )"},
      {"MATERIAL", "",
       "1:T 2:T 70:RC#f 40:BD f=1?( 90:BL ) 71:RC#f 41:BD f=1?( 91:BL ) 42:BD 73:RC 74:RC 75:RC 16*( 43:BD ) 72:RC#f "
       "f=1?( 3:T ) f=2?( ~end ) 76:RC#f 45:BD f=1?( 92:BL ) 46:BD 78:RC 79:RC 170:RC 16*( 47:BD ) 77:RC#f f=1?( 4:T ) "
       "f=2?( ~end ) 44:BD 48:BD 172:RC 173:RC 174:RC 16*( 49:BD ) 171:RC#f f=1?( 6:T ) f=2?( ~end ) 140:BD 141:BD "
       "176:RC 177:RC 178:RC 16*( 142:BD ) 175:RC#f f=1?( 7:T ) f=2?( ~end ) 143:BD 270:RC 271:RC 272:RC 16*( 144:BD ) "
       "179:RC#f f=1?( 8:T ) f=2?( ~end ) 145:BD 146:BD 274:RC 275:RC 276:RC 16*( 147:BD ) 273:RC#f f=1?( 9:T ) f=2?( "
       "~end ) 2007+( 148:BD 149:BD 468:BD 93:BL 94:BL 282:BL )"},
      {"VISUALSTYLE", "",
       "2:T 70:BL 2010-( 71:BL 72:BL 73:BL 40:BD 41:BD 63:CMC 90:BL 74:BL 91:BL 64:CMC 65:CMC 75:BL 42:BD 92:BL 66:CMC "
       "43:BD 76:BS 77:BS 78:BL 67:CMC 79:BS 170:RC 171:BS 290:B 174:BS :BS 93:BL :BL 173:BL 2007+44:BD 291:B ) 2010+( "
       "177:BS 291:B 71:BL Used 72:BL Used 73:BL Used 90:BS Used 40:BD Used 41:BD Used 63:CMC Used 74:BL Used 91:BL Used "
       "64:CMC Used 65:CMC Used 75:BL Used 175:BL Used 42:BD Used 92:BL Used 66:CMC Used 43:BD Used 76:BL Used 77:BL Used "
       "78:BL Used 67:CMC Used 79:BL Used 170:BL Used 171:BL Used 290:B Used 93:BL Used 44:BD Used 173:BL Used ) 2013+( "
       "9*( 290:B Used ) 90:BL Used 40:BD Used 40:BD Used 90:BL Used 62:CMC Used 90:BL Used 90:BL Used 62:CMC Used 290:B "
       "Used 90:BL Used 90:BL Used 90:BL Used 290:B Used 90:BL Used 62:CMC Used 40:BD Used 90:BL Used 1:T Used 290:B Used "
       "40:BD Used 40:BD Used )"},
      {"FIELDLIST", "", "@AcDbIdSet 90:BL#n :B n*( 330:H4 ) @AcDbFieldList"},
      {"GEODATA", "",
       "90:BL 330:H4 70:BS 10:3BD 11:3BD 40:BD 91:BL 41:BD 92:BL 210:3BD 12:2RD 95:BL 141:BD 294:B 142:BD 143:BD 301:T "
       "302:T 305:T 306:T 307:T 93:BL#n n*( 13:2RD 14:2RD ) 96:BL#n n*( 97:BL 98:BL 99:BL )"},
      {"SECTION_SETTINGS", "",
       "90:BL 91:BL#types types*( 1'SectionTypeSettings' 90:BL 91:BL 92:BL#n n*( 330:H5 ) 331:H4 1:T 93:BL#n n*( "
       "2'SectionGeometrySettings' 90:BL 91:BL 92:BL 63:CMC 8:T 6:T 40:BD 1:T 370:BL 70:BS 71:BS 72:BS 2:T 41:BD 42:BD "
       "43:BD 3'SectionGeometrySettingsEnd' ) 3'SectionTypeSettingsEnd' )"},
      {"ACDB_MTEXTOBJECTCONTEXTDATA_CLASS", "",
       "Context 70:BL 11:3BD 10:3BD 40:BD 41:BD 42:BD 43:BD 71:BL#columns columns?( 72:BL#n 44:BD 45:BD 73:B#auto 74:B "
       "!auto?( columns=2?( n*( 46:BD ) ) ) )"},
      {"ACDB_LEADEROBJECTCONTEXTDATA_CLASS", "", "Context 70:BL#n n*( 10:3BD ) 11:3BD 290:B 12:3BD 13:3BD"},
  };
  return layouts;
}

std::string_view partOfDwgLayouts(std::string_view name) {
  static constexpr std::pair<std::string_view, std::string_view> parts[] = {
      {"Spline",
       "2013-:BL#way 2013+( :BL :BL#fit :BL#way ) 71:BL 2013-( way=2?( Fit ) !way=2?( Knots ) ) 2013+( way=15?( Knots ) "
       "!way=15?( fit&1?( Fit ) !fit&1?( Knots ) ) )"},
      {"Knots", "70|4:B 70|1:B 70|2:B 42:BD 43:BD :BL#k :BL#p :B#w k*( 40:BD ) p*( 10:3BD w?( 41:BD ) )"},
      {"Fit", "44:BD 12:3BD 13:3BD :BL#p p*( 11:3BD )"},
      {"Edge",
       "72:RC#e e=1?( 10:2RD 11:2RD ) e=2?( 10:2RD 40:BD 50:BD 51:BD 73:B ) e=3?( 10:2RD 11:2RD 40:BD 50:BD 51:BD 73:B ) "
       "e=4?( 94:BL 73:B#r 74:B 95:BL#k 96:BL#p k*( 40:BD ) p*( 10:2RD r?( 42:BD ) ) 2010+( 97:BL#q q?( q*( 11:2RD ) "
       "12:2RD 13:2RD ) ) )"},
      {"Dimension",
       "2010+280:RC 210:3BD 11:2RD 11z:BD 70:=0 :RC#flags flags&2?( 70|32:=1 ) !flags&1?( 70|128:=1 ) 1:T 53:BD 51:BD :3BD 54:BD 2000+( 71:BS 72:BS 41:BD 42:BD ) 2007+( "
       "73:B 74:B 75:B ) 12:2RD"},
      {"Image",
       "90:BL 10:3BD 11:3BD 12:3BD 13:2RD 70:BS 280:B 281:RC 282:RC 283:RC 2010+290:B 71:BS#k k=1?( 2*( 14:2RD ) ) "
       "!k=1?( 91:BL#n n*( 14:2RD ) ) 340:H5 360:H3"},
      {"Underlay",
       "210:3BD 10:3BD 50:BD 41:BD 42:BD 43:BD 280:RC#f 281:RC 282:RC :BL#n n*( 11:2RD ) 2010+f&16?( 170:BS#n n*( 12:2RD "
       ") ) 340:H5"},
      {"Body", "@AcDbModelerGeometry ~body#kind Wires"},
      {"Wires",
       ":B#wires wires?( :B#pt pt?( :3BD ) :BL :B#iso iso?( :BL#n n*( Wire ) :BL#s s*( :BL :3BD :3BD :3BD :B :B#w w?( "
       ":BL#n n*( Wire ) ) ) ) ) :B#only !only?( :B ~secondbody ) 2007+kind=2?( :BL#n n*( :BL :BL :H5 ) ) 2013+~bodyname"},
      {"Wire", ":RC :BL :BS :BL :BL#k k*( :3BD ) :B#t t?( :3BD :3BD :3BD :3BD :3BD :B :B :B )"},
      {"ViewMode", "71|1:B 71|2:B 71|4:B 71|16:NB 2000+281:RC 2007+( 292:B 282:RC 141:BD 142:BD 63:CMC )"},
      {"Point",
       "1:T 72:RC#snap :BL#n n*( 331:H4 ) snap?( 73:BL 91:BL :BL#n n*( 301:T ) ) 40:BD 10:3BD snap=6?( Crossing ) "
       "snap=11?( Crossing ) 75:B#more"},
      {"Crossing", ":BL#n n*( 332:H5 ) 74:BL 92:BL :BL#n n*( 302:T )"},
      {"Used", "176:BS"},
      {"Background", "45:BD 63:CMC 441:BL"},
      {"Context", "@AcDbObjectContextData 70:BS 290:B @AcDbAnnotScaleObjectContextData 340:H5"},
  };
  const auto at = std::ranges::find(parts, name, &std::pair<std::string_view, std::string_view>::first);
  return at == std::end(parts) ? std::string_view() : at->second;
}

ReadDwgField functionOfDwgLayouts(std::string_view name) {
  static constexpr std::pair<std::string_view, ReadDwgField> functions[] = {
      {"text", readDwgText},         {"level", readDwgLevel},           {"line", readDwgLine},
      {"face", readDwgFace},         {"polyline", readDwgPolyline},     {"widths", readDwgWidths},
      {"curve", readDwgCurve},       {"scale", readDwgScale},           {"body", readDwgBody},
      {"bodyname", readDwgBodyName}, {"secondbody", readDwgSecondBody}, {"layer", readDwgLayer},
      {"dashes", readDwgDashes},     {"record", readDwgRecord},         {"linetype", readDwgLinetype},
      {"aspect", readDwgAspect},     {"end", endDwgObject},             {"inserts", readDwgInserts}};
  const auto at = std::ranges::find(functions, name, &std::pair<std::string_view, ReadDwgField>::first);
  return at == std::end(functions) ? nullptr : at->second;
}
