// Determines whether the contents of a block are visible. Entities on layer "0" use the layer of the reference;
// entities on layers that are off, frozen, or frozen in the current viewport are invisible.
#pragma once
#include "entities/entity.h"

class OdDbLayerTableRecord;

// RAII guard for examining the contents of a reference. Nested references need an instance each.
class LayerVisibility {
 public:
  explicit LayerVisibility(const OdDbEntity& reference);
  ~LayerVisibility();
  LayerVisibility(const LayerVisibility&) = delete;
  static bool areAsked();                    // whether an instance exists
  static bool show(const OdDbEntity& part);  // always true without an instance

  // RAII guard that disables the check, for bounding boxes, which include everything that may become visible.
  class Ignored {
   public:
    Ignored();
    ~Ignored();
    Ignored(const Ignored&) = delete;

   private:
    const LayerVisibility* before_;
  };
  // RAII guard: uses the frozen layers of a layout viewport.
  class Through {
   public:
    explicit Through(OdDbObjectId viewport);
    ~Through();
    Through(const Through&) = delete;

   private:
    OdDbObjectId before_;
  };

 private:
  struct Known;
  OdDbObjectId layerOf(const OdDbEntity& part) const;

  const LayerVisibility* outer_;
  std::shared_ptr<Known> known_;
  OdDbObjectId layer_;  // layer of the reference, which applies to entities on layer "0"
};
