#include "kestrel/numerics/special_functions.hpp"

#include <algorithm>
#include <cmath>

namespace kestrel {

KesFlt PointNormal(KesFlt probability) {
  const KesFlt tail = probability < 0.5 ? probability : 1.0 - probability;
  if (tail < 1e-20) return -9999.0;
  const KesFlt y = std::sqrt(-2.0 * std::log(tail));
  const KesFlt z =
      y +
      ((((y * -4.53642210148e-5 - 0.0204231210245) * y - 0.342242088547) * y - 1.0) * y -
       0.322232431088) /
          ((((y * 0.0038560700634 + 0.10353775285) * y + 0.531103462366) * y + 0.588581570495) * y +
           0.099348462606);
  return probability < 0.5 ? -z : z;
}

KesFlt PsiExp(KesFlt x) {
  if (x <= 0.0) return 0.0;
  if (x <= 1e-5) return std::exp(-0.5772156649015329 - 1.0 / x);
  KesFlt psi = 0.0;
  for (; x < 8.5; x += 1.0) psi -= 1.0 / x;
  const KesFlt r = 1.0 / x;
  const KesFlt r2 = r * r;
  psi += std::log(x) - 0.5 * r -
         r2 * (0.08333333333333333 - r2 * (0.008333333333333333 - r2 * 0.003968253968));
  return std::exp(psi);
}

}  // namespace kestrel
