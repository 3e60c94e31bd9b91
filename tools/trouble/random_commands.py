"""Commands of all types with random answers, and the files that they refer to. Add each new command to the table."""
import os
import shutil
import struct
import zlib

import ezdxf

import program

# Possible answers for a command: options by keyword, P a point, N a number, E Enter, S a selection, W a window
# selection, L the last object. "press~Create" is "press Create".
COMMANDS = {
    "LINE": ["P P P", "P P Clos", "P Angle N N", "P P Undo P", "P Length N N"],
    "CIRCLE": ["P N", "P Diameter N", "3P P P P", "2P P P", "P N", "Arc"],
    "ARC": ["P P P", "Ce P P P", "P Ce P P", "P En P N", "P En P Angle N", "P En P Radius N", "E P"],
    "PLINE": ["P P P P", "P P Arc P P Clos", "P Width N N P P", "P Halfwidth N N P Arc P P", "P P P Undo Clos",
              "P Length N P"],
    "3DPOLY": ["P P P Clos", "P P Undo P"],
    "ELLIPSE": ["P P N", "Center P P N", "Arc P P N N N", "P P Rotation N"],
    "HELIX": ["P N N N", "P N N Turns 4 N", "P N N Axisendpoint P"],
    "POINT": ["P", "Multiple P P P"],
    "POLYGON": ["5 P Inscribed N", "4 Edge P P", "6 P Circumscribed N"],
    "RECTANG": ["P P", "Chamfer N N P P", "Fillet N P P", "Width N P P", "P Dimensions 3 4 P", "Elevation N P P",
                "Thickness N P P", "P Rotation N P", "P Area 12 Length 3 P"],
    "SOLID": ["P P P P", "P P P E", "P P P P P P"],
    "TRACE": ["N P P P"],
    "SKETCH": ["N P P P E"],
    "TOLERANCE": ["enter~4004~0.5 ok P"],
    "ARCTEXT": ["L enter~59459~Around ok"],
    "3DMOVE": ["S P P", "S Displacement P"],
    "DONUT": ["N N P P"],
    "SPLINE": ["P P P P E E E", "P P P Clos E", "P P P Tolerance N P E E E", "Object S E"],
    "RAY": ["P P P"],
    "XLINE": ["P P P", "Hor P P", "Ver P", "Ang N P P", "Bisect P P P", "Offset N S P"],
    "MOVE": ["S P P", "S Displacement P"],
    "COPY": ["S P P P", "S Multiple P P Undo P EXi", "S P P", "S Array 3 P", "S Displacement P"],
    "ROTATE": ["S P N", "S P Copy N", "S P Reference N N"],
    "SCALE": ["S P 2", "S P Copy .5", "S P Reference 2 3"],
    "MIRROR": ["S P P No", "S P P Yes"],
    "STRETCH": ["W P P", "W Displacement P"],
    "ALIGN": ["S P P P P E Yes", "S P P E", "S P P P P P P"],
    "PDFADJUST": ["S Fade 40", "S Contrast 50", "S Monochrome Yes"],
    "DGNADJUST": ["S Fade 40", "S Monochrome Yes"],
    "-IMAGEADJUST": ["S Brightness 40", "S Fade 30"],
    "TRANSPARENCY": ["S ON", "S OFF"],
    "XCLIP": ["ALL E Ne Yes Rectangular P P", "ALL E Ne Yes Polygonal P P P E", "ALL E OFf", "ALL E ON", "ALL E Delete",
              "ALL E Polyline", "ALL E Clipdepth Distance 2 Distance 1"],
    "CLIP": ["P Ne Yes Rectangular P P", "P OFf"],
    "ERASE": ["S"],
    "OOPS": [""],
    "DELETE": ["S"],
    "FREESCALE": ["S P 2 3", "S P N N"],
    "-ARRAY": ["S Rectangular 2 3 4 5", "S Polar P 4 180 Yes", "S Polar P 3 360 No"],
    "ARRAYRECT": ["S E", "S COUnt 2 3 EXi", "S Spacing 4 5 EXi", "S ASsociative Yes EXi", "S ASsociative No EXi"],
    "ARRAYPOLAR": ["S P E", "S P Items 5 EXi", "S P ASsociative No EXi"],
    "ARRAYPATH": ["S L E", "S L Items 3 E EXi"],
    "ARRAYEDIT": ["L Rows 3 2 0 EXi", "L EXi", "L REset EXi", "L Source L"],
    "ARRAYCLOSE": ["Yes", "No"],
    "-BLOCK": ["A1 P S", "A1 Yes P S", "B1 Annotative Yes No P S", "B1 Yes P S"],
    "-INSERT": ["A1 P 1 1 0 E E", "B1 P 2 3 N E E", "*A1 P 1 0", "A1 XYZ 1 2 3 N"],
    "MINSERT": ["A1 P 1 1 0 2 3 N N E"],
    "-ATTDEF": ["E T1 E val P 2 0", "Invisible E T2 ask x P 2 0", "Preset E T1 E y Justify TC P 2 N"],
    "ATTSYNC": ["Name A1", "Name *"],
    "ATTINC": ["press~53211 P click~53204~0~2 press~53219 S", "click~53204~0~2 press~53207 press~53219",
               "click~53204~1~2 press~53210 press~53219 S"],
    "EATTEDIT": ["P enter~32836~K7 press~1"],
    "BATTMAN": ["choose~174~A1 press~370 press~365", "choose~174~A1 press~155 press~365",
                "choose~174~A1 press~154 enter~1041~NEW press~382 press~365"],
    "FIND": ["enter~2001~1 enter~2002~23 press~2007 press~1054 ok ok close"],
    "TEXTEDIT": ["P K5 E E"],
    "COPYCLIP": ["S"], "CUTCLIP": ["S"], "PASTECLIP": ["P"],
    "-ATTEDIT": ["No No E E E v 12", "Yes E E E P E Value Replace fresh Height 3 Angle N E"],
    "ATTDISP": ["ON", "OFf", "Normal"],
    "BASE": ["P"],
    "BLOCKICON": ["*"],
    "DIST": ["P P", "P Multiple P P Arc P Undo P CLose", "P Multiple Arc P"],
    "AREA": ["P P P Total", "Add P P P E Subtract Object S E", "P Arc P CLose"],
    "MEASUREGEOM": ["Sumarea P Object S E EXi", "Totallength S E EXi", "Volume Object S N"],
    "-RENAME": ["Style Standard Plain", "Style Plain Standard", "Dimstyle Standard Mine", "Dimstyle Mine Standard"],
    "-TABLE": ["2 3 P Title E E", "3 2 Width N P E", "2 2 P E"],
    "DATALINKUPDATE": ["Update linKs", "Write S"],
    "TABLEDIT": ["P N E E", "P =A3*2 E E", "P =Sum(A1:B9) E E", "P E E"],
    "MATCHCELL": ["P P P E"],
    "EDITTABLECELLL": ["P A3 Operation insertABove deleteROw", "P A3:B4 Operation Merge mergeAll BAck Format ALignment BR",
                       "P B3 Operation insertRIght deleteCOlumn", "P B4 Content Lock", "P A1 Content Datatype Date"],
    "-SCALELISTEDIT": ["Add 1:50 1:50 EXi", "Add 1:7 2:14 EXi", "Delete 1:50 EXi", "Reset Yes EXi"],
    "-OBJECTSCALE": ["S Add 1:50 E", "S Delete 1:1 E"],
    "AIOBJECTSCALEADD": ["S"],
    "AIOBJECTSCALEREMOVE": ["S"],
    "ANNORESET": ["S"],
    "ANNOUPDATE": ["S"],
    "-STYLE": ["Standard E Annotative Yes No 2 E E E E", "Standard E Annotative No 0 E E E E"],
    "SETVAR": ["CANNOSCALE 1:50", "CANNOSCALE 1:1", "HPANNOTATIVE 1", "THICKNESS N", "ELEVATION N", "PDMODE 3", "PDMODE 34", "LTSCALE 2", "FILLMODE 0", "FILLMODE 1",
               "CELTSCALE 2", "PLINEWID N", "CECOLOR 3", "CECOLOR 5", "CELWEIGHT 30", "PDSIZE N", "MIRRTEXT 1",
               "ATTMODE 2", "TEXTSIZE 3", "COPYMODE 1", "DIMASSOC 1", "SPLFRAME 1", "PELLIPSE 1", "PELLIPSE 0",
               "DIMASZ 4", "DIMTAD 0", "DIMSCALE 2"],
    "PEDIT": ["P Yes Width N EXit", "P Yes Fit EXit", "P Yes Spline EXit", "P Yes Spline Decurve Undo EXit",
              "P Yes Reverse Close Open EXit", "P Yes Edit Next Insert P Move P Width N N EXi EXit",
              "P Yes Edit Tangent N EXi Fit EXit", "P Yes Edit Next Break Next Go Straighten Next Go EXi EXit",
              "Multiple S Yes Join 2 EXit", "P Yes Join S Undo EXit", "L Yes Ltype ON EXit"],
    "SPLINEDIT": ["P Close EXit", "P Move P Next P EXi EXit", "P REverse Undo EXit", "P Polyline 3", "L Fit Purge EXit",
                  "L Refine Add P E Weight 2 EXi EXi EXit", "L Fit TOLerance 1 EXi EXit", "L Move P EXi ^C"],
    "OFFSET": ["N P P P Both E", "Through P P E", "Erase Yes N P P E", "N P Multiple P P E E", "N P P Undo E"],
    "CHANGE": ["S P N N E E", "S Properties Color 3 E"],
    "CHPROP": ["S Color 2 Elevation N E", "S Thickness N ltScale 2 TRansparency 30 E", "S Annotative Yes E"],
    "EXPLODE": ["S"],
    "TRIM": ["E F P P E E", "S F P P E E", "E C P P E", "E Edge Extend F P P E Undo E", "E eRase L E E"],
    "EXTEND": ["E F P P E E", "S F P P E Undo E", "E Edge Extend C P P E"],
    "BTRIM": ["L E F P P E E"],
    "BREAK": ["L First P P", "P P", "L P P"],
    "LENGTHEN": ["DElta N L E", "Total N L L Undo E", "Percent 150 L E", "DElta Angle 20 L E", "DYnamic L P E"],
    "JOIN": ["S", "ALL E", "L E S E"],
    "FILLET": ["Radius N L P", "Polyline L", "Trim Notrim Radius 1 L P", "Radius 1 C P P P", "Radius 0 ALL"],
    "CHAMFER": ["Distance 1 2 L P", "Polyline L", "Angle 2 30 L P", "Distance 1 1 Polyline P"],
    "GROUP": ["S", "Name G1 S", "Name G1 Yes S", "Description text S"],
    "-GROUP": ["Create G2 text S", "Add G1 S E", "Remove G1 S E", "Order G1 Reverse", "Order G1 0 1 1", "Explode G1",
               "REName G1 G2", "Selectable G1 Yes"],
    "UNGROUP": ["L", "P", "Name G1"],
    "GROUPEXPLODE": ["S"],
    "MATCHPROP": ["L S E", "P S E"],
    "SETBYLAYER": ["S Yes Yes"],
    "XPLODE": ["S Color 3", "S Globally LAyer 0", "S Individually Explode"],
    "REVERSE": ["S"],
    "DIVIDE": ["P 5", "L Block A1 Yes 3"],
    "MEASURE": ["P 3", "L Block A1 No 4"],
    "CONVERTPOLY": ["Heavy S", "Light S"],
    "CONVERT": ["Polyline All"],
    "DRAWORDER": ["S Front", "S Back", "S Above S"],
    "-HATCH": ["Properties Solid P E", "Properties ANSI31 4 N P P E", "Properties User N 3 Yes Select S E",
               "draW No P P P E E E", "Properties *ANSI32 9 0 P E", "Advanced Hatches Yes E P P E"],
    "-HATCHEDIT": ["L DIsassociate", "L Properties ANSI37 5 N", "L ADd P E", "L Boundary Polyline Yes", "L Hatches",
                   "L Origin Set P No", "L Transparency 40", "L DRaw Front"],
    "HATCH": ["press~12155 P E ok", "press~12191 S ok", "tick~12060~on press~12155 P P E ok"],
    "HATCHGENERATEBOUNDARY": ["S"],
    "HATCHSETORIGIN": ["S P"],
    "DIMLINEAR": ["P P P", "P P Rotated N P", "P P Text 12 P", "E P P", "end P end P P", "P P Vertical P"],
    "DIMALIGNED": ["P P P", "E P P", "end P end P Angle N P"],
    "DIMANGULAR": ["P P P", "E P P P P", "P P Quadrant P P"],
    "DIMRADIUS": ["P P"],
    "DIMDIAMETER": ["P P"],
    "DIMJOGGED": ["P P P P"],
    "DIMARC": ["P P", "P Partial P P P"],
    "DIMCENTER": ["P"],
    "DIMORDINATE": ["P P", "end P Xdatum P"],
    "DIMCONTINUE": ["P P", "end P Undo P", "Select P P"],
    "DIMBASELINE": ["P P", "end P Undo P", "Select P P"],
    "QDIM": ["S P", "S Baseline P", "S Staggered P", "S Ordinate P", "S Radius P"],
    "DIM": ["HOR P P P E UNDO EXIT", "ALI P P P E BAS P E EXIT", "TEDIT P P EXIT"],
    "DIMEDIT": ["Rotate N S", "Oblique S N", "Home S"],
    "DIMTEDIT": ["P P", "P Left", "P Angle N", "P Home"],
    "DIMOVERRIDE": ["CLRD 3 GAP 2 E S", "FIT 4 E S", "Clear S"],
    "DIMJOGLINE": ["P P", "P E", "Remove P"],
    "DIMSPACE": ["P S N", "P S E"],
    "DIMBREAK": ["P Auto", "P P P E", "P Manual P P", "P Remove", "Multiple S E"],
    "-DIMINSPECT": ["E S E E E", "Remove S"],
    "DIMDISASSOCIATE": ["S"],
    "AIDIMFLIPARROW": ["S"],
    "AIDIMPREC": ["2 S"],
    "AIDIMTEXTMOVE": ["0 S P", "1 S P", "2 S P"],
    "SNAP": ["N", "Aspect N N", "Style Isometric N", "Style Standard N", "Rotate P N", "ON", "OFf"],
    "GRID": ["N", "Aspect N N", "Major 3", "aDapt Yes No", "Limits No", "2x", "OFf"],
    "LIMITS": ["P P", "ON", "OFf"],
    "ELEV": ["N N"],
    "ORTHO": ["ON", "OFf"],
    "ISOPLANE": ["E", "Top"],
    "-UNITS": ["2 3 1 2 0 No", "4 8 2 4 90 Yes"],
    "-COLOR": ["5", "ByLayer", "10,20,30"],
    "U": [""],
    "REDO": [""],
    "UNDO": ["2", "BEgin", "End"],
    "ZOOM": ["E", "All", "Extents", ".5x"],
    "SELECT": ["S"],
    "REGEN": [""],
    "AUDIT": ["Y"],
    "LEADER": ["P P E note E", "P P P Annotation E None", "P P Format Spline P E E Copy P", "P P Undo P P E E Block A1 P E E E"],
    "QLEADER": ["P P P N note more E", "P P E N note E", "P P"],
    "MLEADER": ["P P note E", "P P note E", "Landing P P note E", "Content P P note E P", "arrowHead P P note E",
                "Options Leader sPline Maxpoints 3 EXi P P P note E", "Options Content Block A1 EXi P P E E",
                "Options Content Mtext Leader Straight Maxpoints 2 EXi P P note E"],
    "MLEADEREDIT": ["P P P E", "L P E", "P Remove P E"],
    "MLEADERALIGN": ["ALL E P P", "ALL E Options Distribute P P", "ALL E Options Spacing 5 P P",
                     "ALL E Options Parallel P", "ALL E Options Use P P"],
    "MLEADERCOLLECT": ["ALL E Vertical P", "ALL E Horizontal P", "ALL E Wrap Number 2 P"],
    "LAYOUT": ["Set Layout1", "Set Model", "Set Sheet", "Ne Sheet", "Copy Layout1 E", "Copy E Sheet", "Delete E",
               "Delete Sheet", "Rename E Sheet", "Rename Sheet Plan", "Rename E Layout1"],
    "MVIEW": ["P P", "Fit", "2 E P P", "3 E P P", "4 E", "Object L", "Object P", "Polygonal P P P Clos", "ON S", "OFf S",
              "Lock ON S", "Lock OFf S", "Hideplot ON S", "Shadeplot Hidden S", "Restore E P P", "LAyer Yes S"],
    "VPCLIP": ["P P", "L P", "L L", "P Polygonal P P P Clos", "L Polygonal P P P Arc P Clos", "P OFf", "P ON", "L Delete"],
    "VPMAX": ["P", "L"],
    "VPMIN": [""],
    "VPSCALE": ["P", "P 1:2"],
    "MSPACE": [""],
    "PSPACE": [""],
    "MODEL": [""],
    "UCS": ["P P P", "P E", "World", "Previous", "X N", "Y N", "Z N", "Front", "Top", "View", "OBject P", "ZAxis P P",
            "3point P P P", "Save U1", "Restore U1", "Delete U*", "Apply All"],
    "UCSICON": ["ON", "OFf", "All Noorigin", "ORigin"],
    "PLAN": ["E", "World"],
    "CVPORT": ["2", "3"],
    "VPOINT": ["1,1,1", "0,0,1", "Rotate N N"],
    "VIEWRES": ["Yes 200"],
    "-LAYER": ["Ne A,B,C E", "Make A E", "Make B E", "Set 0 E", "Color 3 A E", "Color -2 B E", "Ltype Continuous * E",
               "LWeight .5 A,C E", "TRansparency 40 * E", "Freeze B,C E", "Thaw * E", "LOck A E", "Unlock * E", "OFf B,C E",
               "ON * E", "Plot Noplot A E", "Rename A D E", "Rename D A E", "DELete * E", "TEmplate A F No Yes E",
               "Description words * Yes E", "stAte Save S1 E E E", "stAte Restore S1 E E", "stAte Delete S1 E E"],
    "LAYERSTATESAVE": ["enter~174~S1 press~292", "enter~174~S2 press~292"],
    "LAYERP": [""],
    "LAYISO": ["S", "P E"],
    "LAYUNISO": [""],
    "LAYFRZ": ["P E", "P P Undo E"],
    "LAYOFF": ["P E", "P P Undo E"],
    "LAYLCK": ["P"],
    "LAYULK": ["P"],
    "LAYON": [""],
    "LAYTHW": [""],
    "LAYCUR": ["S"],
    "LAYMCUR": ["P"],
    "LAYVPI": ["P"],
    "-LAYMCH": ["S Name A", "S Name B"],
    "-COPYTOLAYER": ["S A E", "S B P P"],
    "-LAYDEL": ["Name A E Yes", "P E Yes", "P P Undo E Yes"],
    "-LAYMRG": ["Name A E Name 0 Yes", "P E P Yes"],
    "VPLAYER": ["Freeze 0 All", "Thaw 0 All", "Color 3 0 All", "Color 5 0 Current", "Reset 0 All", "Newfrz Hidden"],
    "-VIEW": ["Save V1", "Save V1 Yes", "Save V2", "Window V2 P P", "Restore V1", "Restore V2 P", "Delete V1",
              "Categorize V1 Plans", "lAyer V1 Save", "lAyer V1 Delete", "Top", "SWIso", "Orthographic Front",
              "sEttings Visual V1 Conceptual"],
    "VSCURRENT": ["Conceptual", "2dwireframe", "3dHidden", "Other Mine", "Other Theirs"],
    "VSSAVE": ["Mine", "Theirs", "Mine Yes", "Theirs Yes"],
    "-PAN": ["P P", "P E"],
    "BOX": ["P P 5", "P P -3", "Center P P 4", "P Cube 6", "P Length 5 4 3"],
    "CYLINDER": ["P 5 8", "Elliptical P P P 4"],
    "SPHERE": ["P 6"],
    "CONE": ["P 5 9", "P 5 Top 2 6"],
    "TORUS": ["P 9 2"],
    "WEDGE": ["P P 4"],
    "PYRAMID": ["P 5 7", "Sides 5 P 5 7"],
    "MESH": ["Box P P 5", "Sphere P 6", "Cylinder P 4 8"],
    "REGION": ["S"],
    "-BOUNDARY": ["P E", "P P E", "Advanced Object Region E P E"],
    "OUTLINE": ["S"],
    "REVCLOUD": ["Arc 2 5 Object P No", "Arc 1 3 Object P Yes"],
    "WIPEOUT": ["P P P E", "P P P P Close", "Circle P N", "Polyline P Yes"],
    "MLINE": ["Scale 1 P P P E", "Justification Zero P P P P Close", "Justification Bottom P P E"],
    "MLEDIT": ["press~429 P P E", "press~258 P P E", "press~262 P P E", "press~386 P P E", "press~259 P P E",
               "press~195 P P E", "press~425 P P E", "press~430 P E", "press~426 P E", "press~189 P P E",
               "press~261 P P E", "press~288 P P E"],
    "BLOCKBREAK": ["choose~52763~A1 press~52761 P P E", "tick~52773~on press~52761 P E"],
    "BLOCK": ["enter~32802~C1 press~1014 S ok", "enter~32802~C2 tick~1011~on press~1014 S ok"],
    "INSERT": ["choose~100~A1 ok P", "choose~100~A1 tick~118~on ok P"],
    "EXTRUDE": ["S 5", "L E -4", "L E Taper 5 8", "L E Direction P P"],
    "REVOLVE": ["L E P P 90", "L E X 180", "S P P 360"],
    "SWEEP": ["L E P", "S P"],
    "LOFT": ["P P E Cross-sections", "S E"],
    "UNION": ["S", "ALL E"],
    "SUBTRACT": ["L E S", "P E ALL E"],
    "INTERSECT": ["S"],
    "-INTERFERE": ["S E Yes"],
    "SLICE": ["S XY P Both", "S P P Both", "S YZ P P", "L E ZX E Both"],
    "THICKEN": ["S 2"],
    "FILLETEDGE": ["P Radius 1 E E", "P P E E"],
    "SOLIDEDIT": ["Face Extrude P E 2 0 EXi EXi", "Face coLor P E 3 EXi EXi", "Edge Copy P E P P EXi EXi",
                  "Body Shell P E 1 EXi EXi", "Body seParate P EXi EXi", "Face Delete P E EXi EXi"],
    "IMPRINT": ["P P Yes E"],
    "XEDGES": ["S"],
    "3DALIGN": ["S P P P P P P"],
    "3DROTATE": ["S P Z 45"],
    "MIRROR3D": ["S XY P No", "S YZ P Yes"],
    "3DARRAY": ["L E Rectangular 2 2 1 9 9"],
    "SECTION": ["S XY P", "S YZ E", "S 3points P P P", "ALL E View E"],
    "SECTIONPLANE": ["P P", "Draw P P P E P", "Orthographic Front", "Orthographic Left", "Orthographic Top"],
    "SECTIONPLANEJOG": ["P P"],
    "LIVESECTION": ["P", "L"],
    "SECTIONPLANETOBLOCK": ["press~56502 P press~Create P 1 1 0", "press~56502 P press~3D press~Create P 1 1 0"],
    "FLATSHOT": ["press~Create P 1 1 0"],
    "FLATTEN": ["S", "ALL E"],
    "SOLVIEW": ["Ucs World 1 P E P P V1 X", "Ucs Current 2 P E P P V2 Ortho P P E P P V3 X",
                "Section P P P 1 P E P P V4 X", "Auxiliary P P P P E P P V5 X"],
    "SOLDRAW": ["ALL E"],
    "SOLPROF": ["ALL E Yes No Yes", "ALL E Yes Yes No"],
    "POINTLIGHT": ["ok P EXi", "ok P Name L1 Intensity 3 EXi", "ok P Color Index 3 shadoW Sharp EXi"],
    "SPOTLIGHT": ["ok P P Hotspot 20 EXi", "ok P P Falloff 30 Attenuation Uselimits oN EXi EXi"],
    "DISTANTLIGHT": ["ok P P EXi", "ok Vector 0,0,-1 Status oFf EXi"],
    "-XREF": ["Attach part.dwg P 1 1 0", "Attach other=part.dwg P 2 1 45", "Overlay room.dwg P 1 1 0", "Bind *", "Bind room",
              "Detach *", "Detach part", "Reload *", "Unload *", "Unload part"],
    "-IMAGE": ["Attach logo.png P 10 30", "Attach sign=logo.png P 5 0", "Detach logo", "Detach *", "Unload *", "Reload *"],
    "IMAGECLIP": ["L Delete", "L New Rectangular P P", "L New Polygonal P P P E", "L OFF", "P ON"],
    "-PDFATTACH": ["plan.pdf 1 P 1 0", "plan.pdf 1 P 0.1 30"],
    "-DWFATTACH": ["sheet.dwf E P 1 0", "sheet.dwf E P 0.1 30"],
    "PDFCLIP": ["P New Rectangular P P", "P New Invert Polygonal P P P E", "P Delete", "P OFF"],
    "-DIMSTYLE": ["Save D1", "Save D1 Yes", "ANnotative Yes D2 Restore D1", "Restore D1", "Restore Standard",
                  "Apply S", "Restore E P"],
}

