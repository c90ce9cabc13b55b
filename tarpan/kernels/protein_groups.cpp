/*
 * Computes protein vectors under gamma rates in groups of sites, and sites known to be equal only
 * once where that pays. A Subtree stands for one side of a node: it finds out which sites are
 * equal, says how much workspace it needs, gets its branch matrices and then tells where the
 * values of a site lie. The entry functions turn those places into lists of SiteJob, which the
 * loops for the processor at hand work through. The order is fixed: construct, Room, Reserve,
 * SetBranch, then Place, because each step uses what the one before has set.
 */
#include "tarpan/kernels/protein_groups.hpp"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "tarpan/kernels/equal_sites.hpp"
#include "tarpan/kernels/group_loops.hpp"
#include "tarpan/kernels/site_logs.hpp"
#include "tarpan/kernels/site_reader.hpp"
#include "tarpan/kernels/transition_matrices.hpp"
#include "tarpan/kernels/update.hpp"

namespace tarpan {
namespace {

constexpr std::size_t kMatrices = kGammaBlocks * kGroupMatrix;  // of a branch
// Offsets below are counted in kGammaBlocks and 20 states, while the loops work with their own
// constants. If the two disagreed, the matrices and the sites would overlap or leave holes.
static_assert(kGroupRates == kGammaBlocks && kGroupSite == SiteLength(20, kGammaBlocks));

// The choice is made at the first call and kept. The widest loops are asked for first, so a
// processor that passes both tests gets wideLoops.
const GroupLoops& Loops() {
  static const GroupLoops& loops = common::simd::HasWideRegisters() ? wideLoops
                                   : common::simd::HasAvx2()        ? avx2Loops
                                                                    : plainLoops;
  return loops;
}

// Lays out the eigenvectors for the loops.
void PrepareEigenVectors(const ModelArrays& model, double* matrix) {
  // Factors of one leave the values as they are, so only the change of layout remains.
  std::array<double, 20> ones{};
  ones.fill(1.0);
  Loops().scale(model.eigenVectors, 20, ones.data(), matrix);
}

// Makes the matrices of branches, one for each rate, as the loops read them.
class MatrixMaker {
 public:
  explicit MatrixMaker(const ModelArrays& model) : model_(model) {
    std::fill_n(inverse_.begin(), 20, 1.0);
    for (int row = 0; row < 20; ++row) {
      for (int k = 1; k < 20; ++k) {
        // The model stores 19 values for each row and leaves out those for k = 0, which are all 1
        // and have been filled in above. The order is turned as well: for row 2 and k 3, value 2 *
        // 19 + 3 - 1 = 40 goes to place 3 * 20 + 2 = 62.
        inverse_[k * 20 + row] = model.inverseEigenVectors[row * 19 + k - 1];
      }
    }
  }

  // Fills kMatrices doubles. calcDiagptable gives 20 factors for each rate, those of rate 2
  // starting at 40, and scale applies them to the inverse eigenvectors. These stay unchanged, so
  // one maker serves any number of branches.
  void Make(double branch, double* matrices) const {
    std::array<double, kGroupSite> growth{};
    calcDiagptable(model_, branch, growth.data());
    for (int rate = 0; rate < kGammaBlocks; ++rate) {
      Loops().scale(inverse_.data(), 20, &growth[rate * 20], matrices + rate * kGroupMatrix);
    }
  }

 private:
  // Only a reference is kept, so the model must outlive the maker.
  const ModelArrays& model_;
  std::array<double, 400> inverse_{};
};

// One of the subtrees that meet at a node.
class Subtree {
 public:
  Subtree(const Sites& sites, const Side& side) : side_(side) {
    // For a tip the code itself is the key, as sites with the same code have the same values. The
    // codes are copied to get them as int, the type of the keys.
    if (side.codes != nullptr) {
      codes_.assign(side.codes, side.codes + sites.width);
      keys_ = codes_;
      return;
    }
    // Until something is known, all sites count as different. It stays so when the places are
    // listed one by one, because the keys are then empty.
    differentSites_ = sites.width;
    if (sites.storage != SiteStorage::kAll) {
      ListPlaces(sites);
    } else if (side.firstEqual != nullptr) {
      keys_ = {side.firstEqual, static_cast<std::size_t>(sites.width)};
      differentSites_ = CountDifferentSites(keys_);
    }
  }

  // Equal ones say that sites are equal. Empty when nothing is known.
  std::span<const int> Keys() const { return keys_; }
  int DifferentSites() const { return differentSites_; }

