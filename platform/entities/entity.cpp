/*
 * Provides what drawing entities have in common: their general properties, default behaviour for
 * geometry and grips, and the exchange of these properties through DXF. Property setters check
 * their input and pass a small function to changeProperties(), which applies it to the entity and,
 * on request, to the entities it owns. Seldom used properties sit in a separate block that copies
 * of the properties share, so changeRare() replaces this block instead of writing into it. Layer
 * zero, linetype ByLayer and material ByLayer can be represented by null ids, which the getters
 * translate back. Transformations enter through transformBy(), which surrounds the type's own
 * subTransformBy() with the work common to entities.
 */
#include "entities/entity.h"

#include <cmath>

#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/layout.h"
#include "database/object_access.h"
#include "database/styles/layer_record.h"
#include "database/styles/linetype_record.h"
#include "entities/scale_representations.h"
#include "entities/text.h"
#include "geometry/enlargement.h"
#include "geometry/plane.h"
#include "graphics/drawn_extents.h"
#include "graphics/traits.h"

ODRX_DEFINE_ABSTRACT(OdDbEntity, OdDbObject)

const OdDbFullSubentPath OdDbFullSubentPath::kNull;

namespace {
// Names are looked up in the entity's drawing, for a free entity in the working drawing.
OdDbDatabase* drawingOf(const OdDbEntity& entity) { return entity.database() ? entity.database() : workingDatabase(); }

// Erased records are opened too, so an entity still reports the name of a layer or linetype that
// has been erased. The fallback serves for a null id or a record that cannot be opened.
OdString recordName(OdDbObjectId id, const wchar_t* fallback) {
  auto record = open<OdDbSymbolTableRecord>(id, OdDb::kForRead, kOpenErased);
  return record ? record->getName() : OdString(fallback);
}

OdString dictionaryName(OdDbObjectId id, const wchar_t* fallback) {
  // The name is not taken from the object but from the dictionary that owns it, by searching for
  // the id there. If the object, its owner or the entry cannot be found, the fallback is returned.
  auto object = open<OdDbObject>(id, OdDb::kForRead, kOpenErased);
  auto dictionary = open<OdDbDictionary>(object ? object->ownerId() : OdDbObjectId());
  OdString name = dictionary ? dictionary->nameAt(id) : OdString();
  return name.empty() ? OdString(fallback) : name;
}

// These texts are both returned as names and compared with names passed in, without regard to
// case.
constexpr const wchar_t *byLayer = L"ByLayer", *byBlock = L"ByBlock", *normalStyle = L"Normal";
}  // namespace

// Runs the change on this entity and, with doSubents, down through the owned entities at every
// depth. The same function object is called once for each entity, so it must not move values out
// of what it captures.
template <class Change>
OdResult OdDbEntity::changeProperties(bool doSubents, Change change) {
  assertWriteEnabled();
  change(properties_);
  if (doSubents) forEachOwned([&](OdDbEntity& part) { part.changeProperties(true, change); });
  return eOk;
}

// Copy on write: assigning EntityProperties shares the rare block between entities, so a change in
// place would show up in the others. The function works on a fresh copy, which then replaces the
// pointer for this entity.
template <class Change>
static void changeRare(EntityProperties& properties, Change change) {
  auto rare = std::make_shared<EntityProperties::Rare>();
  if (properties.rare) *rare = *properties.rare;
  change(*rare);
  // A block that equals the default is dropped. A null pointer therefore means that the rare
  // properties have their default values.
  properties.rare = *rare == EntityProperties::Rare() ? nullptr : std::move(rare);
}

OdResult OdDbEntity::setProperties(const EntityProperties& source, bool doSubents) {
  // This also copies the pointer to the rare block, so source and target share it until one of
  // them is changed.
  return changeProperties(doSubents, [&](EntityProperties& p) { p = source; });
}

