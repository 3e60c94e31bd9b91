// How a loft passes through its cross sections.
#pragma once
#include <functional>
#include <memory>

class OdDbEntity;

struct LoftForm {
  enum Surface { kRuled, kSmooth, kNormalToStart, kNormalToEnd, kNormalToBoth, kNormalToAll, kDraft };  // LOFTNORMALS
  int surface = kSmooth;
  bool isClosed = false;
  // At the first and the last section: where the surface leaves, from the plane of the section, and how far it keeps to
  // that.
  double angles[2] = {}, magnitudes[2] = {};

  static LoftForm current();  // of the drawing
};

// Lets the user change it; each change is built anew and shown while the dialog is open. False: given up.
bool editLoftForm(LoftForm& form, const std::function<std::unique_ptr<OdDbEntity>(const LoftForm&)>& build);
