#include "inquiry/principal_axes.h"

// Jacobi eigenvalue algorithm: repeatedly rotates the largest off-diagonal element to zero.
PrincipalAxes::PrincipalAxes(const std::array<std::array<double, 3>, 3>& tensor, int dimensions) {
  double a[3][3], axes[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  double size = 0;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      a[i][j] = tensor[std::min(i, j)][std::max(i, j)];
      size = std::max(size, std::abs(a[i][j]));
    }
  }
  for (int step = 0; step < 1000; ++step) {
    int p = 1, q = 0;
    for (auto [i, j] : {std::pair(2, 0), std::pair(2, 1)}) {
      if (std::abs(a[i][j]) > std::abs(a[p][q])) {
        p = i;
        q = j;
      }
    }
    if (std::abs(a[p][q]) <= 1e-10 * size) break;
    const double turn = std::atan2(2 * a[p][q], a[q][q] - a[p][p]) / 2, c = std::cos(turn), s = std::sin(turn);
    for (auto* row : a) {
      const double old = row[q];
      row[q] = c * old + s * row[p];
      row[p] = c * row[p] - s * old;
    }
    for (int k = 0; k < 3; ++k) {
      const double old = a[q][k];
      a[q][k] = c * old + s * a[p][k];
      a[p][k] = c * a[p][k] - s * old;
    }
    for (auto* row : axes) {
      const double old = row[q];
      row[q] = c * old + s * row[p];
      row[p] = c * row[p] - s * old;
    }
  }
  for (int i = 0; i < dimensions; ++i) {
    moments[i] = a[i][i];
    directions[i] = {axes[0][i], axes[1][i], axes[2][i]};
  }
  if (dimensions == 2 && moments[0] > moments[1]) {
    std::swap(moments[0], moments[1]);
    std::swap(directions[0], directions[1]);
  }
  if (directions[0].x < 0) {
    for (OdGeVector3d& direction : directions) direction = -direction;
  }
}
