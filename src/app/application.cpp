#include "app/application.h"

#include "app/module_part.h"

// In the order of being made; they are taken down in the opposite one.
static const char* const moduleParts[] = {
    "SharedVariables",           // what commands remember between their runs
    "PropertyRows",              // what the Properties palette shows beside the properties of the objects
    "PaletteSets",               // the owner of all palettes
    "Commands",                  // every command of the module
    "Palettes",                  // the palettes themselves, and the variables that tell whether they show
    "Services",                  // what other modules reach by name
    "HatchAssociation",          // keeps hatches with their boundaries
    "CalContext",                // the calculator with its variables
    "LayerPrevious",             // what LAYERP takes back
    "SelectedArrays",            // their grips
    "MaximizedViewport",         // whether one fills the screen, as a variable
    "CurrentPlotStyle",          // CPLOTSTYLE, which takes only names that are known
    "LinetypeChooser",           // "Other…" in lists of linetypes
    "MirrorDrawing",             // draws the mirror image of what is drawn
    "AttEditorReactor",          // numbers the attributes of new block references
    "AreaNumbers",               // the next number of AREATABLE goes back with Undo
    "CKvAutoLayerMgr",           // puts what a command draws onto its layer
    "DefaultScaleLists",         // their dialog, for the program
    "YbTcPaletteEditorReactor",  // gives the commands of tools their settings
};

CTARNCmdsApp::CTARNCmdsApp() = default;
CTARNCmdsApp::~CTARNCmdsApp() { stop(); }

void CTARNCmdsApp::start() {
  for (const char* name : moduleParts) parts_.push_back(announced<Maker<ModulePart>>(name)());
}

void CTARNCmdsApp::stop() {
  while (!parts_.empty()) parts_.pop_back();
}
