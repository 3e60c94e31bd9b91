// Arc length by adaptive Gauss quadrature.
#pragma once
#include <cmath>

namespace quadrature {
template <class Speed>
double gauss(const Speed& speed, double a, double b) {
  constexpr double at[5] = {0.1488743389816312, 0.4333953941292472, 0.6794095682990244, 0.8650633666889845,
                            0.9739065285171717};
  constexpr double weight[5] = {0.2955242247147529, 0.2692667193099963, 0.2190863625159820, 0.1494513491505806,
                                0.0666713443086881};
  double middle = (a + b) / 2, half = (b - a) / 2, sum = 0;
  for (int i = 0; i < 5; ++i) sum += weight[i] * (speed(middle - half * at[i]) + speed(middle + half * at[i]));
  return sum * half;
}

template <class Speed>
double integrate(const Speed& speed, double a, double b, double whole, double tol, int depth) {
  double middle = (a + b) / 2, left = gauss(speed, a, middle), right = gauss(speed, middle, b);
  bool differ = std::abs(left + right - whole) > std::max(tol, 1e-14 * std::abs(whole));  // false for NaN
  if (depth == 0 || !differ) return left + right;
  return integrate(speed, a, middle, left, tol / 2, depth - 1) + integrate(speed, middle, b, right, tol / 2, depth - 1);
}

// Arc length from a to b, where speed(t) is the length of the first derivative.
template <class Speed>
double arcLength(const Speed& speed, double a, double b, double tol) {
  return integrate(speed, a, b, gauss(speed, a, b), std::max(tol, 1e-13), 16);
}
}  // namespace quadrature
