// Converts between the text of a feature control frame and the fields of its dialog: up to two rows, a projected
// tolerance zone, and a datum identifier.
#pragma once
#include "core/text.h"

struct ToleranceText {
  static constexpr int kNone = -1;
  // `condition` is an index into "mls": maximum material, least material, regardless of feature size.
  struct Limit {
    bool isDiameter = false;
    OdString value;
    int condition = kNone;
  };
  struct Datum {
    OdString value;
    int condition = kNone;
  };
  struct Row {
    int characteristic = kNone;
    Limit limits[2];
    Datum datums[3];
    OdString text() const;
  };

  Row rows[2];
  OdString height;
  bool isProjected = false;
  OdString identifier;

  OdString text() const;  // omits empty parts
  static ToleranceText read(const OdString& text);
};
