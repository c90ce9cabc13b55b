#include "sorrel/likelihood/site_report.hpp"

#include <cmath>
#include <string>

#include "common/format.hpp"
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

std::string SiteLine(const Phylo_Tree& tree, int site) {
  const Subst_Model& model = *tree.model;
  const int pattern = tree.data->site_to_pattern[site];
  const double likelihood = std::exp(tree.log_site_lk[pattern]);
  std::string line = Format("%-7d", site + 1) + Format("%-16g", likelihood);
  if (model.n_rate_classes > 1) {
    double mean = 0.0;
    for (int c = 0; c < model.n_rate_classes; ++c) {
      const double ofClass = std::exp(tree.site_lk_per_class[c][pattern]);
      line += Format("%-22g", ofClass);
      mean += model.gamma_rates[c] * ofClass * model.gamma_probs[c];
    }
    line += Format("%-22g", mean / likelihood);
  }
  if (model.invar) {
    const int state = tree.data->invar[pattern];
    line += Format("%-16g", state >= 0 ? model.freqs[state] : 0.0);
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
  FillSiteLkPerClass(tree);
  std::string table = Header(*tree.model);
  for (int site = 0; site < tree.data->init_len; ++site) table += SiteLine(tree, site);
  Sorrel_Fprintf(stream, "%s", table.c_str());
}

}  // namespace sorrel