  // What its branch makes of its values is computed in advance, once for equal sites, if that is
  // worth while: `count` sites will ask for it. Returns how much room the subtree takes.
  std::size_t Room(int count) {
    // Products pay when clearly fewer sites are different than will ask: for a count of 100, 79
    // different sites get them and 90 do not. Without keys the number is the full width, which no
    // count exceeds, so an inner subtree with products always has keys.
    branch_.hasProducts = side_.codes != nullptr || differentSites_ < 0.8 * count;
    // An inner subtree gets a row for each site although only the first of equal sites fill
    // theirs. That way a key is the row number and needs no translation.
    const std::size_t rows = side_.codes != nullptr ? Protein::kCodes : keys_.size();
    return (branch_.hasProducts ? rows * kGroupSite : 0) +
           (side_.isFinished ? 0 : kMatrices + 20 * kGroupSite);
  }
  // Room must have been called before, since it sets hasProducts, and `room` must have as many
  // doubles as it returned. The matrices are not copied and have to stay in place while the loops
  // run.
  void SetBranch(const ModelArrays& model, const double* matrices, double* room) {
    branch_.matrices = matrices;
    if (!side_.isFinished) {
      MakeWholeMatrices(model, room, room + kMatrices);
      room += kMatrices + 20 * kGroupSite;
    }
    if (!branch_.hasProducts) return;
    products_ = room;
    std::vector<SiteJob> jobs;
    if (side_.codes != nullptr) {
      std::array<bool, Protein::kCodes> used{};
      // Codes that occur at no site are skipped, so their rows stay unset; Place never asks for
      // them.
      for (const int code : codes_) used[code] = true;
      for (int code = 0; code < Protein::kCodes; ++code) {
        if (used[code]) AddProduct(model.tipVectors + 20 * code, code, jobs);
      }
    } else {
      jobs.reserve(differentSites_);
      for (int site = 0; site < static_cast<int>(keys_.size()); ++site) {
        // A site that is its own key is the first of its equals.
        if (keys_[site] == site) AddProduct(side_.vector + site * kGroupSite, site, jobs);
      }
    }
    // The flag is true where the sources are 20 values long, as tip vectors are, and not
    // kGroupSite.
    Loops().multiply(branch_.matrices, jobs, side_.codes != nullptr);
  }

  const GroupBranch& Branch() const { return branch_; }
  // Where the loops find what they need of a site.
  const double* Place(int site) const {
    if (branch_.hasProducts) return products_ + keys_[site] * kGroupSite;
    if (!places_.empty()) return places_[site];
    // In an unfinished vector only the first of equal sites have been computed, so a site reads
    // the row of its key: if site 7 equals site 3, both read row 3. A finished vector has a row
    // for each site.
    return side_.vector + (side_.isFinished ? site : keys_[site]) * kGroupSite;
  }

 private:
  void ListPlaces(const Sites& sites) {
    // The reader goes forward from site to site, so it is run once in order and its answers are
    // kept for Place, which may be asked about any site.
    VectorReader<Protein, GammaRates> reader(sites, side_);
    for (int site = 0; site < sites.width; ++site) places_.push_back(reader.Next(site));
  }
  // For a vector that the eigenvectors are still missing from.
  void MakeWholeMatrices(const ModelArrays& model, double* matrices, double* products) {
    // Sends each eigenvector through the branch as if it were a tip. Column k of the whole matrix
    // for a rate then lies at k * kGroupSite + 20 * rate, and scale, with a step of kGroupSite,
    // collects the columns of each rate.
    std::array<SiteJob, 20> jobs;
    for (int k = 0; k < 20; ++k) {
      const double* const column = model.eigenVectors + 20 * k;
      jobs[k] = {column, column, products + k * kGroupSite};
    }
    Loops().multiply(branch_.matrices, jobs, true);
    std::array<double, 20> ones{};
    ones.fill(1.0);
    for (int rate = 0; rate < kGammaBlocks; ++rate) {
      Loops().scale(products + 20 * rate, kGroupSite, ones.data(), matrices + rate * kGroupMatrix);
    }
    // This comes last because the multiplication above still needs the matrices of the branch
    // alone.
    branch_.matrices = matrices;
  }
  void AddProduct(const double* values, int key, std::vector<SiteJob>& jobs) const {
    jobs.push_back({values, values, products_ + key * kGroupSite});
  }

