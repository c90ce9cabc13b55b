/*
 * Declares elementary functions of complex numbers.
 */
#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/matrices.hpp"

namespace kestrel {

// Sets re + im i to (ar + ai i) / (br + bi i). The divisor must not be zero.
void ComplexDivision2(KesFlt ar, KesFlt ai, KesFlt br, KesFlt bi, KesFlt& re, KesFlt& im);
ComplexNumber ComplexConjugate(ComplexNumber a);
ComplexNumber ProductOfRealAndComplex(KesFlt r, ComplexNumber a);
ComplexNumber ComplexSquareRoot(ComplexNumber a);
ComplexNumber ComplexLog(ComplexNumber a);
ComplexNumber ComplexExponentiation(ComplexNumber a);

}  // namespace kestrel
