// What functions write into .dwg files, as fields for reading (dwg_source.h).
#include <algorithm>

#include "database/files/dwg_class_layouts.h"
#include "database/files/dwg_source.h"

std::span<const DwgReadLayout> dwgReadLayouts() {
  static constexpr DwgReadLayout layouts[] = {
      // Entities.
      {"TEXT", "", "~text ~level"},
      {"ATTRIB", "", "@AcDbText ~text @AcDbAttribute ~level 2010+280:RC 2018+Lines 2:T 73:BS 70:RC 2007+280:B"},
      {"ATTDEF", "",
       "@AcDbText ~text @AcDbAttributeDefinition ~level 2010+280:RC 2018+Lines 2:T 73:BS 70:RC 2007+280:B 2010+:RC "
       "3:T"},
      {"MTEXT", "", "Paragraph 2018+( :B#plain plain?( :BS :B :H5 :BL hold( 101'Embedded' 70:=1 Columns ) ) )"},
      {"INSERT", "AcDbMInsertBlock",
       "10:3BD ~scale 50:BD 210:3BD :B#parts parts?( 2004+:BL ) 70:BS 71:BS 44:BD 45:BD 2:H5"},
      {"INSERT", "", "10:3BD ~scale 50:BD 210:3BD :B#parts parts?( 2004+:BL ) 2:H5"},
      {"LWPOLYLINE", "", "~polyline"},
      {"POLYLINE", "AcDb3dPolyline", "~curve"},
      {"POLYLINE", "AcDbPolyFaceMesh", "70:=64 71:BS 72:BS"},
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
       "@AcDbDimension Dimension 70|4:=1 10:3BD 3:H5 2:H5 @AcDbRadialDimensionLarge 15:3BD 40:BD 13:3BD 14:3BD"},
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
      {"ACAD_TABLE", "",
       "@AcDbBlockReference 10:3BD ~scale 50:BD 210:3BD :B#parts parts?( 2004+:BL#n ) 2:H5 parts?( 2004-( :H4 :H4 ) "
       "n*( :H3 ) :H3 ) @AcDbTable 2010-( 342:H5 90:BS 11:3BD 92:BL#columns 91:BL#rows hold2( columns*( 142:BD ) "
       "rows*( 141:BD ) rows*( columns*( OldCell ) ) ) OldLooks ) 2010+( :RC :H5 :BL 2013-:B 2013+:BL hold( "
       "@TableCells Contents ) :BS 11:3BD :BL#broken broken?( hold2( @TableBreaks 90:BL 90:BL 40:BD 90:BL 90:BL "
       "90:BL#n n*( 10:3BD 40:BD 90:BL ) ) ) :BL#n n*( :3BD :BL :BL ) 342:H5 )"},
      {"MULTILEADER", "",
       "2010+270:BS 300'CONTEXT_DATA{' MultileaderContents 301'}' 340:H5 90:BL 170:BS 91:CV 341:H5 171:BL 290:B 291:B "
       "41:BD 342:H5 42:BD 172:BS 343:H5 173:BS 95:BS 174:BS 175:BS 92:CV 292:B 344:H5 93:CV 10:3BD 43:BD 176:BS 293:B "
       "2010-( :BL#n n*( 94:B 345:H5 ) ) :BL#n n*( 330:H4 302:T 177:BS 44:BD ) 294:B 178:BS 179:BS 45:BD 2010+( 271:BS "
       "273:BS 272:BS ) 2013+295:B"},
      {"ARCALIGNEDTEXT", "",
       "42:T 41:T 43:T 7:T 2:T 3:T 1:T 44:T 45:T 46:T 10:3BD 40:BD 50:BD 51:BD 210:3BD 90:BL 77:BS 78:BS 79:BS 74:BS "
       "75:BS 76:BS 72:BS 70:BS 280:BS 73:BS 71:BS 330:H5"},
      // Other objects.
      {"TABLESTYLE", "",
       "2010-( 3:T 70:BS 71:BS 40:BD 41:BD 280:B 281:B 3*( 7:H5 140:BD 170:BS 62:CMT 63:CMT 283:B hold( 274:BS 284:B "
       "64:CMT 275:BS 285:B 65:CMT 276:BS 286:B 66:CMT 277:BS 287:B 67:CMT 278:BS 288:B 68:CMT 279:BS 289:B 69:CMT ) "
       "2007+( 90:BL 91:BL 1:T ) held ) ) 2010+( :RC 3:T :BL :BL :H3 drop( Format :BL :BL :T ) @TableCellStyles "
       "90:BL#n n*( :BL CellStyle ) )"},
      {"CELLSTYLEMAP", "", "90:BL#n n*( CellStyle )"},
      {"TABLECONTENT", "",
       "@AcDbLinkedData LinkedData @AcDbLinkedTableData LinkedCells @AcDbFormattedTableData Formats @AcDbTableContent "
       "340:H5"},
      {"FIELD", "",
       "1:T 2:T 90:BL#c hold( 97:BL#o ) hold2( 2007-4:T 91:BL 92:BL 94:BL 95:BL 96:BL 300:T ) hold3( "
       "7'ACFD_FIELD_VALUE' Value 301:T 98:BL ) hold2( 93:BL#k k*( 6:T Value ) ) c*( 360:H3 ) hold( o*( 331:H5 ) )"},
      {"FIELDLIST", "", "@AcDbIdSet 90:BL#n :B n*( 330:H4 ) @AcDbFieldList"},
      {"DATALINK", "",
       "1:T 300:T 301:T 302:T 90:BL 91:BL 92:BL 170:BS 171:BS 172:BS 173:BS 174:BS 175:BS 176:BS 177:BS 93:BL 304:T "
       "94:BL#n n*( 360:H3 304:T ) 1*( 360:H3 ) 305'CUSTOMDATA' 1'DATAMAP_BEGIN' 90:=0 309'DATAMAP_END'"},
      {"ACDB_MLEADEROBJECTCONTEXTDATA_CLASS", "", "Context MultileaderContents"},
  };
  return layouts;
}