OdDbObjectId OdDbEntity::layerId() const {
  // A null id stands for layer zero, which has to be looked up in the drawing. Without a drawing
  // the result is a null id.
  if (properties_.layer) return properties_.layer;
  const OdDbDatabase* drawing = drawingOf(*this);
  return drawing ? drawing->getLayerZeroId() : OdDbObjectId();
}

OdString OdDbEntity::layer() const { return recordName(properties_.layer, L"0"); }

OdResult OdDbEntity::setLayer(OdDbObjectId id, bool doSubents, bool allowHiddenLayer) {
  // Opening the layer checks that the id leads to a layer record. It happens before any change, so
  // a failure leaves the properties untouched.
  auto layer = open<OdDbLayerTableRecord>(id);
  if (!layer) return layer.status();
  if (layer->isHidden() && !allowHiddenLayer) return eInvalidInput;
  // Must be read before changeProperties() overwrites it, because the parts are compared with the
  // former layer.
  const OdDbObjectId before = properties_.layer;
  const auto change = [id](EntityProperties& p) { p.layer = id; };
  changeProperties(false, change);
  // Attributes that are on another layer than the block reference stay there. Vertices and faces always follow.
  if (doSubents) {
    forEachOwned([&](OdDbEntity& part) {
      // If a block reference moves from layer A to C, its attributes on A follow and those on B
      // stay. Parts that are not text pass the second test whatever their layer.
      if (part.properties_.layer == before || !castTo<OdDbText>(&part)) part.changeProperties(true, change);
    });
  }
  return eOk;
}

OdResult OdDbEntity::setLayer(const OdString& name, bool doSubents, bool allowHiddenLayer) {
  OdDbDatabase* drawing = drawingOf(*this);
  OdDbObjectId id;
  if (!drawing) return eNoDatabase;
  // An unknown name ends here with the status of the table, before anything is changed.
  if (OdResult result = drawing->getLayerTable()->getAt(name, id)) return result;
  return setLayer(id, doSubents, allowHiddenLayer);
}

OdCmColor OdDbEntity::color() const {
  OdCmColor color(properties_.color);
  // The colour value is in the common properties, the colour and book names are in the rare block.
  // Both are joined here into one object.
  if (properties_.rare) color.setNames(properties_.rare->colorName, properties_.rare->bookName);
  return color;
}

OdResult OdDbEntity::setColor(const OdCmColor& color, bool doSubents) {
  return changeProperties(doSubents, [&](EntityProperties& p) {
    p.color = color.entityColor();
    // Without a rare block and without names there is nothing to store or clear. If a block
    // exists, the code goes on even with empty names, so that names of the previous colour are
    // removed.
    if (!p.rare && color.colorName().empty() && !color.hasBookName()) return;
    changeRare(p, [&](auto& rare) {
      rare.colorName = color.colorName();
      rare.bookName = color.bookName();
    });
  });
}

OdResult OdDbEntity::setColorIndex(int index, bool doSubents) {
  // The range includes the two special colour indices, 0 for ByBlock and 256 for ByLayer.
  if (index < 0 || index > 256) return eInvalidInput;
  return setColor(OdCmColor(OdCmEntityColor::fromIndex(index)), doSubents);
}

OdDbObjectId OdDbEntity::linetypeId() const {
  // As with the layer, a null id has a meaning: the linetype is ByLayer.
  if (properties_.linetype) return properties_.linetype;
  const OdDbDatabase* drawing = drawingOf(*this);
  return drawing ? drawing->getLinetypeByLayerId() : OdDbObjectId();
}

OdString OdDbEntity::linetype() const { return recordName(properties_.linetype, byLayer); }

OdResult OdDbEntity::setLinetype(OdDbObjectId id, bool doSubents) {
  auto linetype = open<OdDbLinetypeTableRecord>(id);
  if (!linetype) return linetype.status();
  // ByLayer is stored as a null id, so that it has one representation. The id can be asked for its
  // database here because the record has just been opened through it.
  if (id == id.database()->getLinetypeByLayerId()) id = {};
  return changeProperties(doSubents, [&](EntityProperties& p) { p.linetype = id; });
}

