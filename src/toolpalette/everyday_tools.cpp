#include "toolpalette/everyday_tools.h"

#include "core/translation.h"
#include "toolpalette/command_tool.h"
#include "toolpalette/scheme.h"

namespace {

constexpr Text palettes[] = {{0, L"File"},   {0, L"Draw"},    {0, L"Modify"}, {0, L"Dimension"},
                             {0, L"Layers"}, {0, L"Layouts"}, {0, L"Solids"}};
constexpr size_t shownFirst = 1;

struct Tool {
  size_t palette;
  int picture;  // in resources/pictures.txt
  const wchar_t* command;
  Text name, tip;
};
constexpr Tool tools[] = {
    {0, 9720183, L"NEW", {0, L"New"}, {0, L"Creates a drawing from the template used last"}},
    {0, 9720184, L"OPEN", {0, L"Open"}, {0, L"Opens a drawing"}},
    {0, 9720185, L"QSAVE", {0, L"Save"}, {0, L"Saves the drawing"}},
    {0, 9720186, L"SAVEAS", {0, L"Save as"}, {0, L"Saves the drawing under another name"}},
    {0, 9720164, L"EXPORTPDF", {0, L"Print"}, {0, L"Exports to a PDF file"}},
    {0, 9720187, L"U", {0, L"Undo"}, {0, L"Undoes the last step"}},
    {0, 9720188, L"REDO", {0, L"Redo"}, {0, L"Restores what was undone"}},
    {1, 9720101, L"LINE", {0, L"Line"}, {0, L"Draws connected straight lines"}},
    {1, 9720102, L"PLINE", {0, L"Polyline"}, {0, L"Draws a polyline of lines and arcs"}},
    {1, 9720103, L"RECTANG", {0, L"Rectangle"}, {0, L"Draws a rectangle"}},
    {1, 9720104, L"CIRCLE", {0, L"Circle"}, {0, L"Draws a circle by center and radius"}},
    {1, 9720105, L"ARC", {0, L"Arc"}, {0, L"Draws an arc through three points"}},
    {1, 9720106, L"ELLIPSE", {0, L"Ellipse"}, {0, L"Draws an ellipse"}},
    {1, 9720107, L"POLYGON", {0, L"Polygon"}, {0, L"Draws a regular polygon"}},
    {1, 9720108, L"SPLINE", {0, L"Spline"}, {0, L"Draws a smooth curve"}},
    {1, 9720109, L"HATCH", {0, L"Hatch"}, {0, L"Fills an area with a pattern or a color"}},
    {1, 9720110, L"TEXT", {0, L"Text"}, {0, L"Writes single-line text"}},
    {1, 9720111, L"MTEXT", {0, L"Paragraph"}, {0, L"Writes paragraphs of text"}},
    {1, 9720112, L"TABLE", {0, L"Table"}, {0, L"Creates a table"}},
    {1, 9720113, L"INSERT", {0, L"Block"}, {0, L"Inserts a block or a drawing"}},
    {1, 9720114, L"POINT", {0, L"Point"}, {0, L"Draws a point"}},
    {2, 9720115, L"MOVE", {0, L"Move"}, {0, L"Moves objects"}},
    {2, 9720116, L"COPY", {0, L"Copy"}, {0, L"Copies objects"}},
    {2, 9720117, L"ROTATE", {0, L"Rotate"}, {0, L"Rotates objects around a point"}},
    {2, 9720118, L"SCALE", {0, L"Scale objects"}, {0, L"Enlarges or reduces objects"}},
    {2, 9720119, L"MIRROR", {0, L"Mirror"}, {0, L"Mirrors objects across a line"}},
    {2, 9720120, L"OFFSET", {0, L"Offset"}, {0, L"Draws a parallel curve"}},
    {2, 9720121, L"TRIM", {0, L"Trim"}, {0, L"Trims objects at cutting edges"}},
    {2, 9720122, L"EXTEND", {0, L"Extend"}, {0, L"Extends objects to boundary edges"}},
    {2, 9720123, L"FILLET", {0, L"Fillet"}, {0, L"Rounds a corner"}},
    {2, 9720124, L"CHAMFER", {0, L"Chamfer"}, {0, L"Bevels a corner"}},
    {2, 9720125, L"ARRAY", {0, L"Array"}, {0, L"Copies in rows, around a center or along a path"}},
    {2, 9720126, L"STRETCH", {0, L"Stretch"}, {0, L"Stretches objects crossed by a selection window"}},
    {2, 9720127, L"BREAK", {0, L"Break"}, {0, L"Removes part of an object"}},
    {2, 9720128, L"JOIN", {0, L"Join"}, {0, L"Joins objects into one"}},
    {2, 9720129, L"EXPLODE", {0, L"Explode"}, {0, L"Breaks blocks, polylines and other objects into parts"}},
    {2, 9720130, L"MATCHPROP", {0, L"Match"}, {0, L"Copies the properties of an object to others"}},
    {2, 9720131, L"ERASE", {0, L"Erase"}, {0, L"Deletes objects"}},
    {3, 9720132, L"DIMLINEAR", {0, L"Linear"}, {0, L"Draws a horizontal or vertical dimension"}},
    {3, 9720133, L"DIMALIGNED", {0, L"Aligned"}, {0, L"Draws a dimension parallel to the measured points"}},
    {3, 9720134, L"DIMANGULAR", {0, L"Angular"}, {0, L"Dimensions an angle"}},
    {3, 9720135, L"DIMRADIUS", {0, L"Radius"}, {0, L"Dimensions a radius"}},
    {3, 9720136, L"DIMDIAMETER", {0, L"Diameter"}, {0, L"Dimensions a diameter"}},
    {3, 9720137, L"DIMCONTINUE", {0, L"Continued"}, {0, L"Continues a dimension in line with the last one"}},
    {3, 9720138, L"DIMBASELINE", {0, L"Baseline"}, {0, L"Draws dimensions from a common baseline"}},
    {3, 9720139, L"QDIM", {0, L"Quick"}, {0, L"Dimensions several objects at once"}},
    {3, 9720140, L"MLEADER", {0, L"Leader"}, {0, L"Draws a multileader"}},
    {3, 9720141, L"DIMCENTER", {0, L"Center mark"}, {0, L"Marks the center of a circle or arc"}},
    {3, 9720142, L"DIMSTYLE", {0, L"Styles"}, {0, L"Manages dimension styles"}},
    {4, 9720143, L"LAYER", {0, L"Layers"}, {0, L"Manages layers"}},
    {4, 9720144, L"LAYMCUR", {0, L"Make current"}, {0, L"Makes the layer of an object current"}},
    {4, 9720145, L"LAYCUR", {0, L"To current"}, {0, L"Moves objects to the current layer"}},
    {4, 9720146, L"LAYMCH", {0, L"Match layer"}, {0, L"Moves objects to the layer of another object"}},
    {4, 9720147, L"LAYISO", {0, L"Isolate"}, {0, L"Hides all layers except those of selected objects"}},
    {4, 9720148, L"LAYUNISO", {0, L"Restore all"}, {0, L"Shows the layers hidden by isolating again"}},
    {4, 9720149, L"LAYOFF", {0, L"Hide"}, {0, L"Turns off the layer of an object"}},
    {4, 9720150, L"LAYON", {0, L"Show all"}, {0, L"Turns on all layers"}},
    {4, 9720151, L"LAYFRZ", {0, L"Freeze"}, {0, L"Freezes the layer of an object"}},
    {4, 9720152, L"LAYTHW", {0, L"Thaw all"}, {0, L"Thaws all layers"}},
    {4, 9720153, L"LAYLCK", {0, L"Lock"}, {0, L"Locks the layer of an object"}},
    {4, 9720154, L"LAYULK", {0, L"Unlock"}, {0, L"Unlocks the layer of an object"}},
    {4, 9720155, L"LAYERP", {0, L"Undo"}, {0, L"Undoes the last layer changes"}},
    {5, 9720156, L"LAYOUTWIZARD", {0, L"New layout"}, {0, L"Creates a layout step by step"}},
    {5, 9720157, L"LAYOUT", {0, L"Layouts"}, {0, L"Creates, copies, renames and deletes layouts"}},
    {5, 9720158, L"MVIEW", {0, L"Viewport"}, {0, L"Creates a viewport on a layout"}},
    {5, 9720159, L"VPCLIP", {0, L"Outline"}, {0, L"Changes the outline of a viewport"}},
    {5, 9720160, L"VPSCALE", {0, L"Scale"}, {0, L"Shows the scale of a viewport. Change it in the Properties palette"}},
    {5, 9720161, L"MSPACE", {0, L"Model space"}, {0, L"Switches to model space in a viewport"}},
    {5, 9720162, L"PSPACE", {0, L"Paper space"}, {0, L"Switches from a viewport to the layout"}},
    {5, 9720163, L"M2LVPORT", {0, L"Part of the model"}, {0, L"Creates a scaled viewport from part of the model"}},
    {5, 9720164, L"EXPORTPDF", {0, L"Print"}, {0, L"Exports to a PDF file"}},
    {6, 9720165, L"BOX", {52034, L"Box"}, {0, L"Creates a solid box"}},
    {6, 9720166, L"CYLINDER", {0, L"Cylinder"}, {0, L"Creates a solid cylinder"}},
    {6, 9720167, L"CONE", {0, L"Cone"}, {0, L"Creates a solid cone or truncated cone"}},
    {6, 9720168, L"SPHERE", {0, L"Sphere"}, {0, L"Creates a solid sphere"}},
    {6, 9720169, L"TORUS", {0, L"Torus"}, {0, L"Creates a solid torus"}},
    {6, 9720170, L"WEDGE", {0, L"Wedge"}, {0, L"Creates a solid wedge"}},
    {6, 9720171, L"PYRAMID", {0, L"Pyramid"}, {0, L"Creates a solid pyramid"}},
    {6, 9720172, L"EXTRUDE", {0, L"Extrude"}, {0, L"Extrudes an outline"}},
    {6, 9720173, L"REVOLVE", {0, L"Revolve"}, {0, L"Revolves an outline around an axis"}},
    {6, 9720174, L"SWEEP", {0, L"Sweep"}, {0, L"Sweeps an outline along a path"}},
    {6, 9720175, L"LOFT", {0, L"Loft"}, {0, L"Creates a solid or surface through several cross sections"}},
    {6, 9720176, L"UNION", {0, L"Union"}, {0, L"Combines solids"}},
    {6, 9720177, L"SUBTRACT", {0, L"Subtract"}, {0, L"Subtracts solids from others"}},
    {6, 9720178, L"INTERSECT", {0, L"Intersect"}, {0, L"Keeps the common volume of solids"}},
    {6, 9720179, L"SLICE", {0, L"Slice"}, {0, L"Cuts solids"}},
    {6, 9720180, L"FILLETEDGE", {0, L"Round edge"}, {0, L"Rounds edges of solids"}},
    {6, 9720181, L"DDVPOINT", {0, L"View from"}, {0, L"Sets the viewing direction"}},
    {6, 9720182, L"VSCURRENT", {0, L"Visual style"}, {0, L"Sets the visual style"}}};

}  // namespace

void addEverydayPalettes(YbTcScheme& scheme) {
  std::vector<YbTcPalette*> made;
  for (const Text& name : palettes) {
    made.push_back(scheme.insertPalette(int(made.size()), name));
    made.back()->setImageSize(24, 24);
  }
  for (const Tool& tool : tools) {
    auto added = std::make_unique<YbTcCommandTool>(scheme);
    added->setCommand(tool.name, tool.tip, OdString(L"^C^C_") + tool.command, tool.picture);
    made[tool.palette]->insertItem(-1, std::move(added));
  }
  scheme.paletteTab().setActiveChild(made[shownFirst]);
}
