#pragma once

namespace sorrel {

// ln(n!), as a sum and by the gamma function. The run ends when Factln gets a negative number.
double LnFact(int n);
double Factln(int n);

// ln Gamma(x) for x > 0, right to 1e-9.
double Gammln(double x);

// The number of ways to choose k of n things. Choose needs one that fits an int.
int Choose(int n, int k);
double Bico(int n, int k);

// The probability of k successes in n trials that succeed with probability p.
double Pbinom(int n, int k, double p);

}  // namespace sorrel
