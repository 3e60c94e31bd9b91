// Annotative objects keep their size on paper: the annotation scale of the drawing or of a viewport says how large they
// are in the drawing. Each knows the scales at which it shows, and what it looks like there (annotation/scale_looks.h);
// its own data are its look at one of them.
#pragma once
#include <memory>

#include "database/styles/annotation_scale.h"

class OdDbAnnotationScale;
class OdDbEntity;

// Extensions of the classes that can be annotative: texts, dimensions, leaders, hatches, block references, and the
// records of their styles. Nothing else has them.
class OdDbAnnotativeObjectPE : public OdRxObject {
  ODRX_DECLARE(OdDbAnnotativeObjectPE)
 public:
  virtual bool annotative(const OdDbObject* object) const;
  // The first scale is the drawing's current one. Dimensions and leaders become as large on paper as their style says;
  // the size of all others stays, since nobody knows whether it was meant for the paper.
  virtual OdResult setAnnotative(OdDbObject* object, bool on);
  // At all its scales the object lies as it does now.
  OdResult resetScaleDependentProperties(OdDbObject* object);
};

// Does a text or a block in a viewport turn with the sheet?
class OdDbPaperOrientationPE : public OdRxObject {
  ODRX_DECLARE(OdDbPaperOrientationPE)
 public:
  bool paperOrientation(const OdDbObject* object) const;
  OdResult setPaperOrientation(OdDbObject* object, bool on);
};

// Adding a scale that the object has, or taking one that it lacks, changes nothing.
class OdDbObjectContextInterface : public OdRxObject {
  ODRX_DECLARE(OdDbObjectContextInterface)
 public:
  bool hasContext(const OdDbObject* object, const OdDbAnnotationScale& scale) const;
  OdResult addContext(OdDbObject* object, const OdDbAnnotationScale& scale);
  OdResult removeContext(OdDbObject* object, const OdDbAnnotationScale& scale);
};

// Gives a class the extensions. What becomes larger or smaller with the scale is the class's own
// OdDbEntity::resizeAnnotation.
void makeAnnotative(OdRxClass* type, bool hasPaperOrientation = false);

bool getObjectAnnotative(const OdDbObject* object);
bool getObjectIdAnnotative(OdDbObjectId id);
// The scale that the object is drawn at; null for one that isn't annotative.
std::unique_ptr<OdDbAnnotationScale> getObjectCurrentAnnotataiveScale(const OdDbObject* object);
// All that it has, in the order of the drawing's list.
std::vector<OdDbAnnotationScale> getObjectAnnotationScales(const OdDbObject* object);
std::unique_ptr<OdDbAnnotationScale> getAnnotataiveScale(const OdDbDatabase* database, const OdString& name);
std::vector<OdDbAnnotationScale> getDatabaseScaleList(const OdDbDatabase* database);
bool isScale(const OdDbAnnotationScale& scale, double factor);  // paper units for one of the drawing
// What people call it: as the drawing's own scale of this ratio is called, else "1:200". Those that came with
// references have odd names.
OdString nameOfScale(const OdDbDatabase* database, double factor);
OdString nameOfListedScale(const OdDbDatabase* database, double factor);  // empty: the drawing has none
// Units of the drawing for one on paper: at the scale at work, or at the one that an object is drawn at. 1 for what
// isn't annotative.
double modelPerPaper(const OdDbDatabase& drawing);
double modelPerPaper(const OdDbObject& object);
// Adds the source's scales to an annotative object.
OdResult oddbCopyAnnotative(OdDbObject* object, const OdDbObject* source);
void takeScaleFromAll(OdDbDatabase& database, const OdDbAnnotationScale& scale);
// Shows the annotative objects of model space at the drawing's current scale, as far as they have it.
void oddbUpdateModelSpaceEntAnnotative(OdDbDatabase* database);
