// Annotative objects keep their size on paper: their size in the drawing depends on the annotation scale of the drawing
// or viewport. Each has a list of scales at which it is visible, with a representation for each
// (annotation/scale_representations.h). The object's own data is the representation for one of them.
#pragma once
#include <memory>

#include "database/styles/annotation_scale.h"

class OdDbAnnotationScale;
class OdDbEntity;

// Protocol extensions of the classes that can be annotative: texts, dimensions, leaders, hatches, block references, and
// the records of their styles.
class OdDbAnnotativeObjectPE : public OdRxObject {
  ODRX_DECLARE(OdDbAnnotativeObjectPE)
 public:
  virtual bool annotative(const OdDbObject* object) const;
  // The first scale of the object is the drawing's current one. Dimensions and leaders get the paper size
  // that their style specifies. All other objects keep their size in the drawing, since it may not have
  // been meant as a paper size.
  virtual OdResult setAnnotative(OdDbObject* object, bool on);
  // Gives the object its current position at all scales.
  OdResult resetScaleDependentProperties(OdDbObject* object);
};

// Whether a text or block is aligned with the layout when it is shown in a viewport.
class OdDbPaperOrientationPE : public OdRxObject {
  ODRX_DECLARE(OdDbPaperOrientationPE)
 public:
  bool paperOrientation(const OdDbObject* object) const;
  OdResult setPaperOrientation(OdDbObject* object, bool on);
};

// The annotation scales of an object. Adding an existing scale or removing a missing one has no effect.
class OdDbObjectContextInterface : public OdRxObject {
  ODRX_DECLARE(OdDbObjectContextInterface)
 public:
  bool hasContext(const OdDbObject* object, const OdDbAnnotationScale& scale) const;
  OdResult addContext(OdDbObject* object, const OdDbAnnotationScale& scale);
  OdResult removeContext(OdDbObject* object, const OdDbAnnotationScale& scale);
};

// Adds the extensions to a class. The class defines how its size depends on the scale, in OdDbEntity::resizeAnnotation.
void makeAnnotative(OdRxClass* type, bool hasPaperOrientation = false);

bool getObjectAnnotative(const OdDbObject* object);
bool getObjectIdAnnotative(OdDbObjectId id);
// The scale that the object is drawn at; null if it isn't annotative.
std::unique_ptr<OdDbAnnotationScale> getObjectCurrentAnnotataiveScale(const OdDbObject* object);
// All scales of the object, in the order of the drawing's scale list.
std::vector<OdDbAnnotationScale> getObjectAnnotationScales(const OdDbObject* object);
std::unique_ptr<OdDbAnnotationScale> getAnnotataiveScale(const OdDbDatabase* database, const OdString& name);
std::vector<OdDbAnnotationScale> getDatabaseScaleList(const OdDbDatabase* database);
bool isScale(const OdDbAnnotationScale& scale, double factor);  // factor: paper units per drawing unit
// Name of a scale for the user: that in the drawing's scale list, otherwise its ratio on paper. Names from
// external references aren't used.
OdString nameOfScale(const OdDbDatabase* database, double factor);
OdString nameOfListedScale(const OdDbDatabase* database, double factor);  // empty if the drawing has no such scale
// The drawing's scale with this factor, which is added to the list if it's missing.
OdDbAnnotationScale listedScale(OdDbDatabase& database, double factor);
// Drawing units per paper unit, for something new at the current scale, or at the scale that an object is drawn at. 1 for
// objects that aren't annotative.
double modelPerPaper(OdDbDatabase& drawing);
double modelPerPaper(const OdDbObject& object);
// Chooses a dimension style, or its variant for this type of object, without overrides. The object becomes annotative
// if the style is. Returns eNotApplicable for objects other than dimensions, leaders and tolerances.
OdResult applyDimensionStyle(OdDbEntity& object, OdDbObjectId style);
// Adds all annotation scales of the source to an annotative object.
OdResult oddbCopyAnnotative(OdDbObject* object, const OdDbObject* source);
void removeScaleFromAll(OdDbDatabase& database, const OdDbAnnotationScale& scale);
// Shows the annotative objects of model space at the drawing's current scale, if they have it.
void oddbUpdateModelSpaceEntAnnotative(OdDbDatabase* database);
