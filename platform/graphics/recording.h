// Records what a drawable draws, to draw it again later, even if the drawable no longer exists.
#pragma once
#include <memory>
#include <vector>

#include "graphics/draw.h"

class Recording final : public OdGiDrawable {
 public:
  // Curves are tessellated for this view.
  Recording(const OdGiDrawable& drawable, const OdGsView& view, const OdGiContext* context = nullptr);
  ~Recording() override;
  bool isEmpty() const;
  void dim();  // shows everything in dark grey from now on

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;

 private:
  struct Part;
  class Recorder;
  std::vector<Part> parts_;
};