OdResult OdDbEntity::setLinetype(const OdString& name, bool doSubents) {
  OdDbDatabase* drawing = drawingOf(*this);
  if (!drawing) return eNoDatabase;
  OdDbObjectId id;
  if (OdResult result = drawing->getSymbolTable(drawing->getLinetypeTableId())->getAt(name, id)) return result;
  return setLinetype(id, doSubents);
}

OdResult OdDbEntity::setLinetypeScale(double scale, bool doSubents) {
  // Written as a negation so that NaN is refused along with zero and negative scales.
  if (!(scale > 0)) return eInvalidInput;
  return changeProperties(doSubents, [&](EntityProperties& p) { p.linetypeScale = scale; });
}

OdResult OdDbEntity::setLineWeight(OdDb::LineWeight weight, bool doSubents) {
  // Weights from zero up must be standard values. A weight of 26 is refused because the nearest
  // standard weight differs from it, whereas dxfInFields() rounds such a value. Negative values
  // are the special settings, down to kLnWtByLwDefault.
  if (weight >= 0 && weight != OdDb::nearestLineWeight(weight)) return eInvalidInput;
  if (weight < OdDb::kLnWtByLwDefault) return eInvalidInput;
  return changeProperties(doSubents, [&](EntityProperties& p) { p.lineWeight = int16_t(weight); });
}

OdString OdDbEntity::plotStyleName() const {
  switch (properties_.plotStyle) {
    case OdDb::kPlotStyleByLayer:
      return byLayer;
    case OdDb::kPlotStyleByBlock:
      return byBlock;
    case OdDb::kPlotStyleDefault:
      return normalStyle;
    case OdDb::kPlotStyleById:
      // This case alone needs a look into the dictionary. If the id is missing or its name cannot
      // be found, the name is Normal.
      break;
  }
  return dictionaryName(properties_.rare ? properties_.rare->plotStyleName : OdDbObjectId(), normalStyle);
}

OdDb::PlotStyleNameType OdDbEntity::getPlotStyleNameId(OdDbObjectId& id) const {
  // The id is filled in for kPlotStyleById and set to null for the other types, so the caller need
  // not clear it beforehand.
  id = properties_.plotStyle == OdDb::kPlotStyleById && properties_.rare ? properties_.rare->plotStyleName
                                                                         : OdDbObjectId();
  return properties_.plotStyle;
}

OdResult OdDbEntity::setPlotStyleName(const OdString& name, bool doSubents) {
  // The three built-in names are settled first, since they need neither a drawing nor a plot style
  // dictionary.
  if (equalNoCase(name, byLayer)) return setPlotStyleName(OdDb::kPlotStyleByLayer, {}, doSubents);
  if (equalNoCase(name, byBlock)) return setPlotStyleName(OdDb::kPlotStyleByBlock, {}, doSubents);
  if (equalNoCase(name, normalStyle)) return setPlotStyleName(OdDb::kPlotStyleDefault, {}, doSubents);
  OdDbDatabase* drawing = drawingOf(*this);
  if (!drawing) return eNoDatabase;
  // getAt() returns the default entry for unknown names, so check first.
  auto styles = drawing->getPlotStyleNameDictionary();
  if (!styles || !styles->has(name)) return eKeyNotFound;
  return setPlotStyleName(OdDb::kPlotStyleById, styles->getAt(name), doSubents);
}

OdResult OdDbEntity::setPlotStyleName(OdDb::PlotStyleNameType type, OdDbObjectId id, bool doSubents) {
  // An id is required for kPlotStyleById and forbidden for the other types. With kPlotStyleById
  // and a null id both sides are true, with ByLayer and an id both are false, and either way the
  // call is refused.
  if ((type == OdDb::kPlotStyleById) == id.isNull()) return eInvalidInput;
  return changeProperties(doSubents, [&](EntityProperties& p) {
    p.plotStyle = type;
    // A null id clears the style set earlier. If there is neither a block nor an id, no block is
    // created just to hold a default.
    if (p.rare || id) changeRare(p, [&](auto& rare) { rare.plotStyleName = id; });
  });
}

