// Breaks a long table into pieces that are placed side by side or one after another.
#pragma once
#include <vector>

#include "core/resbuf.h"
#include "geometry/point.h"

struct TableBreaks {
  enum Direction { kRight = 1, kDown = 2, kLeft = 4 };  // kDown: in the direction of the rows
  struct Piece {
    OdGeVector3d place;  // offset of its first corner from that of the table
    double height = 0;   // maximum
    bool operator==(const Piece&) const = default;
  };

  bool isOn = false, repeatsTopLabels = false, repeatsBottomLabels = false;
  int direction = kRight;
  double height = 0, spacing = 0;  // maximum height of each piece; distance between them
  bool hasOwnPlaces = false, hasOwnHeights = false;
  std::vector<Piece> own;  // individual positions and heights, if enabled

  double heightOf(size_t piece) const { return hasOwnHeights && piece < own.size() ? own[piece].height : height; }
  bool operator==(const TableBreaks&) const = default;

  // As stored in files, with the numbers of rows at both ends that are repeated.
  OdResBufList groups(int topLabels, int bottomLabels) const;
  static TableBreaks fromGroups(const OdResBufList& groups, size_t first = 0);
};
