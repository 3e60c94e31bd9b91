// Interactive placement of a light: first its position, then its target.
#pragma once
#include "editor/jig.h"
#include "geometry/point.h"

class OdDbLight;

class CKvLightJig final : public KvEdJig {
 public:
  CKvLightJig(OdDbLight& light, const wchar_t* placement) : light_(light), placement_(placement) {}
  bool acquirePosition();  // false if the user cancelled
  bool acquireTarget();

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override;
  bool is(const wchar_t* placement) const;

  OdDbLight& light_;
  const wchar_t* placement_;
  bool isTarget_ = false;
  OdGePoint3d position_, target_;
};
