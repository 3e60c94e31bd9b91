// What a drawable drew once, to be drawn again when the drawable itself may be gone.
#pragma once
#include <memory>
#include <vector>

#include "graphics/draw.h"

class Recording final : public OdGiDrawable {
 public:
  // Curves are broken down as finely as this view needs.
  Recording(const OdGiDrawable& drawable, const OdGsView& view, const OdGiContext* context = nullptr);
  ~Recording() override;
  bool isEmpty() const;
  void dim();  // dark grey from now on

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;

 private:
  struct Part;
  class Recorder;
  std::vector<Part> parts_;
};
