/*
 * Checks lengths, angles and torsions on vectors whose results can be worked out by hand, with
 * vectors of zero length among them.
 */
#include "marram/toolbox/vectors.hpp"

#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "marram/toolbox/torsion_angles.hpp"

namespace marram {
namespace {

TEST(VectorsTest, MeasureLengthsAndAngles) {
  constexpr float kHalfPi = 1.5707964F;
  const Vector x{1, 0, 0}, y{0, 1, 0};
  const Vector z = VECTOR_PRODUCT(x, y);
  EXPECT_EQ(z.z, 1);
  EXPECT_FLOAT_EQ(Angle_between_lines(x, y), kHalfPi);
  EXPECT_FLOAT_EQ(Angle_between_lines(x, {-2, 0, 0}), 2 * kHalfPi);
  EXPECT_FLOAT_EQ(Angle_between_lines(x, {}), kHalfPi);
  EXPECT_FLOAT_EQ(angle_from_points({3, 1, 0}, {1, 1, 0}, {1, 5, 0}), kHalfPi);
  // The difference is (2, 2, 1), whose length is 3.
  EXPECT_FLOAT_EQ(distance({1, 2, 3}, {3, 4, 4}), 3);
  std::vector<float> many{1, 1, 1, 1}, none{0, 0};
  NORM_VECTOR_n_components(many);
  NORM_VECTOR_n_components(none);
  // Four ones have length 2, so each becomes 0.5.
  EXPECT_FLOAT_EQ(many[3], 0.5);
  EXPECT_EQ(none[0], 0);
}

TEST(TorsionTest, TurnsAboutTheMiddleBond) {
  const Vector p1{1, 0, 0}, p2{0, 0, 0}, p3{0, 1, 0};
  EXPECT_NEAR(dihedral(p1, p2, p3, {0, 1, 1}), -90, 1e-3);
  EXPECT_NEAR(dihedral(p1, p2, p3, {0, 1, -1}), 90, 1e-3);
  // 180 and -180 are the same turn, and rounding may decide the sign.
  EXPECT_NEAR(std::abs(dihedral(p1, p2, p3, {-1, 1, 0})), 180, 1e-3);
  EXPECT_NEAR(dihedral(p1, p2, p3, {1, 1, 0}), 0, 1e-3);
}

TEST(TorsionTest, OrientsTheNormal) {
  Vector up{0, 0, 5}, down{0, 0, -5};
  const float angle = Oriented_Angle_between_vectors({1, 0, 0}, {0, 1, 0}, up);
  EXPECT_NEAR(std::abs(angle), 90, 1e-3);
  // The opposite reference flips the normal, and with it the sign.
  EXPECT_NEAR(Oriented_Angle_between_vectors({1, 0, 0}, {0, 1, 0}, down), -angle, 1e-3);
  // The reference, 5 long before, now holds the cross product itself.
  EXPECT_FLOAT_EQ(up.z, 1);
  EXPECT_FLOAT_EQ(down.z, -1);
}

TEST(TorsionTest, DescribesHowLinesPass) {
  // Along x and, three above it, along y; the second line's foot lies outside of its points.
  const LineCrossing crossing = global_dihedral({-1, 0, 0}, {2, 0, 0}, {0, 1, 3}, {0, 4, 3});
  EXPECT_FLOAT_EQ(crossing.distance, 3);
  EXPECT_NEAR(std::abs(crossing.torsion), 90, 1e-3);
  // The tolerance is wide because acos is steep near 1 and -1 and magnifies rounding.
  EXPECT_NEAR(crossing.angle1, 180, 0.1);
  EXPECT_NEAR(crossing.angle2, 0, 0.1);
  // Parallel diagonals, two apart along z, have no single closest pair of points.
  const LineCrossing parallel = global_dihedral({0, 0, 0}, {1, 1, 0}, {0, 0, 2}, {2, 2, 2});
  EXPECT_FLOAT_EQ(parallel.distance, 2);
}

}  // namespace
}  // namespace marram
