// Settings for lofts: how the surface passes the cross sections.
#pragma once
#include <functional>
#include <memory>

class OdDbEntity;

struct LoftForm {
  // Values of LOFTNORMALS.
  enum Surface { kRuled, kSmooth, kNormalToStart, kNormalToEnd, kNormalToBoth, kNormalToAll, kDraft };
  int surface = kSmooth;
  bool isClosed = false;
  // At the first and last section: angle of the surface to the plane of the section, and how long it keeps that angle.
  double angles[2] = {}, magnitudes[2] = {};

  static LoftForm current();  // the settings of the drawing
};

// Shows the settings dialog, with a preview that is rebuilt after each change. False if cancelled.
bool editLoftForm(LoftForm& form, const std::function<std::unique_ptr<OdDbEntity>(const LoftForm&)>& build);
