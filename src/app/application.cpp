#include "app/application.h"

#include "app/module_part.h"

// In the order of being made; they are taken down in the opposite one. What isn't built yet is passed over.
static const char* const moduleParts[] = {
    "SharedVariables",           // what commands remember between their runs
    "PropertyRows",              // what the Properties palette shows beside the properties of the objects
    "PaletteSets",               // the owner of all palettes
    "Commands",                  // every command of the module
    "ParserFunctions",           // the function tables of the quick calculator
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
    "CKvAutoLayerMgr",           // puts what a command draws onto its layer
    "DefaultScaleLists",         // their dialog, for the program
    "YbTcPaletteEditorReactor",  // gives the commands of tools their settings
};

CTARNCmdsApp::CTARNCmdsApp() = default;
CTARNCmdsApp::~CTARNCmdsApp() = default;

void CTARNCmdsApp::start() {
  for (const char* name : moduleParts) {
    if (auto* make = announced<Maker<ModulePart>>(name)) parts_.push_back(make());
  }
}

void CTARNCmdsApp::stop() {
  while (!parts_.empty()) parts_.pop_back();
}