  const Side& side_;
  std::vector<int> codes_;
  std::vector<const double*> places_;  // of the values, where not every site has its own
  // For a tip this looks into codes_, so a copied Subtree would still point into the original.
  std::span<const int> keys_;
  int differentSites_ = 0;  // 0 for a tip
  GroupBranch branch_;
  double* products_ = nullptr;  // by key
};

// Leaves for each site the first one that gets the same values, and returns those.
std::vector<int> FindDifferentSites(const Sites& sites, const UpdateTask& task,
                                    const Subtree& first, const Subtree& second,
                                    std::span<int> firstEqual) {
  // With all sites stored, two sites are equal if they are so on both sides.
  if (sites.storage == SiteStorage::kAll) {
    return JoinEqualSites(first.Keys(), second.Keys(),
                          std::max(first.DifferentSites(), second.DifferentSites()), firstEqual);
  }
  std::vector<int> different;
  int firstGap = -1;
  for (int site = 0; site < sites.width; ++site) {
    const bool gap = IsGap(task.gapBits, site);
    // Otherwise only the gaps are known to be equal. With gaps at sites 2, 5 and 6, all three get
    // 2, and only site 2 is listed as different.
    firstEqual[site] = gap && firstGap >= 0 ? firstGap : site;
    if (firstEqual[site] == site) different.push_back(site);
    if (gap) firstGap = firstEqual[site];
  }
  return different;
}

std::vector<SiteJob> ListJobs(const Sites& sites, const UpdateTask& task, const Subtree& first,
                              const Subtree& second, std::span<const int> different) {
  std::vector<SiteJob> jobs(different.size());
  double* next = task.vector;
  for (std::size_t i = 0; i < jobs.size(); ++i) {
    const int site = different[i];
    const bool gap = sites.storage != SiteStorage::kAll && IsGap(task.gapBits, site);
    // Packed vectors have no room for gaps: with a gap at site 1, sites 0, 2 and 3 go to rows 0, 1
    // and 2. In the other layouts the row is the site itself.
    if (sites.storage != SiteStorage::kPacked) next = task.vector + site * kGroupSite;
    jobs[i] = {first.Place(site), second.Place(site), gap ? task.gapColumn : next};
    if (!gap) next += kGroupSite;
  }
  return jobs;
}

// Scales tiny values up. Returns the weight of the scaled sites, or 0 when they are counted one by
// one.
int ScaleSites(const Sites& sites, const UpdateTask& task, std::span<const SiteJob> jobs,
               std::span<const std::uint8_t> isSmall, std::span<const int> different,
               std::span<const int> firstEqual) {
  ScalingCount scalings(sites, task);
  // Two tips don't lead to tiny values.
  if (task.first.codes != nullptr && task.second.codes != nullptr) return 0;
  std::vector<bool> scaled;
  for (std::size_t i = 0; i < jobs.size(); ++i) {
    // The loops only mark candidates; ScaleUp decides and changes the values.
    if (isSmall[i] == 0 || !ScaleUp<kGroupSite>(jobs[i].out)) continue;
    // The vector stays empty until a site has been scaled, which lets the loop below end at once
    // in the usual case.
    scaled.resize(firstEqual.size());
    scaled[different[i]] = true;
  }
  for (int site = 0; !scaled.empty() && site < sites.width; ++site) {
    // Equal sites are counted too, though only their first one was scaled: each site has its own
    // share in the result.
    if (scaled[firstEqual[site]]) scalings.Add(site);
  }
  return scalings.Weight();
}

// Only the first of equal sites have been computed.
void CopyToEqualSites(std::span<const int> firstEqual, double* vector) {
  for (int site = 0; site < static_cast<int>(firstEqual.size()); ++site) {
    // First sites are only read and never written here, so the order of the copies doesn't matter.
    if (firstEqual[site] == site) continue;
    std::copy_n(vector + firstEqual[site] * kGroupSite, kGroupSite, vector + site * kGroupSite);
  }
}

}  // namespace

int UpdateProteinGroups(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
                        Workspace& workspace) {
  Subtree first(sites, task.first), second(sites, task.second);
  // The caller may want to keep the list of equal sites for the node above; if it gives no room, a
  // local one serves for this call.
  std::vector<int> ownFirstEqual(task.firstEqual == nullptr ? sites.width : 0);
  const std::span firstEqual(task.firstEqual == nullptr ? ownFirstEqual.data() : task.firstEqual,
                             static_cast<std::size_t>(sites.width));
  const std::vector<int> different = FindDifferentSites(sites, task, first, second, firstEqual);

  const int count = static_cast<int>(different.size());
  const std::size_t firstRoom = first.Room(count);
  // The workspace holds, in this order, the eigenvectors, the matrices of both branches and the
  // room of the first and the second subtree. Pointers into it are taken only afterwards, as
  // reserving may move it.
  Reserve(workspace, kGroupMatrix + 2 * kMatrices + firstRoom + second.Room(count));
  double* const firstMatrices = workspace.data() + kGroupMatrix;
  double* const secondMatrices = firstMatrices + kMatrices;
  double* const products = secondMatrices + kMatrices;
  if (task.finish) PrepareEigenVectors(model, workspace.data());
  const MatrixMaker maker(model);
  maker.Make(task.firstBranch, firstMatrices);
  maker.Make(task.secondBranch, secondMatrices);
  first.SetBranch(model, firstMatrices, products);
  second.SetBranch(model, secondMatrices, products + firstRoom);

  const std::vector<SiteJob> jobs = ListJobs(sites, task, first, second, different);
  std::vector<std::uint8_t> isSmall(jobs.size());
  // Without eigenvectors the result stays unfinished. A later call makes up for it with whole
  // matrices, or FinishProteinGroups completes the vector.
  Loops().update(first.Branch(), second.Branch(), task.finish ? workspace.data() : nullptr, jobs,
                 SCALE_LIMIT, isSmall.data());
  // Scaling goes before copying, so that equal sites receive the scaled values.
  const int weight = ScaleSites(sites, task, jobs, isSmall, different, firstEqual);
  if (sites.storage == SiteStorage::kAll && task.finish && count < sites.width) {
    CopyToEqualSites(firstEqual, task.vector);
  }
  return weight;
}

void FinishProteinGroups(const ModelArrays& model, const Sites& sites, const int* firstEqual,
                         double* vector, Workspace& workspace) {
  std::vector<SiteJob> jobs;
  // Completes, in place, a vector that was updated without finishing. It expects a row for each
  // site and a list of equal sites.
  jobs.reserve(sites.width);
  for (int site = 0; site < sites.width; ++site) {
    double* const values = vector + site * kGroupSite;
    if (firstEqual[site] == site) jobs.push_back({values, values, values});
  }
  Reserve(workspace, kGroupMatrix);
  PrepareEigenVectors(model, workspace.data());
  Loops().finish(workspace.data(), jobs);
  CopyToEqualSites({firstEqual, static_cast<std::size_t>(sites.width)}, vector);
}

void WeighProteinGroups(const ModelArrays& model, const Sites& sites, const Side& subtree,
                        double branch, double* table, Workspace& workspace) {
  // All sites ask for values here, so the full width is the count that Room weighs the products
  // against.
  Subtree behind(sites, subtree);
  Reserve(workspace, kMatrices + behind.Room(sites.width));
  MatrixMaker(model).Make(branch, workspace.data());
  behind.SetBranch(model, workspace.data(), workspace.data() + kMatrices);
  std::vector<SiteJob> jobs(sites.width);
  for (int site = 0; site < sites.width; ++site) {
    // There is only one subtree, so both sources of a job are the same.
    jobs[site] = {behind.Place(site), behind.Place(site), table + site * kGroupSite};
  }
  Loops().weigh(behind.Branch(), FrequenciesOfRows<20>(model).data(), jobs);
}

ExactSum GraftProteinGroups(const ModelArrays& model, const Sites& sites, const GraftTask& task,
                            Workspace& workspace) {
  Subtree first(sites, task.first), second(sites, task.second);
  const std::size_t firstRoom = first.Room(sites.width);
  Reserve(workspace, kMatrices + firstRoom + second.Room(sites.width));
  double* const products = workspace.data() + kMatrices;
  // Both subtrees hang on branches of the same length, so one set of matrices serves the two.
  MatrixMaker(model).Make(task.branch, workspace.data());
  first.SetBranch(model, workspace.data(), products);
  second.SetBranch(model, workspace.data(), products + firstRoom);

  const EvaluateTask unscaled;
  SiteValues values{};
  std::vector<SiteJob> jobs;
  ExactSum total;
  for (int start = 0; start < sites.width; start += kSitesTogether) {
    // The last batch may be shorter: in batches of 8, 20 sites would go as 8, 8 and 4.
    const int count = std::min(kSitesTogether, sites.width - start);
    jobs.clear();
    for (int site = start; site < start + count; ++site) {
      jobs.push_back({first.Place(site), second.Place(site), nullptr});
    }
    Loops().graft(first.Branch(), second.Branch(), task.subtree + start * kGroupSite, jobs,
                  values.data());
    // Each rate has the same weight, so the value of a site is the mean over the rates.
    AddSiteLogs(model, sites, unscaled, {1.0 / kGammaBlocks, false}, start, count, values, total);
  }
  return total;
}

}  // namespace tarpan
