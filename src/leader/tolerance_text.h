// The text of a tolerance as the boxes of its dialog: up to two rows, a projected zone, a name for a datum.
#pragma once
#include "core/text.h"

struct ToleranceText {
  static constexpr int kNone = -1;
  // "mls": most material, least material, any size.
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

  OdString text() const;  // what is empty is left out
  static ToleranceText read(const OdString& text);
};