OdDbObjectId OdDbEntity::materialId() const { return properties_.rare ? properties_.rare->material : OdDbObjectId(); }

OdString OdDbEntity::material() const { return dictionaryName(materialId(), byLayer); }

OdResult OdDbEntity::setMaterial(OdDbObjectId id, bool doSubents) {
  // The material called ByLayer is recognised by its name in the dictionary and stored as null,
  // which materialId() and material() take as ByLayer.
  if (id && equalNoCase(dictionaryName(id, L""), byLayer)) id = {};
  return changeProperties(doSubents, [&](EntityProperties& p) {
    if (p.rare || id) changeRare(p, [&](auto& rare) { rare.material = id; });
  });
}

OdResult OdDbEntity::setMaterial(const OdString& name, bool doSubents) {
  // Handled before the drawing is looked up, so ByLayer can be set on an entity even where no
  // drawing is available.
  if (equalNoCase(name, byLayer)) return setMaterial(OdDbObjectId(), doSubents);
  OdDbDatabase* drawing = drawingOf(*this);
  if (!drawing) return eNoDatabase;
  auto materials = drawing->getMaterialDictionary();
  OdDbObjectId id;
  if (!materials) return materials.status();
  if (OdResult result = materials->getAt(name, id)) return result;
  return setMaterial(id, doSubents);
}

OdResult OdDbEntity::setTransparency(OdCmTransparency transparency, bool doSubents) {
  return changeProperties(doSubents, [&](EntityProperties& p) { p.transparency = transparency; });
}

OdResult OdDbEntity::setVisibility(OdDb::Visibility visibility, bool doSubents) {
  return changeProperties(doSubents, [&](EntityProperties& p) { p.visibility = visibility; });
}

OdResult OdDbEntity::setShadowMode(int mode, bool doSubents) {
  // Mode 0 is the default and needs no rare block. Setting it on an entity that has one may let
  // changeRare() drop the block.
  if (mode < 0 || mode > 3) return eInvalidInput;
  return changeProperties(doSubents, [&](EntityProperties& p) {
    if (p.rare || mode) changeRare(p, [&](auto& rare) { rare.shadowMode = mode; });
  });
}

OdDbObjectId OdDbEntity::blockId() const {
  OdDbObjectId id = ownerId();
  // Climbs from owner to owner as long as the owner is itself an entity. A vertex owned by a
  // polyline thus leads to the block that contains the polyline.
  while (id && id.objectClass() && id.objectClass()->isDerivedFrom(OdDbEntity::desc())) {
    // Erased owners are opened as well, so that parts of an erased entity still find their block.
    const OpenedObject owner(id, OdDb::kForRead, kOpenErased);
    id = owner.object() ? owner.object()->ownerId() : OdDbObjectId();  // the owner may be missing during undo
  }
  return id;
}