std::string_view partOfDwgLayouts(std::string_view name) {
  static constexpr std::pair<std::string_view, std::string_view> parts[] = {
      {"Paragraph",
       "10:3BD 210:3BD 11:3BD 41:BD 2007+46:BD 40:BD 71:BS 72:BS 43:BD 42:BD 1:T 7:H5 2000+( 73:BS 44:BD :B ) 2004+( "
       "90:BL#fill 2018-fill&1?( Background ) 2018+fill&17?( Background ) )"},
      {"Columns",
       "10:3BD 11:3BD 40:BD 41:BD 42:BD 43:BD 71:BS#columns columns?( 72:BL#n 44:BD 45:BD 73:B#auto 74:B !auto?( "
       "columns=2?( n*( 46:BD ) ) ) )"},
      // Attributes with several lines contain an entity.
      {"Lines",
       ":RC#lines lines&6?( hold( lines&2?( 71:=2 ) lines&4?( 71:=4 ) 101'Embedded' drop( Entity ) Paragraph "
       "drop( :B#plain plain?( :BS :B :H5 :BL Columns ) :BS#size size?( 310:#size :H5 :BS ) ) ) )"},
      {"Entity",
       ":BB#mode :BL#n :B#alone :B :BS#color color&32768?( :BL ) color&8192?( :BL ) :BD :BB#linetype "
       ":BB#material "
       ":RC#shadow :BB#plot :B#x :B#y :B#z :BS :RC !mode&3?( :H4 ) mode=3?( :H4 ) n*( :H4 ) !alone?( :H3 ) "
       "color&16384?( :H5 ) :H5 linetype=3?( :H5 ) material=3?( :H5 ) shadow=3?( :H5 ) plot=3?( :H5 ) x?( :H5 ) y?( "
       ":H5 ) z?( :H5 )"},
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
      {"Dimension",
       "2010+280:RC 210:3BD 11:2RD 11z:BD 70:=0 :RC#flags flags&2?( 70|32:=1 ) !flags&1?( 70|128:=1 ) 1:T 53:BD 51:BD "
       ":3BD :BD 2000+( 71:BS 72:BS 41:BD 42:BD ) 2007+( 73:B 74:B 75:B ) 12:2RD"},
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
      {"MultileaderContents",
       ":BL#leaders hold( leaders*( Leader ) ) 40:BD 10:3BD 41:BD 140:BD 145:BD 174:BS 175:BS 176:BS 177:BS 290:B#text "
       "text?( 304:T 11:3BD 340:H5 12:3BD 13:3BD 42:BD 43:BD 44:BD 45:BD 170:BS 90:CV 171:BS 172:BS 91:CV 141:BD 92:BL "
       "291:B 292:B 173:BS 293:B 142:BD 143:BD 294:B :BL#n n*( 144:BD ) 295:B :B 296:=0 ) !text?( 296:B#block block?( "
       "341:H4 14:3BD 15:3BD 16:3BD 46:BD 93:CV 16*( 47:BD ) ) ) 110:3BD 111:3BD 112:3BD 297:B held 2010+( 273:BS "
       "272:BS )"},
      {"Leader",
       "302'LEADER{' 290:B#e 291:B#g e?( 10:3BD ) g?( 11:3BD ) :BL#n n*( 12:3BD 13:3BD ) 90:BL 40:BD :BL#lines lines*( "
       "304'LEADER_LINE{' :BL#n n*( 10:3BD ) :BL#broken broken?( 90:BL :BL#n n*( 11:3BD 12:3BD ) ) 91:BL 2010+( 170:BS "
       "92:CV 340:H5 171:BL 40:BD 341:H5 93:BL ) 305'}' ) 2010+271:BS 303'}'"},
      // Tables, their styles, and values of any type.
      {"Value",
       "2007+93:BL#empty 90:BL#t !empty&1?( t=512?( ~letters ) !t=512?( !t&510?( 91:BL ) ) t&2?( 140:BD ) t&4?( "
       "~letters ) t&8?( 92:BL#k 310:#k ) t&16?( :BL 11:2RD ) t&32?( :BL 11:3RD ) t&64?( 330:H4 ) ) 2007+( 94:BL#unit "
       "300:T !unit=12?( 302:T ) 304'ACVALUE_END' )"},
      {"Map", "301'CUSTOMDATA' 1'DATAMAP_BEGIN' 90:BL#m m*( 300:T 301'DATAMAP_VALUE' Value ) 309'DATAMAP_END'"},
      {"ContentFormat",
       "300'CONTENTFORMAT' 1'CONTENTFORMAT_BEGIN' 90:BL 91:BL 92:BL 93:BL 300:T 40:BD 140:BD 94:BL 62:CMT 340:H5 "
       "144:BD 309'CONTENTFORMAT_END'"},
      {"Format",
       "1'TABLEFORMAT_BEGIN' 90:BL 170:BS#k k?( 91:BL 92:BL 62:CMT 93:BL ContentFormat 171:BS#m m?( 301'MARGIN' "
       "1'CELLMARGIN_BEGIN' 6*( 40:BD ) 309'CELLMARGIN_END' ) 94:BL#n n*( 95:BL#e e?( 302'GRIDFORMAT' "
       "1'GRIDFORMAT_BEGIN' 90:BL 91:BL 62:CMT 92:BL 340:H5 93:BL 40:BD 309'GRIDFORMAT_END' ) ) ) "
       "309'TABLEFORMAT_END'"},
      {"CellStyle", "300'CELLSTYLE' Format 1'CELLSTYLE_BEGIN' 90:BL 91:BL 300:T 309'CELLSTYLE_END'"},
      {"Geometry", "10:3BD 11:3BD 43:BD 44:BD 45:BD 46:BD 95:BL"},
      {"Contents", "LinkedData LinkedCells Formats"},
      {"LinkedData", "1:T 300:T"},
      {"LinkedCells",
       "90:BL#columns columns*( 300'COLUMN' 1'LINKEDTABLEDATACOLUMN_BEGIN' 300:T 91:BL Map "
       "309'LINKEDTABLEDATACOLUMN_END' 1'FORMATTEDTABLEDATACOLUMN_BEGIN' 300'COLUMNTABLEFORMAT' Format "
       "309'FORMATTEDTABLEDATACOLUMN_END' 1'TABLECOLUMN_BEGIN' 90:BL 40:BD 309'TABLECOLUMN_END' ) 91:BL#rows rows*( "
       "301'ROW' 1'LINKEDTABLEDATAROW_BEGIN' 90:BL#cells cells*( Cell ) 91:BL Map 309'LINKEDTABLEDATAROW_END' "
       "1'FORMATTEDTABLEDATAROW_BEGIN' 300'ROWTABLEFORMAT' Format 309'FORMATTEDTABLEDATAROW_END' 1'TABLEROW_BEGIN' "
       "90:BL 40:BD 309'TABLEROW_END' ) 92:BL#n n*( 360:H3 )"},
      {"Cell",
       "300'CELL' 1'LINKEDTABLEDATACELL_BEGIN' 90:BL 300:T 91:BL Map 92:BL#link link?( 340:H5 93:BL 94:BL 96:BL ) "
       "95:BL#parts parts*( 302'CONTENT' 1'CELLCONTENT_BEGIN' 90:BL#kind kind=1?( 300'VALUE' Value ) kind=2?( 340:H3 ) "
       "kind=4?( 340:H3 ) 91:BL#at at*( 330:H5 301:T 92:BL ) 309'CELLCONTENT_END' 1'FORMATTEDCELLCONTENT_BEGIN' "
       "170:BS#f f?( ContentFormat ) 309'FORMATTEDCELLCONTENT_END' ) 309'LINKEDTABLEDATACELL_END' "
       "1'FORMATTEDTABLEDATACELL_BEGIN' 300'CELLTABLEFORMAT' Format 309'FORMATTEDTABLEDATACELL_END' 1'TABLECELL_BEGIN' "
       "90:BL 91:BL#geo geo?( 91:BL 40:BD 41:BD 94:BL#g :H4 g*( Geometry ) ) 309'TABLECELL_END'"},
      {"Formats", "300'TABLEFORMAT' Format 90:BL#n n*( 91:BL 92:BL 93:BL 94:BL )"},
      // Cells before version 2010, with bits for the looks that they have of their own.
      {"OldCell",
       "171:BS#type 172:RC 173:B 174:B 175:BL 176:BL 145:BD type=1?( 344:H5 2007-1:T ) !type=1?( 340:H5 ) type=2?( "
       "144:BD :B#at at?( 179:BS#n n*( 331:H4 :BS 300:T ) ) ) :B#own !own?( 2007-177:=0 2007+91:=0 178:=0 ) own?( "
       "2007-177:BL#o 2007+91:BL#o 178:RC o&1?( 170:RS ) o&2?( 283:B ) o&4?( 63:CMT ) o&8?( 64:CMT ) o&16?( 7:H5 ) "
       "o&32?( 140:BD ) o&64?( 69:CMT ) o&1024?( 279:BS ) o&16384?( 289:BS ) o&128?( 65:CMT ) o&2048?( 275:BS ) "
       "o&32768?( 285:BS ) o&256?( 66:CMT ) o&4096?( 276:BS ) o&65536?( 286:BS ) o&512?( 68:CMT ) o&8192?( 278:BS ) "
       "o&131072?( 288:BS ) ) 2007+( 92:BL 301'CELL_VALUE' Value )"},
      {"OldLooks",
       ":B#a !a?( 93:=0 ) a?( 93:BL#o hold( o&1?( 280:B ) o&2?( 281:B ) o&4?( 70:BS ) o&8?( 40:BD ) o&16?( 41:BD ) "
       "o&32?( 64:CMT ) o&64?( 64:CMT ) o&128?( 64:CMT ) o&256?( 283:B ) o&512?( 283:B ) o&1024?( 283:B ) o&2048?( "
       "63:CMT ) o&4096?( 63:CMT ) o&8192?( 63:CMT ) o&16384?( 170:BS ) o&32768?( 170:BS ) o&65536?( 170:BS ) "
       "o&131072?( 7:H5 ) o&262144?( 7:H5 ) o&524288?( 7:H5 ) o&1048576?( 140:BD ) o&2097152?( 140:BD ) o&4194304?( "
       "140:BD ) ) ) 94:=0 95:=0 96:=0"},
      {"Background", "45:BD 63:CMC 441:BL"},
      {"Context", "@AcDbObjectContextData 70:BS 290:B @AcDbAnnotScaleObjectContextData 340:H5"},
  };
  const auto at = std::ranges::find(parts, name, &std::pair<std::string_view, std::string_view>::first);
  return at == std::end(parts) ? std::string_view() : at->second;
}

ReadDwgField functionOfDwgLayouts(std::string_view name) {
  static constexpr std::pair<std::string_view, ReadDwgField> functions[] = {
      {"text", readDwgText},         {"level", readDwgLevel},
      {"polyline", readDwgPolyline}, {"curve", readDwgCurve},
      {"scale", readDwgScale},       {"body", readDwgBody},
      {"bodyname", readDwgBodyName}, {"secondbody", readDwgSecondBody},
      {"end", endDwgObject},         {"letters", readDwgLetters},
      {"frame", readDwgFrame}};
  return valueInDwgLayouts<ReadDwgField>(functions, name);
}
