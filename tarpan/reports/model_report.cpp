/*
 * Prints the fitted model of each partition as text: alpha, tree length, exchange rates and state
 * frequencies, or the frequencies alone. LabelsOf supplies the names of the states, and their
 * number and order steer how printRates and printFreqs walk through the values. Each partition's
 * text is put together first and then printed in one call.
 */
#include "tarpan/reports/model_report.hpp"

#include <cassert>
#include <span>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/records/data_type_names.hpp"
#include "tarpan/records/fitted_rates.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {
namespace {

using common::Format;
using Labels = std::vector<std::string>;

// The position of a label is the number of its state, so the order must be that of the model's
// frequencies and rates.
Labels LabelsOf(const partitionInfo& partition) {
  switch (partition.dataType) {
    case BINARY_DATA:
      return {"0", "1"};
    case DNA_DATA:
      return {"A", "C", "G", "T"};
    case AA_DATA:
      return {"A", "R", "N ", "D", "C", "Q", "E", "G", "H", "I",
              "L", "K", "M",  "F", "P", "S", "T", "W", "Y", "V"};
    case SECONDARY_DATA:
      return {"AA", "AC", "AG", "AU", "CA", "CC", "CG", "CU",
              "GA", "GC", "GG", "GU", "UA", "UC", "UG", "UU"};
    case SECONDARY_DATA_6:
      return {"AU", "CG", "GC", "GU", "UA", "UG"};
    case SECONDARY_DATA_7:
      return {"AU", "CG", "GC", "GU", "UA", "UG", "REST"};
    default:
      assert(partition.dataType == GENERIC_32);
  }
  // The number of states varies here, so the labels are made to match: with 3 states there are 3
  // labels, for codes 0 to 2, and thus 3 rates.
  Labels labels;  // of the states in use
  for (int state = 0; state < partition.states; ++state) {
    labels.emplace_back(1, getInverseMeaning(GENERIC_32, static_cast<std::uint8_t>(state)));
  }
  return labels;
}

// `rates` belong to the pairs of states, row by row.
std::string printRates(std::span<const double> rates, const Labels& labels) {
  // One running index goes through the pairs above the diagonal, so n labels use n(n - 1)/2 rates:
  // for DNA 6, in the order AC, AG, AT, CG, CT, GT. `rates` must hold at least that many.
  std::string text;
  std::size_t rate = 0;
  for (std::size_t i = 0; i < labels.size(); ++i) {
    for (std::size_t k = i + 1; k < labels.size(); ++k) {
      text += Format("rate %s <-> %s: %f\n", labels[i].c_str(), labels[k].c_str(), rates[rate++]);
    }
  }
  return text;
}

std::string printFreqs(std::span<const double> frequencies, const Labels& labels) {
  std::string text;
  for (std::size_t i = 0; i < labels.size(); ++i) {
    text += Format("freq pi(%s): %f\n", labels[i].c_str(), frequencies[i]);
  }
  return text;
}

}  // namespace

void printModelParams(const treeInstance& tr, const analysisDef& adef) {
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    std::string text =
        Format("Model Parameters of Partition %d, Name: %s, Type of Data: %s\n", model,
               partition.partitionName.c_str(), getDataTypeString(tr, model).c_str());
    text += Format("alpha: %f\n", partition.alpha);
    if (adef.estimateInvariant) text += Format("invar: %f\n", partition.invariantProportion);
    // With joint branch lengths there is only set 0, which serves every partition; with
    // multiBranch the set has the partition's number.
    text += Format("Tree-Length: %f\n", treeLength(tr, tr.multiBranch ? model : 0));
    const Labels labels = LabelsOf(partition);
    text += printRates(RelativeRates(tr, partition), labels);
    text += "\n" + printFreqs(partition.frequencies, labels) + "\n";
    // The text goes in as an argument, not as the format, so a percent sign in a partition's name
    // is printed as it is.
    printBothOpen("%s", text.c_str());
  }
}

// Needs no labels: the frequencies appear in the order of the states, rounded to three decimals.
void printBaseFrequencies(const treeInstance& tr) {
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    std::string text = Format("Partition: %d with name: %s\nBase frequencies: ", model,
                              partition.partitionName.c_str());
    for (const double frequency : partition.frequencies) text += Format("%1.3f ", frequency);
    printBothOpen("%s\n\n", text.c_str());
  }
}

}  // namespace tarpan