void OdDbEntity::setDatabaseDefaults(OdDbDatabase* database, bool doSubents) {
  // A database passed in takes precedence over the entity's own drawing, which allows defaults to
  // be set before the entity is added to it.
  const OdDbDatabase* drawing = database ? database : drawingOf(*this);
  if (!drawing) return;
  // Starts from fresh properties, so whatever is not set below, such as the visibility, returns to
  // its default.
  EntityProperties defaults;
  defaults.layer = drawing->clayer();
  const OdCmColor color = drawing->cecolor();
  defaults.color = color.entityColor();
  defaults.linetype = drawing->celtype() == drawing->getLinetypeByLayerId() ? OdDbObjectId() : drawing->celtype();
  defaults.linetypeScale = drawing->celtscale();
  defaults.lineWeight = int16_t(drawing->celweight());
  defaults.transparency = drawing->cetransparency();
  // The rare block is made just when there is a colour name or a current material to consider.
  if (!color.colorName().empty() || drawing->cmaterial()) {
    changeRare(defaults, [&](auto& rare) {
      rare.colorName = color.colorName();
      rare.bookName = color.bookName();
      // With byLayer as the fallback, a missing current material and one without a name end up as
      // null too.
      rare.material =
          equalNoCase(dictionaryName(drawing->cmaterial(), byLayer), byLayer) ? OdDbObjectId() : drawing->cmaterial();
    });
  }
  // This replaces the whole set including the rare block, so plot style and shadow mode have to be
  // applied afterwards.
  changeProperties(doSubents, [&](EntityProperties& p) { p = defaults; });
  OdResBuf style, shadow;
  // A current plot style that cannot be found leaves the entity on its default plot style.
  if (!drawing->plotStyleMode() && drawing->headerVar(L"CPLOTSTYLE", style)) setPlotStyleName(style.text(), doSubents);
  // Zero is skipped because the fresh properties already have that shadow mode.
  if (drawing->headerVar(L"CSHADOW", shadow) && shadow.integer()) setShadowMode(int(shadow.integer()), doSubents);
}

OdResult OdDbEntity::setPropertiesFrom(const OdDbEntity* source, bool doSubents) {
  return source ? setProperties(source->properties_, doSubents) : eInvalidInput;
}

// Transforms the positions, directions and distances that applications have attached in extended data (groups 1011 to
// 1013, 1041 and 1042).
static void transformAttachedData(OdDbEntity& entity, const OdGeMatrix3d& matrix) {
  // Entities without extended data leave here, before access to the data for writing is requested.
  const ObjectExtras* extras = ObjectAccess::extrasIfAny(entity);
  if (!extras || extras->xData.empty()) return;
  for (OdResBuf& item : ObjectAccess::extras(entity).xData) {
    const OdGeVector3d direction = item.point() - OdGePoint3d();
    // Group 1011 is a position and takes the whole matrix. Group 1012 is a displacement, which is
    // rotated and scaled but not translated. Group 1013 is a direction, whose length stays as it
    // was.
    if (item.type == 1011) item.value = matrix * item.point();
    if (item.type == 1012) item.value = OdGePoint3d() + matrix * direction;
    if (item.type == 1013 && direction.length() > 0)
      item.value = OdGePoint3d() + (matrix * direction).normal() * direction.length();
    // The cube root of the determinant is the mean scale. A uniform scaling by 2 has determinant
    // 8, so a distance of 5 becomes 10. The absolute value keeps distances positive when
    // mirroring.
    if (item.type == 1041 || item.type == 1042) item.value = item.real() * std::cbrt(std::abs(matrix.det()));
  }
}

// Zero lengths are allowed: they flatten the entity onto a plane.
static bool hasUsableScale(const OdGeMatrix3d& matrix) {
  // The columns are the images of the three axes, so their lengths are the scale factors along
  // these axes.
  for (int i = 0; i < 3; ++i) {
    const double length = matrix.column(i).length();
    if (length != 0 && !isUsableScale(length)) return false;
  }
  return true;
}

OdResult OdDbEntity::transformBy(const OdGeMatrix3d& matrix) {
  if (!hasUsableScale(matrix)) return eInvalidInput;
  assertWriteEnabled();
  // Stays empty if there are no scale representations to update, which is tested before it is
  // called.
  std::function<void()> finish;
  // The preparation runs while the entity still has its old geometry and receives the same
  // transformation as a function for the other representations. Its second half waits until
  // subTransformBy() has succeeded.
  if (scaleRepresentations && extensionDictionary()) {
    finish =
        scaleRepresentations->prepareChange(*this, [&](OdDbEntity& look) { return look.transformBy(matrix) == eOk; });
  }
  const OdResult result = subTransformBy(matrix);
  // eOk converts to false, so attached data and representations follow just when the geometry was
  // really transformed. Otherwise they would no longer match it.
  if (!result) transformAttachedData(*this, matrix);
  if (!result && finish) finish();
  return result;
}

