// Tree of all files that a drawing refers to: drawings, images and underlays, including nested ones.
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
  kOrphaned,  // in a drawing that isn't displayed
  kNeedsRepair,
  kUnreadable,
};

struct XrefTreeNode {
  ReferenceKind kind = kDrawing;
  OdDbObjectId objectId;    // block or definition, which may be in the parent's drawing; null for the current drawing
  OdString name, fullName;  // "logo", "house|logo"
  OdString savedPath, foundPath;
  OdString typeText, statusText;
  ReferenceStatus status = kLoaded;
  bool isOverlay = false, isMultiplyReferenced = false;
  bool isNested = false;        // belongs to another reference
  bool isInMemory = false;      // the drawing is displayed, even if its file has been removed
  bool needsReloading = false;  // the file has changed since it was loaded
  bool isComing = false;        // the underlay is still being opened in the background
  OdDbObjectIdArray instances;  // block references, or images and underlays of the definition
  uint64_t fileSize = 0;
  OdString fileSizeText, fileDateText;

  // Images
  OdString colorSystemText, unitText;
  int colorDepth = 0, pixelWidth = 0, pixelHeight = 0;
  double defaultWidth = 0, defaultHeight = 0, horizontalResolution = 0;  // resolution in pixels per unit

  XrefTreeNode* parent = nullptr;
  std::vector<std::unique_ptr<XrefTreeNode>> children;

  bool isDefinition() const { return kind != kDrawing && kind != kHostDrawing; }
  bool isTopLevel() const { return parent && parent->kind == kHostDrawing; }
  bool isNameEditable() const { return kind != kHostDrawing && !isNested && !isMultiplyReferenced; }
  bool isTypeEditable() const { return kind == kDrawing && !isNested && !isMultiplyReferenced; }
  bool isPathEditable() const {
    const bool isOwn = kind != kHostDrawing && !isNested && !isMultiplyReferenced;
    // Also within other references.
    return isOwn || (kind == kDrawing && (foundPath.empty() || status == kNeedsRepair));
  }
};
// With `readsPictures`, opens images and underlays for their status and format, which may be slow.
std::unique_ptr<XrefTreeNode> referenceTree(OdDbDatabase& drawing, bool readsPictures = true);
// Breadth first: each entry before its children.
std::vector<XrefTreeNode*> allReferences(XrefTreeNode* root);

bool isReferencedOnLockedLayer(const XrefTreeNode& reference);
