/*
 * Writes the likelihood of each site in the order of the alignment. Values are kept by pattern, so
 * a site is looked up through `site_to_pattern`, and equal columns of the alignment repeat the
 * same numbers. A trace is one line of logarithms; otherwise Header and SiteLine build a table,
 * and both must choose the same columns, order and widths from the model. The likelihood of the
 * tree has to be computed beforehand.
 */
#include "sorrel/likelihood/site_report.hpp"

#include <cmath>
#include <numbers>
#include <string>

#include "common/format.hpp"
#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/base/files.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"

namespace sorrel {
namespace {

using common::Format;

std::string TraceLine(const Phylo_Tree& tree) {
  std::string line;
  for (const int pattern : tree.data->site_to_pattern) {
    line += Format("%.2f\t", tree.log_site_lk[pattern]);
  }
  return line + "\n";
}

std::string Header(const Subst_Model& model) {
  std::string text =
      "Note : P(D|M) is the probability of site D given the model M (i.e., the site likelihood)\n";
  if (model.n_rate_classes > 1 || model.invar) {
    text +=
        "P(D|M,rr[x]) is the probability of site D given the model M and the relative rate\nof evolution rr[x], where x is the class of rate to be considered.\nWe have P(D|M) = \\sum_x P(x) x P(D|M,rr[x]).\n";
  }
  text += "\n\n" + Format("%-7s", "Site") + Format("%-16s", "P(D|M)");
  if (model.n_rate_classes > 1) {
    for (int c = 0; c < model.n_rate_classes; ++c) {
      const std::string label = Format("P(D|M,rr[%d]=%5.4f)", c + 1, model.gamma_rates[c]);
      text += Format("%-22s", label.c_str());
    }
    text += Format("%-22s", "Posterior mean");
  }
  if (model.invar) text += Format("%-16s", "P(D|M,rr[0]=0)");
  return text + "\n";
}

// exp(logarithm), also where that is too small for a double.
std::string Exponential(double logarithm) {
  const double value = std::exp(logarithm);
  if (value >= kSmallestPositive) return Format("%g", value);
  // Splits the logarithm into a power of ten and a rest that exp can hold. For -1000 the power is
  // floor(-434.29) = -435 and the rest gives 5.07596, so the text is 5.07596e-435.
  const double power = std::floor(logarithm / std::numbers::ln10);
  const std::string digits = Format("%.5e", std::exp(logarithm - power * std::numbers::ln10));
  // Rounding can lead to the next power of ten.
  const double exponent = power + std::stod(digits.substr(digits.find('e') + 1));
  return Format("%ge%.0f", std::stod(digits.substr(0, digits.find('e'))), exponent);
}

std::string SiteLine(const Phylo_Tree& tree, int site) {
  const Subst_Model& model = *tree.model;
  const int pattern = tree.data->site_to_pattern[site];
  const double logarithm = tree.log_site_lk[pattern];
  std::string line = Format("%-7d", site + 1) + Format("%-16s", Exponential(logarithm).c_str());
  if (model.n_rate_classes > 1) {
    double mean = 0.0;
    for (int c = 0; c < model.n_rate_classes; ++c) {
      const double ofClass = tree.site_lk_per_class[c][pattern];
      line += Format("%-22s", Exponential(ofClass).c_str());
      // The ratio comes from the difference of the logarithms, since both likelihoods may be too
      // small for a double. Without invariable sites, rates 0.5 and 1.5 with probabilities of 0.5
      // and ratios 1.6 and 0.4 give 0.4 + 0.3 = 0.7.
      mean += model.gamma_rates[c] * std::exp(ofClass - logarithm) * model.gamma_probs[c];
    }
    line += Format("%-22g", mean);
  }
  if (model.invar) {
    line += Format("%-16g", InvariableShare(*tree.data, pattern, model.freqs));
  }
  return line + "\n";
}

}  // namespace

void Print_Site_Lk(Phylo_Tree& tree, std::FILE* stream) {
  if (!tree.options->print_site_lnl) InternalError();
  if (tree.options->print_trace) {
    Sorrel_Fprintf(stream, "%s", TraceLine(tree).c_str());
    return;
  }
  // SiteLine reads `site_lk_per_class`, so this has to come before the lines are made. A trace
  // needs the logarithms of the patterns only and has returned by now.
  FillSiteLkPerClass(tree);
  std::string table = Header(*tree.model);
  for (int site = 0; site < tree.data->init_len; ++site) table += SiteLine(tree, site);
  Sorrel_Fprintf(stream, "%s", table.c_str());
}

}  // namespace sorrel
