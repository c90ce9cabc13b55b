#pragma once

#include <span>

namespace sorrel {

struct Complex_Value {
  double re = 0.0;
  double im = 0.0;
};

constexpr Complex_Value _conj(Complex_Value z) { return {z.re, -z.im}; }
constexpr Complex_Value cplus(Complex_Value a, Complex_Value b) {
  return {a.re + b.re, a.im + b.im};
}
constexpr Complex_Value cminus(Complex_Value a, Complex_Value b) {
  return {a.re - b.re, a.im - b.im};
}
constexpr Complex_Value cby(Complex_Value a, Complex_Value b) {
  return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
constexpr Complex_Value cfactor(Complex_Value z, double x) { return {x * z.re, x * z.im}; }

// a / b without an overflow on the way.
Complex_Value cdiv(Complex_Value a, Complex_Value b);

// R (n x k) becomes A (n x m) times B (m x k).
void cmatby(std::span<const Complex_Value> A, std::span<const Complex_Value> B,
            std::span<Complex_Value> R, int n, int m, int k);

// Inverts the first n columns of the n x m matrix `x` in place; its other columns are multiplied by
// the inverse. False, after a message, when the matrix is singular.
[[nodiscard]] bool cmatinv(std::span<Complex_Value> x, int n, int m);

}  // namespace sorrel
