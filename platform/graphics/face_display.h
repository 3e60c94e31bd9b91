// Whoever draws faces that hide what lies behind them is an OdGiWorldDraw and this. Bodies ask for it: as wires they
// have edges only.
#pragma once

class KeptFaces;

class FaceDisplay {
 public:
  virtual bool showsFaces() const = 0;
  virtual bool showsEdges() const = 0;
  virtual bool showsIsolines() const { return true; }
  virtual void drawsIsolines(bool) {}  // from now on, or no longer
  // Of a picture nobody asks which curves and faces there were: what was kept of the last one will do.
  virtual bool isPicture() const { return false; }
  virtual void drawKept(const KeptFaces&) {}

 protected:
  ~FaceDisplay() = default;
};