# Objects of many types, each at a known position for commands that pick them.
PLACES = """RECTANG 200,0 210,10
-HATCH 205,5

SECTIONPLANE 200,50 220,50
ARC 200,100 210,110 220,100
TEXT 200,150 2 0 free text

DIMLINEAR 200,200 220,200 210,205
-PDFATTACH
plan.pdf
1 200,300 1 0
RECTANG 250,0 260,10
BOX 250,50 260,60 5
BOX 255,55 265,65 5
CIRCLE 250,200 5
CIRCLE 250,200,20 8
MLINE 200,400 220,400

-INSERT
Door
250,100 1 1 0 a b
-LAYER Make Walls

-LAYER Set 0

"""
OBJECTS = ["200,5", "210,50", "210,110", "201,151", "210,205", "200,300", "250,5", "250,55", "255,200", "210,400", "251,99",
           "101,49"]


def point(choose):
    if choose.random() < .08:
        return choose.choice(["@5<30", "@3,4", "@0,0", "@1,2,3", "@-10<45"])
    height = f",{choose.randrange(-5, 9)}" if choose.random() < .1 else ""
    return f"{choose.randrange(-20, 40)},{choose.randrange(-20, 40)}{height}"


def selection(choose, name):
    if "ARRAY" in name or name in ("COPY", "FREESCALE"):  # repeated copies would exhaust the memory
        return choose.choice([["L", ""], [point(choose), ""]])
    a, b = point(choose), point(choose)
    return choose.choice([["ALL", ""], ["L", ""], ["L", ""], ["P", ""], ["C", a, b, ""], ["W", "-30,-30", a, ""], [a, ""],
                          ["ALL", "R", "L", ""], ["F", a, b, "", ""]])


