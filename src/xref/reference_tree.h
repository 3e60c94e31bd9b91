// What a drawing refers to: drawings, pictures, pages of other files, and what these refer to in turn.
#pragma once
#include <memory>

#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;

enum ReferenceKind { kDrawing = 0, kDgn, kDwf, kPdf, kRasterImage, kHostDrawing };
enum ReferenceStatus {
  kNotAReference = 0,
  kLoaded,
  kUnloaded,
  kUnreferenced,
  kNotFound,
  kOrphaned,  // within a drawing that nothing shows
  kNeedsRepair,
  kUnreadable,
};

struct XrefTreeNode {
  ReferenceKind kind = kDrawing;
  OdDbObjectId objectId;    // the block or the definition, perhaps in the drawing of the parent; null for the host
  OdString name, fullName;  // "logo", "house|logo"
  OdString savedPath, foundPath;
  OdString typeText, statusText;
  ReferenceStatus status = kLoaded;
  bool isOverlay = false, isMultiplyReferenced = false;
  bool isNested = false;        // not of the drawing itself
  bool isInMemory = false;      // a drawing that is shown, perhaps without its file by now
  bool needsReloading = false;  // its file was written since
  OdDbObjectIdArray instances;  // references of the block, or images and pages of the definition
  uint64_t fileSize = 0;
  OdString fileSizeText, fileDateText;

  // Pictures
  OdString colorSystemText, unitText;
  int colorDepth = 0, pixelWidth = 0, pixelHeight = 0;
  double defaultWidth = 0, defaultHeight = 0, horizontalResolution = 0;  // pixels for each unit

  XrefTreeNode* parent = nullptr;
  std::vector<std::unique_ptr<XrefTreeNode>> children;

  bool isDefinition() const { return kind != kDrawing && kind != kHostDrawing; }
  bool isTopLevel() const { return parent && parent->kind == kHostDrawing; }
  bool isNameEditable() const { return kind != kHostDrawing && !isNested && !isMultiplyReferenced; }
  bool isTypeEditable() const { return kind == kDrawing && !isNested && !isMultiplyReferenced; }
  bool isPathEditable() const {
    const bool isOwn = kind != kHostDrawing && !isNested && !isMultiplyReferenced;
    return isOwn || (kind == kDrawing && (foundPath.empty() || status == kNeedsRepair));  // wherever it is shown
  }
};
// Pictures are read for their colours and format, which may take long.
std::unique_ptr<XrefTreeNode> referenceTree(OdDbDatabase& drawing, bool readsPictures = true);
// Each entry before those below it, the ones of a level side by side.
std::vector<XrefTreeNode*> allReferences(XrefTreeNode* root);

bool isReferencedOnLockedLayer(const XrefTreeNode& reference);
