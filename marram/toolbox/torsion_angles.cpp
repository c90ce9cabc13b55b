/*
 * Computes signed angles about an axis. The other two functions reduce their task to dihedral, by
 * building a four-point chain whose middle bond is the axis and whose ends point along the two
 * directions.
 */
#include "marram/toolbox/torsion_angles.hpp"

#include <numbers>

namespace marram {
namespace {

constexpr float kHalfPi = std::numbers::pi_v<float> / 2;
constexpr float kDegrees = 180 / std::numbers::pi_v<float>;

Vector Normalize(Vector v) {
  NORM_VECTOR(v);
  return v;
}

}  // namespace

float dihedral(const Vector& p1, const Vector& p2, const Vector& p3, const Vector& p4) {
  const Vector u = Normalize(p1 - p2), axis = Normalize(p3 - p2), w = Normalize(p4 - p3);
  const Vector n = Normalize(VECTOR_PRODUCT(u, axis));
  const Vector m = Normalize(VECTOR_PRODUCT(axis, n));
  // Both ends of the chain, seen along the axis.
  const Vector from{0, SCALAR_PRODUCT(u, n), SCALAR_PRODUCT(u, m)};
  const Vector to{0, SCALAR_PRODUCT(w, n), SCALAR_PRODUCT(w, m)};
  // Angle_between_lines has no sign. `from` turned by 90 degrees supplies it: if `to` is more than
  // a right angle away from that, the turn went the other way.
  const Vector quarterTurn{0, -from.z, from.y};
  const float angle = Angle_between_lines(from, to) * kDegrees;
  return Angle_between_lines(quarterTurn, to) > kHalfPi ? -angle : angle;
}

float Oriented_Angle_between_vectors(const Vector& a, const Vector& b, Vector& reference) {
  Vector normal = VECTOR_PRODUCT(a, b);
  // Flipping the normal changes the sign of the result. Since `reference` receives the chosen
  // normal, a caller that passes it on keeps successive angles on one side.
  if (Angle_between_lines(normal, reference) > kHalfPi) normal = -normal;
  reference = normal;
  return dihedral(a, {}, normal, normal + b);
}

LineCrossing global_dihedral(const Vector& a1, const Vector& a2, const Vector& b1,
                             const Vector& b2) {
  const Vector directionA = Normalize(a1 - a2), directionB = Normalize(b2 - b1);
  const Vector between = a2 - b1;
  const float cosine = SCALAR_PRODUCT(directionA, directionB);
  const float alongA = SCALAR_PRODUCT(directionA, between);
  const float alongB = SCALAR_PRODUCT(directionB, between);
  // Parallel lines have a perpendicular everywhere: the one at a2 will do.
  constexpr float kParallel = 1e-6F;
  const float sine2 = 1 - cosine * cosine;
  // The shift along A at which the lines are closest. The divisor is the squared sine of their
  // angle, which vanishes for parallel lines.
  const float shiftA = sine2 > kParallel ? (cosine * alongB - alongA) / sine2 : 0;
  const Vector footA = a2 + shiftA * directionA;
  const Vector footB = b1 + (alongB + cosine * shiftA) * directionB;

  LineCrossing crossing;
  crossing.distance = distance(footA, footB);
  crossing.angle1 = angle_from_points(a1, footA, a2) * kDegrees;
  crossing.angle2 = angle_from_points(b1, footB, b2) * kDegrees;
  // Lines that meet turn about their normal.
  constexpr float kMeeting = 1e-5F;
  // Where the feet coincide, their difference gives no direction to turn about.
  const Vector axis =
      crossing.distance > kMeeting ? footB - footA : VECTOR_PRODUCT(directionA, directionB);
  crossing.torsion = dihedral(directionA, {}, axis, axis + directionB);
  return crossing;
}

}  // namespace marram
