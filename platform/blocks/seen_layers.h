// Whether what a block holds is seen: on layer "0" it goes with the layer of the reference, and nothing is seen that
// lies on a layer that is frozen, also in the viewport at work only, or off.
#pragma once
#include "entities/entity.h"

class OdDbLayerTableRecord;

// While it lives, the parts of a reference are asked about. Of one that lies in another, both live.
class SeenLayers {
 public:
  explicit SeenLayers(const OdDbEntity& reference);
  ~SeenLayers();
  SeenLayers(const SeenLayers&) = delete;
  static bool areAsked();                    // one lives
  static bool show(const OdDbEntity& part);  // all, while none lives

  // For the boxes of references: they hold all that may come to be seen.
  class Ignored {
   public:
    Ignored();
    ~Ignored();
    Ignored(const Ignored&) = delete;

   private:
    const SeenLayers* before_;
  };
  // Looked at through a viewport of the sheet that is at work.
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

  const SeenLayers* outer_;
  std::shared_ptr<Known> known_;
  OdDbObjectId layer_;  // of the reference: what lies on layer "0" has this one
};

bool isAsPaper(const OdCmEntityColor& color);  // white on pages, too: 7 turns black there
