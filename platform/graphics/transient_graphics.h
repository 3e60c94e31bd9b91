// Temporary graphics over a drawing: previews, markers, and parts about to be removed.
#pragma once
#include <memory>
#include <vector>

#include "graphics/recording.h"

class TransientGraphics {
 public:
  enum Mode { kAsIs = 1, kExtended = 4, kRemoved = 0x104 };  // kRemoved draws dimmed

  // Records the graphics at once, so the drawable may be deleted afterwards. Its address identifies them for remove().
  void add(const OdGiDrawable* drawable, int mode, const OdGsView& view, const OdGiContext* context = nullptr);
  void remove(const OdGiDrawable* drawable);
  void clear() { shown_.clear(); }
  void save();
  void restore();  // restores the state of the last save()

  std::vector<const OdGiDrawable*> drawables() const;  // to pass to OdGsView::add

 private:
  // The newest one comes first.
  using Shown = std::vector<std::pair<const OdGiDrawable*, std::shared_ptr<const Recording>>>;
  Shown shown_;
  std::vector<Shown> saved_;
};
