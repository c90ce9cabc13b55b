/*
 * Runs the update kernel chosen for a data type and rate model on a single site, with a tip on one
 * side and a vector on the other, and computes the same result again with plain loops that add in
 * a stated order. The two must agree in every bit, so a kernel that adds the right terms in
 * another order can fail. The test parameters name the expected order for each of the three matrix
 * products that an update consists of.
 */
#include "tarpan/kernels/update.hpp"

#include <random>

#include <gtest/gtest.h>

#include "tarpan/kernels/kernel_names.hpp"
#include "tarpan/kernels/testing/random_model.hpp"

namespace tarpan {
namespace {

// With `rateModel` 0 the site has one block of `states` values, otherwise four, one for each rate.
struct OrderCase {
  std::string name;
  int dataType, states, codes, rateModel;
  SumOrder tip, inner, eigen;
};
class UpdateOrderTest : public testing::TestWithParam<OrderCase> {};

// For terms a, b, c, d, kPairs gives (a + b) + (c + d), kEvenOdd (a + c) + (b + d), and kForward
// ((a + b) + c) + d, as `odd` then stays zero. kPairs reads exactly four terms, so it suits only
// four states.
double SumInOrder(SumOrder order, const std::vector<double>& terms) {
  if (order == SumOrder::kPairs) return (terms[0] + terms[1]) + (terms[2] + terms[3]);
  double even = 0.0, odd = 0.0;
  for (std::size_t i = 0; i < terms.size(); ++i) {
    (order == SumOrder::kEvenOdd && i % 2 == 1 ? odd : even) += terms[i];
  }
  return even + odd;
}

// Every build and every processor has to give the same digits.
TEST_P(UpdateOrderTest, AddsInAFixedOrder) {
  const auto& [name, dataType, states, codes, rateModel, tipOrder, innerOrder, eigenOrder] =
      GetParam();
  std::mt19937 random(1);
  const RandomModel randomModel(states, codes, random);
  const std::vector<double> rates = {0.2, 0.6, 1.1, 2.1};
  const ModelArrays model = randomModel.Arrays(rates, 0.0);
  const int blocks = rateModel == 0 ? 1 : 4;

  const std::uint8_t code = 1;
  const int weight = 1, category = 0;
  std::vector<double> vector(blocks * states), result(vector.size());
  for (double& value : vector) value = std::uniform_real_distribution<double>()(random);
  Sites sites;
  sites.width = 1;
  sites.weights = &weight;
  sites.rateCategory = &category;
  UpdateTask task;
  // The first side has only a code and the second only a vector, which makes them the tip and the
  // inner node.
  task.first.codes = &code;
  task.second.vector = vector.data();
  task.firstBranch = -0.1;
  task.secondBranch = -0.3;
  task.vector = result.data();
  Workspace workspace;
  PickKernels(dataType, rateModel).update(model, sites, task, workspace);

  std::vector<double> left(4 * MatrixLength(states)), right(left);
  makeP(model, task.firstBranch, left.data());
  makeP(model, task.secondBranch, right.data());
  // Matrices lie column by column: with four states, row 1 of column 2 is at 2 * 4 + 1 = 9.
  const auto multiply = [states = states](SumOrder order, const double* columns,
                                          const double* values) {
    std::vector<double> products(states), terms(states);
    for (int row = 0; row < states; ++row) {
      for (int k = 0; k < states; ++k) terms[k] = columns[k * states + row] * values[k];
      products[row] = SumInOrder(order, terms);
    }
    return products;
  };
  for (int block = 0; block < blocks; ++block) {
    const std::size_t matrix = block * MatrixLength(states);
    std::vector<double> products =
        multiply(tipOrder, &left[matrix], model.tipVectors + code * states);
    const std::vector<double> others =
        multiply(innerOrder, &right[matrix], &vector[block * states]);
    for (int i = 0; i < states; ++i) products[i] *= others[i];
    const std::vector<double> expected = multiply(eigenOrder, model.eigenVectors, products.data());
    // A tolerance here would hide a changed order, which shows only in the last digits.
    for (int i = 0; i < states; ++i) EXPECT_EQ(result[block * states + i], expected[i]);
  }
}

constexpr SumOrder kForward = SumOrder::kForward, kPairs = SumOrder::kPairs,
                   kEvenOdd = SumOrder::kEvenOdd;
INSTANTIATE_TEST_SUITE_P(
    Types, UpdateOrderTest,
    testing::Values(OrderCase{"Binary", 0, 2, 4, 1, kForward, kForward, kForward},
                    OrderCase{"DnaCat", 1, 4, 16, 0, kPairs, kPairs, kPairs},
                    OrderCase{"DnaGamma", 1, 4, 16, 1, kEvenOdd, kPairs, kPairs},
                    OrderCase{"Protein", 2, 20, 23, 1, kEvenOdd, kEvenOdd, kForward},
                    OrderCase{"SixteenPairs", 3, 16, 256, 1, kForward, kForward, kForward}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
