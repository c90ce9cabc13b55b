#pragma once

#include "marram/toolbox/vectors.hpp"

namespace marram {

// The torsion angle of the chain p1-p2-p3-p4 about the axis p2-p3, in degrees from -180 to 180.
float dihedral(const Vector& p1, const Vector& p2, const Vector& p3, const Vector& p4);

// The angle from a to b about their common normal, in degrees. The normal points to the side of
// `reference`, which receives it.
float Oriented_Angle_between_vectors(const Vector& a, const Vector& b, Vector& reference);

// How two lines pass each other. Angles in degrees.
struct LineCrossing {
  float torsion = 0;  // between the lines, about their common perpendicular
  float distance = 0;
  // 180 when the perpendicular's foot lies between the line's two points, 0 when it lies outside.
  float angle1 = 0, angle2 = 0;
};
LineCrossing global_dihedral(const Vector& a1, const Vector& a2, const Vector& b1,
                             const Vector& b2);

}  // namespace marram
