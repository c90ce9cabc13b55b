#pragma once

#include <span>

namespace marram {

struct Vector {
  float x = 0, y = 0, z = 0;
};

inline Vector operator+(const Vector& a, const Vector& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Vector operator-(const Vector& a, const Vector& b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline Vector operator-(const Vector& v) { return {-v.x, -v.y, -v.z}; }
inline Vector operator*(float scale, const Vector& v) {
  return {scale * v.x, scale * v.y, scale * v.z};
}

float VECTOR_ABS(const Vector& v);

// A vector of length 0 stays as it is.
void NORM_VECTOR(Vector& v);
void NORM_VECTOR_n_components(std::span<float> v);

void SCALAR_TIMES_VECTOR(float scale, Vector& v);
Vector VECTOR_PRODUCT(const Vector& a, const Vector& b);
float SCALAR_PRODUCT(const Vector& a, const Vector& b);
float DOT_PRODUCT(std::span<const float> a, std::span<const float> b);
float distance(const Vector& a, const Vector& b);

// In radians, 0 to pi; pi / 2 when a side has no length.
float Angle_between_lines(const Vector& a, const Vector& b);
float angle_from_points(const Vector& p1, const Vector& p2, const Vector& p3);  // at p2

}  // namespace marram
