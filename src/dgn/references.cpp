#include "dgn/references.h"

#include "blocks/block_reference.h"
#include "core/path.h"
#include "core/scoped_value.h"
#include "core/translation.h"
#include "core/write_file.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/files/drawing_files.h"
#include "database/symbol_names.h"
#include "dgn/design_underlay.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"
#include "services/references.h"
#include "windows/replaced_file.h"

static constexpr Text askReplace{0, L"%s already exists. Replace it with the translated reference?"};

// Looks at the stored path first, then beside the file that refers to it. Empty if there is none.
static OdString findDesign(OdString stored, const OdString& referrer) {
  std::ranges::replace(stored, L'\\', L'/');
  const OdString name = stored.substr(stored.find_last_of(L"/:") + 1);
  if (name.empty()) return {};
  for (const OdString& path : {stored, joinPath(folderOf(referrer), stored), joinPath(folderOf(referrer), name)}) {
    if (isAbsolutePath(path) && fileExists(path)) return path;
  }
  return {};
}

static std::unique_ptr<OdDbEntity> underlayOf(OdDbDatabase& drawing, const OdString& path) {
  const auto definitions = open<OdDbDictionary>(drawing.getDictionaryId(dgnDefinitionsKey, true), OdDb::kForWrite);
  const OdString name = withoutExtension(fileName(path));
  OdString key = name + L" - Model";
  for (int i = 1; definitions->has(key); ++i) {
    const auto known = definitions->getAt<OdDbUnderlayDefinition>(key, OdDb::kForRead);
    if (known && isSamePath(known->sourceFileName(), path)) break;
    key = formatText(L"%s_%d - Model", name, i);
  }
  if (!definitions->has(key)) {
    auto made = std::make_unique<OdDbDgnDefinition>();
    made->setSourceFileName(path);
    made->setItemName(L"Model");
    if (made->load() != eOk || !definitions->setAt(key, std::move(made))) return nullptr;
  }
  auto underlay = std::make_unique<OdDbDgnReference>();
  underlay->setDefinitionId(definitions->getAt(key));
  return underlay;
}

double ReferencedDesigns::resolution(const DesignFile& design, bool masterUnits) const {
  return design.unitsPerSub * (masterUnits ? design.subsPerMaster : 1);
}

int ReferencedDesigns::addTo(OdDbDatabase& drawing, const DesignFile& design, const OdString& path) {
  open_.push_back(path);
  const bool asUnderlays = options_.referenceMode == DgnImportOptions::kAsUnderlays;
  for (const DgnReference& reference : design.references()) {
    const OdString found = findDesign(reference.file, path);
    const auto isSame = [&](const OdString& other) { return isSamePath(found, other); };
    DesignFile other;
    std::unique_ptr<OdDbEntity> entity;
    if (!found.empty() && std::ranges::none_of(open_, isSame) && other.read(found) == DesignFile::kRead) {
      if (asUnderlays) {
        entity = underlayOf(drawing, found);
      } else if (const OdDbObjectId block = blockOf(drawing, other, found)) {
        entity = std::make_unique<OdDbBlockReference>(OdGePoint3d(), block);
      }
    }
    const OdGeMatrix3d fromUnits = OdGeMatrix3d::translation(other.origin.asVector()) *
                                   OdGeMatrix3d::scaling(resolution(other, asUnderlays || options_.masterUnits));
    const OdGeMatrix3d toUnits = OdGeMatrix3d::scaling(1 / resolution(design, options_.masterUnits)) *
                                 OdGeMatrix3d::translation(-design.origin.asVector());
    if (!entity || entity->transformBy(toUnits * reference.toHere * fromUnits) != eOk) {
      ++missing_;
      continue;
    }
    open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(entity));
  }
  open_.pop_back();
  return missing_;
}

std::unique_ptr<OdDbDatabase> ReferencedDesigns::converted(const DesignFile& design, const OdString& path) {
  DgnLeftOut leftOut;
  auto drawing = drawingFromDgn(design, options_, mapping_, leftOut);
  if (drawing) addTo(*drawing, design, path);
  return drawing;
}

OdDbObjectId ReferencedDesigns::blockOf(OdDbDatabase& drawing, const DesignFile& design, const OdString& path) {
  OdDbObjectId& block = blocks_[{&drawing, path}];
  if (block) return block;
  const OdString plain = validSymbolName(withoutExtension(fileName(path)));
  OdString name = plain;
  for (int i = 1; drawing.getBlockTable()->has(name); ++i) name = formatText(L"%s_%d", plain, i);
  if (options_.importType == DgnImportOptions::kNewDrawing) {
    const OdString saved = savedDrawingOf(design, path);
    if (!saved.empty()) std::ignore = kvdbAttachXref(&drawing, saved, name, block);
  } else if (const auto source = converted(design, path)) {
    std::ignore = insertDesign(drawing, block, name, *source);
  }
  return block;
}

// Empty if it can't be saved. An existing drawing that the user wants to keep is used as it is.
OdString ReferencedDesigns::savedDrawingOf(const DesignFile& design, const OdString& path) {
  const auto known = saved_.find(path);
  if (known != saved_.end()) return known->second;
  const OdString plain = joinPath(folder_, withoutExtension(fileName(path)));
  OdString file = plain + L".dwg";
  const auto isTaken = [&](const auto& other) { return isSamePath(other.second, file); };
  for (int i = 1; std::ranges::any_of(saved_, isTaken); ++i) file = formatText(L"%s_%d.dwg", plain, i);
  const bool exists = noteExistingFile(file);
  const int mode = options_.referenceMode;
  const bool isKept = exists && (mode == DgnImportOptions::kKeepOwn ||
                                 (mode == DgnImportOptions::kAskToOverwrite && !mayReplace(file, askReplace)));
  if (!isKept) {
    const auto drawing = converted(design, path);
    if (!drawing || drawing->saveAs(file, true, OdDb::kDefaultVersion) != eOk) return {};
  }
  return saved_[path] = file;
}
