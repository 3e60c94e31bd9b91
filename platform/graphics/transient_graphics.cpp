/*
 * Keeps recordings of temporary graphics, paired with the address of their drawable, and a stack
 * of earlier lists. add() replaces a previous recording of the same drawable; save() copies just
 * the list, since the recordings are shared.
 */
#include "graphics/transient_graphics.h"

void TransientGraphics::add(const OdGiDrawable* drawable, int mode, const OdGsView& view, const OdGiContext* context) {
  if (!drawable) return;
  auto recording = std::make_shared<Recording>(*drawable, view, context);
  if (mode == kRemoved) recording->dim();
  remove(drawable);
  shown_.emplace_back(drawable, std::move(recording));
}

void TransientGraphics::remove(const OdGiDrawable* drawable) {
  std::erase_if(shown_, [&](const auto& shown) { return shown.first == drawable; });
}

void TransientGraphics::save() { saved_.push_back(shown_); }

void TransientGraphics::restore() {
  // Without a matching save() the current graphics stay.
  if (saved_.empty()) return;
  shown_ = std::move(saved_.back());
  saved_.pop_back();
}

std::vector<const OdGiDrawable*> TransientGraphics::drawables() const {
  std::vector<const OdGiDrawable*> all;
  for (const auto& [drawable, recording] : shown_) all.push_back(recording.get());
  return all;
}
