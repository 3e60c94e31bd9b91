#include "toolpalette/everyday_tools.h"

#include "core/translation.h"
#include "toolpalette/command_tool.h"
#include "toolpalette/scheme.h"

namespace {

constexpr Text palettes[] = {{9720016, L"File"},   {9720010, L"Draw"},    {9720011, L"Modify"}, {9720012, L"Dimension"},
                             {9720013, L"Layers"}, {9720014, L"Layouts"}, {9720015, L"Solids"}};
constexpr size_t shownFirst = 1;

struct Tool {
  size_t palette;
  const wchar_t* command;
  Text name, tip;  // `name` is also the number of its picture in resources/pictures.txt
};
constexpr Tool tools[] = {
    {0, L"NEW", {9720183, L"New"}, {9720383, L"Creates a drawing from the template used last"}},
    {0, L"OPEN", {9720184, L"Open"}, {9720384, L"Opens a drawing"}},
    {0, L"QSAVE", {9720185, L"Save"}, {9720385, L"Saves the drawing"}},
    {0, L"SAVEAS", {9720186, L"Save as"}, {9720386, L"Saves the drawing under another name"}},
    {0, L"EXPORTPDF", {9720164, L"Print"}, {9720364, L"Exports to a PDF file"}},
    {0, L"U", {9720187, L"Undo"}, {9720387, L"Undoes the last step"}},
    {0, L"REDO", {9720188, L"Redo"}, {9720388, L"Restores what was undone"}},
    {1, L"LINE", {9720101, L"Line"}, {9720301, L"Draws connected straight lines"}},
    {1, L"PLINE", {9720102, L"Polyline"}, {9720302, L"Draws a polyline of lines and arcs"}},
    {1, L"RECTANG", {9720103, L"Rectangle"}, {9720303, L"Draws a rectangle"}},
    {1, L"CIRCLE", {9720104, L"Circle"}, {9720304, L"Draws a circle by center and radius"}},
    {1, L"ARC", {9720105, L"Arc"}, {9720305, L"Draws an arc through three points"}},
    {1, L"ELLIPSE", {9720106, L"Ellipse"}, {9720306, L"Draws an ellipse"}},
    {1, L"POLYGON", {9720107, L"Polygon"}, {9720307, L"Draws a regular polygon"}},
    {1, L"SPLINE", {9720108, L"Spline"}, {9720308, L"Draws a smooth curve"}},
    {1, L"HATCH", {9720109, L"Hatch"}, {9720309, L"Fills an area with a pattern or a color"}},
    {1, L"TEXT", {9720110, L"Text"}, {9720310, L"Writes single-line text"}},
    {1, L"MTEXT", {9720111, L"Paragraph"}, {9720311, L"Writes paragraphs of text"}},
    {1, L"TABLE", {9720112, L"Table"}, {9720312, L"Creates a table"}},
    {1, L"INSERT", {9720113, L"Block"}, {9720313, L"Inserts a block or a drawing"}},
    {1, L"POINT", {9720114, L"Point"}, {9720314, L"Draws a point"}},
    {2, L"MOVE", {9720115, L"Move"}, {9720315, L"Moves objects"}},
    {2, L"COPY", {9720116, L"Copy"}, {9720316, L"Copies objects"}},
    {2, L"ROTATE", {9720117, L"Rotate"}, {9720317, L"Rotates objects around a point"}},
    {2, L"SCALE", {9720118, L"Scale"}, {9720318, L"Enlarges or reduces objects"}},
    {2, L"MIRROR", {9720119, L"Mirror"}, {9720319, L"Mirrors objects across a line"}},
    {2, L"OFFSET", {9720120, L"Offset"}, {9720320, L"Draws a parallel curve"}},
    {2, L"TRIM", {9720121, L"Trim"}, {9720321, L"Trims objects at cutting edges"}},
    {2, L"EXTEND", {9720122, L"Extend"}, {9720322, L"Extends objects to boundary edges"}},
    {2, L"FILLET", {9720123, L"Fillet"}, {9720323, L"Rounds a corner"}},
    {2, L"CHAMFER", {9720124, L"Chamfer"}, {9720324, L"Bevels a corner"}},
    {2, L"ARRAY", {9720125, L"Array"}, {9720325, L"Copies in rows, around a center or along a path"}},
    {2, L"STRETCH", {9720126, L"Stretch"}, {9720326, L"Stretches objects crossed by a selection window"}},
    {2, L"BREAK", {9720127, L"Break"}, {9720327, L"Removes part of an object"}},
    {2, L"JOIN", {9720128, L"Join"}, {9720328, L"Joins objects into one"}},
    {2, L"EXPLODE", {9720129, L"Explode"}, {9720329, L"Breaks blocks, polylines and other objects into parts"}},
    {2, L"MATCHPROP", {9720130, L"Match"}, {9720330, L"Copies the properties of an object to others"}},
    {2, L"ERASE", {9720131, L"Erase"}, {9720331, L"Deletes objects"}},
    {3, L"DIMLINEAR", {9720132, L"Linear"}, {9720332, L"Draws a horizontal or vertical dimension"}},
    {3, L"DIMALIGNED", {9720133, L"Aligned"}, {9720333, L"Draws a dimension parallel to the measured points"}},
    {3, L"DIMANGULAR", {9720134, L"Angular"}, {9720334, L"Dimensions an angle"}},
    {3, L"DIMRADIUS", {9720135, L"Radius"}, {9720335, L"Dimensions a radius"}},
    {3, L"DIMDIAMETER", {9720136, L"Diameter"}, {9720336, L"Dimensions a diameter"}},
    {3, L"DIMCONTINUE", {9720137, L"Continue"}, {9720337, L"Continues a dimension in line with the last one"}},
    {3, L"DIMBASELINE", {9720138, L"Baseline"}, {9720338, L"Draws dimensions from a common baseline"}},
    {3, L"QDIM", {9720139, L"Quick"}, {9720339, L"Dimensions several objects at once"}},
    {3, L"MLEADER", {9720140, L"Leader"}, {9720340, L"Draws a multileader"}},
    {3, L"DIMCENTER", {9720141, L"Center mark"}, {9720341, L"Marks the center of a circle or arc"}},
    {3, L"DIMSTYLE", {9720142, L"Styles"}, {9720342, L"Manages dimension styles"}},
    {4, L"LAYER", {9720143, L"Layers"}, {9720343, L"Manages layers"}},
    {4, L"LAYMCUR", {9720144, L"Make current"}, {9720344, L"Makes the layer of an object current"}},
    {4, L"LAYCUR", {9720145, L"To current"}, {9720345, L"Moves objects to the current layer"}},
    {4, L"LAYMCH", {9720146, L"Match layer"}, {9720346, L"Moves objects to the layer of another object"}},
    {4, L"LAYISO", {9720147, L"Isolate"}, {9720347, L"Hides all layers except those of selected objects"}},
    {4, L"LAYUNISO", {9720148, L"Restore all"}, {9720348, L"Shows the layers hidden by isolating again"}},
    {4, L"LAYOFF", {9720149, L"Hide"}, {9720349, L"Turns off the layer of an object"}},
    {4, L"LAYON", {9720150, L"Show all"}, {9720350, L"Turns on all layers"}},
    {4, L"LAYFRZ", {9720151, L"Freeze"}, {9720351, L"Freezes the layer of an object"}},
    {4, L"LAYTHW", {9720152, L"Thaw all"}, {9720352, L"Thaws all layers"}},
    {4, L"LAYLCK", {9720153, L"Lock"}, {9720353, L"Locks the layer of an object"}},
    {4, L"LAYULK", {9720154, L"Unlock"}, {9720354, L"Unlocks the layer of an object"}},
    {4, L"LAYERP", {9720155, L"Undo"}, {9720355, L"Undoes the last layer changes"}},
    {5, L"LAYOUTWIZARD", {9720156, L"New layout"}, {9720356, L"Creates a layout step by step"}},
    {5, L"LAYOUT", {9720157, L"Layouts"}, {9720357, L"Creates, copies, renames and deletes layouts"}},
    {5, L"MVIEW", {9720158, L"Viewport"}, {9720358, L"Creates a viewport on a layout"}},
    {5, L"VPCLIP", {9720159, L"Outline"}, {9720359, L"Changes the outline of a viewport"}},
    {5,
     L"VPSCALE",
     {9720160, L"Scale"},
     {9720360, L"Shows the scale of a viewport. Change it in the Properties palette"}},
    {5, L"MSPACE", {9720161, L"Model space"}, {9720361, L"Switches to model space in a viewport"}},
    {5, L"PSPACE", {9720162, L"Paper space"}, {9720362, L"Switches from a viewport to the layout"}},
    {5, L"M2LVPORT", {9720163, L"Part of the model"}, {9720363, L"Creates a scaled viewport from part of the model"}},
    {5, L"EXPORTPDF", {9720164, L"Print"}, {9720364, L"Exports to a PDF file"}},
    {6, L"BOX", {9720165, L"Box"}, {9720365, L"Creates a solid box"}},
    {6, L"CYLINDER", {9720166, L"Cylinder"}, {9720366, L"Creates a solid cylinder"}},
    {6, L"CONE", {9720167, L"Cone"}, {9720367, L"Creates a solid cone or truncated cone"}},
    {6, L"SPHERE", {9720168, L"Sphere"}, {9720368, L"Creates a solid sphere"}},
    {6, L"TORUS", {9720169, L"Torus"}, {9720369, L"Creates a solid torus"}},
    {6, L"WEDGE", {9720170, L"Wedge"}, {9720370, L"Creates a solid wedge"}},
    {6, L"PYRAMID", {9720171, L"Pyramid"}, {9720371, L"Creates a solid pyramid"}},
    {6, L"EXTRUDE", {9720172, L"Extrude"}, {9720372, L"Extrudes an outline"}},
    {6, L"REVOLVE", {9720173, L"Revolve"}, {9720373, L"Revolves an outline around an axis"}},
    {6, L"SWEEP", {9720174, L"Sweep"}, {9720374, L"Sweeps an outline along a path"}},
    {6, L"LOFT", {9720175, L"Loft"}, {9720375, L"Creates a solid or surface through several cross sections"}},
    {6, L"UNION", {9720176, L"Union"}, {9720376, L"Combines solids"}},
    {6, L"SUBTRACT", {9720177, L"Subtract"}, {9720377, L"Subtracts solids from others"}},
    {6, L"INTERSECT", {9720178, L"Intersect"}, {9720378, L"Keeps the common volume of solids"}},
    {6, L"SLICE", {9720179, L"Slice"}, {9720379, L"Cuts solids"}},
    {6, L"FILLETEDGE", {9720180, L"Round edge"}, {9720380, L"Rounds edges of solids"}},
    {6, L"DDVPOINT", {9720181, L"View from"}, {9720381, L"Sets the viewing direction"}},
    {6, L"VSCURRENT", {9720182, L"Visual style"}, {9720382, L"Sets the visual style"}}};

}  // namespace

void addEverydayPalettes(YbTcScheme& scheme) {
  std::vector<YbTcPalette*> made;
  for (const Text& name : palettes) {
    made.push_back(scheme.insertPalette(int(made.size()), name));
    made.back()->setImageSize(24, 24);
  }
  for (const Tool& tool : tools) {
    auto added = std::make_unique<YbTcCommandTool>(scheme);
    added->setCommand(tool.name, tool.tip, OdString(L"^C^C_") + tool.command, tool.name.number);
    made[tool.palette]->insertItem(-1, std::move(added));
  }
  scheme.paletteTab().setActiveChild(made[shownFirst]);
}
