// What commands show over a drawing for a while: previews, markers, pieces that are about to go.
#pragma once
#include <memory>
#include <vector>

#include "graphics/recording.h"

class TransientGraphics {
 public:
  enum Mode { kAsIs = 1, kExtended = 4, kRemoved = 0x104 };  // a removed piece is drawn dimmed

  // Drawn at once into a recording: the drawable may be deleted right after. The pointer names it.
  void add(const OdGiDrawable* drawable, int mode, const OdGsView& view, const OdGiContext* context = nullptr);
  void remove(const OdGiDrawable* drawable);
  void clear() { shown_.clear(); }
  void save();
  void restore();  // what the last save() saw

  std::vector<const OdGiDrawable*> drawables() const;  // for OdGsView::add

 private:
  using Shown = std::vector<std::pair<const OdGiDrawable*, std::shared_ptr<const Recording>>>;  // the latest in front
  Shown shown_;
  std::vector<Shown> saved_;
};
