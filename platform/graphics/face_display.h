// Whoever draws faces that hide what lies behind them is an OdGiWorldDraw and this. Bodies ask for it: as wires they
// have edges only.
#pragma once

class FaceDisplay {
 public:
  virtual bool showsFaces() const = 0;
  virtual bool showsEdges() const = 0;
  virtual bool showsIsolines() const { return true; }
  virtual void drawsIsolines(bool) {}  // from now on, or no longer

 protected:
  ~FaceDisplay() = default;
};