// The default refuses. A type becomes transformable by overriding this method, while callers go
// through transformBy().
OdResult OdDbEntity::subTransformBy(const OdGeMatrix3d&) { return eNotApplicable; }

OdResult OdDbEntity::getTransformedCopy(const OdGeMatrix3d& matrix, std::unique_ptr<OdDbEntity>& copy) const {
  // The matrix is applied to a clone, and the caller's pointer is assigned after success. On
  // failure the pointer keeps its former content.
  std::unique_ptr<OdDbEntity> moved = cloneOf(*this);
  if (!moved) return eNotApplicable;
  if (OdResult result = moved->transformBy(matrix)) return result;
  copy = std::move(moved);
  return eOk;
}

OdResult OdDbEntity::subExplode(OdDbEntityArray&) const { return eNotApplicable; }

OdResult OdDbEntity::explodeToBlock(OdDbObjectId blockRecord, OdDbObjectIdArray* ids) const {
  OdDbEntityArray pieces;
  // The pieces are complete before the block is opened for writing, so an entity that cannot be
  // exploded leaves the block alone.
  if (OdResult result = explode(pieces)) return result;
  auto block = open<OdDbBlockTableRecord>(blockRecord, OdDb::kForWrite);
  if (!block) return block.status();
  for (auto& piece : pieces) {
    auto stored = block->appendOdDbEntity(std::move(piece));
    // If one piece is refused, those before it remain in the block, and their ids are already in
    // the list.
    if (!stored) return stored.status();
    if (ids) ids->append(stored->objectId());
  }
  return eOk;
}

OdResult OdDbEntity::getGeomExtents(OdGeExtents3d& extents) const {
  // The box is determined from what the entity draws. It is added to the caller's box, so several
  // entities can be collected in one. An entity that draws nothing gives eInvalidInput and leaves
  // the box unchanged.
  const OdGeExtents3d box = drawnExtents(*this);
  if (!box.isValid()) return eInvalidInput;
  extents.addExt(box);
  return eOk;
}

OdResult OdDbEntity::getPlane(OdGePlane&, OdDb::Planarity& planarity) const {
  // The planarity is set in spite of the error, so the caller has a defined value in either case.
  planarity = OdDb::kNonPlanar;
  return eNotApplicable;
}

bool OdDbEntity::isPlanar() const {
  OdGePlane plane;
  OdDb::Planarity planarity = OdDb::kNonPlanar;
  // Both conditions must hold: getPlane() succeeds and reports something other than kNonPlanar.
  return !getPlane(plane, planarity) && planarity != OdDb::kNonPlanar;
}

OdResult OdDbEntity::getSubentPathsAtGsMarker(OdDb::SubentType, int, const OdGePoint3d&, const OdGeMatrix3d&,
                                              OdArray<OdDbFullSubentPath>&) const {
  return eNotApplicable;
}

OdResult OdDbEntity::getGsMarkersAtSubentPath(const OdDbFullSubentPath& path, OdArray<int>& markers) const {
  if (path.subentId.type == OdDb::kNullSubentType) return eInvalidInput;
  // By default the marker is simply the index of the subentity. A type that numbers its markers
  // differently has to override this.
  markers.append(path.subentId.index);
  return eOk;
}

std::unique_ptr<OdDbEntity> OdDbEntity::subentPtr(const OdDbFullSubentPath&) const { return nullptr; }

OdResult OdDbEntity::getGripPoints(OdGePoint3dArray& points) const {
  OdGeExtents3d box;
  if (OdResult result = getGeomExtents(box)) return result;
  // Without grips of its own, an entity offers the minimum corner of its extents as the single
  // grip.
  points.append(box.minPoint);
  return eOk;
}

