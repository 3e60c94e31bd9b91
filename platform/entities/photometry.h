// Converts the brightness of lamps between candela, lumen, and lux or foot-candles at a distance. Distances are in
// millimetres.
#pragma once

struct Photometry {
  bool isSpot = false;  // all light is emitted within a cone
  bool isLux = true;    // otherwise foot-candles

  double lumen(double candela) const { return candela * (isSpot ? 0.3973980687964644 : 12.566370614359172); }
  double candelaOfLumen(double lumen) const { return lumen / this->lumen(1); }
  // Returns false, with `result` unchanged, if the distance is almost zero.
  bool illuminance(double candela, double distance, double& result) const {
    if (distance * distance <= 1e-10) return false;
    result = candela * perSquare() / (distance * distance);
    return true;
  }
  bool candelaOfIlluminance(double value, double distance, double& result) const {
    if (distance * distance <= 1e-10) return false;
    result = value * distance * distance / perSquare();
    return true;
  }

 private:
  double perSquare() const { return isLux ? 1000000 : 92903.04; }
};
