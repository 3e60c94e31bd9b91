// A long table in several pieces, side by side or one behind the other.
#pragma once
#include <vector>

#include "core/resbuf.h"
#include "geometry/point.h"

struct TableBreaks {
  enum Direction { kRight = 1, kDown = 2, kLeft = 4 };  // kDown: the way that the rows go
  struct Piece {
    OdGeVector3d place;  // of its first corner, from that of the table
    double height = 0;   // at most
    bool operator==(const Piece&) const = default;
  };

  bool isOn = false, repeatsTopLabels = false, repeatsBottomLabels = false;
  int direction = kRight;
  double height = 0, spacing = 0;  // of each piece at most; between them
  bool hasOwnPlaces = false, hasOwnHeights = false;
  std::vector<Piece> own;  // what single pieces say then

  double heightOf(size_t piece) const { return hasOwnHeights && piece < own.size() ? own[piece].height : height; }
  bool operator==(const TableBreaks&) const = default;

  // As files have them, with the rows that lead and end the table as labels.
  OdResBufList groups(int topLabels, int bottomLabels) const;
  static TableBreaks fromGroups(const OdResBufList& groups, size_t first = 0);
};
