#include "app/application.h"

#include "app/module_part.h"

// Created in this order, destroyed in reverse order.
static const char* const moduleParts[] = {
    "SharedVariables",           // values that commands remember between runs
    "DrawingRows",               // settings of the drawing in the Properties palette
    "PropertyRows",              // additional rows there for blocks and multileaders
    "PaletteSets",               // owns all palettes
    "Commands",                  // all commands of the module
    "Palettes",                  // the palettes, and the variables that tell whether they are visible
    "Services",                  // interfaces for other modules
    "HatchAssociation",          // updates associative hatches when their boundary changes
    "CalContext",                // the calculator and its variables
    "LayerPrevious",             // undo information for LAYERP
    "SelectedArrays",            // grips of associative arrays: keeps track of the selected ones
    "DraggedDimensions",         // attaches dimensions to what their grips are dragged to
    "MaximizedViewport",         // system variable: is a viewport maximized?
    "CurrentPlotStyle",          // CPLOTSTYLE, with validation of the name
    "LinetypeChooser",           // "Other…" in linetype lists
    "MirrorDrawing",             // draws a mirrored copy of new objects
    "AttEditorReactor",          // numbers the attributes of new block references
    "AreaNumbers",               // the next number of AREATABLE goes back with Undo
    "CKvAutoLayerMgr",           // puts what a command draws onto its layer
    "DefaultScaleLists",         // their dialog, for the program
    "YbTcPaletteEditorReactor",  // gives the commands of tools their settings
};

CTARNCmdsApp::CTARNCmdsApp() = default;
CTARNCmdsApp::~CTARNCmdsApp() { stop(); }

void CTARNCmdsApp::start() {
  for (const char* name : moduleParts) parts_.push_back(findRegistered<Maker<ModulePart>>(name)());
}

void CTARNCmdsApp::stop() {
  while (!parts_.empty()) parts_.pop_back();
}