void OdDbEntity::resizeAnnotation(double factor) {
  OdGePoint3dArray places;
  getStretchPoints(places);
  // The first stretch point is the fixed point of the scaling. Without one there is nothing to
  // scale about and the entity stays as it is.
  if (places.isEmpty()) return;
  // In three steps instead of one matrix, which would lose precision far from the origin.
  const OdGeVector3d place = places.first().asVector();
  transformBy(OdGeMatrix3d::translation(-place));
  transformBy(OdGeMatrix3d::scaling(factor));
  transformBy(OdGeMatrix3d::translation(place));
}

OdResult OdDbEntity::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  // Whichever grip is dragged, the entity moves as a whole. An empty selection counts as success
  // without a change.
  return indices.isEmpty() ? eOk : transformBy(OdGeMatrix3d::translation(offset));
}

OdResult OdDbEntity::getStretchPoints(OdGePoint3dArray& points) const {
  OdGePoint3dArray grips;
  if (OdResult result = getGripPoints(grips)) return result;
  // Uses the first grip alone, so the order in which a type lists its grips decides which point is
  // used for stretching and for resizeAnnotation().
  if (!grips.isEmpty()) points.append(grips.first());
  return eOk;
}

OdResult OdDbEntity::moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  return indices.isEmpty() ? eOk : transformBy(OdGeMatrix3d::translation(offset));
}

void OdDbEntity::recordGraphicsModified(bool modified) {
  // Nothing is recorded here. The call just demands that the entity is open for writing.
  if (modified) assertWriteEnabled();
}

uint32_t OdDbEntity::subSetAttributes(OdGiDrawableTraits* traits) const {
  // Layer and linetype go through the getters, so that null ids arrive as the ids of layer zero
  // and ByLayer.
  traits->setLayer(layerId());
  traits->setTrueColor(properties_.color);
  traits->setTransparency(properties_.transparency);
  traits->setLineType(linetypeId());
  traits->setLineTypeScale(properties_.linetypeScale);
  traits->setLineWeight(lineWeight());
  OdDbObjectId plotStyle;
  // The id is null unless the type is kPlotStyleById, so the two values passed on fit together.
  const OdDb::PlotStyleNameType type = getPlotStyleNameId(plotStyle);
  traits->setPlotStyleName(type, plotStyle);
  traits->setMaterial(materialId());
  traits->setThickness(thickness());
  traits->setVisible(properties_.visibility == OdDb::kVisible);
  return kDrawableIsAnEntity;
}

static void wrSpace(OdDbDxfFiler& filer, const OdDbEntity& entity) {
  auto block = open<OdDbBlockTableRecord>(entity.blockId(), OdDb::kForRead, kOpenErased);
  auto layout = open<OdDbLayout>(block ? block->getLayoutId() : OdDbObjectId());
  // Blocks without a layout, such as ordinary block definitions, get neither of the two groups.
  if (!layout) return;
  // Group 67 is 1 for an entity in a paper space and 0 in model space.
  filer.wrInt16(67, block->objectId() != entity.database()->getModelSpaceId(), 0);
  filer.wrString(410, layout->getLayoutName());
}

