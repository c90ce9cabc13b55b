/*
 * Basic vector arithmetic in single precision; lengths rest on the scalar product, and angles on
 * both.
 */
#include "marram/toolbox/vectors.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace marram {

float VECTOR_ABS(const Vector& v) { return std::sqrt(SCALAR_PRODUCT(v, v)); }

void NORM_VECTOR(Vector& v) {
  const float length = VECTOR_ABS(v);
  // Dividing by a length of 0 would fill the vector with NaN.
  if (length > 0) v = {v.x / length, v.y / length, v.z / length};
}

void NORM_VECTOR_n_components(std::span<float> v) {
  const float length = std::sqrt(DOT_PRODUCT(v, v));
  if (length <= 0) return;
  for (float& component : v) component /= length;
}

void SCALAR_TIMES_VECTOR(float scale, Vector& v) { v = scale * v; }

Vector VECTOR_PRODUCT(const Vector& a, const Vector& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

float SCALAR_PRODUCT(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// The length of `a` sets the number of terms, so `b` must have at least as many.
float DOT_PRODUCT(std::span<const float> a, std::span<const float> b) {
  return std::inner_product(a.begin(), a.end(), b.begin(), 0.0F);
}

float distance(const Vector& a, const Vector& b) { return VECTOR_ABS(b - a); }

float Angle_between_lines(const Vector& a, const Vector& b) {
  const float lengths = VECTOR_ABS(a) * VECTOR_ABS(b);
  // A side without length gets cosine 0, which is a right angle.
  const float cosine = lengths > 0 ? SCALAR_PRODUCT(a, b) / lengths : 0;
  // Rounding can push the cosine of parallel vectors just past 1, where acos returns NaN.
  return std::acos(std::clamp(cosine, -1.0F, 1.0F));
}

float angle_from_points(const Vector& p1, const Vector& p2, const Vector& p3) {
  return Angle_between_lines(p1 - p2, p3 - p2);
}

}  // namespace marram