def answer(choose, name, word):
    if word == "S":
        return selection(choose, name)
    if word == "W":
        return ["C", point(choose), point(choose), ""]
    number = choose.choice(["1", "2", "3.5", "7", "-4", "0.25", "30", "90", "180", "12", "0"])
    place = choose.choice(OBJECTS)
    words = {"P": point(choose), "N": number, "E": "", "O": place, "K": "{click} " + place}
    return [words.get(word, word.replace("~", " "))]


def done_meanwhile(choose):
    """Returns transparent commands, sometimes followed by U, to run during the prompt of another command."""
    layer = choose.choice(["0", "A1", "Walls"])
    return [f"'-LAYER {choose.choice(['M', 'N', 'C 1', 'LT DASHED', 'OFF'])} {layer}", "", "", *choose.choice([["U"], []])]


def command(choose, names=None):
    """Returns the lines to type, occasionally with an invalid answer or a transparent command."""
    name, lines = choose.choice(names or list(COMMANDS)), []
    for word in choose.choice(COMMANDS[name]).split():
        lines += answer(choose, name, choose.choice("PNE") if choose.random() < .02 else word)
        if choose.random() < .02:
            lines += done_meanwhile(choose)
    return [name, *lines, "^C^C"]


def add_files(folder):
    """Creates the files for external references, images and underlays."""
    part, room = ezdxf.new("R2010", setup=True), ezdxf.new("R2010", setup=True)
    part.layers.add("Wall", color=3)
    block = part.blocks.new("A1")
    block.add_circle((0, 0), 2)
    part.modelspace().add_line((0, 0), (9, 3), dxfattribs={"layer": "Wall", "linetype": "DASHED"})
    part.modelspace().add_blockref("A1", (4, 4))
    room.add_xref_def("part.dwg", "part")
    room.modelspace().add_blockref("part", (5, 5))
    room.modelspace().add_text("room")
    for name, drawing in (("part", part), ("room", room)):
        drawing.saveas(f"{folder}/{name}.dxf")
        program.save(folder, f"{folder}/{name}.dxf", f"{folder}/{name}.dwg")
    tests = os.path.join(os.path.dirname(os.path.realpath(__file__)), "../../tests")
    shutil.copy(f"{tests}/underlay/attach/plan.pdf", folder)
    shutil.copy(f"{tests}/underlay/published_plot/sheet.dwf", folder)
    rows = b"".join(bytes((0, 9, y * 20, 90)) for y in range(8))  # one pixel wide
    chunks = [(b"IHDR", struct.pack(">IIBBBBB", 1, 8, 8, 2, 0, 0, 0)), (b"IDAT", zlib.compress(rows)), (b"IEND", b"")]
    with open(f"{folder}/logo.png", "wb") as file:
        file.write(b"\x89PNG\r\n\x1a\n")
        for name, data in chunks:
            file.write(struct.pack(">I", len(data)) + name + data + struct.pack(">I", zlib.crc32(name + data)))