OdResult OdDbEntity::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbEntity");
  if (filer.filerType() == OdDb::kListFiler) wrSpace(filer, *this);  // files store each space separately
  // The layer is written even if the stored id is null, because layerId() supplies layer zero. The
  // linetype below is left out if it is ByLayer.
  filer.wrName(8, layerId());
  if (properties_.linetype) filer.wrName(6, properties_.linetype);
  if (const OdCmColor own = color(); !own.isByLayer()) filer.wrColor(own);
  filer.wrInt16(370, properties_.lineWeight, OdDb::kLnWtByLayer);
  filer.wrDouble(48, properties_.linetypeScale, 1);
  filer.wrInt16(60, properties_.visibility, OdDb::kVisible);
  filer.wrInt32(440, int32_t(properties_.transparency.serializeOut()), 0);
  if (properties_.plotStyle != OdDb::kPlotStyleByLayer) filer.wrInt16(380, properties_.plotStyle);
  // Without a rare block the remaining properties have their defaults and there is nothing more to
  // write.
  if (!properties_.rare) return eOk;
  const EntityProperties::Rare& rare = *properties_.rare;
  if (rare.plotStyleName) filer.wrObjectId(390, rare.plotStyleName);
  if (rare.material) filer.wrObjectId(347, rare.material);
  if (rare.visualStyle) filer.wrObjectId(348, rare.visualStyle);
  filer.wrInt16(284, int16_t(rare.shadowMode), 0);
  return eOk;
}

OdResult OdDbEntity::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbEntity")) return eBadDxfSequence;
  // Values are gathered in local variables and reach properties_ at the very end, so an early
  // return does not leave the properties half read.
  EntityProperties read;
  EntityProperties::Rare rare;
  OdCmColor color;
  // A function of its own because it serves twice: for the items in their proper place and for
  // misplaced ones further on.
  const auto take = [&](int group) {
    switch (group) {
      case 8:
        read.layer = filer.rdName(NameOf::kLayer);
        break;
      case 6:
        read.linetype = filer.rdName(NameOf::kLinetype);
        break;
      case 62:
      case 420:
      case 430:
        // Index, true colour and colour name are three groups that describe one colour. They are
        // collected in one object, which is split between common and rare properties after
        // reading.
        filer.rdColor(color);
        break;
      case 370:
        read.lineWeight = int16_t(OdDb::nearestLineWeight(filer.rdInt16()));
        break;
      case 48:
        read.linetypeScale = filer.rdDouble();
        break;
      case 60:
        read.visibility = filer.rdInt16() ? OdDb::kInvisible : OdDb::kVisible;
        break;
      case 440:
        // Converting to 32 bits without sign restores values that were written as negative
        // numbers: -1 becomes 0xFFFFFFFF.
        read.transparency = OdCmTransparency(uint32_t(filer.rdInt64()));
        break;
      case 380:
        // Keeps the two lowest bits, so that the type stays between 0 and 3. A value of 5, for
        // example, is read as 1.
        read.plotStyle = OdDb::PlotStyleNameType(filer.rdInt16() & 3);
        break;
      case 390:
        rare.plotStyleName = filer.rdObjectId();
        break;
      case 347:
        rare.material = filer.rdObjectId();
        break;
      case 348:
        rare.visualStyle = filer.rdObjectId();
        break;
      case 284:
        rare.shadowMode = filer.rdInt16();
        break;
    }
  };
  while (int group = filer.nextItem()) take(group);
  static constexpr int common[] = {8, 6, 62, 420, 430, 370, 48, 60, 440};
  // A missing layer or a common group directly after the next class marker shows that common
  // properties stand outside their section. The groups listed above are then collected from there
  // with the same function.
  if (!read.layer || std::ranges::find(common, filer.groupOfNextClass()) != std::end(common)) {
    filer.forEachMisplaced(common, take);
  }
  read.color = color.entityColor();
  rare.colorName = color.colorName();
  rare.bookName = color.bookName();
  // Zero, negative and NaN scales are replaced by 1, which keeps the rule enforced by
  // setLinetypeScale().
  if (!(read.linetypeScale > 0)) read.linetypeScale = 1;
  // Brings the linetype into the same form as setLinetype(): ByLayer is a null id.
  if (read.linetype && read.linetype == read.linetype.database()->getLinetypeByLayerId()) read.linetype = {};
  // Keeps the rule of changeRare() that a block exists just when something in it differs from the
  // default.
  if (rare != EntityProperties::Rare()) read.rare = std::make_shared<EntityProperties::Rare>(std::move(rare));
  properties_ = std::move(read);
  return eOk;
}
