// The smallest thing that can be drawn, for tests of the drawing itself.
#pragma once
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"

class Dot : public OdDbObject {
  ODRX_CLASS(Dot, OdDbObject)
 public:
  explicit Dot(double x = 0) : x(x) {}
  void moveTo(double to) { change(x, to); }
  OdDbObjectId layerId() const override { return layer; }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

  double x;
  OdDbObjectId layer, partner;
  int settled = 0;              // how often derived data was brought up to date
  std::vector<OdString> heard;  // as a persistent reactor

 protected:
  void subClose() override { ++settled; }
  void modified(const OdDbObject* notifier) override;
  void erased(const OdDbObject* notifier, bool erasing) override;
};

// Appends a dot to model space.
OdDbObjectId addDot(OdDbDatabase& drawing, double x);
double placeOf(OdDbObjectId dot);
void moveDot(OdDbObjectId dot, double x);
// Places of the live dots of model space, in their order.
std::vector<double> dotsOf(const OdDbDatabase& drawing);
